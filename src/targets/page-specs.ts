/*
 * Holds a frozen table of paper sizes and looks one up by its key. The points are derived from the
 * millimetres while the table is built, so the two units can't drift apart.
 */
import { roundTo } from '../shared/numbers';
import { MM_PER_INCH } from '../shared/units';

export type TargetPaperSize = 'a3' | 'a4' | 'letter' | 'tabloid';

export interface TargetPageSpec {
  readonly key: TargetPaperSize;
  readonly label: string;
  readonly widthMm: number;
  readonly heightMm: number;
  readonly widthPoints: number;
  readonly heightPoints: number;
}

/**
 * At 72 points to the inch, the 215.9 mm of Letter come to 612 points.
 */
const points = (mm: number) => roundTo((mm * 72) / MM_PER_INCH, 6);

const page = (key: TargetPaperSize, label: string, widthMm: number, heightMm: number): TargetPageSpec =>
  Object.freeze({
    key,
    label,
    widthMm,
    heightMm,
    widthPoints: points(widthMm),
    heightPoints: points(heightMm),
  });

/** The paper that targets are printed on, upright. */
export const TARGET_PAGE_SPECS: Readonly<Record<TargetPaperSize, TargetPageSpec>> = Object.freeze({
  a3: page('a3', 'A3', 297, 420),
  a4: page('a4', 'A4', 210, 297),
  letter: page('letter', 'Letter', 215.9, 279.4),
  tabloid: page('tabloid', 'Tabloid / Ledger / ANSI B', 279.4, 431.8),
});

export function getTargetPageSpec(paperSize: string): TargetPageSpec {
  // Only the table's own keys count: 'toString' throws like any unknown size, and so does 'A4',
  // since case matters.
  if (Object.hasOwn(TARGET_PAGE_SPECS, paperSize)) return TARGET_PAGE_SPECS[paperSize as TargetPaperSize];
  throw new Error(`Unsupported target paper size: ${paperSize}`);
}
