const ARROW_OR_BOX = /[\u2190-\u21ff\u2500-\u25ff]|[-=]{1,2}>|<[-=]{1,2}|\+-{2,}/;
/** Lists and tables are shown as such, whatever stands in them. */
const LIST_OR_TABLE = /^\s*(?:[-*+]\s|\d+[.)]\s|\|)/;

/**
 * The skeleton diagram as Markdown; older plans have none. Models draw with characters and forget the fence, without which
 * the lines run on as prose.
 */
export function fencedDiagram(diagram = ''): string {
  const lines = diagram.split('\n').filter((line) => line.trim() !== '');
  const drawn = lines.filter((line) => ARROW_OR_BOX.test(line));
  const isDrawing = lines.length > 1 && drawn.length * 2 >= lines.length && !lines.every(isListOrTable);
  return isDrawing && !diagram.includes('```') ? `\`\`\`ascii\n${diagram}\n\`\`\`` : diagram;
}

const isListOrTable = (line: string) => LIST_OR_TABLE.test(line);
