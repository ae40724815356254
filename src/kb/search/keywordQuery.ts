/** Turns a question into what the full-text index understands. It indexes windows of three characters. */

const MAX_QUERY_TERMS = 8;
const MAX_LIKE_TERMS = 6;
const WINDOW = 3;
/** A longer run of Chinese text is rarely found as a whole. */
const LONGEST_WHOLE_RUN = 6;

interface KeywordQuery {
  /** For FTS5; empty without a term of three characters. */
  match: string;
  /** Chinese words of two characters, which that index cannot find. */
  likeTerms: string[];
}

export function buildKeywordQuery(text: string): KeywordQuery {
  const { cjk, latin } = splitScriptRuns(text);
  const terms = new Map<string, string>();
  const likeTerms = new Set<string>();
  const add = (term: string) => {
    const key = term.toLowerCase();
    if (terms.size < MAX_QUERY_TERMS && !terms.has(key)) terms.set(key, term);
  };
  for (const run of cjk) {
    if (run.length === 2) likeTerms.add(run);
    else if (run.length <= LONGEST_WHOLE_RUN) {
      if (run.length >= WINDOW) add(run);
    } else {
      for (let at = 0; at + WINDOW <= run.length && terms.size < MAX_QUERY_TERMS; at++) {
        add(run.slice(at, at + WINDOW));
      }
    }
  }
  for (const word of latin) if (word.length >= WINDOW) add(word);
  return {
    match: [...terms.values()].map(quoteFtsTerm).join(' OR '),
    likeTerms: [...likeTerms].slice(0, MAX_LIKE_TERMS),
  };
}

/** Runs of Chinese characters and kana, and Latin words; everything else only separates them. */
function splitScriptRuns(text: string): { cjk: string[]; latin: string[] } {
  return {
    cjk: text.match(/[\u3040-\u30ff\u3400-\u4dbf\u4e00-\u9fff]+/g) ?? [],
    latin: text.match(/[A-Za-z][A-Za-z0-9_-]*/g) ?? [],
  };
}

/** Inside quotes no word is an operator and no colon a column. */
function quoteFtsTerm(term: string): string {
  return `"${term.replaceAll('"', '""')}"`;
}

/** Finds the term itself anywhere in a text; for `LIKE … ESCAPE '\'`. */
export function toLikePattern(term: string): string {
  return `%${term.replace(/[\\%_]/g, '\\$&')}%`;
}
