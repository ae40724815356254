/** Pictures from the clipboard become files of the host and Markdown lines of a slide. */

const IMAGE_TYPES = ['image/png', 'image/jpeg', 'image/jpg', 'image/gif', 'image/webp'];

export function pastedImages(clipboard: DataTransfer | null): File[] {
  return [...(clipboard?.items ?? [])]
    .filter((item) => item.kind === 'file' && IMAGE_TYPES.includes(item.type))
    .map((item) => item.getAsFile())
    .filter((file) => file !== null);
}

/** One line for each picture that could be stored, and why the others couldn't. */
export async function storePastedImages(
  files: readonly File[],
): Promise<{ lines: string; errors: unknown[] }> {
  const lines: string[] = [];
  const errors: unknown[] = [];
  for (const file of files) {
    try {
      const bytes = new Uint8Array(await file.arrayBuffer());
      const { url } = await desktopAPI.images.savePasted(bytes, file.type);
      lines.push(`![图片](${url})`);
    } catch (error) {
      console.error('Failed to save pasted image:', error);
      errors.push(error);
    }
  }
  return { lines: lines.join('\n'), errors };
}

/**
 * Puts lines in place of a text area's selection, the caret behind them. The browser inserts them as if they had been
 * typed, so that they can be undone like any typing.
 */
export function insertOnOwnLines(area: HTMLTextAreaElement, lines: string): void {
  const { value, selectionStart, selectionEnd } = area;
  const before = value.slice(0, selectionStart);
  const after = value.slice(selectionEnd);
  const text = `${before && !before.endsWith('\n') ? '\n' : ''}${lines}${after && !after.startsWith('\n') ? '\n' : ''}`;
  area.focus();
  if (document.execCommand('insertText', false, text)) return;
  area.setRangeText(text, selectionStart, selectionEnd, 'end');
  area.dispatchEvent(new InputEvent('input', { bubbles: true }));
}
