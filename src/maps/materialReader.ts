/**
 * A model may ask for material before it answers: it gets that, and the same question again. When it wants what can't be
 * had, or has had enough, it is asked once more with word that nothing else will come.
 */
import type { ChatMessage } from '../shared/records/prompt.ts';

export const NO_MORE_MATERIAL = '能取来的材料都在这里了。不再请求材料，这一次直接给出完整的回答。';

interface Reading<Answer, Material> {
  /** What it has from the start. */
  material: Material;
  /** How often more is brought. */
  most: number;
  ask: (material: Material, isLast: boolean, sentBack: readonly ChatMessage[]) => Promise<Answer>;
  /** Adds what an answer asks for. Gives the same material when nothing of it is new. */
  fetch: (answer: Answer, material: Material, round: number) => Material | Promise<Material>;
  /** Whether the answer can do without what was not there. */
  isEnough: (answer: Answer) => boolean;
}

/** An answer can be sent back with what is wrong in it: the model then still has all that it has read. */
export function createReader<Answer, Material>(reading: Reading<Answer, Material>) {
  const { most, ask, fetch, isEnough } = reading;
  let { material } = reading;
  let round = 0;
  return {
    material: () => material,
    async ask(...sentBack: ChatMessage[]): Promise<Answer> {
      while (round < most) {
        const answer = await ask(material, false, sentBack);
        const more = await fetch(answer, material, round + 1);
        if (more === material && isEnough(answer)) return answer;
        if (more === material) break;
        material = more;
        round++;
      }
      return ask(material, true, sentBack);
    },
  };
}
