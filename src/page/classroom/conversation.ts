/** What the learner can do in a class: speak, hand in a quiz, take back, and have things said again. */
import type { SessionMessage } from '../../shared/records/learning.ts';
import { lectureSpeech } from '../slides/playback/lectureSpeech.ts';
import { cleanChannelError } from '../ui/text.ts';
import type { Speech } from '../voice/call/speech.ts';
import type { WorkspaceScope } from '../workspace/scope.ts';
import type { LearningController } from './learningSession.ts';
import { GO_ON, isOpening, isRawTurn, isTeacherTurn, lectureOf } from './messages.ts';
import type { Said, Turn } from './turn.ts';

export function createConversation({ playback, mm }: WorkspaceScope, learning: LearningController) {
  const { learningState, talk, tell, write, follow, readClass, untilAnswered, loading } = learning;
  const sessionId = () => learningState().session?.id ?? 0;
  const hint = (text: string) => write({ hint: text });
  let takenBack = '';

  /** Sends what lies ready, with words that were typed or spoken. Gives the tutor's answer, or null when there is none. */
  async function ask(spoken?: string): Promise<SessionMessage | null> {
    playback.unlockVoice();
    if (loading() || !learningState().session) return null;
    const id = String(Date.now() + Math.random());
    tell({ type: 'sent', turn: id, spoken });
    await learning.flushBuddyQuestions();
    tell({ type: 'ready', turn: id });
    const { turn } = talk();
    if (turn?.id !== id) return null;
    // Whoever goes on is through with a lecture that waits for him; after a question he comes back to it.
    const goesOn = turn.said.paper !== null || turn.said.answer === GO_ON;
    if (goesOn && !playback.isPlaying()) playback.finish();
    void put(turn);
    // It stands in the class long before the call ends, which goes on to make a quiz.
    const answer = await untilAnswered(turn);
    // Whoever takes his words back wants to send them again at once.
    if (id !== takenBack) learning.requestBuddyQuestions();
    return answer;
  }

  async function put({ id, said }: Turn): Promise<void> {
    const isCurrent = follow();
    const { id: session_id, mindmap_id } = learningState().session!;
    const { mindmap } = mm.mindmapState;
    const words = { session_id, turn_id: id, ...wordsFor(said) };
    let failure: string | undefined;
    try {
      // The class may be open beside two maps: its cards come to where the learner speaks.
      if (mindmap && mindmap.id !== mindmap_id) {
        await desktopAPI.learning.updateSessionMindmap(session_id, mindmap.id);
      }
      const { paper, picks } = said;
      const result = await (paper === null
        ? desktopAPI.learning.sendMessage(words)
        : desktopAPI.learning.answerQuiz({ ...words, message_index: paper, picks }));
      // What stands in for a lesson is not part of the class.
      if (!result.lesson) failure = result.reply?.content;
    } catch (error) {
      console.error('Failed to send message:', error);
      failure = cleanChannelError(error);
    }
    tell({ type: 'settled', turn: id, failure });
    if (isCurrent() && talk().turn?.id === id) await readClass();
  }

  function wordsFor({ answer, doubts, teachMode }: Said) {
    const { messages } = talk();
    return {
      answer,
      teach_mode: teachMode,
      ...(doubts.length > 0 && {
        buddy_indices: doubts,
        buddy_questions: doubts.map((index) => messages[index]!.content),
      }),
    };
  }

  async function recall(index: number): Promise<void> {
    if (loading()) return;
    const isCurrent = follow();
    const chosen = talk().messages[index];
    await learning.flushBuddyQuestions();
    await readClass();
    const { messages } = talk();
    if (!isCurrent() || messages[index]?.content !== chosen?.content) return;
    playback.stop();
    try {
      // The words that open a class go with the answer to them.
      const from = index === 1 && isOpening(messages, 0) ? 0 : index;
      await desktopAPI.learning.recallMessage(sessionId(), null, from);
      await readClass();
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
      await readClass();
      if (repaired.appliedNodeChanges.length > 0) learning.turnUndo.highlight(repaired.message);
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
      const { turn } = talk();
      takenBack = turn?.id ?? '';
      tell({ type: 'cancelled' });
      if (turn) await desktopAPI.learning.takeBackTurn(sessionId(), turn.id).catch(() => {});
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
        learning.leaveEnded();
        hint('下课了，这节课记为已上完。');
      } catch (error) {
        console.error('Failed to end class:', error);
        hint('下课没记上，再点一次试试。');
      }
    },
  };
}

export type Conversation = ReturnType<typeof createConversation>;
