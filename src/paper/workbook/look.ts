import { element } from '../markup';
import { SPREADSHEET } from './part';
import { xmlPart } from './xml';

/** Colours are "RRGGBB". */
interface Font {
  name: string;
  sizePt: number;
  isBold?: boolean;
  colour?: string;
}

interface CellLook {
  font?: Font;
  fill?: string;
  /** The colour of a thin line below. */
  line?: string;
  /** Such as "0.00000". */
  numberFormat?: string;
  align?: { vertical: 'top' | 'center'; wraps?: boolean };
}

export type CellKind = 'title' | 'header' | 'label' | 'body' | 'number';

/** Dates look like numbers, in the one order of day, month and year that nobody mistakes. */
const DATE_FORMATS = { date: 'yyyy-mm-dd', time: 'yyyy-mm-dd hh:mm' } as const;
export type DateKind = keyof typeof DATE_FORMATS;

/** How the cells of a workbook look; a plain workbook does without. */
export interface WorkbookLook {
  font: Font;
  /** Their order numbers the styles; a kind that isn't named looks like the font alone. */
  cells: Partial<Record<CellKind, CellLook>>;
  /** Of columns that name no width of their own, in characters. */
  columnWidth: number;
  rowHeightPt: number;
  titleHeightPt?: number;
  hidesGridlines?: boolean;
}

const withDates = ({ cells }: Pick<WorkbookLook, 'cells'>): Record<string, CellLook> => ({
  ...cells,
  date: { ...cells.number, numberFormat: DATE_FORMATS.date },
  time: { ...cells.number, numberFormat: DATE_FORMATS.time },
});

/** The style that each kind of cell refers to; 0 is the font alone. */
export function styleNumbers(look: WorkbookLook): Record<CellKind | DateKind, number> {
  const kinds = Object.keys(withDates(look));
  const numberOf = (kind: CellKind | DateKind) => kinds.indexOf(kind) + 1;
  return {
    date: numberOf('date'),
    time: numberOf('time'),
    title: numberOf('title'),
    header: numberOf('header'),
    label: numberOf('label'),
    body: numberOf('body'),
    number: numberOf('number'),
  };
}

const MOST_DECIMALS = 6;

/** How a workbook without a look writes its numbers: each with as many decimals as it was written with. */
export const PLAIN: Pick<WorkbookLook, 'font'> & { cells: Readonly<Record<string, CellLook>> } = {
  font: { name: 'Calibri', sizePt: 11 },
  cells: Object.fromEntries(
    Array.from({ length: MOST_DECIMALS + 1 }, (_, decimals) => [
      `${decimals} decimals`,
      { numberFormat: (0).toFixed(decimals) },
    ]),
  ),
};

/** The plain style of a number, by its decimals or as a date; 0 lets the spreadsheet choose. */
export function plainStyle(format?: number | DateKind): number {
  if (format === undefined) return 0;
  if (typeof format === 'number') return Math.min(format, MOST_DECIMALS) + 1;
  return MOST_DECIMALS + (format === 'date' ? 2 : 3);
}

const FIRST_OWN_FORMAT = 164;
const WITHOUT_LINE = '<border><left/><right/><top/><bottom/><diagonal/></border>';

/** The styles part. Equal fonts, fills and lines are written once. */
export function stylesXml(look: typeof PLAIN | WorkbookLook): string {
  const { font } = look;
  const looks = Object.values(withDates(look));
  const fonts = listOf(fontXml(font), ...looks.map((look) => fontXml(look.font ?? font)));
  const fills = listOf(
    fillXml('none'),
    fillXml('gray125'), // the format keeps this place for it
    ...looks.map(({ fill }) => fillXml(fill)),
  );
  const borders = listOf(WITHOUT_LINE, ...looks.map(({ line }) => borderXml(line)));
  const formats = listOf(...looks.flatMap(({ numberFormat }) => numberFormat ?? []));
  const styles = looks.map((look) => {
    const fontId = fonts.indexOf(fontXml(look.font ?? font));
    const fillId = fills.indexOf(fillXml(look.fill));
    const borderId = borders.indexOf(borderXml(look.line));
    const numFmtId = look.numberFormat ? FIRST_OWN_FORMAT + formats.indexOf(look.numberFormat) : 0;
    const { align } = look;
    return element(
      'xf',
      {
        numFmtId,
        fontId,
        fillId,
        borderId,
        xfId: 0,
        applyNumberFormat: numFmtId ? 1 : undefined,
        applyFont: fontId ? 1 : undefined,
        applyFill: fillId ? 1 : undefined,
        applyBorder: borderId ? 1 : undefined,
        applyAlignment: align ? 1 : undefined,
      },
      align ? element('alignment', { vertical: align.vertical, wrapText: align.wraps ? 1 : undefined }) : '',
    );
  });
  const list = (name: string, entries: string[]) => element(name, { count: entries.length }, ...entries);
  return xmlPart(
    element(
      'styleSheet',
      { xmlns: SPREADSHEET },
      formats.length > 0
        ? list(
            'numFmts',
            formats.map((formatCode, i) => element('numFmt', { numFmtId: FIRST_OWN_FORMAT + i, formatCode })),
          )
        : '',
      list('fonts', fonts),
      list('fills', fills),
      list('borders', borders),
      list('cellStyleXfs', ['<xf numFmtId="0" fontId="0" fillId="0" borderId="0"/>']),
      list('cellXfs', ['<xf numFmtId="0" fontId="0" fillId="0" borderId="0" xfId="0"/>', ...styles]),
      list('cellStyles', ['<cellStyle name="Normal" xfId="0" builtinId="0"/>']),
    ),
  );
}

const listOf = (...entries: string[]): string[] => [...new Set(entries)];

const fontXml = ({ name, sizePt, isBold, colour }: Font): string =>
  element(
    'font',
    {},
    isBold ? '<b/>' : '',
    element('sz', { val: sizePt }),
    colour ? element('color', { rgb: `FF${colour}` }) : '',
    element('name', { val: name }),
  );

/** A colour, or one of the two patterns that every workbook has. */
function fillXml(fill = 'none'): string {
  if (fill === 'none' || fill === 'gray125') return `<fill><patternFill patternType="${fill}"/></fill>`;
  return `<fill><patternFill patternType="solid"><fgColor rgb="FF${fill}"/><bgColor indexed="64"/></patternFill></fill>`;
}

const borderXml = (line?: string): string =>
  line
    ? `<border><left/><right/><top/><bottom style="thin"><color rgb="FF${line}"/></bottom><diagonal/></border>`
    : WITHOUT_LINE;
