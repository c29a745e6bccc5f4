import { phoneTexts } from '../items/item-part';
import type { LocalData } from '../local-data';

/** What gave way to another phone's change, each in a sentence that stays until somebody has read it. */
export const overruledEdits = phoneTexts;

export const withOverruled = (document: LocalData, sentences: readonly string[]): LocalData =>
  sentences.length > 0
    ? { ...document, overruledEdits: [...new Set([...document.overruledEdits, ...sentences])] }
    : document;

export const withoutOverruled = (document: LocalData, read: string): LocalData => ({
  ...document,
  overruledEdits: document.overruledEdits.filter((sentence) => sentence !== read),
});
