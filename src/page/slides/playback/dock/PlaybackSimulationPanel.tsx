import X from 'lucide-solid/icons/x';
import { createMemo, createSignal, Show } from 'solid-js';
import { parseDeck } from '../../../../shared/deck.ts';
import { findFirstSimulation } from '../../../../shared/deckText.ts';
import { IconButton } from '../../../ui/IconButton.tsx';
import { GeneratedFrame } from '../../GeneratedFrame.tsx';
import type { LectureScope } from '../controller.ts';

/** The simulation of the step being spoken, to be tried out beside the card. */
export function PlaybackSimulationPanel(props: { ws: LectureScope }) {
  const { playback, mm } = props.ws;
  const [closedKey, setClosedKey] = createSignal('');

  const simulation = createMemo(() => {
    const node = mm.mindmapState.nodes.get(String(playback.current()?.nodeId));
    const page = playback.currentPage();
    const slide = page && parseDeck(node?.description ?? undefined)[page.slideIndex];
    const found = slide && findFirstSimulation(slide);
    return found?.step === playback.revealStep() ? found.sim.html : null;
  });
  /** Names the place in the lecture, so that a closed panel comes again with the next simulation. */
  const key = () => [playback.current()?.nodeId, playback.pageIndex(), playback.revealStep()].join('/');
  /** Below a card that lies high, so that it doesn't cover the text. */
  const isLow = createMemo(() => {
    const card = playback.cardRect();
    return card !== null && card.y + card.h / 2 < window.innerHeight / 2;
  });

  return (
    <Show when={key() !== closedKey() && simulation()}>
      {(html) => (
        <section class="playback-sim floating" classList={{ 'playback-sim-low': isLow() }}>
          <header class="playback-sim-head">
            交互模拟 · 讲到这一步时弹出，动一动它
            <IconButton
              class="playback-sim-close"
              label="收起面板，讲到下一步会自己收；重播到这一步还会弹出"
              onClick={() => setClosedKey(key())}
            >
              <X size={16} />
            </IconButton>
          </header>
          <GeneratedFrame class="playback-sim-frame" title="交互模拟" html={html()} />
        </section>
      )}
    </Show>
  );
}
