import { createSignal, For, Match, Show, Switch } from 'solid-js';
import { findRoom, MATERIAL_MAX_CHARS, MATERIALS_MAX_TOTAL_CHARS } from '../../shared/materialRoom.ts';
import type { ReviewMaterial } from '../../shared/records/reviewQuestion.ts';
import { createActions } from '../ui/actions.ts';
import { Chip } from '../ui/Chip.tsx';
import { draftOf } from '../ui/draft.ts';
import { ErrorLine } from '../ui/ErrorLine.tsx';
import type { Questions } from './questions.ts';

/** Texts that go along with the next question, and the ways to add one. */
export function QuestionMaterials(props: { questions: Questions; isAdding: boolean; onAdded: () => void }) {
  const { pending, setPending, attached, reloadMaterials } = props.questions;
  const [isPasting, setPasting] = createSignal(false);
  const [title, setTitle] = createSignal('');
  const { text, write: setText } = draftOf('review/material');
  const reading = createActions();
  const changes = createActions();

  const add = (...materials: ReviewMaterial[]) => {
    setPending([...pending(), ...materials]);
    props.onAdded();
  };
  const closeForm = () => {
    setPasting(false);
    setTitle('');
    setText('');
    changes.clearError();
  };
  const paste = () =>
    changes.run(
      'add a pasted text',
      () => {
        if (!text().trim()) throw new Error('先把要补充的内容粘贴进来');
        add({ kind: 'pasted', title: title().trim() || '粘贴的文本', text: text().trim() });
        closeForm();
      },
      (reason) => reason,
    );
  const attach = () =>
    reading.run(
      'read a material',
      async () => {
        const files = (await desktopAPI.kb.openFileDialog()) ?? [];
        if (files.length === 0) return;
        const read = await Promise.allSettled(
          files.map(async ({ filepath, filename, file_type }) => {
            const { text } = await desktopAPI.review.readMaterial({ filepath, file_type });
            return { kind: 'file' as const, title: filename, text };
          }),
        );
        const texts = read.flatMap((each) => (each.status === 'fulfilled' ? each.value : []));
        if (texts.length === 0) throw new Error('这份文档里没有可读取的文字，改用粘贴文本试试');
        add(...texts);
      },
      (reason) => reason || '这份文档没能读出来，请换个格式或改用粘贴文本',
    );
  const detach = (id: number) =>
    changes.run(
      'remove a material',
      async () => {
        await desktopAPI.review.removeMaterial(id);
        await reloadMaterials();
      },
      () => '这份材料没撤掉，请重试',
    );

  /** New ones first: so the host takes them. */
  const carried = () => [
    ...pending().map(({ title, text }) => ({ title, chars: text.length })),
    ...attached(),
  ];

  return (
    <>
      <Show when={pending().length + attached().length > 0}>
        <div class="question-materials">
          <For each={pending()}>
            {(material) => (
              <Chip
                title={material.title}
                removeLabel="这次不带了"
                onRemove={() => setPending(pending().filter((each) => each !== material))}
              >
                {materialLabel(material.title, material.text.length)}
              </Chip>
            )}
          </For>
          <For each={attached()}>
            {({ id, title, chars }) => (
              <Chip title={title} removeLabel="这个对象后面的提问不再带它" onRemove={() => detach(id)}>
                {materialLabel(title, chars)}
              </Chip>
            )}
          </For>
        </div>
        <Show when={roomNote(carried())}>{(note) => <p class="question-hint">{note()}</p>}</Show>
      </Show>
      <Show when={props.isAdding}>
        <Switch
          fallback={
            <div class="question-materials">
              <button type="button" class="btn btn-small" onClick={() => setPasting(true)}>
                粘贴一段文本
              </button>
              <button type="button" class="btn btn-small" onClick={attach}>
                上传一份文档
              </button>
            </div>
          }
        >
          <Match when={isPasting()}>
            <div class="question-paste">
              <input
                class="form-input"
                placeholder="这段材料叫什么，可不填"
                value={title()}
                onInput={(event) => setTitle(event.currentTarget.value)}
              />
              <textarea
                class="form-input"
                rows={6}
                placeholder="把资料粘进来，提问时 AI 照着它回答"
                value={text()}
                onInput={(event) => setText(event.currentTarget.value)}
              />
              <div class="question-materials">
                <button type="button" class="btn btn-small btn-primary" onClick={paste}>
                  带上
                </button>
                <button type="button" class="btn btn-small btn-ghost" onClick={closeForm}>
                  取消
                </button>
              </div>
            </div>
          </Match>
          <Match when={reading.busy}>
            <p role="status">正在读这份文档…</p>
          </Match>
        </Switch>
      </Show>
      <ErrorLine text={reading.error || changes.error} />
    </>
  );
}

/** Tells which texts a question carries only in part, or not at all. */
function roomNote(materials: readonly { title: string; chars: number }[]): string {
  const hasRoom = findRoom(materials.map(({ chars }) => chars));
  const leftOut = materials.filter((_, index) => !hasRoom[index]);
  const cut = materials.filter(({ chars }, index) => hasRoom[index] && chars >= MATERIAL_MAX_CHARS);
  const titles = (some: typeof leftOut) => some.map(({ title }) => `「${title}」`).join('');
  return [
    cut.length > 0 && `${titles(cut)}只带前 ${MATERIAL_MAX_CHARS / 10_000} 万字。`,
    leftOut.length > 0 &&
      `材料合计最多带 ${MATERIALS_MAX_TOTAL_CHARS / 10_000} 万字，这一问带不上${titles(leftOut)}。`,
  ]
    .filter(Boolean)
    .join('');
}

export function materialLabel(title: string, chars: number): string {
  return `${title} · ${chars < 10_000 ? `${chars} 字` : `${(chars / 10_000).toFixed(1)} 万字`}`;
}
