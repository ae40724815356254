/** Puts the readings of a knowledge point into words of one kind, and finds the next useful step. */
import { masteryLevel } from '../../cards/mastery.ts';
import { EXAM_PASS_MEAN } from '../../shared/records/exam.ts';
import type {
  CardLevel,
  ExamLevel,
  InsightLevels,
  InsightReadings,
  NextAction,
} from '../../shared/records/insight.ts';

export function insightLevels(readings: InsightReadings): InsightLevels {
  const mastery = masteryLevel(readings);
  const exam_level = examLevel(readings, mastery);
  return { mastery, card_level: cardLevel(readings), exam_level, next: nextAction(readings, exam_level) };
}

function cardLevel({ no_cards, cards, coverage }: InsightReadings): CardLevel {
  if (no_cards) return 'exempt';
  if (cards === 0) return 'none';
  if (!coverage) return 'unchecked';
  if (coverage.stale) return 'stale';
  return coverage.missing > 0 ? 'gaps' : 'enough';
}

function examLevel({ exam: { mean } }: InsightReadings, mastery: InsightLevels['mastery']): ExamLevel {
  if (mean !== null) return mean < EXAM_PASS_MEAN ? 'sitting_low' : 'passed';
  return mastery === 'strong' ? 'to_sit' : 'not_ready';
}

function nextAction(
  { no_cards, cards, due, fresh, coverage }: InsightReadings,
  exam_level: ExamLevel,
): NextAction {
  const isJudged = coverage !== null && !coverage.stale;
  if (no_cards) return 'nothing';
  if (cards === 0) return 'add_cards';
  if (due > 0 || fresh > 0) return 'review';
  if (isJudged && coverage.missing > 0) return 'add_cards';
  if (exam_level === 'to_sit') return 'exam';
  return isJudged ? 'nothing' : 'check_gaps';
}
