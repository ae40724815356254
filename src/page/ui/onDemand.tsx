import { type Component, ErrorBoundary, lazy } from 'solid-js';

/** A screen whose code is loaded when it is first shown. By then the connection may be gone, or the program updated. */
export function onDemand<P extends object>(load: () => Promise<Component<P>>): Component<P> {
  const Screen = lazy(async () => ({ default: await load() }));
  return (props) => (
    <ErrorBoundary
      fallback={(error) => {
        console.error('Failed to show a screen:', error);
        return <p class="empty-state">这里没能显示出来，刷新页面再试一次。</p>;
      }}
    >
      <Screen {...props} />
    </ErrorBoundary>
  );
}
