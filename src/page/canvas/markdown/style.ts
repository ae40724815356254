/** Fonts, sizes and colours of the text on an open card. All sizes are world units. */
import { activeCanvasTheme } from '../theme.ts';

const PROPORTIONAL = 'system-ui, -apple-system, "Segoe UI", sans-serif';
export const MD_MONO_FAMILY = '"SF Mono", Monaco, "Cascadia Code", "Roboto Mono", monospace';

export const MD_FONT_NORMAL = `normal 400 12.5px ${PROPORTIONAL}`;
export const MD_FONT_BOLD = `normal 600 12.5px ${PROPORTIONAL}`;
export const MD_FONT_ITALIC = `italic 400 12.5px ${PROPORTIONAL}`;
export const MD_FONT_BOLD_ITALIC = `italic 600 12.5px ${PROPORTIONAL}`;
export const MD_FONT_CODE = `normal 400 12px ${MD_MONO_FAMILY}`;
export const MD_FONT_H1 = `normal 700 16.5px ${PROPORTIONAL}`;
export const MD_FONT_H2 = `normal 700 15px ${PROPORTIONAL}`;
export const MD_FONT_H3 = `normal 600 13.5px ${PROPORTIONAL}`;

export const MD_LINE_HEIGHT = 21;
export const MD_HEADING_LINE_HEIGHT = 21;
export const MD_CODE_LINE_HEIGHT = 21;
export const MD_CODE_INDENT = 8;
export const MD_CODE_RIGHT_PAD = 14;
export const MD_ASCII_FONT_SIZE = 12;
/** The same at every fitted font size. */
export const MD_ASCII_LINE_HEIGHT = 16;
export const MD_IMAGE_DEFAULT_WIDTH = 320;
export const MD_IMAGE_DEFAULT_ASPECT = 4 / 3;
export const MD_IMAGE_MAX_HEIGHT = 180;
export const MD_MERMAID_INDENT = 8;
export const MD_MERMAID_DEFAULT_WIDTH = 480;
export const MD_MERMAID_DEFAULT_HEIGHT = 140;
export const MD_MERMAID_MAX_HEIGHT = 420;
/** Below that it can't be read on a phone, where the map is as small as anywhere. */
export const MD_MERMAID_SMALLEST_SCALE = 0.4;
export const MD_TABLE_INDENT = 8;
export const MD_TABLE_COLUMN_GAP = 24;
export const MD_TABLE_MIN_COLUMN = 24;
/** The rules of a table's grid lie this far above the bottom of a row's last line. */
export const MD_TABLE_ROW_INSET = 4;

/** Read at the moment of use, so that a new theme shows at the next paint. */
export const MD_COLORS = {
  get normal() {
    return activeCanvasTheme().mdNormal;
  },
  get heading() {
    return activeCanvasTheme().mdHeading;
  },
  get emphasis() {
    return activeCanvasTheme().emphasis;
  },
  get code() {
    return activeCanvasTheme().mdCode;
  },
  get codeBg() {
    return activeCanvasTheme().mdCodeBg;
  },
  get quote() {
    return activeCanvasTheme().mdQuote;
  },
  get bullet() {
    return activeCanvasTheme().mdBullet;
  },
  get muted() {
    return activeCanvasTheme().mdMuted;
  },
  get link() {
    return activeCanvasTheme().mdLink;
  },
  get imageBg() {
    return activeCanvasTheme().mdImageBg;
  },
  get imageBorder() {
    return activeCanvasTheme().mdImageBorder;
  },
  get diagram() {
    return activeCanvasTheme().mdDiagram;
  },
  get reveal() {
    return activeCanvasTheme().mdReveal;
  },
  get select() {
    return activeCanvasTheme().mdSelect;
  },
  get tableGrid() {
    return activeCanvasTheme().mdTableGrid;
  },
  get tableRule() {
    return activeCanvasTheme().mdTableRule;
  },
  get tableHeadBg() {
    return activeCanvasTheme().mdTableHeadBg;
  },
};
