/** Brings the documents of a knowledge base into its course. */
import { touchCourse } from '../db/course/courses.ts';
import {
  insertSegments,
  listNewDocuments,
  listSegmentsOfDocument,
  type NewDocument,
} from '../db/course/segments.ts';
import { getDocument } from '../db/knowledge/documents.ts';
import { failureMessage } from '../db/storageFailure.ts';
import { readSegments } from '../kb/parse/parseDocument.ts';
import { log } from '../shared/log.ts';
import type { Course } from '../shared/records/learning.ts';
import { addMissingSegments } from './missingSegments.ts';
import { replaceLostTexts } from './newCopies.ts';

/** Why a document gave no text, by its id. It is tried again by the next division. */
const problems = new Map<number, string>();

/**
 * Looks up just the documents given, in their order, so the problem of a deleted document is no
 * longer told once the caller leaves it out.
 */
export function importProblems(documents: readonly NewDocument[]): string[] {
  return documents.flatMap(({ id }) => problems.get(id) ?? []);
}

/**
 * Takes the documents one after another, and one that cannot be read does not keep the next from
 * its turn. Lost texts are replaced once, after the last document, when all new segments are
 * stored.
 */
export async function importCourseTexts({ id, kb_id }: Course): Promise<void> {
  let hasNewTexts = false;
  for (const document of listNewDocuments(kb_id)) {
    const problem = await importDocument(id, document);
    if (problem) problems.set(document.id, problem);
    else {
      touchCourse(id);
      hasNewTexts = true;
    }
  }
  if (hasNewTexts) replaceLostTexts(id);
}

/**
 * Answers the problem as a sentence for the learner, or null when there is none to tell. A failure
 * is logged and answered, not thrown, which lets the loop of importCourseTexts go on.
 */
async function importDocument(courseId: number, document: NewDocument): Promise<string | null> {
  const { id, filename, filepath, file_type } = document;
  try {
    const chapters = await readSegments(filepath, file_type, filename);
    // Reading takes a while.
    if (!getDocument(id)) return null;
    // The place in the document, counted from 0, becomes chapter_index.
    const segments = chapters.map(({ title, content }, chapter_index) => ({
      chapter_index,
      title,
      source_text: content,
    }));
    log.info(`[LearningService] doc ${id} 划成 ${segments.length} 段原文`);
    if (segments.length === 0) return `「${filename}」里没有够讲一节课的文字`;
    // The document may already have segments, so the chapters read are first compared with those.
    insertSegments(courseId, id, addMissingSegments(listSegmentsOfDocument(courseId, id), segments));
    return null;
  } catch (error) {
    log.error(`[LearningService] importSegments failed for doc ${id} "${filename}":`, failureMessage(error));
    return `「${filename}」没读出来：${failureMessage(error)}`;
  }
}
