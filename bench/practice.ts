/** What someone who has learned for years asks about himself: his maps, his next exam, the days to come. */
import { nodeStats, stats } from '../src/cards/due.ts';
import { cardRetrievability } from '../src/cards/fsrs.ts';
import { grade } from '../src/cards/grade.ts';
import { ACTIVE_CARD_SQL } from '../src/db/cards/flashcards.ts';
import { listCards, listDue, listMapCards } from '../src/db/cards/reviewCards.ts';
import { closeDatabase, getDatabase } from '../src/db/index.ts';
import { storeTogether } from '../src/db/storeTogether.ts';
import { listMaps } from '../src/practice/exam/maps.ts';
import { setSlots } from '../src/practice/goals/goals.ts';
import { overview } from '../src/practice/goals/overview.ts';
import { list, summaries } from '../src/practice/insight/insight.ts';
import { onEmptyDatabase } from './emptyDatabase.ts';
import { insertMany } from './insertMany.ts';
import { measure, measureBeside, measureWait, show } from './measure.ts';

const MAPS = 60;
const NODES = 30_000;
const DECK_KB = 10;
const CARDS = 50_000;
const ROUND = 200;
const GOALS = 5;
const LESSONS_OF_A_GOAL = 60;

export async function benchPractice(): Promise<void> {
  await onEmptyDatabase(async () => {
    fill();
    closeDatabase();
    console.log(`Practice: ${CARDS} cards on ${NODES} nodes, beside bare SQLite`);
    await summaries();
    measureReview();
    const { time, wait } = await measureWait(summaries);
    show('summaries of all maps', time, { limit: 400 });
    show('  while other calls wait for', wait, { limit: 50 });
    measure('exams of all maps', listMaps, 400);
    measure(`the points of a map of ${NODES / MAPS} nodes`, () => list(MAPS / 2), 50);
    measure(`the plan of ${GOALS} goals, up to a year ahead`, () => overview(), 100);
    const cards = Array.from({ length: MAPS }, (_, index) => listMapCards(index + 1)).flat();
    const now = new Date();
    measure('how well each card is remembered', () => cards.map((card) => cardRetrievability(card, now)), 60);
  });
}

function measureReview(): void {
  const [first] = listDue(ROUND);
  measure(`a round of ${ROUND} due cards`, () => listDue(ROUND), 50);
  measure('the newest 2000 cards', () => listCards({}), 50);
  measure('a grade, safe on the disk', () => grade(first!.id, 3), 20);
  const cards = getDatabase().prepare(`SELECT COUNT(*) FROM flashcards f WHERE ${ACTIVE_CARD_SQL}`);
  // The title bar and every open map ask after each grade.
  measureBeside('what is due, now and in a week', stats, () => cards.get(), 2);
  measure(`the cards of a map of ${NODES / MAPS} nodes`, () => nodeStats(MAPS / 2), 10);
}

function fill(): void {
  const now = Math.floor(Date.now() / 1000);

  storeTogether(() => {
    insertMany(MAPS, 'mindmaps', 'title, created_at, updated_at', `'图', 1, i`);
    // Every other node has a summary.
    insertMany(
      NODES,
      'nodes',
      'mindmap_id, title, content, description, created_at, updated_at',
      `i % ${MAPS} + 1, '点', CASE i % 2 WHEN 0 THEN '' ELSE '摘要' END, ?, 1, 1`,
      JSON.stringify({ __deck: 1, slides: [{ body: 'x'.repeat(DECK_KB * 1024) }] }),
    );
    // Three of four are in review, each seen within the last month and due within the next.
    insertMany(
      CARDS,
      'flashcards',
      `node_id, front, back, question_type, collected, state, stability, difficulty, repetitions, scheduled_days,
       last_review, next_review, created_at`,
      `i % ${NODES} + 1, '问', '答', 'true_false', i % 4 <> 0, 2, 5 + i % 90, 5, 3, 10,
       ${now} - i % 30 * 86400, ${now} + i % 30 * 86400, 1`,
    );
    insertMany(
      NODES,
      'node_coverage',
      'node_id, score, covered, missing, cards_at, computed_at',
      `i + 1, 50, '["条件"]', '["来由"]', 1, 1`,
    );
    insertMany(GOALS, 'learning_courses', 'kb_id, name, created_at, updated_at', `i + 1, '课程', 1, 1`);
    insertMany(GOALS, 'study_goals', 'course_id, created_at, updated_at', 'i + 1, 1, 1');
    insertMany(
      GOALS * LESSONS_OF_A_GOAL,
      'learning_lessons',
      'course_id, order_index, title, created_at, updated_at',
      `i % ${GOALS} + 1, i / ${GOALS}, '课', 1, 1`,
    );
  });
  setSlots([18, 19]);
}
