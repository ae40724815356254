import './qrCode.css';
import { createEffect, createSignal, on, onCleanup, Show } from 'solid-js';

export function QrCodeImage(props: { url?: string }) {
  const [svg, setSvg] = createSignal('');

  createEffect(
    on(
      () => props.url,
      (url) => {
        let stale = false;
        onCleanup(() => {
          stale = true;
        });
        setSvg('');
        if (url)
          drawQrCode(url)
            .then((drawn) => !stale && setSvg(drawn))
            .catch(() => {});
      },
    ),
  );

  return (
    <Show when={svg()}>
      <div class="web-access-qr" innerHTML={svg()} />
    </Show>
  );
}

async function drawQrCode(url: string): Promise<string> {
  const { default: generator } = await import('qrcode');
  return generator.toString(url, { type: 'svg', margin: 1, errorCorrectionLevel: 'M' });
}
