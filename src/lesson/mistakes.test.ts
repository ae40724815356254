import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { grade } from '../cards/grade.ts';
import { addLesson, courseWithTexts } from '../course/course.fixture.ts';
import { insertFlashcard, setFlashcardsImportance } from '../db/cards/flashcards.ts';
import { createMindmap, createNode } from '../db/maps/mindmaps.ts';
import { handInExam, insertExam, saveExamGrades } from '../db/practice/exams.ts';
import { useTemporaryDatabase } from '../db/temporaryDatabase.fixture.ts';
import { listMistakes } from './mistakes.ts';

useTemporaryDatabase();
beforeEach(() => void vi.useFakeTimers({ toFake: ['Date'], now: new Date('2026-03-10T09:00') }));
afterEach(() => void vi.useRealTimers());

const OTHER_COURSE = 99;

function taughtCourse() {
  const { courseId, segments } = courseWithTexts(['光反应']);
  const { id: lessonId } = addLesson(courseId, [{ segment_id: segments[0]! }], { title: '第一课' });
  const { id: mindmap_id } = createMindmap({ title: '图' });
  const [water, light] = ['水', '光'].map((title) => createNode({ mindmap_id, title }).id);
  const ask = (front: string, node_id = water!) =>
    insertFlashcard({
      course_id: courseId,
      lesson_id: lessonId,
      node_id,
      front,
      back: '',
      question_type: 'true_false',
      correct_answer: '对',
    }).id;
  const answer = (cardId: number, isRight: boolean) => {
    vi.setSystemTime(Date.now() + 86_400_000);
    grade(cardId, isRight ? 3 : 1);
  };
  /** How each mistake looks to the next lesson. */
  const open = () =>
    listMistakes(courseId, 0).map(({ lesson, question, correction, rightSince }) => [
      lesson,
      question,
      correction,
      ...rightSince.map(({ front }) => front),
    ]);
  return { mindmap_id, water: water!, light: light!, ask, answer, open };
}

test('what was known and is forgotten in review is open, beside what was answered rightly on its point since', () => {
  const { light, ask, answer, open } = taughtCourse();
  const [known, asked, next, other] = [ask('甲'), ask('乙'), ask('丙'), ask('丁', light)];
  answer(asked, true);
  answer(known, true);
  answer(known, false);
  // This one he doesn't want to remember.
  const left = ask('戊');
  answer(left, false);
  setFlashcardsImportance([left], 0);
  expect(open()).toEqual([['第一课', '甲', '正确的是：对']]);
  expect(listMistakes(OTHER_COURSE, 0)).toEqual([]);

  answer(next, true);
  answer(other, true);
  expect(open()).toEqual([['第一课', '甲', '正确的是：对', '丙']]);
  answer(known, true);
  expect(open()).toEqual([]);
});

test('what an exam answer lacked is open until the card that asks for it is answered rightly, or another exam has come', () => {
  const { mindmap_id, water, light, ask, answer, open } = taughtCourse();
  const cards = [ask('水的卡'), ask('光的卡', light)];
  const examine = (...scores: number[]) => {
    const questions = [water, light].map((node_id) => ({
      node_id,
      question: `${node_id}？`,
      reference: '因为',
    }));
    const { id } = insertExam(mindmap_id, questions);
    if (scores.length === 0) return;
    handInExam(id, [{ ordinal: 1, answer: '写了' }]);
    const grades = scores.map((score, index) => ({
      ordinal: index + 1,
      score,
      feedback: '缺一环。',
      card_id: score < 10 ? cards[index]! : null,
    }));
    saveExamGrades(id, grades, null);
  };
  // The second question was left blank.
  examine(6, 0);
  const mistake = ['', `考试：${water}？`, '10 分里得了 6 分：缺一环。'];
  expect(open()).toEqual([mistake]);
  expect(listMistakes(OTHER_COURSE, 0)).toEqual([]);
  // The next one is under way.
  examine();
  answer(cards[1]!, true);
  expect(open()).toEqual([mistake]);
  answer(cards[0]!, false);
  expect(open()).toEqual([['第一课', '水的卡', '正确的是：对']]);
  answer(cards[0]!, true);
  expect(open()).toEqual([]);

  vi.setSystemTime(Date.now() + 86_400_000);
  examine(6, 0);
  expect(open()).toEqual([mistake]);
  examine(10, 0);
  expect(open()).toEqual([]);
});
