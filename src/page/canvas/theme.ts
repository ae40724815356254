/** The two palettes of the canvas. Drawing code asks for the active one at the moment it draws. */

export type ThemeName = 'light' | 'dark';

/**
 * The light palette also sets the shape that the dark one must have. The cast on `theme` matters:
 * without it the field would be inferred as a plain string, and CanvasTheme would accept any name.
 * The colours are inferred as strings and the lists as string arrays, so another palette may hold
 * other values under the same keys.
 */
export const LIGHT_THEME = {
  theme: 'light' as ThemeName,

  // cards and the canvas
  cardBg: '#FCFAF4',
  cardBorder: 'rgba(60, 50, 40, 0.16)',
  cardShadow: 'rgba(20, 14, 40, 0.10)',
  titleInkLevels: ['#2C2842', '#3A3352', '#4A4460'],
  bodyInk: '#5B5673',
  slideBg: '#F6F3EB',
  selectRing: '#6D28D9',
  selectGlow: 'rgba(109, 40, 217, 0.32)',
  hoverRing: '#8B5CF6',
  highlight: '#8B5CF6',
  highlightGlow: 'rgba(139, 92, 246, 0.65)',
  dropSoft: 'rgba(109, 40, 217, 0.10)',
  dropBorder: 'rgba(109, 40, 217, 0.90)',
  collapseBtnBg: '#FFFFFB',
  collapseBtnInk: '#5B5673',
  sourceIconBg: '#FFFFFB',
  badgeRing: '#FCFAF4',
  gridDot: 'rgba(44, 40, 66, 0.07)',
  edge: '#B7AF9E',
  spark: '#FFB020',
  confetti: ['#FFC93C', '#C2571F', '#4338CA', '#0D9488'],
  flashRing: 'rgba(255, 176, 32, 0.85)',

  // controls of an open card
  pillBg: '#FFFFFB',
  pillBorder: 'rgba(60, 50, 40, 0.12)',
  pillShadow: 'rgba(20, 14, 40, 0.10)',
  ghostBg: '#FBF8F0',
  ghostInk: '#504B68',
  priBg: '#8B5CF6',
  priInk: '#FFFFFF',
  ghostPriBorder: 'rgba(139, 92, 246, 0.50)',
  ghostPriInk: '#5B21B6',
  recall: '#0D9488',
  recallBg: '#FFFFFB',
  animDoneBg: 'rgba(139, 92, 246, 0.12)',
  animDoneInk: '#5B21B6',
  animBandBg: '#EDE7DA',
  animBandInk: '#8C8779',
  narrationOpenBg: 'rgba(194, 87, 31, 0.13)',
  narrationOpenInk: '#8F3B0B',
  narrationBoxBg: 'rgba(194, 87, 31, 0.07)',
  narrationBoxBorder: 'rgba(194, 87, 31, 0.22)',
  disabledBg: 'rgba(60, 50, 40, 0.06)',
  disabledInk: 'rgba(60, 50, 40, 0.35)',
  pagerBg: '#FFFFFB',
  pagerBorder: 'rgba(60, 50, 40, 0.16)',
  pagerInk: '#504B68',
  tickOff: 'rgba(44, 40, 66, 0.20)',
  tickOn: '#C2571F',
  flashcard: '#F472B6',
  flashcardInk: '#FFFFFF',
  askBg: '#E9E1EC',
  askInk: '#4C1D95',

  // charts
  chartBg: 'rgba(60, 50, 40, 0.05)',
  chartBorder: 'rgba(60, 50, 40, 0.12)',
  chartAxis: 'rgba(60, 50, 40, 0.35)',
  chartGrid: 'rgba(60, 50, 40, 0.08)',
  chartText: '#2C2842',

  // text of an open card
  mdNormal: '#5B5673',
  mdHeading: '#2C2842',
  emphasis: '#A8480F',
  mdCodeBg: 'rgba(60, 50, 40, 0.06)',
  mdQuote: 'rgba(60, 50, 40, 0.28)',
  mdBullet: '#756F85',
  mdMuted: '#8C8779',
  mdLink: '#4338CA',
  mdTableGrid: '#E2DDD0',
  mdTableRule: '#C9C2B2',
  mdTableHeadBg: 'rgba(60, 50, 40, 0.05)',
  mdImageBg: 'rgba(60, 50, 40, 0.06)',
  mdImageBorder: '#D5CFC1',
  mdDiagram: '#3A3630',
  mdReveal: 'rgba(255, 201, 60, 0.32)',
  mdSelect: 'rgba(139, 92, 246, 0.24)',
  mdCode: {
    base: '#383A42',
    keyword: '#A626A4',
    string: '#50A14F',
    number: '#0E7490',
    comment: '#7D858C',
    func: '#4078F2',
    type: '#C18401',
    inline: '#C62828',
  },
};

