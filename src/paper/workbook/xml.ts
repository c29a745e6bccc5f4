import { escapeHtml } from '../markup';

export const xmlPart = (root: string): string =>
  `<?xml version="1.0" encoding="UTF-8" standalone="yes"?>${root}`;

/** What no XML text may hold: most control characters, halves of characters, and two codes that are none. */
// biome-ignore lint/suspicious/noControlCharactersInRegex: these are the ones to find
const NOT_IN_XML = /[\0-\x08\v\f\x0e-\x1f\ud800-\udfff\ufffe\uffff]/gu;

/** The text as a part of a workbook may hold it; a character that can't stand there is left out. */
export const xmlText = (text: string): string => escapeHtml(text.replace(NOT_IN_XML, ''));
