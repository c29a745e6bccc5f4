import { LETTER } from '../../../shared/words';
import { INSTEAD, POWDER, word } from '../notes/bench-words';
import { withoutOthers } from '../notes/said-of-rounds';
import { UNIT } from '../numbers/weights-in-words';
import { areTwoPowders, isWordOfAny, mayBeSamePowder } from './powder-names';
import { withoutOtherNumbers } from './powder-numbers';
import { unknownNameIn } from './unknown-names';

// "600 was empty, all loaded with Norvik 545": of such a powder nothing may be published here, and the rounds hold it all the same.

/** Behind these stands what was loaded, and before the others. */
const USED = `${word(
  'with|us(?:ed|ing)|took|fill(?:ed)?|load(?:ed)?|(?:switch|swapp?|chang|went|mov)(?:ed)?(?:\\s+over)?\\s+to',
  'mit|auf|met|gebruik|na|med|avec|utilisé|con|usé|usado',
)}(?:\\s+(?:with|the|some|my|all|only|mit|dem|der|die|das|met|med|de|la|el|le|${POWDER}))*[\\s:]+`;
const LOADED_INSTEAD = `(?:\\s+${LETTER}+){0,2}?\\s+${word(INSTEAD, 'loaded|geladen|gelaai')}`;
const GONE = new RegExp(
  word(
    'empty|finished|gone|ran out|run out|out of|was out|no more|none left|leer|op|tom|slut|vide|vac[ií][oa]',
  ),
  'iu',
);

const BEHIND_USED = new RegExp(`(?:${USED}|${POWDER}[\\s:=-]+)$`, 'iu');
const BEFORE_INSTEAD = new RegExp(`^(?:${LOADED_INSTEAD}|[\\s-]*${POWDER})`, 'iu');

/** "All Norvik 545" leaves nothing else to be meant. The name by itself may be a title: it stands with the charge, and nobody is asked. */
const BEHIND_ALL = new RegExp(
  `(?:^|[.,;:!?\\n])\\s*(?:${word('all|only|these|now|is|are|was|were|have|alles?|nur|sind|net|nou|alla')}\\s+)+$`,
  'iu',
);
const ENDS = /^\s*(?:$|[.,;:!?)\n]|in (?:these|them|all|this))/i;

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
  /** What else may be named in words about them: bullets, primers and cases. */
  parts: readonly string[];
  /** The words are about how the rounds were loaded, and not how they were shot. */
  isOfLoading?: boolean;
  bulletGrains: number;
}

/**
 * Another powder than the rounds' own that these words say was loaded, though nobody here knows it: one of a known maker, a number
 * like the own one's, or any other name.
 */
export function unknownLoadedIn(words: string, known: Known): string | undefined {
  const { own, others, bulletGrains } = known;
  const powders = [...own, ...others];
  const isOfPowder = isWordOfAny(powders);
  const text = withoutOtherNumbers(withoutOthers(words), { powders, bulletGrains });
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
      (isNamed &&
        (GONE.test(words) ||
          (BEHIND_ALL.test(text.slice(0, at)) && ENDS.test(text.slice(at + shown.length)))));
    if (isUsed && (isNamed || number.length > 2) && number.length >= fewestDigits && isOther(shown))
      return shown;
  }
  return unknownNameIn(words, known);
}
