import { isFinger } from '../ui/finger.ts';
import { CardNote, type CardNoteProps } from './CardNote.tsx';

/** At the only card of a new map: nothing else tells where its menu is, and the AI with it. */
export function FirstCardHint(props: CardNoteProps) {
  const gesture = isFinger() ? '长按卡片' : '右键点卡片';
  return <CardNote {...props}>{gesture}，可以添加子节点、让 AI 扩展</CardNote>;
}
