/**
 * One recognition over one WebSocket. A connection that breaks is replaced once, and what is said meanwhile is kept for
 * the new one.
 */
import type { WebSocket } from 'ws';
import { errorMessage } from '../../shared/errorMessage.ts';
import {
  audioFrame,
  decodeFrame,
  errorFrameReason,
  framePayloadText,
  hexDump,
  isSilence,
  MSG_FULL_SERVER_RESPONSE,
  MSG_SERVER_ERROR,
  requestFrame,
  type SpeechFrame,
} from './binaryProtocol.ts';
import type { AsrCredentials, AsrStream, AsrStreamHandlers } from './provider.ts';
import { createTranscript } from './transcript.ts';
import {
  AsrHandshakeError,
  connectVolcanoAsr,
  HANDSHAKE_REFUSED,
  PCM_FORMAT,
  type VolcanoAsrEndpoint,
} from './volcanoService.ts';

/** One way to reach the service. */
export interface StreamProfile {
  endpoint: VolcanoAsrEndpoint;
  tier: string;
}

const REQUEST_FRAME = requestFrame({
  audio: PCM_FORMAT,
  request: {
    model_name: 'bigmodel',
    enable_itn: true,
    enable_punc: true,
    show_utterances: true,
    end_window_size: 500,
  },
});

const CONNECTION_FAILED = '豆包流式识别连接报错';

const STREAM_FINISH_TIMEOUT_MS = 2500;
/** Six seconds of sound. */
const STREAM_BACKLOG_MAX_BYTES = 16_000 * 2 * 6;

export class VolcanoAsrStream implements AsrStream {
  /** Settled by the first connection; fails when there is none. */
  readonly ready: Promise<void>;
  #open!: () => void;
  #refuse!: (error: Error) => void;

  readonly #credentials: AsrCredentials;
  readonly #profile: StreamProfile;
  readonly #handlers: AsrStreamHandlers;
  readonly #transcript = createTranscript();
  #told: string | null = null;

  #socket: WebSocket | null = null;
  #connected = false;
  #everOpened = false;
  /** Counts the connections after the first; there is at most one. */
  #reconnects = 0;
  #backlog: Uint8Array[] = [];

  #done = false;
  #finished: Promise<string> | null = null;
  #settle: (text: string) => void = () => {};
  #finishTimer: NodeJS.Timeout | undefined;

  constructor(
    credentials: AsrCredentials,
    profile: StreamProfile,
    handlers: AsrStreamHandlers,
    signal: AbortSignal,
  ) {
    this.#credentials = credentials;
    this.#profile = profile;
    this.#handlers = handlers;
    this.ready = new Promise((resolve, reject) => {
      this.#open = resolve;
      this.#refuse = reject;
    });
    const abort = () => this.#fail(new Error('豆包流式识别在连上之前就被中止'));
    signal.addEventListener('abort', abort, { once: true });
    this.#dial();
  }

