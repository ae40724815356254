import { DOCUMENT_TYPES } from '../shared/records/knowledge.ts';
import type { PickedFile } from '../shared/records/system.ts';

const ACCEPTED_FILES = DOCUMENT_TYPES.map((type) => `.${type}`).join();
/** After the picker has closed, the window gets the focus back before the input gets its files. */
const CANCEL_DELAY_MS = 400;

/** Lets the user choose documents and uploads them; null when none was chosen or none arrived. */
export function pickAndUploadFiles(): Promise<PickedFile[] | null> {
  const input = document.createElement('input');
  input.type = 'file';
  input.multiple = true;
  input.accept = ACCEPTED_FILES;
  input.style.display = 'none';
  document.body.append(input);

  return new Promise((resolve) => {
    const settle = (files: PickedFile[] | null) => {
      window.removeEventListener('focus', onFocus);
      input.remove();
      resolve(files);
    };
    const onFocus = () => {
      setTimeout(() => {
        if (!input.files?.length) settle(null);
      }, CANCEL_DELAY_MS);
    };
    window.addEventListener('focus', onFocus);
    input.addEventListener('change', () => uploadFiles([...(input.files ?? [])]).then(settle));
    input.click();
  });
}

async function uploadFiles(files: File[]): Promise<PickedFile[] | null> {
  const picked: PickedFile[] = [];
  try {
    for (const file of files) {
      const answer = await uploadFile(file.name, file);
      if ('filepath' in answer) picked.push(answer);
    }
  } catch (error) {
    console.error('[Web] file upload failed:', error);
    return null;
  }
  return picked.length > 0 ? picked : null;
}

export async function uploadFile(name: string, content: Blob): Promise<PickedFile | { error: string }> {
  const response = await fetch('/api/files', {
    method: 'POST',
    headers: { 'x-file-name': encodeURIComponent(name) },
    body: content,
  });
  return response.json();
}
