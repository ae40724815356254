/**
 * Does something that makes other parts of the page taller or lower, above all those before it. What was clicked stays under
 * the pointer, so that the next click hits what it is meant for.
 */
export async function keepInPlace(clicked: HTMLElement, change: () => Promise<void>): Promise<void> {
  const page = clicked.closest<HTMLElement>('.page')!;
  const { top } = clicked.getBoundingClientRect();
  const follow = () => {
    page.scrollTop += clicked.getBoundingClientRect().top - top;
  };
  const sizes = new ResizeObserver(follow);
  for (const part of page.querySelectorAll('section, header')) sizes.observe(part);
  try {
    await change();
    follow();
  } finally {
    sizes.disconnect();
  }
}