  push(pcm: Uint8Array): void {
    if (this.#done || this.#finished || pcm.length === 0) return;
    if (this.#connected) {
      this.#send(audioFrame(pcm, false), '发送音频帧失败');
      return;
    }
    this.#backlog.push(pcm);
    let bytes = this.#backlog.reduce((sum, chunk) => sum + chunk.length, 0);
    while (bytes > STREAM_BACKLOG_MAX_BYTES && this.#backlog.length > 1) {
      bytes -= this.#backlog.shift()!.length;
    }
  }

  finish(): Promise<string> {
    if (this.#done) return Promise.resolve(this.#text());
    if (this.#finished) return this.#finished;
    this.#finished = new Promise((resolve) => {
      this.#settle = resolve;
    });
    this.#finishTimer = setTimeout(() => this.close(), STREAM_FINISH_TIMEOUT_MS);
    if (this.#connected) this.#sendLastFrame();
    return this.#finished;
  }

  /** Ends the stream at once; whoever waits for its text gets what there is. */
  close(): void {
    if (this.#done) return;
    this.#done = true;
    clearTimeout(this.#finishTimer);
    this.#hangUp();
    this.#settle(this.#text());
  }

  #text(): string {
    return this.#transcript.committed() + this.#transcript.partial();
  }

  #dial(): void {
    const { endpoint, tier } = this.#profile;
    const socket = connectVolcanoAsr(this.#credentials, endpoint, tier);
    this.#socket = socket;
    // A socket that was let go still reports an error, which nobody else would catch.
    const whileCurrent =
      <A extends unknown[]>(handle: (...args: A) => void) =>
      (...args: A) => {
        if (this.#socket === socket) handle(...args);
      };
    socket.on(
      'open',
      whileCurrent(() => this.#onOpen()),
    );
    socket.on(
      'message',
      whileCurrent((data, isBinary) => this.#onMessage(isBinary ? (data as Buffer) : Buffer.alloc(0))),
    );
    socket.on(
      'error',
      whileCurrent(() => this.#onBreak(CONNECTION_FAILED)),
    );
    socket.on(
      'close',
      whileCurrent(() => this.#onBreak('豆包流式识别连接被关')),
    );
  }

  #onOpen(): void {
    this.#connected = true;
    if (!this.#send(REQUEST_FRAME, '发送参数帧失败')) return;
    this.#everOpened = true;
    this.#open();
    const waiting = this.#backlog;
    this.#backlog = [];
    for (const pcm of waiting) {
      if (!this.#send(audioFrame(pcm, false), '补连后发送音频帧失败')) return;
    }
    if (this.#finished) this.#sendLastFrame();
  }

  #onMessage(bytes: Buffer): void {
    let frame: SpeechFrame;
    let result: string;
    try {
      frame = decodeFrame(bytes);
      result = framePayloadText(frame);
    } catch (error) {
      this.#fail(new Error(`豆包流式回帧解不开：${errorMessage(error)} [${hexDump(bytes, 32)}]`));
      return;
    }
    if (isSilence(frame) && this.#finished) this.close();
    else if (frame.messageType === MSG_SERVER_ERROR) {
      this.#fail(new AsrHandshakeError(errorFrameReason(frame)));
    }
    if (frame.messageType !== MSG_FULL_SERVER_RESPONSE) return;
    if (result !== '') {
      this.#transcript.read(result, this.#reconnects);
      this.#tellText();
    }
    if (frame.last) this.close();
  }

  #tellText(): void {
    const [committed, partial] = [this.#transcript.committed(), this.#transcript.partial()];
    const told = JSON.stringify([committed, partial]);
    if (told === this.#told) return;
    this.#told = told;
    this.#handlers.onText(committed, partial);
  }

  #sendLastFrame(): void {
    this.#send(audioFrame(new Uint8Array(), true), '发送结束帧失败');
  }

  #send(frame: Uint8Array, failure: string): boolean {
    try {
      this.#socket!.send(frame);
      return true;
    } catch (error) {
      this.#onBreak(`${failure}：${errorMessage(error)}`);
      return false;
    }
  }

  #onBreak(reason: string): void {
    if (!this.#everOpened) {
      this.#fail(new AsrHandshakeError(reason === CONNECTION_FAILED ? HANDSHAKE_REFUSED : reason));
    } else if (this.#reconnects > 0 || this.#finished) this.#fail(new Error(reason));
    else {
      this.#reconnects++;
      this.#hangUp();
      this.#dial();
    }
  }

  /** Before the first connection whoever opens the stream is told, later whoever listens to it. */
  #fail(error: Error): void {
    if (this.#done) return;
    this.close();
    if (this.#everOpened) this.#handlers.onDied(error.message);
    else this.#refuse(error);
  }

  #hangUp(): void {
    const socket = this.#socket;
    this.#socket = null;
    this.#connected = false;
    socket?.close();
  }
}
