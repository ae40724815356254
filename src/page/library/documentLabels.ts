/** How a document shows its kind, size and state. */
import { type KbDocument, NO_EMBEDDING_SERVICE } from '../../shared/records/knowledge.ts';
import type { PickedFile } from '../../shared/records/system.ts';

interface StatusBadge {
  text: string;
  tone: 'success' | 'warning' | 'danger' | 'neutral';
}

/** Nothing has failed: its text is there. */
export function lacksOnlyService({ error_message }: Pick<KbDocument, 'error_message'>): boolean {
  return error_message === NO_EMBEDDING_SERVICE;
}

/** With passages it is found by its words already; only its vectors are missing. */
export function documentStatusBadge(
  document: Pick<KbDocument, 'status' | 'chunk_count' | 'error_message'>,
): StatusBadge {
  const { status, chunk_count } = document;
  if (lacksOnlyService(document)) return { text: '文字已读好', tone: 'success' };
  const isRead = chunk_count > 0;
  switch (status) {
    case 'ready':
      return { text: '已就绪', tone: 'success' };
    case 'indexing':
      return { text: isRead ? '正在建索引' : '正在切块', tone: 'warning' };
    case 'error':
      return { text: isRead ? '索引没建成' : '读不出内容', tone: 'danger' };
    default:
      return { text: '排队中', tone: 'neutral' };
  }
}

/** `left` begins with the file that failed: an upload ends there. */
export function describeFailedUpload(reason: string, left: readonly Pick<PickedFile, 'filename'>[]): string {
  const [failed, ...others] = left;
  if (!failed) return reason;
  return `「${failed.filename}」${reason}${others.length > 0 ? `，后面的 ${others.length} 个文件还没上传` : ''}`;
}

export function isBeingIndexed({ status }: KbDocument): boolean {
  return status === 'pending' || status === 'indexing';
}

export function fileTypeLabel(fileType: string): string {
  return fileType === 'docx' ? 'DOC' : fileType.toUpperCase();
}

const KB = 1024;
const MB = KB * KB;

export function formatFileSize(bytes: number): string {
  if (bytes < KB) return `${bytes} B`;
  return bytes < MB ? `${(bytes / KB).toFixed(1)} KB` : `${(bytes / MB).toFixed(1)} MB`;
}
