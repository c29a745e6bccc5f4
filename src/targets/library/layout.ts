/*
 * Divides a page into equal cells for 1, 2, 4 or 6 targets and works out the largest artwork that
 * fits one cell. The margins, and in height also the top band, come off the paper before cells and
 * gaps share the rest. What a cell needs around its artwork is then taken from its width and
 * height.
 */
import { roundTo } from '../../shared/numbers';
import { getTargetPageSpec } from '../page-specs';

export const GENERIC_TARGET_NUMBER_UP_OPTIONS = Object.freeze([1, 2, 4, 6] as const);
export type GenericTargetNumberUp = (typeof GENERIC_TARGET_NUMBER_UP_OPTIONS)[number];

export const MARGIN_MM = 7;
const GAP_MM = 3;
/** The band across the top of the page. */
export const BAND_MM = 12;
/** What a cell needs beside and above its artwork: frame, inner margin, header and footer. */
const BESIDE_ARTWORK_MM = 12;
const ABOVE_AND_BELOW_ARTWORK_MM = 34;
const SMALLEST_ARTWORK_MM = 10;

const GRIDS: Record<GenericTargetNumberUp, { columns: number; rows: number }> = {
  1: { columns: 1, rows: 1 },
  2: { columns: 1, rows: 2 },
  4: { columns: 2, rows: 2 },
  6: { columns: 2, rows: 3 },
};

export interface GenericTargetLayout {
  readonly pageWidthMm: number;
  readonly pageHeightMm: number;
  readonly columns: number;
  readonly rows: number;
  readonly gapMm: number;
  readonly marginMm: number;
  readonly cellWidthMm: number;
  readonly cellHeightMm: number;
  /** The largest artwork that fits a cell. */
  readonly maximumPhysicalSizeMm: number;
}

/**
 * There is one gap fewer than there are cells, so a single column or row loses nothing to gaps.
 */
const cellLength = (available: number, count: number) =>
  roundTo((available - GAP_MM * (count - 1)) / count, 3);

export function genericTargetLayout(paperSize: string, numberUp: number): GenericTargetLayout {
  const known = GENERIC_TARGET_NUMBER_UP_OPTIONS.find((option) => option === numberUp);
  if (!known) throw new Error('Generic target number-up must be 1, 2, 4, or 6.');
  const grid = GRIDS[known];
  const { widthMm, heightMm } = getTargetPageSpec(paperSize);
  const cellWidthMm = cellLength(widthMm - 2 * MARGIN_MM, grid.columns);
  const cellHeightMm = cellLength(heightMm - 2 * MARGIN_MM - BAND_MM, grid.rows);
  // The tighter direction decides. On A4 with 6 to a page, a cell is (196 - 3) / 2 = 96.5 mm wide
  // and (271 - 6) / 3 = 88.333 mm high. That leaves 84.5 and 54.333 mm, so the maximum is 54:
  // rounding up would push the artwork out of its cell.
  const room = Math.min(cellWidthMm - BESIDE_ARTWORK_MM, cellHeightMm - ABOVE_AND_BELOW_ARTWORK_MM);
  return {
    pageWidthMm: widthMm,
    pageHeightMm: heightMm,
    ...grid,
    gapMm: GAP_MM,
    marginMm: MARGIN_MM,
    cellWidthMm,
    cellHeightMm,
    maximumPhysicalSizeMm: Math.max(SMALLEST_ARTWORK_MM, Math.floor(room)),
  };
}
