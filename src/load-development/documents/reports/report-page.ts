import { element, escapeHtml } from '../../../paper/markup';
import { block, type Part, pieces, piecesSideBySide } from '../../../paper/page-flow';
import { type ReportPage, reportDocument } from '../../../paper/report-pages';
import { lineCount, linesHeightMm } from '../../../paper/text-lines';
import { paperTime } from '../../../shared/times';
import { bulletName } from '../../model/plans/workspace';
import type { DevelopmentReportModel } from './report-model';
import { BODY_MM, GRID_CELL_MM, LINE_HEIGHT, REPORT_STYLE, TEXT_PT } from './report-style';
import { type GridCell, isEntered, recipeCells } from './report-texts';

export const developmentReport = (model: DevelopmentReportModel, pages: readonly ReportPage[]): string => {
  const { profile, plan, revision, generatedAt, reportFingerprint, reportKind } = model;
  // Results stay those of their own revision; a form is there to load by.
  const isReplaced = reportKind === 'plan' && plan.activeRevisionId !== revision.id;
  return reportDocument({
    title: `TallowVane ${plan.title}`,
    kicker: 'TALLOWVANE / LOAD DEVELOPMENT',
    warnings: isReplaced ? ['REPLACED BY NOW: LOAD BY THE PLAN’S CURRENT REVISION'] : [],
    names: `${profile.rifle.name} · ${bulletName(profile.projectile)}`,
    corner:
      element('b', {}, escapeHtml(plan.title)) +
      element('div', {}, escapeHtml(`REV ${revision.revisionNumber} · ${revision.id}`)) +
      element('div', {}, escapeHtml(paperTime(generatedAt))),
    footer: `SHA-256 ${reportFingerprint}`,
    style: REPORT_STYLE,
    pages,
  });
};

/** How high a text becomes in a column of that width. */
export const textMm = (text: string, widthMm: number, sizePt = TEXT_PT): number =>
  linesHeightMm(lineCount(text, widthMm, { sizePt }), sizePt, LINE_HEIGHT);

export const heading = (text: string): string => element('h2', {}, escapeHtml(text));
export const HEADING_MM = 6;

const MOST_LETTERS_IN_CELL = 800;

/** Labelled values in rows of four. */
export function gridPart(cells: readonly GridCell[], title?: string): Part<readonly GridCell[]> {
  const rows = Array.from({ length: Math.ceil(cells.length / 4) }, (_, i) => cells.slice(4 * i, 4 * i + 4));
  const items = rows.flatMap((row) =>
    piecesSideBySide(
      row.map(([, value]) => value),
      () => MOST_LETTERS_IN_CELL,
    ).map((values) => values.map((value, i): GridCell => [row[i]![0], value])),
  );
  const { gap, padding, least, label } = GRID_CELL_MM;
  const widthMm = (BODY_MM.width - 3 * gap) / 4 - 2 * padding - 1;
  return {
    items,
    heightMm: (row) =>
      gap + Math.max(least, ...row.map(([, value]) => textMm(value, widthMm) + label + 2 * padding)),
    aroundMm: (title ? HEADING_MM : 0) + 1,
    html: (shown) =>
      (title ? heading(title) : '') +
      element(
        'div',
        { class: 'grid' },
        ...shown
          .flat()
          .map(([name, value]) => element('div', {}, `<b>${escapeHtml(name)}</b>`, escapeHtml(value))),
      ),
  };
}

/** What was the same for every test point, or in which steps it wasn't; what nobody has entered is left out. */
export const recipe = ({ revision }: DevelopmentReportModel): Part =>
  gridPart(recipeCells(revision).filter(([, value]) => isEntered(value)));

const RESPONSIBILITY = 'USER RESPONSIBILITY / IMPORTANT · TALLOWVANE DOES NOT SUPPLY OR VERIFY LOAD DATA';
/** Its text is the same on every page: three lines, with a third of one to spare for a wider typeface. */
const RESPONSIBILITY_MM = 21;

export const responsibility = ({ legalNotice }: DevelopmentReportModel): Part<string> =>
  block(
    element(
      'div',
      { class: 'responsibility' },
      `<b>${RESPONSIBILITY}</b>`,
      element('p', {}, escapeHtml(legalNotice)),
    ),
    RESPONSIBILITY_MM,
  );

/** What an item takes besides its lines, by the classes of the box around the list. */
const ITEM_GAP_MM = { list: 1.1, box: 1.1, 'box cards': 2.8 };

interface ListLook {
  title: string;
  box?: keyof typeof ITEM_GAP_MM;
  /** Side by side. */
  columns?: 1 | 2;
  /** Stands in place of an empty list. */
  none?: string;
}

/** A text in a list, perhaps with a bold beginning and a small line below. */
export interface ListItem {
  lead?: string;
  text: string;
  note?: string;
}

/** What is too long for a page goes on as a further item. */
const inPieces = ({ lead, text, note }: ListItem): ListItem[] =>
  pieces(text).map((piece, i, all) => ({
    lead: i === 0 ? lead : undefined,
    text: piece,
    note: i === all.length - 1 ? note : undefined,
  }));

export function listPart(items: readonly ListItem[], look: ListLook): Part<readonly ListItem[]> {
  const { title, box = 'list', columns = 1, none } = look;
  const all = items.length > 0 || none === undefined ? items.flatMap(inPieces) : [{ text: none }];
  const widthMm = BODY_MM.width / columns - 10;
  const itemMm = ({ lead = '', text, note = '' }: ListItem) =>
    textMm(`${lead} ${text}`, widthMm) + (note ? textMm(note, widthMm) : 0) + ITEM_GAP_MM[box];
  return {
    items: Array.from({ length: Math.ceil(all.length / columns) }, (_, i) =>
      all.slice(columns * i, columns * (i + 1)),
    ),
    heightMm: (row) => Math.max(...row.map(itemMm)),
    aroundMm: HEADING_MM + 6,
    html: (rows) =>
      element(
        'div',
        { class: `${box} columns-${columns}` },
        heading(title),
        element('ul', {}, ...rows.flat().map(itemHtml)),
      ),
  };
}

const itemHtml = ({ lead, text, note }: ListItem): string =>
  element(
    'li',
    {},
    lead ? `<b>${escapeHtml(lead)}</b> ` : '',
    escapeHtml(text),
    note ? element('small', {}, escapeHtml(note)) : '',
  );