/**
 * Derived from the light palette, so a key added there fails to compile until DARK_THEME has it
 * too. List lengths are not part of the type: a palette with two title inks would still pass,
 * which is why titleInkForLevel reads the length from the theme it is given.
 */
export type CanvasTheme = typeof LIGHT_THEME;
/**
 * Follows the keys of `mdCode`, so a new kind of code token needs a colour in both palettes.
 */
export type CodeColors = CanvasTheme['mdCode'];

/**
 * Not exported: other modules reach it through activeCanvasTheme once the active name is 'dark'.
 * Some entries that are opaque in the light palette, such as `ghostBg` and `pagerBg`, are
 * translucent here, so the result on screen depends on what was painted beneath them.
 */
const DARK_THEME: CanvasTheme = {
  theme: 'dark',

  // cards and the canvas
  cardBg: '#221C36',
  cardBorder: 'rgba(232, 220, 196, 0.18)',
  cardShadow: 'rgba(0, 0, 0, 0.55)',
  titleInkLevels: ['#F0EAE0', '#E4DDDC', '#D6CEDA'],
  bodyInk: '#BEB6C8',
  slideBg: '#17132A',
  selectRing: '#C4B5FD',
  selectGlow: 'rgba(196, 181, 253, 0.40)',
  hoverRing: '#A78BFA',
  highlight: '#A78BFA',
  highlightGlow: 'rgba(167, 139, 250, 0.60)',
  dropSoft: 'rgba(196, 181, 253, 0.14)',
  dropBorder: 'rgba(196, 181, 253, 0.85)',
  collapseBtnBg: '#2A2344',
  collapseBtnInk: '#C2BAC9',
  sourceIconBg: '#2A2344',
  badgeRing: '#221C36',
  gridDot: 'rgba(232, 220, 196, 0.07)',
  edge: '#5B5470',
  spark: '#FFD466',
  confetti: ['#FFD466', '#F0A876', '#A5B4FC', '#5EEAD4'],
  flashRing: 'rgba(255, 212, 102, 0.85)',

  // controls of an open card
  pillBg: '#2A2344',
  pillBorder: 'rgba(216, 203, 255, 0.20)',
  pillShadow: 'rgba(0, 0, 0, 0.50)',
  ghostBg: 'rgba(255, 255, 255, 0.09)',
  ghostInk: '#DCD5E8',
  priBg: '#A78BFA',
  priInk: '#14113A',
  ghostPriBorder: 'rgba(216, 203, 255, 0.50)',
  ghostPriInk: '#E4DBFF',
  recall: '#5EEAD4',
  recallBg: 'rgba(255, 255, 255, 0.06)',
  animDoneBg: 'rgba(167, 139, 250, 0.20)',
  animDoneInk: '#E4DBFF',
  animBandBg: '#241E3A',
  animBandInk: '#9B93AC',
  narrationOpenBg: 'rgba(240, 168, 118, 0.16)',
  narrationOpenInk: '#F6C8A2',
  narrationBoxBg: 'rgba(240, 168, 118, 0.10)',
  narrationBoxBorder: 'rgba(240, 168, 118, 0.24)',
  disabledBg: 'rgba(255, 255, 255, 0.05)',
  disabledInk: 'rgba(240, 234, 224, 0.30)',
  pagerBg: 'rgba(255, 255, 255, 0.08)',
  pagerBorder: 'rgba(216, 203, 255, 0.24)',
  pagerInk: '#DCD5E8',
  tickOff: 'rgba(240, 234, 224, 0.22)',
  tickOn: '#F0A876',
  flashcard: '#F9A8D4',
  flashcardInk: '#3F0A2E',
  askBg: '#312A48',
  askInk: '#E4DBFF',

  // charts
  chartBg: 'rgba(255, 255, 255, 0.05)',
  chartBorder: 'rgba(255, 255, 255, 0.12)',
  chartAxis: 'rgba(240, 234, 224, 0.35)',
  chartGrid: 'rgba(255, 255, 255, 0.08)',
  chartText: '#F0EAE0',

  // text of an open card
  mdNormal: '#C2BAC9',
  mdHeading: '#F0EAE0',
  emphasis: '#F0A876',
  mdCodeBg: 'rgba(255, 255, 255, 0.06)',
  mdQuote: 'rgba(232, 220, 196, 0.26)',
  mdBullet: '#A9A0B5',
  mdMuted: '#8E8798',
  mdLink: '#A5B4FC',
  mdTableGrid: 'rgba(232, 220, 196, 0.16)',
  mdTableRule: 'rgba(232, 220, 196, 0.30)',
  mdTableHeadBg: 'rgba(255, 255, 255, 0.05)',
  mdImageBg: 'rgba(255, 255, 255, 0.06)',
  mdImageBorder: 'rgba(232, 220, 196, 0.20)',
  mdDiagram: '#D8D2C4',
  mdReveal: 'rgba(255, 201, 60, 0.24)',
  mdSelect: 'rgba(167, 139, 250, 0.32)',
  mdCode: {
    base: '#C8C2D0',
    keyword: '#C678DD',
    string: '#98C379',
    number: '#56B6C2',
    comment: '#8B8798',
    func: '#61AFEF',
    type: '#E5C07B',
    inline: '#FF8A80',
  },
};

