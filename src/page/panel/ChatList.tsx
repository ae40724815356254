import './chat.css';
import ChevronDown from 'lucide-solid/icons/chevron-down';
import ChevronUp from 'lucide-solid/icons/chevron-up';
import { type JSX, Show } from 'solid-js';
import { IconButton } from '../ui/IconButton.tsx';
import { type ChatScroller, useChatScroller } from './scroller.ts';

interface ChatListProps {
  /** Whatever changes with new content: `[messages().length, busy(), collapsed()]`. */
  follows: unknown;
  /** In pixels. */
  fontSize?: number;
  /** Hands out the way to scroll to a message. */
  onScroller?: (scroller: ChatScroller) => void;
  children: JSX.Element;
}

/** What was said, oldest first. It stays at its end while new messages come, and offers the way to both ends. */
export function ChatList(props: ChatListProps) {
  let list!: HTMLDivElement;
  const scroller = useChatScroller(
    () => list,
    () => props.follows,
  );
  props.onScroller?.(scroller);

  return (
    <div class="chat">
      <div
        ref={list}
        class="chat-list"
        role="log"
        style={{ 'font-size': props.fontSize && `${props.fontSize}px` }}
      >
        {props.children}
        <div class="chat-scroll-jump" aria-live="off">
          <Show when={!scroller.atTop()}>
            <IconButton class="floating" label="回到顶部（最早的消息）" onClick={scroller.toTop}>
              <ChevronUp size={16} />
            </IconButton>
          </Show>
          <Show when={!scroller.atBottom()}>
            <IconButton class="floating" label="回到最新消息" onClick={scroller.toBottom}>
              <ChevronDown size={16} />
            </IconButton>
          </Show>
        </div>
      </div>
    </div>
  );
}
