import './dock.css';
import Pause from 'lucide-solid/icons/pause';
import Play from 'lucide-solid/icons/play';
import Square from 'lucide-solid/icons/square';
import { Show } from 'solid-js';
import { IconButton } from '../../../ui/IconButton.tsx';
import { usePhone } from '../../../ui/narrowScreen.ts';
import type { PlaybackController } from '../controller.ts';
import { stripMarkdownForSubtitle } from './subtitleText.ts';

interface LectureLineProps {
  playback: PlaybackController;
  /** Folds the panel that hides the slide. */
  onShow: () => void;
}

/** On a phone a panel has the whole page: one line in it, above the text box, stands for the dock. */
export function LectureLine(props: LectureLineProps) {
  const { active, isPlaying, voice, subtitle, toggle, stop } = props.playback;
  const isPhone = usePhone();
  return (
    <Show when={isPhone() && active()}>
      <div class="lecture-line">
        <Show when={voice()}>
          <IconButton label={isPlaying() ? '暂停讲解' : '继续讲解'} onClick={toggle}>
            <Show when={isPlaying()} fallback={<Play size={17} />}>
              <Pause size={17} />
            </Show>
          </IconButton>
        </Show>
        <button type="button" class="lecture-line-show" onClick={() => props.onShow()}>
          <span>{stripMarkdownForSubtitle(subtitle())}</span>
          <strong>看演示</strong>
        </button>
        <IconButton label="结束讲解" onClick={stop}>
          <Square size={15} />
        </IconButton>
      </div>
    </Show>
  );
}
