/** Dictation into a text box: what is said appears in its draft, unsent. `toggle` belongs to the microphone button. */
import { createEffect, createSignal, onCleanup } from 'solid-js';
import { latest } from '../ui/latest.ts';
import { cleanChannelError } from '../ui/text.ts';
import { beginDictation } from './dictating.ts';
import { countAudioInputs, micFailureText, openMicrophoneCapture } from './microphone.ts';
import { stopNarrationAudio } from './narrationAudio.ts';
import { createDictation, type Draft } from './recognizedText.ts';
import { recognizeSpeech } from './recognizeSpeech.ts';

interface TextBox extends Draft {
  focusInput?: () => void;
}

export function useVoiceInput(box: TextBox) {
  const [phase, setPhase] = createSignal<'idle' | 'starting' | 'recording' | 'listening'>('idle');
  const [error, setError] = createSignal('');
  const attempt = latest();
  let stopRecording = () => {};
  let dropRecording = () => {};

  createEffect(() => {
    if (phase() === 'starting' || phase() === 'recording') onCleanup(beginDictation());
  });

  async function start(): Promise<void> {
    const isWanted = attempt.begin();
    setPhase('starting');
    setError('');
    stopNarrationAudio();
    const complaint = await record(isWanted).catch(cleanChannelError);
    if (!isWanted()) return;
    setPhase('idle');
    setError(complaint);
    box.focusInput?.();
  }

  /** Answers what went wrong, if anything did. */
  async function record(isWanted: () => boolean): Promise<string> {
    // Empty sound asks no service, and fails at once without the keys for one.
    await desktopAPI.asr.transcribe(new Uint8Array());
    const capture = await openMicrophoneCapture({ echoCancellation: true });
    if (!isWanted()) {
      capture.stop();
      return '';
    }
    const write = createDictation(box);
    let text = '';
    let missed = 0;
    const recognition = recognizeSpeech(capture, {
      onText(committed, partial) {
        text = committed + partial;
        write(text);
        if (text) setError('');
      },
      onMissed(cause) {
        missed++;
        // Nobody should have to speak to the end to be told.
        if (cause) setError(cleanChannelError(cause));
      },
    });
    stopRecording = capture.stop;
    dropRecording = () => {
      recognition.close();
      capture.stop();
    };

    setPhase('recording');
    box.focusInput?.();
    await capture.halted;
    if (!isWanted()) return '';
    setPhase('listening');
    await recognition.finish();
    if (!capture.heard()) return micFailureText(await countAudioInputs(), capture.frames());
    if (!text) return error() || '这句没认出来。离麦克风近一点再说一遍，或者打字。';
    return missed > 0 ? `有 ${missed} 句没进框。再说一遍那几句，或者打字补上。` : '';
  }

  /** Ends at once, without what is still being recognised. */
  function finish(): void {
    attempt.end();
    dropRecording();
    setPhase('idle');
  }
  onCleanup(finish);

  return {
    recording: () => phase() === 'recording',
    /** What was said is being recognised. */
    listening: () => phase() === 'listening',
    error,
    toggle(): void {
      if (phase() === 'idle') void start();
      else if (phase() === 'recording') stopRecording();
    },
    finish,
  };
}
