import { markFiled } from '../db/filedWords.ts';
import { announceChange } from '../db/maps/announce.ts';
import { keepModelStep } from '../db/maps/modelSteps.ts';
import { storeTogether } from '../db/storeTogether.ts';
import type { NodeChange } from '../shared/records/learning.ts';
import type { FiledWords } from '../shared/records/mapChange.ts';
import type { KnownCards } from './knownCards.ts';
import { applyProposals } from './nodeChanges.ts';
import type { NodeProposal } from './nodeProposals.ts';

interface Filing {
  changes: NodeChange[];
  /** Of the map since then. */
  version: number;
}

/** Puts onto a map what has come of a talk, in one step that every page can take back: its words are open again then. */
export function fileWords(
  mindmapId: number,
  proposals: readonly NodeProposal[],
  known: KnownCards,
  words: FiledWords,
): Filing {
  return storeTogether(() => {
    const { changes, step } = applyProposals(mindmapId, proposals, known);
    markFiled(words);
    keepModelStep({ ...step, words });
    announceChange(step, true);
    return { changes, version: step.version };
  });
}