/**
 * The Record type demands a palette for each ThemeName, so a name added to that union does not
 * compile until it has an entry here.
 */
const CANVAS_THEMES: Record<ThemeName, CanvasTheme> = { light: LIGHT_THEME, dark: DARK_THEME };

/**
 * One value for the whole module, shared by all that import it. It starts as light and lives only
 * in memory, so a stored setting has to be applied through setActiveThemeName after each load.
 */
let activeName: ThemeName = 'light';

export function activeThemeName(): ThemeName {
  return activeName;
}

/**
 * Changes the name and nothing else: no one is notified and nothing is repainted, so the caller
 * has to trigger a redraw. An unchecked setting should go through normalizeThemeName first, since
 * the lookup in CANVAS_THEMES has no fallback.
 */
export function setActiveThemeName(name: ThemeName): void {
  activeName = name;
}

/**
 * Hands out the shared palette object, not a copy. A caller that keeps the result across a switch
 * goes on drawing with the old colours, and a change made to it would show everywhere.
 */
export function activeCanvasTheme(): CanvasTheme {
  return CANVAS_THEMES[activeName];
}

/** Reads a stored theme setting, which may be missing or anything else. */
export function normalizeThemeName(setting: unknown): ThemeName {
  // The comparison is exact, without trimming or ignoring case: 'Dark', null and true all give
  // light.
  return setting === 'dark' ? 'dark' : 'light';
}

/**
 * Expects a whole number and a palette with at least one title ink, since the level is used as an
 * array index after clamping.
 */
export function titleInkForLevel(theme: CanvasTheme, level: number): string {
  const deepest = theme.titleInkLevels.length - 1;
  // Negative levels take the first ink and deep ones the last: with three inks `deepest` is 2, so
  // -1 becomes 0, 1 stays 1 and 5 becomes 2.
  return theme.titleInkLevels[Math.min(deepest, Math.max(0, level))]!;
}
