import { listed } from '../../../shared/words';

/** How many targets a page holds. */
export type DevelopmentTargetDensity = 2 | 4 | 6;

export const DEVELOPMENT_TARGET_DENSITIES: readonly DevelopmentTargetDensity[] = Object.freeze([2, 4, 6]);

export const PAGE = { widthMm: 210, heightMm: 297, marginMm: 7 };
const CONTENT = { widthMm: 196, heightMm: 257 };
const GAP_MM = 3;

interface Sheet {
  columns: number;
  rows: number;
  /** The type size of what the cell is for: to be read from the firing line. */
  purposePt: number;
  defaultMarkMm: number;
  largestMarkMm: number;
}

export const SHEETS: Readonly<Record<DevelopmentTargetDensity, Sheet>> = {
  2: { columns: 1, rows: 2, purposePt: 28, defaultMarkMm: 72, largestMarkMm: 90 },
  4: { columns: 2, rows: 2, purposePt: 22, defaultMarkMm: 48, largestMarkMm: 60 },
  6: { columns: 2, rows: 3, purposePt: 17, defaultMarkMm: 34, largestMarkMm: 42 },
};

export interface DevelopmentTargetGeometry {
  readonly pageWidthMm: number;
  readonly pageHeightMm: number;
  readonly columns: number;
  readonly rows: number;
  readonly cellWidthMm: number;
  readonly cellHeightMm: number;
  readonly gapMm: number;
}

const cellLength = (available: number, count: number) => (available - GAP_MM * (count - 1)) / count;

export function developmentTargetGeometry(density: DevelopmentTargetDensity): DevelopmentTargetGeometry {
  const { columns, rows } = SHEETS[density];
  return {
    pageWidthMm: PAGE.widthMm,
    pageHeightMm: PAGE.heightMm,
    columns,
    rows,
    cellWidthMm: cellLength(CONTENT.widthMm, columns),
    cellHeightMm: cellLength(CONTENT.heightMm, rows),
    gapMm: GAP_MM,
  };
}

/** From a cell's edge to what stands in it: its frame and an inner margin. */
export const INSET_MM = 0.45 + 2.5;
/** The part of a cell that its texts take. */
const TEXTS_MM = 31;

/** In the lower corners of the area that is shot at: the code on the right, and the print check. */
export const CODE_MM = 17;
export const PRINT_CHECK = { centreMm: 16, rightMm: 26, heightMm: 6.1 };

/** The part of a cell that is shot at. */
export function targetArea(density: DevelopmentTargetDensity): { widthMm: number; heightMm: number } {
  const { cellWidthMm, cellHeightMm } = developmentTargetGeometry(density);
  return { widthMm: cellWidthMm - 2 * INSET_MM, heightMm: cellHeightMm - 2 * INSET_MM - TEXTS_MM };
}

const LOGO_AND_CODE_COLUMN_MM = 28;
const MM_PER_POINT = 0.352778;
const LETTER_WIDTH = 0.56;
const FEWEST_CHARACTERS = 5;

export interface TargetLabel {
  label: string;
  density: DevelopmentTargetDensity;
}

/** Whether the large text of a cell can still be read from the firing line. */
export function developmentTargetLabelFit({ label, density }: TargetLabel): {
  fits: boolean;
  maximumCharacters: number;
} {
  const roomMm = developmentTargetGeometry(density).cellWidthMm - LOGO_AND_CODE_COLUMN_MM;
  const letterMm = SHEETS[density].purposePt * MM_PER_POINT * LETTER_WIDTH;
  const maximumCharacters = Math.max(FEWEST_CHARACTERS, Math.floor(roomMm / letterMm));
  const { length } = label.trim();
  return { fits: length > 0 && length <= maximumCharacters, maximumCharacters };
}

export function assertDevelopmentTargetLabelFit(label: string, density: DevelopmentTargetDensity): void {
  const { fits, maximumCharacters } = developmentTargetLabelFit({ label, density });
  if (fits) return;
  throw new Error(
    `Target label "${label}" does not fit ${density}-up at the fixed readable type size (maximum ${maximumCharacters} characters). Shorten the label or choose fewer targets per page.`,
  );
}

/** What whoever types a label is told of the pages that it is too long for; empty where it fits all of them. */
export function tooLongForTargets(label: string): string {
  const { length } = label.trim();
  const pages = DEVELOPMENT_TARGET_DENSITIES.flatMap((density) => {
    const { maximumCharacters: most } = developmentTargetLabelFit({ label, density });
    return length > most ? `${density}-up (${most} characters fit)` : [];
  });
  return pages.length > 0 ? `Too long for targets at ${listed(pages)}.` : '';
}
