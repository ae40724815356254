/**
 * The colours of diagrams. The renderer reckons with colours, so it gets those of the light theme; in what it has drawn
 * each gives way to a variable that the dark theme fills in.
 */

const INKS = {
  paper: '#fcfaf4',
  shade: '#f4f0e6',
  fill: '#f1eafc',
  line: '#8b5cf6',
  arrow: '#8c83a3',
  text: '#2c2842',
  note: '#fdf0c9',
  alert: '#d92d68',
  /** What stands side by side: the slices of a pie, the branches of a mind map. */
  part0: '#ddd0fb',
  part1: '#c3e7e0',
  part2: '#fbdcc0',
  part3: '#fbd3e6',
  part4: '#cfd6fb',
  part5: '#e6e9b8',
};

/** Which of the renderer's variables have a colour. */
const USES: Partial<Record<keyof typeof INKS, string>> = {
  paper:
    'background tertiaryColor edgeLabelBackground rowOdd compositeBackground pieStrokeColor quadrant3Fill',
  shade: 'rowEven clusterBkg altBackground altSectionBkgColor doneTaskBkgColor quadrant2Fill quadrant4Fill',
  fill: 'primaryColor mainBkg activationBkgColor sectionBkgColor sectionBkgColor2 quadrant1Fill',
  line: `nodeBorder actorBorder labelBoxBorderColor activationBorderColor stateBorder taskBorderColor
    activeTaskBorderColor quadrantPointFill`,
  arrow: `lineColor arrowheadColor clusterBorder actorLineColor signalColor transitionColor specialStateColor
    innerEndBackground doneTaskBorderColor gridColor quadrantInternalBorderStrokeFill
    quadrantExternalBorderStrokeFill`,
  text: `text textColor primaryTextColor labelColor titleColor noteTextColor stateLabelColor taskTextColor
    quadrant1TextFill quadrant2TextFill quadrant3TextFill quadrant4TextFill quadrantPointTextFill
    quadrantXAxisTextFill quadrantYAxisTextFill`,
  note: 'noteBkgColor noteBorderColor activeTaskBkgColor',
  alert: 'critBorderColor todayLineColor vertLineColor',
  part0: 'taskBkgColor',
  part3: 'critBkgColor',
};
const CHART_TEXTS = `titleColor dataLabelColor legendTextColor xAxisTitleColor xAxisLabelColor xAxisTickColor
  xAxisLineColor yAxisTitleColor yAxisLabelColor yAxisTickColor yAxisLineColor`;

const PARTS = [INKS.part0, INKS.part1, INKS.part2, INKS.part3, INKS.part4, INKS.part5];

function allAs(names: string, color: string): Record<string, string> {
  return Object.fromEntries(names.split(/\s+/).map((name) => [name, color]));
}

export const THEME_VARIABLES = {
  ...Object.assign(
    {},
    ...Object.entries(USES).map(([ink, names]) => allAs(names, INKS[ink as keyof typeof INKS])),
  ),
  ...Object.assign(
    {},
    ...Array.from({ length: 13 }, (_, i) => ({
      ...allAs(`cScale${i} cScalePeer${i} pie${i} fillType${i} git${i}`, PARTS[i % PARTS.length]!),
      ...allAs(`cScaleLabel${i} gitBranchLabel${i}`, INKS.text),
      [`cScaleInv${i}`]: INKS.arrow,
    })),
  ),
  pieOpacity: '1',
  pieOuterStrokeWidth: '0',
  xyChart: {
    ...allAs(CHART_TEXTS, INKS.text),
    backgroundColor: INKS.paper,
    plotColorPalette: [INKS.part0, INKS.line, ...PARTS.slice(1)].join(),
  },
};

/** Each colour as the renderer writes it and as the browser does. */
const VARIABLES = new Map(
  Object.entries(INKS).flatMap(([name, color]) => {
    const [red, green, blue] = color.match(/[\da-f]{2}/g)!.map((part) => Number.parseInt(part, 16));
    return [color, `rgb(${red}, ${green}, ${blue})`].map((form) => [
      form,
      `var(--diagram-${name}, ${color})`,
    ]);
  }),
);

/** Lets the page's theme colour a drawing. */
export function withThemeInks(svg: string): string {
  return svg.replace(
    /#[\da-f]{6}\b|rgb\([\d, ]+\)/gi,
    (color) => VARIABLES.get(color.toLowerCase()) ?? color,
  );
}

export const PAPER = withThemeInks(INKS.paper);

/** The same for a picture, which the page's variables don't reach: with the colours of this moment. */
export function withFixedInks(svg: string): string {
  const theme = getComputedStyle(document.documentElement);
  return svg.replace(
    /var\((--diagram-\w+), (#\w+)\)/g,
    (_, name: string, color: string) => theme.getPropertyValue(name) || color,
  );
}
