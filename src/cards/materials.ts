/** Texts that the learner hands in with a question: as many as a model can take in. */
import { parseDocument } from '../kb/parse/parseDocument.ts';
import { cutText } from '../shared/cutText.ts';
import { trimmedText } from '../shared/looseValues.ts';
import { findRoom, MATERIAL_MAX_CHARS } from '../shared/materialRoom.ts';
import type { ReviewMaterial } from '../shared/records/reviewQuestion.ts';

/** Put before the name of what a browser uploads. */
const UPLOAD_STAMP = /^\d{13}-[0-9a-f]{8}-/;

/** What doesn't fit any more is left out. */
export function clipMaterials(materials: readonly Partial<ReviewMaterial>[]): ReviewMaterial[] {
  const texts = materials.flatMap((material): ReviewMaterial[] => {
    const text = cutText(trimmedText(material?.text), MATERIAL_MAX_CHARS);
    const kind = material?.kind === 'file' ? 'file' : 'pasted';
    const title = trimmedText(material?.title) || (kind === 'file' ? '上传的文档' : '粘贴的文本');
    return text ? [{ kind, title, text }] : [];
  });
  const hasRoom = findRoom(texts.map(({ text }) => text.length));
  return texts.filter((_, index) => hasRoom[index]);
}

/** Stored only with the question that brings it. */
export async function readMaterial(
  filepath: string,
  fileType: string,
): Promise<ReviewMaterial & { chars: number }> {
  const { text: whole } = await parseDocument(filepath, fileType.toLowerCase());
  const text = cutText(whole.trim(), MATERIAL_MAX_CHARS);
  if (!text) throw new Error('这份文档没有可读取的文字内容（可能是扫描图片版），改用粘贴文本试试');
  return { kind: 'file', title: fileTitle(filepath), text, chars: text.length };
}

/** The name alone: the rest of the path tells about the user's computer, and goes to the model. */
function fileTitle(filepath: string): string {
  return filepath.split(/[/\\]/).at(-1)!.replace(UPLOAD_STAMP, '');
}
