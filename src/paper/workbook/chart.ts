/*
 * Writes the XML of a workbook's line and point charts as strings nested inside one another. Each
 * series turns its columns into cell references with a cached copy of the numbers; the series go
 * into a plot, its two axes follow, and chartXml wraps the result with a title and, for lines, a
 * legend. Plot and axes are tied together by the axis ids alone, and the order of the elements is
 * fixed by the format.
 */
import { element } from '../markup';
import { RELATIONSHIPS } from './part';
import { columnLetters } from './sheet';
import { xmlPart, xmlText } from './xml';

/** Numbers that stand in one column of a sheet, from its second row on. */
export interface ChartColumn {
  sheetName: string;
  /** From 0. */
  column: number;
  values: readonly (number | null | undefined)[];
}

const DRAWING = 'http://schemas.openxmlformats.org/drawingml/2006';

/** Where the numbers stand, and a copy for programs that draw before they calculate; gaps stay gaps. */
function numbersXml({ sheetName, column, values }: ChartColumn): string {
  const letters = columnLetters(column + 1);
  // Three values end at row 4. An empty column still names row 2, since the range would otherwise
  // run backwards from row 2 to row 1.
  const lastRow = Math.max(values.length, 1) + 1;
  // Null, undefined, NaN and infinities get no point, but later values keep their index and
  // ptCount still counts the gap: 1.5, null, 2 gives the points 0 and 2 with a count of 3.
  const points = values.map((value, i) =>
    Number.isFinite(value) ? `<c:pt idx="${i}"><c:v>${value}</c:v></c:pt>` : '',
  );
  return element(
    'c:numRef',
    {},
    element('c:f', {}, xmlText(`'${sheetName}'!$${letters}$2:$${letters}$${lastRow}`)),
    element(
      'c:numCache',
      {},
      '<c:formatCode>0.000</c:formatCode>',
      `<c:ptCount val="${values.length}"/>`,
      ...points,
    ),
  );
}

const colourXml = (colour: string): string => `<a:solidFill><a:srgbClr val="${colour}"/></a:solidFill>`;

/**
 * The name is written as text, not as a reference to a cell. The index is also the drawing order,
 * so it must differ between the series of one chart.
 */
const seriesHead = (index: number, name: string): string =>
  `<c:idx val="${index}"/><c:order val="${index}"/>${element('c:tx', {}, element('c:v', {}, xmlText(name)))}`;

export interface LineSeries {
  index: number;
  name: string;
  categories: ChartColumn;
  values: ChartColumn;
  colour: string;
  /** In EMU, of which a point has 12700. */
  widthEmu: number;
}

export const lineSeriesXml = ({ index, name, categories, values, colour, widthEmu }: LineSeries): string =>
  element(
    'c:ser',
    {},
    seriesHead(index, name),
    `<c:spPr><a:ln w="${widthEmu}">${colourXml(colour)}<a:prstDash val="solid"/></a:ln></c:spPr>`,
    '<c:marker><c:symbol val="none"/></c:marker>',
    element('c:cat', {}, numbersXml(categories)),
    element('c:val', {}, numbersXml(values)),
    '<c:smooth val="0"/>',
  );

export interface PointSeries {
  name: string;
  x: ChartColumn;
  y: ChartColumn;
  fill: string;
  outline: string;
}

/**
 * A point chart takes exactly one series, hence the fixed index 0. The series' own line has no
 * fill, which keeps the points unjoined; the marker carries its colours separately.
 */
const pointSeriesXml = ({ name, x, y, fill, outline }: PointSeries): string =>
  element(
    'c:ser',
    {},
    seriesHead(0, name),
    '<c:spPr><a:ln w="19050"><a:noFill/></a:ln></c:spPr>',
    element(
      'c:marker',
      {},
      '<c:symbol val="circle"/><c:size val="6"/>',
      `<c:spPr>${colourXml(fill)}<a:ln>${colourXml(outline)}</a:ln></c:spPr>`,
    ),
    element('c:xVal', {}, numbersXml(x)),
    element('c:yVal', {}, numbersXml(y)),
    '<c:smooth val="0"/>',
  );

const titleXml = (text: string, language?: string): string =>
  element(
    'c:title',
    {},
    element(
      'c:tx',
      {},
      element(
        'c:rich',
        {},
        '<a:bodyPr/><a:lstStyle/>',
        element(
          'a:p',
          {},
          element('a:r', {}, element('a:rPr', { lang: language }), element('a:t', {}, xmlText(text))),
        ),
      ),
    ),
    '<c:overlay val="0"/>',
  );

