import './lanAccess.css';
import { createSignal, For, type JSX, Show } from 'solid-js';
import type { WebAccessInfo } from '../../shared/records/system.ts';
import { copyText } from '../ui/clipboard.ts';
import { QrCodeImage } from '../ui/QrCodeImage.tsx';

const COPIED_SHOWN_MS = 1500;

export interface LanAddresses {
  http: string[];
  https: string[];
  /** Where the Android app can be downloaded. */
  apk: string | null;
  /** Why no other device can open the page now, or empty. */
  obstacle: string;
}

export async function readLanAddresses(): Promise<LanAddresses> {
  const info: Partial<WebAccessInfo> = await desktopAPI.web.getAccessInfo().catch(() => ({}));
  const http = info.urls?.length ? info.urls : ownAddress();
  const https = info.httpsUrls ?? [];
  const isOpen = http.length + https.length > 0;
  return { http, https, apk: info.apkUrl ?? null, obstacle: isOpen ? '' : explain(info) };
}

/** This browser's own way, unless it is one that only this computer has. */
function ownAddress(): string[] {
  return /(^|\.)localhost$|^127\.|^\[::1\]$/.test(location.hostname) ? [] : [location.origin];
}

function explain({ enabled, port }: Partial<WebAccessInfo>): string {
  if (enabled === undefined) return '没有读到地址，关上这里再打开一次。';
  if (enabled) return '这台电脑现在没有连上局域网，连上之后再打开这里。';
  return `端口 ${port} 被别的程序占用了，手机和平板暂时打不开。关掉那个程序，再重新启动 Quorvantile。`;
}

/** How phones and tablets of the same network open the page. One QR code is shown at a time. */
export function LanAccessPanel(props: { addresses: LanAddresses }) {
  const [qrAddress, setQrAddress] = createSignal(props.addresses.http[0] ?? props.addresses.https[0]);
  const [copied, setCopied] = createSignal<string>();

  const copy = async (url: string) => {
    if (!(await copyText(url))) return;
    setCopied(url);
    setTimeout(() => setCopied((current) => (current === url ? undefined : current)), COPIED_SHOWN_MS);
  };
  const qrOf = (url: string) => ({
    url,
    shown: qrAddress() === url,
    onToggle: () => setQrAddress((current) => (current === url ? undefined : url)),
  });
  const addressList = (urls: string[], hint: string) => (
    <For each={urls}>
      {(url) => (
        <AccessItem {...qrOf(url)} hint={hint}>
          <button type="button" class="btn btn-small" onClick={() => copy(url)}>
            {copied() === url ? '已复制' : '复制'}
          </button>
        </AccessItem>
      )}
    </For>
  );

  return (
    <section class="web-access-panel floating" aria-label="局域网访问">
      <h2>局域网访问</h2>
      <p class="web-access-hint">
        {props.addresses.obstacle || '同一网络下的手机 / 平板，用相机扫下面的码即可打开。'}
      </p>
      {addressList(
        props.addresses.http,
        'iPhone 在 Safari 的分享里选「添加到主屏幕」，之后从桌面点开就是全屏。',
      )}
      <Show when={props.addresses.https.length > 0}>
        <div class="web-access-block">
          <h3>手机打电话用这个地址</h3>
          <p class="web-access-hint">
            {
              '扫下面的码打开，第一次会提示「连接不安全」，点「高级 → 继续前往」； 进去后在随聊或回想里按「打电话」，浏览器问麦克风权限时点允许。'
            }
          </p>
          {addressList(
            props.addresses.https,
            props.addresses.http.length > 0 ? '打字聊天不用这条：扫上面那张码就够。' : '',
          )}
        </div>
      </Show>
      <Show when={props.addresses.apk}>
        {(apk) => (
          <div class="web-access-block">
            <AccessItem
              {...qrOf(apk())}
              label="安卓：装成独立应用"
              hint="扫这个码下载安装，装完打开它，列表里点这台电脑的名字就进入。"
            >
              <a class="btn btn-small" href={apk()} target="_blank" rel="noreferrer">
                下载
              </a>
            </AccessItem>
          </div>
        )}
      </Show>
    </section>
  );
}

interface AccessItemProps {
  url: string;
  /** In place of the address. */
  label?: string;
  /** Told beside the QR code. */
  hint: string;
  shown: boolean;
  onToggle: () => void;
  children: JSX.Element;
}

function AccessItem(props: AccessItemProps) {
  return (
    <div class="web-access-item">
      <div class="web-access-line">
        <Show
          when={props.label}
          fallback={
            <span class="web-access-url" title={props.url}>
              {props.url}
            </span>
          }
        >
          <strong>{props.label}</strong>
        </Show>
        <button type="button" class="btn btn-small" onClick={() => props.onToggle()}>
          {props.shown ? '收起' : '扫码'}
        </button>
        {props.children}
      </div>
      <Show when={props.shown}>
        <QrCodeImage url={props.url} />
        <p class="web-access-hint">{props.hint}</p>
      </Show>
    </div>
  );
}
