import { createSignal, onMount, Show } from 'solid-js';
import type { UpdateStatus } from '../../shared/records/builtin.ts';
import { cleanChannelError } from '../ui/text.ts';
import { Figure } from './Figure.tsx';

/** The running version, the newest one and the way to its download. */
export function UpdatePanel() {
  const [status, setStatus] = createSignal<UpdateStatus>();
  const [error, setError] = createSignal('');

  const fail = (what: string, cause: unknown) => {
    console.error(what, cause);
    setError(cleanChannelError(cause));
  };
  const check = async (force?: boolean) => {
    const before = status()!;
    setStatus({ ...before, checking: true });
    try {
      setStatus(await desktopAPI.update.check(force));
      setError('');
    } catch (cause) {
      setStatus(before);
      throw cause;
    }
  };

  const checkNow = () => check(true).catch((cause) => fail('Failed to check for updates:', cause));
  const download = async () => {
    try {
      const opened = await desktopAPI.update.openDownload();
      if (!opened) setError('还没问到可下载的版本，先点「检查更新」。');
    } catch (cause) {
      fail('Failed to open the download page:', cause);
    }
  };
  onMount(async () => {
    try {
      const current = await desktopAPI.update.status();
      setStatus(current);
      if (current.supported) await check();
    } catch (cause) {
      fail('Failed to check the app version:', cause);
    }
  });

  return (
    <Show when={status()?.supported && status()}>
      {(current) => (
        <section class="settings-card sheet">
          <div class="settings-strip">
            <Figure label="当前版本" value={current().current_version || '—'} />
            <div class="settings-buttons">
              <button type="button" class="btn" onClick={checkNow}>
                {current().checking ? '正在检查…' : '检查更新'}
              </button>
              <Show when={current().has_update}>
                <button type="button" class="btn btn-primary" onClick={download}>
                  去下载
                </button>
              </Show>
            </div>
          </div>
          <Show when={current().has_update && current().latest}>
            {(latest) => (
              <div class="well">
                <h3>新版本 {latest().version}</h3>
                <Show when={current().below_minimum}>
                  <p class="error-line">这个版本太旧了，请下载新版本</p>
                </Show>
                <Show when={latest().notes}>
                  <p class="update-notes">{latest().notes}</p>
                </Show>
              </div>
            )}
          </Show>
          <Show when={!current().has_update && !current().checking && !current().error}>
            <p>{current().latest ? '已经是最新版本' : '暂时没有可下载的新版本，稍后再点「检查更新」'}</p>
          </Show>
          <Show when={error() || current().error}>
            <p class="error-line">{error() || current().error}</p>
          </Show>
        </section>
      )}
    </Show>
  );
}
