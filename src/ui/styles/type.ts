import { fonts } from '../fonts';

/**
 * How far titles, and what frames the page, follow a phone's larger text. They are large already: beyond it, words break
 * and the page loses its room.
 */
export const LARGEST_SCALE = 1.4;

type Weight = '600' | '700' | '800' | '900';

/** Serif headings. */
export const title = (fontSize: number, lineHeight?: number) =>
  ({ fontFamily: fonts.serif, fontWeight: '700', fontSize, lineHeight }) as const;

/** Running text. */
export const body = (fontSize: number, lineHeight?: number) =>
  ({ fontFamily: fonts.condensed, fontSize, lineHeight }) as const;

/** Labels, values and button texts; upper-case ones are letter-spaced. */
export const strong = (fontSize: number, letterSpacing = 0, fontWeight: Weight = '900') =>
  ({ fontFamily: fonts.condensed, fontWeight, fontSize, letterSpacing }) as const;

/** Codes, payloads, raw samples, diagnostics and error details. */
export const code = (fontSize: number) => ({ fontFamily: fonts.monospace, fontSize }) as const;
