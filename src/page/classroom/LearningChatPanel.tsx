import './classroom.css';
import GraduationCap from 'lucide-solid/icons/graduation-cap';
import { createEffect, createMemo, on, onCleanup, Show, untrack } from 'solid-js';
import { SidePanel } from '../panel/SidePanel.tsx';
import { lectureInCall } from '../slides/playback/lectureSpeech.ts';
import { VoiceCallBar } from '../voice/call/VoiceCallBar.tsx';
import { createVoiceCall } from '../voice/call/voiceCall.ts';
import type { Workspace } from '../workspace/workspace.ts';
import { ClassRoom } from './ClassRoom.tsx';
import { CourseTable } from './CourseTable.tsx';
import { comeBack } from './comeBack.ts';
import { createConversation } from './conversation.ts';
import { HintLine } from './HintLine.tsx';
import { useLearningSession } from './learningSession.ts';
import { makeRoom } from './makeRoom.ts';
import { isReviewOver } from './messages.ts';

const HINT_MS = 6000;

interface LearningChatPanelProps {
  ws: Workspace;
  onGenerateMap: (sourceText: string, title: string) => void;
  /** How many pixels of its edge the open panel takes from the map. */
  onInsetChange: (inset: number) => void;
}

/** The class beside the map: the courses, or one lesson with what is said in it, its source and its plan. */
export function LearningChatPanel(props: LearningChatPanelProps) {
  const { scope } = props.ws;
  const learning = useLearningSession(scope);
  const { learningState, talk, write } = learning;
  const conversation = createConversation(scope, learning);
  const call = createVoiceCall({
    agentId: () => learningState().session?.agent_id ?? null,
    greeting: () => lectureInCall(scope.playback),
    reply: conversation.answerInCall,
  });
  const isOpen = () => scope.leftPanel() === 'lesson';
  const isInClass = () => learningState().session !== null;

  comeBack(props.ws.mindmapId, learning);
  makeRoom(scope, isInClass, () => isReviewOver(talk().messages));
  createEffect(() => isInClass() || call.end());
  createEffect(() => write({ isInCall: call.active() }));
  const hint = createMemo(() => talk().hint);
  createEffect(() => {
    if (hint() === untrack(talk).failure) return;
    const timer = setTimeout(() => write({ hint: talk().failure }), HINT_MS);
    onCleanup(() => clearTimeout(timer));
  });
  // Once: whoever has ended it since does not want it back.
  const wasHeld = createMemo<boolean>((before) => before || talk().messages.length > 0, false);
  createEffect(on(wasHeld, (isHeld) => isHeld && conversation.restoreLecture()));

  return (
    <>
      <SidePanel
        name="上课"
        tabTitle="展开上课面板"
        icon={GraduationCap}
        activity="lesson"
        settingKey="panel_learning_chat"
        minW={280}
        minH={260}
        collapsed={!isOpen()}
        onInsetChange={(inset) => isOpen() && props.onInsetChange(inset)}
        onCollapsedChange={(collapsed) => scope.openLeftPanel(collapsed ? null : 'lesson')}
      >
        <Show
          when={learningState().session}
          fallback={
            <>
              <header>
                <h2>上课</h2>
              </header>
              <HintLine text={hint()} onClose={() => write({ hint: '', failure: '' })} />
              <CourseTable ws={props.ws} learning={learning} inView={isOpen() && scope.foreground()} />
            </>
          }
        >
          <ClassRoom {...props} isOpen={isOpen()} conversation={conversation} call={call} />
        </Show>
      </SidePanel>
      <Show when={call.active() && !isOpen()}>
        <div class="class-call floating">
          <VoiceCallBar call={call} />
        </div>
      </Show>
    </>
  );
}
