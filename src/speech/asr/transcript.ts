/** Puts a text together from the results of a recognition, each of which tells anew what was said so far. */
import { asText, isRecord } from '../../shared/looseValues.ts';

interface Transcript {
  /** Takes a result as it came; `connection` counts the connections, whose times all start at zero. */
  read: (result: string, connection: number) => void;
  /** What stays as it is. */
  committed: () => string;
  /** What may still change. */
  partial: () => string;
}

export function createTranscript(): Transcript {
  /** Utterances that are final, by connection and time. */
  const finals = new Map<string, string>();
  let interim = '';
  let sawUtterances = false;
  /** From results without utterances. */
  let fullText = '';

  const readUtterances = (utterances: unknown[], connection: number) => {
    utterances.forEach((utterance, position) => {
      const { text, definite, start_time, begin_time } = isRecord(utterance) ? utterance : {};
      const time = [start_time, begin_time].find((value) => typeof value === 'number') ?? position;
      if (definite === true) {
        if (asText(text) !== '') finals.set(`${connection}:${time}`, asText(text));
        interim = '';
      } else if (asText(text) !== '') interim = asText(text);
    });
  };

  return {
    read: (result, connection) => {
      const answer = parsedAnswer(result);
      if (answer === null) {
        fullText = result;
        return;
      }
      const { utterances, text } = isRecord(answer.result) ? answer.result : {};
      if (Array.isArray(utterances) && utterances.length > 0) {
        sawUtterances = true;
        readUtterances(utterances, connection);
      } else fullText = [text, answer.text].find((value) => typeof value === 'string') ?? fullText;
    },
    committed: () => (sawUtterances ? [...finals.values()].join('') : ''),
    partial: () => (sawUtterances ? interim : fullText),
  };
}

/** Null when it is no JSON. */
function parsedAnswer(result: string): Record<string, unknown> | null {
  let answer: unknown;
  try {
    answer = JSON.parse(result);
  } catch {
    return null;
  }
  if (!isRecord(answer)) return {};
  return isRecord(answer.payload_msg) ? answer.payload_msg : answer;
}
