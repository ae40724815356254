/**
 * Does something that makes other parts of the page taller or lower, above all those before it. What was clicked stays under
 * the pointer, so that the next click hits what it is meant for.
 */
export async function keepInPlace(clicked: HTMLElement, change: () => Promise<void>): Promise<void> {
  const page = clicked.closest<HTMLElement>('.page')!;
  const part = clicked.closest('section')!;
  const column = part.parentElement!;
  const { top } = clicked.getBoundingClientRect();
  const moved = () => clicked.getBoundingClientRect().top - top;
  const follow = () => {
    page.scrollTop += moved();
    const rest = moved();
    if (Math.abs(rest) < 1 || !part.matches(':hover')) return;
    // Where the page can't scroll, the whole column moves, until the pointer has left this part of it.
    const place = (Number.parseFloat(column.style.top) || 0) - rest;
    Object.assign(column.style, { top: `${place}px`, transition: 'none' });
    part.onmouseleave = () => column.removeAttribute('style');
  };
  const sizes = new ResizeObserver(follow);
  for (const each of page.querySelectorAll('section, header')) sizes.observe(each);
  try {
    await change();
    follow();
  } finally {
    sizes.disconnect();
  }
}
