/** How a document shows its kind, size and state. */
import type { KbDocument } from '../../shared/records/knowledge.ts';

interface StatusBadge {
  text: string;
  tone: 'success' | 'warning' | 'danger' | 'neutral';
}

/** With passages it is found by its words already; only its vectors are missing. */
export function documentStatusBadge({
  status,
  chunk_count,
}: Pick<KbDocument, 'status' | 'chunk_count'>): StatusBadge {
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
