/** What the learner can do in a class: speak, hand in a quiz, take back, and have things said again. */
import { batch } from 'solid-js';
import type { SessionMessage, TurnResult } from '../../shared/records/learning.ts';
import { lectureSpeech } from '../slides/playback/lectureSpeech.ts';
import { cleanChannelError } from '../ui/text.ts';
import type { Speech } from '../voice/call/speech.ts';
import type { WorkspaceScope } from '../workspace/scope.ts';
import type { LearningController } from './learningSession.ts';
import { isOpening, isRawTurn, isTeacherTurn, lectureOf } from './messages.ts';
import type { Said } from './turn.ts';

export function createConversation({ playback }: WorkspaceScope, learning: LearningController) {
  const { learningState, talk, tell, write, follow, reloadMessages, loading } = learning;
  const sessionId = () => learningState().session?.id ?? 0;
  const hint = (text: string) => write({ hint: text });
  let turns = 0;

  /** Sends what lies ready, with words that were typed or spoken. Gives the tutor's answer, or null when there is none. */
  async function ask(spoken?: string): Promise<SessionMessage | null> {
    playback.unlockVoice();
    if (loading() || !learningState().session) return null;
    const turn = ++turns;
    tell({ type: 'sent', turn, spoken });
    if (!talk().turn) return null;
    await learning.flushBuddyQuestions();
    const isWanted = () => talk().turn?.id === turn;
    if (isWanted()) await reloadMessages();
    tell({ type: 'ready', turn });
    if (!isWanted()) return null;
    let reason = '';
    const result = await put(talk().turn!.said).catch((error) => {
      console.error('Failed to send message:', error);
      reason = cleanChannelError(error);
      return null;
    });
    if (!result && isWanted()) await reloadMessages();
    if (!isWanted()) return null;
    batch(() => {
      if (result) learning.takeIn(result);
      tell(result ? { type: 'answered', turn, result } : { type: 'failed', turn, reason });
    });
    learning.requestBuddyQuestions();
    return result?.reply ?? null;
  }

  function put({ answer, doubts, teachMode, paper, picks }: Said): Promise<TurnResult> {
    const { messages } = talk();
    const words = {
      session_id: sessionId(),
      answer,
      teach_mode: teachMode,
      ...(doubts.length > 0 && {
        buddy_indices: doubts,
        buddy_questions: doubts.map((index) => messages[index]!.content),
      }),
    };
    if (paper === null) return desktopAPI.learning.sendMessage(words);
    const result = desktopAPI.learning.answerQuiz({ ...words, message_index: paper, picks });
    // The marks are there at once; the tutor takes a while to go through them.
    void reloadMessages();
    return result;
  }

  async function recall(index: number): Promise<void> {
    if (loading()) return;
    const isCurrent = follow();
    const chosen = talk().messages[index];
    await learning.flushBuddyQuestions();
    const messages = await reloadMessages();
    if (!isCurrent() || messages[index]?.content !== chosen?.content) return;
    playback.stop();
    try {
      // The host cuts its own list, which has more to each message than the answer to a turn tells.
      const from = index === 1 && isOpening(messages, 0) ? 0 : index;
      const session = await desktopAPI.learning.recallMessage(sessionId(), null, from);
      if (session && isCurrent()) tell({ type: 'read', messages: session.messages });
    } catch (error) {
      console.error('Failed to recall message:', error);
    }
  }

  async function repair(index: number): Promise<void> {
    const isCurrent = follow();
    try {
      const repaired = await desktopAPI.learning.repairTurnMessage(sessionId(), index);
      if (!isCurrent()) return;
      if ('error' in repaired) return hint(repaired.error);
      tell({ type: 'read', messages: talk().messages.with(index, repaired.message) });
      if (repaired.appliedNodeChanges.length > 0) learning.turnUndo.record(sessionId(), repaired.message);
    } catch (error) {
      console.error('Failed to repair turn message:', error);
      if (isCurrent()) hint('这一句没能修好，再点一次「修复」。');
    }
  }

  async function replay(index: number): Promise<void> {
    const message = talk().messages[index]!;
    if (isRawTurn(message)) {
      return hint('这一段还没有说成人话，点这条下面的「修复」，老师重说一遍就能放映。');
    }
    const { changes, text, source, script } = lectureOf(message);
    if (await playback.replay(changes, text, source, null, script)) return;
    hint('这一回合的演示内容已不在当前思维导图中（节点可能被撤销或删除），无法重播。');
  }

  const lectures = () => talk().messages.filter(isTeacherTurn).map(lectureOf);

  return {
    async send(): Promise<void> {
      const answer = await ask();
      if (answer) learning.present(answer);
    },
    recall,
    repair,
    replay,
    /** What was shown when the class was left waits at its sentence. Words alone can be read here. */
    restoreLecture(): void {
      const shown = lectures().filter(({ changes, script }) => changes.length > 0 || script?.length);
      void playback.restoreScene(shown, lectures());
    },
    async replayLesson(): Promise<void> {
      if (!(await playback.replayLesson(lectures()))) hint('这节课还没有能放映的讲解内容。');
    },

    /** The host goes on with the turn; what it brings is there the next time the class is read. */
    async cancel(): Promise<void> {
      tell({ type: 'cancelled' });
      await reloadMessages();
    },

    /** What is said in a voice call. The answer is the lecture that it brings. */
    async answerInCall(spoken: string): Promise<Speech | string> {
      const answer = await ask(spoken);
      if (!answer) throw new Error(talk().hint);
      const { changes, text, source, script } = lectureOf(answer);
      return (await playback.replay(changes, text, source, null, script)) ? lectureSpeech(playback) : '';
    },

    async endClass(): Promise<void> {
      try {
        await desktopAPI.learning.completeSession(sessionId());
        learning.resetLearningState();
        hint('下课了，这节课已记进「目标」日历；巩固卡出好就进复习页。');
      } catch (error) {
        console.error('Failed to end class:', error);
        hint('下课没记上，再点一次试试。');
      }
    },
  };
}

export type Conversation = ReturnType<typeof createConversation>;
