/**
 * Simulations and animations are pages that a model wrote, and a document can steer what it writes. They run in frames
 * without an origin; what stands ahead of everything in them also keeps them off the network.
 */
import { type Ref, Show } from 'solid-js';
import offline from './offline.js?raw';

const POLICY =
  "default-src 'none'; script-src 'unsafe-inline' 'unsafe-eval'; style-src 'unsafe-inline'; " +
  'img-src data: blob:; media-src data: blob:; font-src data:';

/** A finger that drags gives a frame no focus, by which the page outside knows that it is being used. */
const TOUCHED = "addEventListener('pointerdown', () => focus(), true)";

/** In a frame's `srcdoc` a doctype further down does no harm. */
const HEAD = `<meta http-equiv="Content-Security-Policy" content="${POLICY}"><script>${offline}${TOUCHED}</script>`;

/** With it a text makes a shadow tree, in which nothing can be watched. */
const SHADOW_TREE = /shadowrootmode/gi;

interface GeneratedFrameProps {
  html: string;
  title: string;
  class: string;
  ref?: Ref<HTMLIFrameElement>;
}

/** Another page gets another frame: in the same one it would be a step for the back button. */
export function GeneratedFrame(props: GeneratedFrameProps) {
  return (
    <Show when={HEAD + props.html.replace(SHADOW_TREE, 'data-mode')} keyed>
      {(page) => (
        <iframe
          ref={props.ref}
          class={props.class}
          sandbox="allow-scripts"
          title={props.title}
          srcdoc={page}
        />
      )}
    </Show>
  );
}
