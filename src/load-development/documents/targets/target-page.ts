import { fixedDocument, fixedPage, marked, pageDrawing } from '../../../paper/fixed-pages';
import { gridLines } from '../../../paper/grid-lines';
import { isPngDataUri, logo } from '../../../paper/logo';
import { decimal, element } from '../../../paper/markup';
import { circle, line, type Point } from '../../../paper/shapes';
import { lineWidthMm, MM_PER_POINT } from '../../../paper/text-lines';
import { spaced } from '../../../shared/words';
import {
  type AimingMark,
  DEVELOPMENT_TARGET_ARTWORK_CLASSES,
  sharedAimingMarkSvg,
} from '../../../targets/library/aiming-marks';
import { framed, printCheck } from '../../../targets/library/generic-document';
import { quoted } from '../../model/plans/point-words';
import { fittedText } from './fitted-text';
import {
  type DevelopmentTargetDensity,
  type DevelopmentTargetGeometry,
  INSET_MM,
  PAGE,
  PRINT_CHECK,
  SHEETS,
  targetArea,
} from './geometry';
import type { CellTexts } from './labels';
import { heavyLine, targetPageStyle } from './target-page-style';
import type { DevelopmentTargetVisualSettings } from './visual-settings';

/** What a printed set has to say of all its pages. */
export interface TargetSheetSet {
  readonly density: DevelopmentTargetDensity;
  readonly aimingMark: AimingMark;
  readonly visualSettings: DevelopmentTargetVisualSettings;
  readonly geometry: DevelopmentTargetGeometry;
  readonly rifleLabel: string;
  readonly projectileLabel: string;
}

const RIGHT = PAGE.widthMm - PAGE.marginMm;
const LOGO = { width: 25.3, height: 9 };
const RULE_MM = 0.25;

interface PageHeader {
  title: string;
  heightMm: number;
  /** From the top down; the first one stands out. */
  right: readonly string[];
}

/** Whose targets these are, and which. */
export function pageHeader(
  { rifleLabel, projectileLabel }: TargetSheetSet,
  { title, heightMm, right }: PageHeader,
): string {
  const { marginMm: edge } = PAGE;
  const bottom = edge + heightMm;
  const half = (RIGHT - edge) * 0.48;
  const titleX = edge + LOGO.width + 2;
  const rightY = (row: number) => edge + 3.2 + row * 4;
  const namesY = bottom - 1.6;
  const isBesideNames = rightY(right.length - 1) > namesY - 3;
  return [
    logo({ x: edge, y: edge, ...LOGO, role: 'tallowvane-page-logo' }),
    fittedText(title, [titleX, edge + 5.5], { sizePt: 6.5, widthMm: edge + half - titleX, look: 'strong' }),
    fittedText(`${rifleLabel} · ${projectileLabel}`, [edge, namesY], {
      sizePt: 7,
      widthMm: isBesideNames ? half : RIGHT - edge,
    }),
    ...right.map((content, i) =>
      fittedText(content, [RIGHT, rightY(i)], {
        sizePt: i === 0 ? 8 : 7,
        widthMm: half,
        look: i === 0 ? 'strong' : undefined,
        anchor: 'end',
      }),
    ),
    line([edge, bottom - 0.3], [RIGHT, bottom - 0.3], 'head-rule'),
  ].join('');
}

const FOOTER_Y = PAGE.heightMm - 4.4;

/** Without that, the numbers in the cells tell nobody else anything. */
export const MEASURED_AT = ['DISTANCE', 'GROUPS IN', 'VELOCITIES IN']
  .map((name) => `${name} ${'_'.repeat(9)}`)
  .join('  ');

function pageFooter(content: string, above = ''): string {
  const { marginMm: edge } = PAGE;
  const ruleY = FOOTER_Y - 1.9;
  return (
    fittedText(above, [edge, ruleY - 2.5], { sizePt: 7, widthMm: RIGHT - edge, look: 'strong' }) +
    line([edge, ruleY], [RIGHT, ruleY], 'rule') +
    fittedText('PRINT AT 100% / ACTUAL SIZE', [edge, FOOTER_Y], { sizePt: 5, widthMm: 50, look: 'strong' }) +
    fittedText(content, [RIGHT, FOOTER_Y], { sizePt: 5, widthMm: 140, look: 'strong', anchor: 'end' })
  );
}

/** The measures of one cell, from its top left corner. */
export interface CellPlace {
  left: number;
  right: number;
  /** Of the inner part. */
  top: number;
  /** The part that is shot at. */
  area: { top: number; bottom: number; centre: Point };
}

