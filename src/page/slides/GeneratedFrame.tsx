/**
 * Simulations and animations are pages that a model wrote, and a document can steer what it writes. They run in frames
 * without an origin; what stands ahead of everything in them also keeps them off the network.
 */
import type { Ref } from 'solid-js';

const POLICY =
  "default-src 'none'; script-src 'unsafe-inline' 'unsafe-eval'; style-src 'unsafe-inline'; " +
  'img-src data: blob:; media-src data: blob:; font-src data:';

/** Calls between browsers know no policy. A frame within the frame would have them again. */
const NO_CALLS = `<script>
delete window.RTCPeerConnection;
delete window.webkitRTCPeerConnection;
new MutationObserver(() => {
  for (const frame of document.querySelectorAll('iframe, frame, object, embed')) frame.remove();
}).observe(document, { childList: true, subtree: true });
</script>`;

/** In a frame's `srcdoc` a doctype further down does no harm. */
const HEAD = `<meta http-equiv="Content-Security-Policy" content="${POLICY}">${NO_CALLS}`;

interface GeneratedFrameProps {
  html: string;
  title: string;
  class: string;
  ref?: Ref<HTMLIFrameElement>;
}

export function GeneratedFrame(props: GeneratedFrameProps) {
  return (
    <iframe
      ref={props.ref}
      class={props.class}
      sandbox="allow-scripts"
      title={props.title}
      srcdoc={HEAD + props.html}
    />
  );
}
