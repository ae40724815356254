import X from 'lucide-solid/icons/x';
import { type Component, createResource, ErrorBoundary, Show } from 'solid-js';
import { lookForHost } from '../../bridge/line.ts';
import { IconButton } from './IconButton.tsx';

/** By then the first picture is there, also over a slow connection. */
const QUIET_FETCH_MS = 5000;

type FetchCode<P extends object> = () => Promise<Component<P>>;

/**
 * A screen whose code is no part of the first one's. It is fetched quietly afterwards, or when the screen is first shown;
 * by then the connection may be gone or the program updated, and the next opening tries again.
 */
export function onDemand<P extends object>(load: FetchCode<P>): Component<P> {
  let fetched: Promise<Component<P>> | undefined;
  const fetchCode: FetchCode<P> = () => {
    fetched ??= load().catch((error) => {
      fetched = undefined;
      throw error;
    });
    return fetched;
  };
  fetchQuietly(fetchCode);

  return (props) => {
    const [code, { refetch }] = createResource(fetchCode);
    const fallback = (error: unknown, reset: () => void) => {
      console.error('Failed to show a screen:', error);
      const tryAgain = async () => {
        await refetch();
        // An update of the program has taken this page's code away: a new page knows the new one.
        if (code.error) {
          await lookForHost().then(
            () => location.reload(),
            () => {},
          );
        }
        reset();
      };
      return <NotShown onRetry={tryAgain} onClose={(props as { onClose?: () => void }).onClose} />;
    };
    return (
      <ErrorBoundary fallback={fallback}>
        <Show when={code()} keyed>
          {(Screen) => <Screen {...props} />}
        </Show>
      </ErrorBoundary>
    );
  };
}

function NotShown(props: { onRetry: () => void; onClose?: () => void }) {
  return (
    <div class="empty-state not-shown" role="alert">
      这里没能显示出来，再试一次；还是不行就刷新页面。
      <button type="button" class="btn btn-small" onClick={() => props.onRetry()}>
        再试一次
      </button>
      <Show when={props.onClose}>
        {(close) => (
          <IconButton label="关闭" onClick={close()}>
            <X size={16} />
          </IconButton>
        )}
      </Show>
    </div>
  );
}

const waiting: (() => Promise<unknown>)[] = [];

function fetchQuietly(fetchCode: () => Promise<unknown>): void {
  if (document.readyState === 'complete') return;
  if (waiting.push(fetchCode) > 1) return;
  window.addEventListener('load', () =>
    setTimeout(async () => {
      for (const next of waiting) await next().catch(() => {});
    }, QUIET_FETCH_MS),
  );
}
