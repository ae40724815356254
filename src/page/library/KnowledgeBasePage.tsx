import './library.css';
import { createSignal, Show } from 'solid-js';
import { createHostData } from '../ui/hostData.ts';
import { BaseDetail } from './BaseDetail.tsx';
import { BaseList } from './BaseList.tsx';

/** Outlives the page: whoever comes back finds the base that was open. */
const [openBaseId, setOpenBaseId] = createSignal<number | null>(null);

/** Documents that the AI's work rests on. */
export function KnowledgeBasePage() {
  const bases = createHostData('knowledge bases', () => desktopAPI.kb.list(), {
    say: (reason) => `知识库没有读出来：${reason}`,
  });
  const openBase = () => bases()?.find(({ id }) => id === openBaseId());

  return (
    <main class="page library-page">
      <Show
        when={openBase()}
        fallback={
          <BaseList
            bases={bases()}
            error={bases.error}
            onOpen={({ id }) => setOpenBaseId(id)}
            onChanged={bases.reload}
          />
        }
      >
        {(base) => <BaseDetail base={base()} onBack={() => setOpenBaseId(null)} onChanged={bases.reload} />}
      </Show>
    </main>
  );
}
