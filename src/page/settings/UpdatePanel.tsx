/*
 * Shows the running version and lets the user look for a newer one and go to its download. One
 * status value feeds the whole panel: it is fetched first, and each check puts its answer in the
 * same place, so the version, the notes and the buttons change together. Checking and downloading
 * run as separate actions, each with its own error, and a single line at the bottom shows the
 * first error there is. Nothing is drawn until the status says that updates are supported.
 */
import { createEffect, on, Show } from 'solid-js';
import { createActions } from '../ui/actions.ts';
import { ErrorLine } from '../ui/ErrorLine.tsx';
import { createHostData } from '../ui/hostData.ts';
import { Readings } from '../ui/Readings.tsx';

/** The running version, the newest one and the way to its download. */
export function UpdatePanel() {
  const status = createHostData('app version', () => desktopAPI.update.status());
  const checks = createActions();
  const downloads = createActions();

  // The download error comes first in the error line, so one left over from before would hide how
  // this check went. The button passes true for force; the effect below passes nothing.
  const check = (force?: boolean) => {
    downloads.clearError();
    return checks.run('check for updates', async () => {
      const next = await desktopAPI.update.check(force);
      status.change(() => next);
    });
  };
  const download = () =>
    downloads.run('open the download page', async () => {
      // A refusal arrives as a falsy answer and not as an exception. Throwing here sends it down
      // the same path as a failed call, so it ends up in the error line.
      const opened = await desktopAPI.update.openDownload();
      if (!opened) throw new Error('还没问到可下载的版本，先点「检查更新」。');
    });
  const isSupported = () => status()?.supported;
  // The first check starts without a click once support is known. What check reads is not tracked,
  // because on runs its callback outside tracking.
  createEffect(on(isSupported, (supported) => supported && void check()));

  return (
    <Show when={isSupported() && status()}>
      {(current) => (
        <section class="settings-card sheet">
          <div class="settings-strip">
            <Readings of={[['当前版本', current().current_version || '—']]} />
            <div class="settings-buttons">
              <button type="button" class="btn" onClick={() => check(true)}>
                {checks.busy ? '正在检查…' : '检查更新'}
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
          <Show when={!current().has_update && !checks.busy && !current().error}>
            <p>{current().latest ? '已经是最新版本' : '暂时没有可下载的新版本，稍后再点「检查更新」'}</p>
          </Show>
          <ErrorLine text={downloads.error || checks.error || current().error} />
        </section>
      )}
    </Show>
  );
}