interface Axis {
  title: string;
  /** Any number that no other axis of the workbook has. */
  id: number;
}

interface PlacedAxis extends Axis {
  /**
   * The other axis of the same chart. Its id is written as c:crossAx, so the two must name each
   * other.
   */
  crosses: Axis;
  side: 'b' | 'l';
  numberFormat?: string;
  /** At the chart's edge rather than at the axis, where they would hide points. */
  labelsOutside?: boolean;
}

/** What every axis has, in the order that the format wants. */
const axisXml = (name: 'c:catAx' | 'c:valAx', axis: PlacedAxis, rest: string): string =>
  element(
    name,
    {},
    `<c:axId val="${axis.id}"/><c:scaling><c:orientation val="minMax"/></c:scaling><c:delete val="0"/>`,
    `<c:axPos val="${axis.side}"/>`,
    titleXml(axis.title),
    element('c:numFmt', { formatCode: axis.numberFormat ?? 'General', sourceLinked: 0 }),
    `<c:tickLblPos val="${axis.labelsOutside ? 'low' : 'nextTo'}"/><c:crossAx val="${axis.crosses.id}"/><c:crosses val="autoZero"/>`,
    rest,
  );

interface Chart<Series> {
  title: string;
  titleLanguage?: string;
  x: Axis;
  y: Axis;
  series: Series;
}

/**
 * Through dispBlanksAs, the points that numbersXml leaves out break a line instead of dropping it
 * to zero.
 */
const chartXml = (
  { title, titleLanguage }: Pick<Chart<unknown>, 'title' | 'titleLanguage'>,
  plot: string,
  legend = '',
): string =>
  xmlPart(
    element(
      'c:chartSpace',
      { 'xmlns:c': `${DRAWING}/chart`, 'xmlns:a': `${DRAWING}/main`, 'xmlns:r': RELATIONSHIPS },
      element(
        'c:chart',
        {},
        titleXml(title, titleLanguage),
        '<c:autoTitleDeleted val="0"/>',
        element('c:plotArea', {}, '<c:layout/>', plot),
        legend,
        '<c:plotVisOnly val="1"/><c:dispBlanksAs val="gap"/>',
      ),
    ),
  );

/**
 * Must repeat the ids that axisXml writes, or the plot has no axes to be drawn on.
 */
const axisIds = (x: Axis, y: Axis): string => `<c:axId val="${x.id}"/><c:axId val="${y.id}"/>`;

/** Lines over a column of categories, with a legend beside them. */
export function lineChartXml({ x, y, series, ...heading }: Chart<readonly LineSeries[]>): string {
  const lines = element(
    'c:lineChart',
    {},
    '<c:grouping val="standard"/><c:varyColors val="0"/>',
    ...series.map(lineSeriesXml),
    axisIds(x, y),
  );
  const categories = axisXml(
    'c:catAx',
    { ...x, crosses: y, side: 'b' },
    '<c:auto val="1"/><c:lblAlgn val="ctr"/><c:lblOffset val="100"/>',
  );
  // Crossing between the categories leaves half a category free at either end of the lines.
  const values = axisXml(
    'c:valAx',
    { ...y, crosses: x, side: 'l', numberFormat: '0' },
    '<c:crossBetween val="between"/>',
  );
  const legend = '<c:legend><c:legendPos val="r"/><c:overlay val="0"/></c:legend>';
  return chartXml(heading, lines + categories + values, legend);
}

/** Single points, not joined by a line. */
export function pointChartXml({ x, y, series, ...heading }: Chart<PointSeries>): string {
  const points = element(
    'c:scatterChart',
    {},
    '<c:scatterStyle val="marker"/><c:varyColors val="0"/>',
    pointSeriesXml(series),
    axisIds(x, y),
  );
  // The axes cross at a value itself, without the half step of padding that the line chart has.
  const between = '<c:crossBetween val="midCat"/>';
  return chartXml(
    heading,
    points +
      axisXml('c:valAx', { ...x, crosses: y, side: 'b', labelsOutside: true }, between) +
      axisXml('c:valAx', { ...y, crosses: x, side: 'l', labelsOutside: true }, between),
  );
}
