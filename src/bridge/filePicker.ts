import { DOCUMENT_TYPES } from '../shared/records/knowledge.ts';
import type { PickedFile } from '../shared/records/system.ts';

const ACCEPTED_FILES = DOCUMENT_TYPES.map((type) => `.${type}`).join();
/** A phone may fetch a file from a cloud first. Only browsers from before 2023 don't say that nothing was chosen. */
const CANCEL_DELAY_MS = 20_000;

/** Lets the user choose documents and uploads them; null when none was chosen. One that doesn't arrive fails them all. */
export function pickAndUploadFiles(): Promise<PickedFile[] | null> {
  const input = document.createElement('input');
  input.type = 'file';
  input.multiple = true;
  input.accept = ACCEPTED_FILES;
  input.style.display = 'none';
  document.body.append(input);

  return new Promise<File[]>((resolve) => {
    const onFocus = () => setTimeout(() => resolve([]), CANCEL_DELAY_MS);
    window.addEventListener('focus', onFocus, { once: true });
    input.addEventListener('change', () => resolve([...(input.files ?? [])]));
    input.addEventListener('cancel', () => resolve([]));
    input.click();
  }).then((files) => {
    input.remove();
    return files.length > 0 ? uploadFiles(files) : null;
  });
}

async function uploadFiles(files: File[]): Promise<PickedFile[]> {
  const picked: PickedFile[] = [];
  for (const file of files) {
    const answer = await uploadFile(file.name, file).catch(() => ({ error: '连接断了' }));
    if ('error' in answer) throw new Error(`「${file.name}」没传上来（${answer.error}），请把文件再选一次`);
    picked.push(answer);
  }
  return picked;
}

export async function uploadFile(name: string, content: Blob): Promise<PickedFile | { error: string }> {
  const response = await fetch('/api/files', {
    method: 'POST',
    headers: { 'x-file-name': encodeURIComponent(name) },
    body: content,
  });
  return response.json();
}
