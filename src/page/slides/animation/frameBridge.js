/* qo-anim-bridge: runs inside an animation's frame and lets the page outside set its time. */
(() => {
  const MAX_LOOKS = 41;
  const report = (message) => window.parent.postMessage(message, '*');

  window.addEventListener('message', ({ data }) => {
    if (data?.__qo !== 'qo-anim-time' || typeof window.__qo_setTime !== 'function') return;
    try {
      window.__qo_setTime(data.t);
    } catch {
      report({ __qo: 'qo-anim-broken' });
    }
  });

  // A page may define its part only at the end of its own scripts.
  let looks = 0;
  const timer = setInterval(() => {
    looks++;
    const duration = window.__qo_duration;
    const ready = typeof window.__qo_setTime === 'function' && Number.isFinite(duration) && duration > 0;
    if (ready || looks === MAX_LOOKS) clearInterval(timer);
    if (ready) report({ __qo: 'qo-anim-ready', duration });
  }, 50);
})();
