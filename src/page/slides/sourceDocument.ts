/** Opens the document that a card was made from, on the computer where it lies. */
export function openSourceDocument(path: string): void {
  desktopAPI.kb.openFile(path).catch((error) => console.error('Failed to open source file:', error));
}
