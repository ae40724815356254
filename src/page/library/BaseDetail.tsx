import ArrowLeft from 'lucide-solid/icons/arrow-left';
import Upload from 'lucide-solid/icons/upload';
import { createSignal, Show } from 'solid-js';
import type { KbDocument, KnowledgeBase } from '../../shared/records/knowledge.ts';
import { createActions } from '../ui/actions.ts';
import { ErrorLine } from '../ui/ErrorLine.tsx';
import { createHostData } from '../ui/hostData.ts';
import { usePoll } from '../ui/poll.ts';
import { CourseBar } from './CourseBar.tsx';
import { createCourseData } from './course.ts';
import { DocumentList } from './DocumentList.tsx';
import { isBeingIndexed } from './documentLabels.ts';
import { IndexHealthBanner } from './IndexHealthBanner.tsx';
import { LessonList } from './LessonList.tsx';
import { RetrievalTestPanel } from './RetrievalTestPanel.tsx';

const REFRESH_MS = 2500;

interface BaseDetailProps {
  base: KnowledgeBase;
  onBack: () => void;
  onLearn: () => void;
  onChanged: () => Promise<void>;
}

/** One knowledge base: its documents, or a trial of what a question finds in them. */
export function BaseDetail(props: BaseDetailProps) {
  const [testShown, setTestShown] = createSignal(false);
  const documents = createHostData('documents', (kbId) => desktopAPI.kb.listDocuments(kbId), {
    of: () => props.base.id,
  });
  const course = createCourseData(() => props.base.id);
  /** The document whose lessons are unfolded. */
  const [unfolded, setUnfolded] = createSignal<number | null>(null);
  /** Reading a large book takes a minute, in which its neighbours can still be moved and deleted. */
  const indexing = createActions();
  const changes = createActions();

  const refresh = async () => {
    await Promise.all([documents.reload(), props.onChanged(), course.status.reload()]);
  };
  usePoll(REFRESH_MS, refresh, () => indexing.busy || documents()?.some(isBeingIndexed));

  const index = (what: string, work: () => Promise<unknown>) => {
    changes.clearError();
    return indexing.run(what, () => work().finally(refresh));
  };
  const upload = () =>
    index('upload documents', async () => {
      const files = (await desktopAPI.kb.openFileDialog()) ?? [];
      for (const file of files) await desktopAPI.kb.uploadDocument({ kb_id: props.base.id, ...file });
    });
  const retry = ({ id }: KbDocument) => index('retry document', () => desktopAPI.kb.retryDocument(id));
  const remove = ({ id }: KbDocument) =>
    changes.run('delete document', async () => {
      await desktopAPI.kb.deleteDocument(id);
      await refresh();
    });
  const divide = () => changes.run('divide course', course.divide);
  const reorder = (docIds: number[]) =>
    changes.run('reorder documents', async () => {
      documents.change((list) => docIds.flatMap((id) => list.find((document) => document.id === id) ?? []));
      try {
        await desktopAPI.kb.reorderDocuments({ kbId: props.base.id, docIds });
      } finally {
        await documents.reload();
      }
    });

  return (
    <>
      <button type="button" class="library-back btn btn-ghost btn-small" onClick={() => props.onBack()}>
        <ArrowLeft size={16} />
        知识库
      </button>
      <div class="library-bar">
        <h1>{props.base.name}</h1>
        <button type="button" class="btn" onClick={() => setTestShown(!testShown())}>
          {testShown() ? '返回文档' : '检索调试'}
        </button>
        <button type="button" class="btn btn-primary" disabled={indexing.busy} onClick={upload}>
          <Upload size={16} />
          {indexing.busy ? '上传中...' : '上传文档'}
        </button>
      </div>
      <ErrorLine text={indexing.error || changes.error || documents.error} />
      <IndexHealthBanner
        kbId={props.base.id}
        documents={documents() ?? []}
        indexing={indexing}
        onReindexed={refresh}
      />
      <Show when={documents()?.length ? course.status() : undefined}>
        {(status) => (
          <CourseBar
            status={status()}
            canDivide={course.canDivide()}
            onDivide={divide}
            onLearn={props.onLearn}
          />
        )}
      </Show>
      <Show when={!testShown()} fallback={<RetrievalTestPanel kbId={props.base.id} />}>
        <Show when={documents()}>
          {(list) => (
            <DocumentList
              documents={list()}
              indexing={indexing.busy}
              onRetry={retry}
              onDelete={remove}
              onReorder={reorder}
            >
              {(id) => (
                <LessonList
                  lessons={course.lessonsOf(id)}
                  canDivide={course.canDivide()}
                  open={unfolded() === id}
                  onToggle={() => setUnfolded(unfolded() === id ? null : id)}
                />
              )}
            </DocumentList>
          )}
        </Show>
      </Show>
    </>
  );
}
