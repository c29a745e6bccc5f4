import { LETTER } from './words';

/** What print has and most keyboards don't. */
const TYPED_AS: Readonly<Record<string, string>> = {
  œ: 'oe',
  æ: 'ae',
  ß: 'ss',
  ø: 'o',
  ł: 'l',
  '×': 'x',
  ...Object.fromEntries([...'‘’ʼ′´`'].map((apostrophe) => [apostrophe, "'"])),
  ...Object.fromEntries([...'“”„″'].map((quote) => [quote, '"'])),
  ...Object.fromEntries([...'‐‑‒–—−'].map((dash) => [dash, '-'])),
};
const UNTYPED = new RegExp(`[${Object.keys(TYPED_AS).join('')}]`, 'g');

/** Whoever writes a number behind these words means that one, and no other that stands there: "lot 4", "Box #12", "Batch no. 7". */
const NUMBERED = 'lot|los|partij?|batch|box|tin';
const WITH_NUMBER = new RegExp(`(?<!${LETTER})(${NUMBERED})[\\s.:#]+(no[\\s.]+)?(\\d+)`, 'giu');
const withOwnNumbers = (text: string): string => text.replace(WITH_NUMBER, '$1$3 $2$3');

/**
 * The same for all ways of writing: ".308" and "308", "6,5 mm" and "6.5mm", "N 150", "N-150" and "n150", "7.5×55" and "7.5x55",
 * "cœur" and "coeur".
 */
const plain = (text: string): string =>
  withOwnNumbers(text)
    .normalize('NFD')
    .replace(/[\u0300-\u036f]/g, '')
    .toLowerCase()
    .replace(UNTYPED, (character) => TYPED_AS[character]!)
    .replace(/(\d),(?=\d)/g, '$1.')
    .replace(/(^|\D)\.(?=\d)/g, '$1')
    .replace(/([a-z])[\s.-]+(?=\d)/g, '$1')
    .replace(/(\d)[\s-]+(?=[a-z])/g, '$1');

/** The words that somebody looks for; none for an empty search. A single letter says nothing but with its number: "H 12". */
export const searchedWords = (typed: string): string[] =>
  withOwnNumbers(typed)
    .replace(/(^|\s)(\p{L}\.?)\s+(?=\d)/gu, '$1$2')
    .split(/\s+/)
    // Whatever stands between two words, "No. 200" is found.
    .map((word) => plain(word).replace(/[.,;:]+$/, ''))
    .filter(Boolean);

/** A code as it may be read off a box, where nobody tells 0 from O, nor 1 from I. */
export const misreadCode = (code: string): string =>
  code.toLowerCase().replace(/o/g, '0').replace(/[il]/g, '1').replace(/-/g, '');

/** What a search looks through: all that a record says, whatever of it is on the screen. */
export const searchable = (texts: readonly unknown[]): string => plain(texts.filter(Boolean).join('\n'));

/** What nobody means who begins with it: the end of another word, of a longer number, or of a day; and another lot than their own. */
const OF_OTHERS: readonly [word: RegExp, before: RegExp, behind?: RegExp][] = [
  [new RegExp(`^(?:${NUMBERED})\\d+$`), /[a-z]$/, /^\d/],
  // With more figures it names a powder, also in “VVN140”.
  [/^[a-z]\d\d?$/, /[a-z]$/],
  [/^\d\d?$/, /\d$|\d{4}-(?:\d\d-)?$/],
];
const LONGEST_BEFORE = '2026-12-'.length;

/** Whether somebody who looks for a word means this text: "H 12" is no "Match 12", and 12 rounds are no December. */
export function hasWord(text: string, word: string): boolean {
  const [, before, behind] = OF_OTHERS.find(([each]) => each.test(word)) ?? [];
  if (!before) return text.includes(word);
  for (let at = text.indexOf(word); at >= 0; at = text.indexOf(word, at + 1)) {
    const isBegun = before.test(text.slice(Math.max(0, at - LONGEST_BEFORE), at));
    if (!isBegun && !behind?.test(text.slice(at + word.length))) return true;
  }
  return false;
}

/** Whether all of the words are there, in any order. */
export const hasWords = (text: string, words: readonly string[]): boolean =>
  words.every((word) => hasWord(text, word));

/** One letter more, less or other in a shorter word makes another word. */
const SHORTEST_MISSPELLED = 5;

/** The same with one slip in each word. Numbers are never misspelled: another one is another cartridge or bullet. */
export function nearlyHasWords(text: string, words: readonly string[]): boolean {
  const names = text.match(/\p{L}+/gu) ?? [];
  const isMisspelled = (word: string) =>
    word.length >= SHORTEST_MISSPELLED &&
    /^\p{L}+$/u.test(word) &&
    names.some((name) => beginsNearly(name, word));
  return words.every((word) => hasWord(text, word) || isMisspelled(word));
}

/** Whether a name begins as it was typed, but for one letter that is missing, too many, wrong or in its neighbour's place. */
function beginsNearly(name: string, typed: string): boolean {
  let at = 0;
  while (at < typed.length && typed[at] === name[at]) at += 1;
  const goesOn = (inTyped: number, inName: number) => name.startsWith(typed.slice(at + inTyped), at + inName);
  const isSwapped = typed[at] === name[at + 1] && typed[at + 1] === name[at];
  return goesOn(0, 1) || goesOn(1, 0) || goesOn(1, 1) || (isSwapped && goesOn(2, 2));
}
