import type { fonts as phoneFonts } from './fonts';

/** Browsers know no generic condensed face, so the usual installed ones are named. */
export const fonts: typeof phoneFonts = {
  serif: "'Noto Serif', Georgia, 'Liberation Serif', serif",
  condensed: "'Roboto Condensed', 'Arial Narrow', 'Liberation Sans Narrow', sans-serif",
  monospace: "'Roboto Mono', Menlo, Consolas, 'Liberation Mono', monospace",
};
