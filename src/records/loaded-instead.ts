import { LETTER } from '../shared/words';
import { areTwoPowders, isWordOfAny, mayBeSamePowder, partsOfName } from './powder-names';
import { hasLoneNumber, POWDER, withoutOtherNumbers, word } from './powder-numbers';
import { withoutOthers } from './said-of-rounds';
import { UNIT, weightsIn } from './weights-in-words';

// "600 was empty, all loaded with Norvik 545": of such a powder nothing may be published here, and the rounds hold it all the same.

/** Behind these stands what was loaded, and before the others. */
const USED = `${word(
  'with|us(?:ed|ing)|took|fill(?:ed)?|load(?:ed)?|(?:switch|swapp?|chang|went|mov)(?:ed)?(?:\\s+over)?\\s+to',
  'mit|auf|met|gebruik|na|med|avec|utilisé|con|usé|usado',
)}(?:\\s+(?:with|the|some|my|all|only|mit|dem|der|die|das|met|med|de|la|el|le|${POWDER}))*[\\s:]+`;
const INSTEAD = `(?:\\s+${LETTER}+){0,2}?\\s+${word(
  'instead|used|loaded|genommen|verwendet|stattdessen|geladen|gebruikt?|gelaai|brukt|använt|utilisé|usad[oa]',
)}`;
const GONE = new RegExp(
  word(
    'empty|finished|gone|ran out|run out|out of|was out|no more|none left|leer|op|tom|slut|vide|vac[ií][oa]',
  ),
  'iu',
);

const BEHIND_USED = new RegExp(`(?:${USED}|${POWDER}[\\s:=-]+)$`, 'iu');
const BEFORE_INSTEAD = new RegExp(`^(?:${INSTEAD}|[\\s-]*${POWDER})`, 'iu');

/** "Norvik 545", "N 150", and "545" by itself. */
const NUMBERED = new RegExp(
  `(?:(?<!${LETTER})(${LETTER}+)[\\s.-]*)?(?<![\\d.,])(\\d{2,4})(?!\\d|${LETTER}|[.,]\\d|\\s*${UNIT})`,
  'giu',
);

interface Known {
  /** All names of the rounds' own powder. */
  own: readonly string[];
  /** Other powders, whose maxima the rounds are held to. */
  others: readonly string[];
  bulletGrains: number;
}

/**
 * Another powder than the rounds' own that these words say was loaded, though nobody here knows it: one of a known maker, or a number
 * like the own one's.
 */
export function unknownLoadedIn(words: string, { own, others, bulletGrains }: Known): string | undefined {
  const isOfPowder = isWordOfAny([...own, ...others]);
  const text = withoutOtherNumbers(withoutOthers(words), isOfPowder);
  const fewestDigits = Math.min(
    ...own.flatMap((name) => name.match(/\d+/g) ?? []).map(({ length }) => length),
  );
  const isOther = (name: string) =>
    own.every((each) => areTwoPowders(each, name)) && !others.some((each) => mayBeSamePowder(each, name));
  for (const { 0: found, 1: before = '', 2: number = '', index } of text.matchAll(NUMBERED)) {
    const isNamed = before !== '' && isOfPowder(before.toLowerCase());
    const shown = isNamed ? found : number;
    const at = index + found.length - shown.length;
    const isUsed =
      BEHIND_USED.test(text.slice(0, at)) ||
      BEFORE_INSTEAD.test(text.slice(index + found.length)) ||
      (isNamed && GONE.test(words));
    const isName = isNamed || (number.length > 2 && Number(number) !== bulletGrains);
    if (isUsed && isName && number.length >= fewestDigits && isOther(shown)) return shown;
  }
  return undefined;
}

const OF_LOADING = new RegExp(
  `${POWDER}|${word('loaded|gela[ad]en|gelaai|ladda[dt]e?|cargad[oa]s?|chargée?s?')}`,
  'iu',
);
const USED_NAME = new RegExp(`${word('us(?:ed|ing)|took|all with|alle mit|alles? met|alla med')}\\s+$`, 'iu');
const NAME = /(?<!\p{L})\p{Lu}\p{L}{2,}/gu;

/** Whether words may say what stands in the rounds, and not only how they were shot. */
export function isAboutLoading(words: string, powders: readonly string[]): boolean {
  const parts = new Set(words.toLowerCase().match(/\p{L}+/gu));
  return (
    OF_LOADING.test(words) ||
    weightsIn(words).some(({ isOther }) => !isOther) ||
    powders.some((powder) => partsOfName(powder).some((part) => parts.has(part))) ||
    hasLoneNumber(words, isWordOfAny(powders)) ||
    [...words.matchAll(NAME)].some(({ index }) => USED_NAME.test(words.slice(0, index)))
  );
}

/** A name with more of it would fill the page. */
const MOST_LETTERS = 120;

/** What was written of rounds, for wherever their charge stands: "NOTED: “Kestrel was out, used Harrier”". */
export function notedText(note: string): string {
  const letters = Array.from(note.replaceAll('\n', ' '));
  const isLong = letters.length > MOST_LETTERS;
  return `NOTED: “${
    isLong
      ? `${letters
          .slice(0, MOST_LETTERS - 1)
          .join('')
          .trimEnd()}…`
      : letters.join('')
  }”`;
}
