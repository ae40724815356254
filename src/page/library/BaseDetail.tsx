import ArrowLeft from 'lucide-solid/icons/arrow-left';
import Upload from 'lucide-solid/icons/upload';
import { createSignal, Show } from 'solid-js';
import type { KbDocument, KnowledgeBase } from '../../shared/records/knowledge.ts';
import type { PickedFile } from '../../shared/records/system.ts';
import { type Actions, createActions } from '../ui/actions.ts';
import { closeOnBack } from '../ui/backButton.ts';
import { ErrorLine } from '../ui/ErrorLine.tsx';
import { createHostData } from '../ui/hostData.ts';
import { usePoll } from '../ui/poll.ts';
import { CourseBar } from './CourseBar.tsx';
import { createCourseData } from './course.ts';
import { DocumentList } from './DocumentList.tsx';
import { describeFailedUpload, isBeingIndexed } from './documentLabels.ts';
import { IndexHealthBanner } from './IndexHealthBanner.tsx';
import { LessonList } from './LessonList.tsx';
import { RetrievalTestPanel } from './RetrievalTestPanel.tsx';

const REFRESH_MS = 2500;

interface BaseDetailProps {
  base: KnowledgeBase;
  /** Reading a large book takes a minute, in which its neighbours can still be moved and deleted. */
  indexing: Actions;
  onBack: () => void;
  onLearn: () => void;
  onChanged: () => Promise<void>;
}

/** One knowledge base: its documents, or a trial of what a question finds in them. */
export function BaseDetail(props: BaseDetailProps) {
  const [testShown, setTestShown] = createSignal(false);
  const documents = createHostData('documents', (kbId) => desktopAPI.kb.listDocuments(kbId), {
    of: () => props.base.id,
    on: [desktopAPI.onKnowledgeChanged],
  });
  const course = createCourseData(() => props.base.id);
  /** The document whose lessons are unfolded. */
  const [unfolded, setUnfolded] = createSignal<number | null>(null);
  const changes = createActions();

  closeOnBack(() => props.onBack());

  const refresh = async () => {
    await Promise.all([documents.reload(), props.onChanged(), course.status.reload()]);
  };
  usePoll(REFRESH_MS, refresh, () => props.indexing.busy || documents()?.some(isBeingIndexed));

  const index = (what: string, work: () => Promise<unknown>, say?: (reason: string) => string) => {
    changes.clearError();
    return props.indexing.run(what, () => work().finally(refresh), say);
  };
  const upload = () => {
    const kb_id = props.base.id;
    let left: PickedFile[] = [];
    return index(
      'upload documents',
      async () => {
        left = (await desktopAPI.kb.openFileDialog()) ?? [];
        for (const file of [...left]) {
          await desktopAPI.kb.uploadDocument({ kb_id, ...file });
          left.shift();
        }
      },
      (reason) => describeFailedUpload(reason, left),
    );
  };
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
        await desktopAPI.kb.reorderDocuments(props.base.id, docIds);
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
        <button type="button" class="btn btn-primary" disabled={props.indexing.busy} onClick={upload}>
          <Upload size={16} />
          {props.indexing.busy ? '上传中...' : '上传文档'}
        </button>
      </div>
      <ErrorLine text={props.indexing.error || changes.error || documents.error} />
      <IndexHealthBanner
        kbId={props.base.id}
        documents={documents() ?? []}
        indexing={props.indexing}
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
              indexing={props.indexing.busy}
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
