import './library.css';
import './course.css';
import { createSignal, Show } from 'solid-js';
import type { KnowledgeBase } from '../../shared/records/knowledge.ts';
import type { Mindmap } from '../../shared/records/mindmap.ts';
import { createActions } from '../ui/actions.ts';
import { createHostData } from '../ui/hostData.ts';
import { BaseDetail } from './BaseDetail.tsx';
import { BaseList } from './BaseList.tsx';
import { StartClassDialog } from './StartClassDialog.tsx';

/** Outlives the page: whoever comes back finds the base that was open. */
const [openBaseId, setOpenBaseId] = createSignal<number | null>(null);

/** Documents that the AI's work rests on. */
export function KnowledgeBasePage(props: { onStartLearning: (map: Mindmap) => void }) {
  const bases = createHostData('knowledge bases', () => desktopAPI.kb.list(), {
    say: (reason) => `知识库没有读出来：${reason}`,
    on: [desktopAPI.onKnowledgeChanged],
  });
  /** Kept here for the list, which shows why an upload failed whose base was deleted on another device. */
  const indexing = createActions();
  const [learned, setLearned] = createSignal<KnowledgeBase | null>(null);
  const openBase = () => bases()?.find(({ id }) => id === openBaseId());

  return (
    <main class="page library-page">
      <Show
        when={openBase()}
        fallback={
          <BaseList
            bases={bases()}
            error={bases.error || indexing.error}
            onOpen={({ id }) => {
              indexing.clearError();
              setOpenBaseId(id);
            }}
            onLearn={setLearned}
            onChanged={bases.reload}
          />
        }
      >
        {(base) => (
          <BaseDetail
            base={base()}
            indexing={indexing}
            onBack={() => {
              indexing.clearError();
              setOpenBaseId(null);
            }}
            onLearn={() => setLearned(base())}
            onChanged={bases.reload}
          />
        )}
      </Show>
      <Show when={learned()}>
        {(base) => (
          <StartClassDialog
            base={base()}
            onClose={() => setLearned(null)}
            onStarted={(map) => {
              setLearned(null);
              props.onStartLearning(map);
            }}
          />
        )}
      </Show>
    </main>
  );
}