/** `headerMm` is what stands above the part that is shot at. */
export function cellPlace({ density, geometry }: TargetSheetSet, headerMm: number): CellPlace {
  const top = INSET_MM + headerMm;
  const { heightMm } = targetArea(density);
  return {
    left: INSET_MM,
    right: geometry.cellWidthMm - INSET_MM,
    top: INSET_MM,
    area: { top, bottom: top + heightMm, centre: [geometry.cellWidthMm / 2, top + heightMm / 2] },
  };
}

const GRID_MM = 10;

/** Squares that are counted from where the shots are meant to land. */
const calibratedGrid = ({ cellWidthMm: width, cellHeightMm: height }: DevelopmentTargetGeometry, at: Point) =>
  gridLines({ left: 0, top: 0, width, height }, at, GRID_MM, 'grid');

const REFERENCE_MM = 4;

/** Where to aim, where the shots are meant to land, and a ruler. */
function target({ aimingMark, visualSettings }: TargetSheetSet, { left, area }: CellPlace): string {
  const { aimingMarkSizeMm: size, poaToPoiOffsetXmm, poaToPoiOffsetYmm } = visualSettings;
  const [x, y] = area.centre;
  return [
    element(
      'g',
      {},
      element('title', {}, 'intended point of impact'),
      circle(area.centre, (REFERENCE_MM - RULE_MM) / 2, 'impact'),
    ),
    element(
      'svg',
      {
        class: 'aim',
        x: x - poaToPoiOffsetXmm - size / 2,
        y: y + poaToPoiOffsetYmm - size / 2,
        width: size,
        height: size,
        viewBox: '0 0 100 100',
        role: 'img',
        'aria-label': `${spaced(aimingMark)} aiming mark`,
      },
      sharedAimingMarkSvg(aimingMark, DEVELOPMENT_TARGET_ARTWORK_CLASSES, heavyLine(visualSettings)),
    ),
    printCheck(left + PRINT_CHECK.centreMm, area.bottom - 1.4),
  ].join('');
}

/** In place of all that could be aimed at: whoever hangs the sheet up reads this first. */
function refusal(
  { density }: TargetSheetSet,
  { left, right, area }: CellPlace,
  { danger = '', charge = '' }: CellTexts,
): string {
  const { purposePt } = SHEETS[density];
  const [x, y] = area.centre;
  const written = (content: string, sizePt: number, below: number) =>
    fittedText(content, [x, y + below * purposePt * MM_PER_POINT], {
      sizePt,
      widthMm: right - left,
      look: 'purpose',
      anchor: 'middle',
    });
  return [
    // Above the code in the corner.
    written('DO NOT FIRE', 1.8 * purposePt, -1.6),
    written(charge, 0.8 * purposePt, -0.45),
    written(danger, 0.8 * purposePt, 0.5),
  ].join('');
}

const BLANK = '_'.repeat(10);
/** What is measured on the paper stands on the left, what a chronograph tells on the right: a group has an extreme spread, too. */
const RESULTS = [
  ['GROUP', 'AVG V'],
  // Some rules go by where a group lies, and nobody measures that once the target is gone.
  ['X RIGHT', 'ES'],
  ['Y HIGH', 'SD'],
];
const RESULT_LINE_MM = 3.1;
const RESULTS_MM = RESULTS.length * RESULT_LINE_MM;
const ROUNDS = { sizePt: 7, look: 'strong' };

/** For the pencil on the range, and beneath that which rounds these are. */
function results({ left, right, area }: CellPlace, notes: string, rounds: string): string {
  const column = (right - left) / 2;
  const blanks = RESULTS.flatMap((names, row) =>
    names.map((name, i) =>
      fittedText(`${name} ${BLANK}`, [left + i * column, area.bottom + (row + 1) * RESULT_LINE_MM], {
        sizePt: 6.5,
        widthMm: column - 1.5,
        look: 'strong',
      }),
    ),
  );
  return [
    line([left, area.bottom], [right, area.bottom], 'rule'),
    ...blanks,
    fittedText(notes, [left, area.bottom + RESULTS_MM + 3.2], { sizePt: 6, widthMm: right - left }),
    rounds &&
      fittedText(rounds, [left, area.bottom + RESULTS_MM + 6.5], { ...ROUNDS, widthMm: right - left }),
  ].join('');
}

interface TargetCell {
  /** For those who read the page by machine. */
  marks: Record<string, string | number>;
  place: CellPlace;
  texts: CellTexts;
  /** Above the part that is shot at. */
  header: string;
  /** Beside the mark. */
  code?: string;
  notes: string;
  /** Their box, and what was noted of them where a warning has that place above. */
  rounds?: string;
}

