/*
 * Turns a value into nested rows: each value becomes a leaf or a branch, and a branch goes through
 * its entries in the same way. A key travels down with its value and is null only at the root,
 * which therefore shows no name. Each branch keeps its own folded state. While it is folded its
 * children do not exist, so unfolding builds them anew and inner branches begin again from their
 * default.
 */
import { createSignal, For, Show } from 'solid-js';

/** A branch with more entries starts folded. */
const JSON_AUTO_EXPAND_MAX = 20;

/** A JSON value as a tree whose branches fold. */
export function JsonViewer(props: { value: unknown }) {
  return (
    <div class="json-viewer">
      <JsonValueNode keyName={null} value={props.value} isLast />
    </div>
  );
}

interface JsonRowProps {
  keyName: string | null;
  value: unknown;
}

function JsonValueNode(props: JsonRowProps & { isLast: boolean }) {
  // typeof null is 'object' too, so without the second test null would reach Object.entries, which
  // throws on it.
  return typeof props.value === 'object' && props.value !== null ? (
    <JsonBranchRow keyName={props.keyName} value={props.value} isLast={props.isLast} />
  ) : (
    <JsonLeafRow keyName={props.keyName} value={props.value} />
  );
}

function JsonLeafRow(props: JsonRowProps) {
  return (
    <div class="json-line">
      <JsonKey name={props.keyName} />
      <span class={leafClass(props.value)}>{JSON.stringify(props.value)}</span>
    </div>
  );
}

function JsonBranchRow(props: { keyName: string | null; value: object; isLast: boolean }) {
  const entries = Object.entries(props.value);
  // A string destructures into its characters: '[]' gives '[' to open and ']' to close.
  const [open, close] = Array.isArray(props.value) ? '[]' : '{}';
  // Only direct entries count: 20 start open and 21 start folded, however much lies deeper.
  const [expanded, setExpanded] = createSignal(entries.length <= JSON_AUTO_EXPAND_MAX);

  return (
    <div class="json-branch">
      <button
        type="button"
        class="json-line json-toggle"
        aria-expanded={expanded()}
        onClick={() => setExpanded(!expanded())}
      >
        <span class="json-caret">{expanded() ? '▾' : '▸'}</span>
        <JsonKey name={props.keyName} />
        <Show
          when={expanded()}
          fallback={<span class="json-preview">{`${open}…${close} ${jsonCountPreview(props.value)}`}</span>}
        >
          <span class="json-brace">{open}</span>
        </Show>
      </button>
      <Show when={expanded()}>
        <div class="json-children">
          <For each={entries}>
            {([key, value], index) => (
              <JsonValueNode keyName={key} value={value} isLast={index() === entries.length - 1} />
            )}
          </For>
        </div>
        <div class="json-line json-brace">{props.isLast ? close : `${close},`}</div>
      </Show>
    </div>
  );
}

/**
 * Array indexes come as strings from Object.entries, so the first item is named "0". Stringifying
 * also escapes quotes within a name.
 */
function JsonKey(props: { name: string | null }) {
  return (
    <Show when={props.name !== null}>
      <span class="json-key">{`${JSON.stringify(props.name)}: `}</span>
    </Show>
  );
}

function jsonCountPreview(value: object): string {
  const count = Object.keys(value).length;
  return Array.isArray(value) ? `[ ${count} ]` : `{ ${count} }`;
}

/**
 * Null goes first because typeof would call it an object; what passes all the tests is styled as a
 * string.
 */
function leafClass(value: unknown): string {
  if (value === null) return 'json-null';
  if (typeof value === 'boolean') return 'json-bool';
  return typeof value === 'number' ? 'json-number' : 'json-string';
}