const frame = ({ geometry, visualSettings }: TargetSheetSet, look = 'cell') =>
  framed(0, 0, geometry.cellWidthMm, geometry.cellHeightMm, visualSettings.lowInk ? 0.25 : 0.45, look);

export const targetCell = (
  set: TargetSheetSet,
  { marks, place, texts, header, code = '', notes, rounds = '' }: TargetCell,
): string =>
  element(
    'g',
    marked(marks),
    frame(set, 'paper'),
    set.visualSettings.calibratedGrid ? calibratedGrid(set.geometry, place.area.centre) : '',
    frame(set),
    header,
    texts.danger ? refusal(set, place, texts) : target(set, place),
    code,
    results(place, notes, rounds),
  );

/**
 * Stands out from the firing line. Beside the owner's own words the charge is the larger one, and they are in quotes. A warning takes
 * the place of all that needn't be known before the shot.
 */
export function purposeText(
  { density }: TargetSheetSet,
  { headline, purposeLabel, charge, isOwnWords, warning, noted }: CellTexts,
  [x, y]: Point,
  widthMm: number,
): string {
  const line = (content: string, rise: number, sizePt: number, from = 0) =>
    fittedText(content, [x + from, y - rise], { sizePt, widthMm: widthMm - from, look: 'purpose' });
  const besideCharge = warning ?? noted ?? (isOwnWords ? quoted(purposeLabel) : '');
  if (besideCharge && charge) return line(`POWDER ${charge}`, 2.7, 12) + line(besideCharge, -1.6, 10);
  const { purposePt } = SHEETS[density];
  const [tested = '', ...rest] = headline;
  const from = lineWidthMm(`${tested} `, { sizePt: purposePt });
  // Two lines are as high as the large one.
  const restPt = rest.length > 1 ? Math.min(10, purposePt / 2) : 12;
  const beside = rest.map((content, i) =>
    line(content, (rest.length - 1 - i) * restPt * MM_PER_POINT * 1.1, restPt, from),
  );
  return line(tested, 0, purposePt) + beside.join('');
}

const unusedCell = (set: TargetSheetSet, look: string): string => {
  const { cellWidthMm, cellHeightMm } = set.geometry;
  return (
    frame(set) +
    fittedText('UNUSED', [cellWidthMm / 2, cellHeightMm / 2], {
      sizePt: SHEETS[set.density].purposePt,
      widthMm: cellWidthMm,
      look: `unused ${look}`,
      anchor: 'middle',
    })
  );
};

interface TargetPages<Item> {
  title: string;
  logoDataUri: string;
  items: readonly Item[];
  /** Where the cells begin. */
  gridTopMm: number;
  /** The looks of the word in a cell that is left over. */
  unusedLook?: string;
  cell(item: Item): string;
  /** All that stands above the cells; pages count from 0. */
  header(page: number, pageCount: number): string;
  footer(page: number, pageCount: number): string;
  /** To be filled in between the cells and the footer, where there is room. */
  belowCells?: string;
}

export function assertPrintLogo(logoDataUri: string, documents: string): void {
  if (!isPngDataUri(logoDataUri)) {
    throw new Error(`${documents} require the approved embedded TallowVane PNG logo.`);
  }
}

/** As many pages as it takes, each with its cells from left to right and from top to bottom. */
export function targetDocument<Item>(set: TargetSheetSet, pages: TargetPages<Item>): string {
  const { density, geometry } = set;
  const { items, title, gridTopMm, unusedLook = '' } = pages;
  const pageCount = Math.max(1, Math.ceil(items.length / density));
  const cellAt = (page: number, index: number): string => {
    const item = items[page * density + index];
    const x = PAGE.marginMm + (index % geometry.columns) * (geometry.cellWidthMm + geometry.gapMm);
    const y = gridTopMm + Math.floor(index / geometry.columns) * (geometry.cellHeightMm + geometry.gapMm);
    return element(
      'g',
      { transform: `translate(${decimal(x)} ${decimal(y)})` },
      item === undefined ? unusedCell(set, unusedLook) : pages.cell(item),
    );
  };
  return fixedDocument({
    title,
    ...PAGE,
    style: targetPageStyle(set.visualSettings),
    logoDataUri: pages.logoDataUri,
    pages: Array.from({ length: pageCount }, (_, page) =>
      fixedPage(
        { density },
        pageDrawing(
          PAGE,
          title,
          pages.header(page, pageCount),
          ...Array.from({ length: density }, (_, index) => cellAt(page, index)),
          pageFooter(pages.footer(page, pageCount), pages.belowCells),
        ),
      ),
    ),
  });
}
