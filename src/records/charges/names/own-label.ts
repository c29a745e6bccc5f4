import { LETTER } from '../../../shared/words';
import type { KnownCharge, Recipe } from '../known-charge';
import { CASES, CONTAINER, POWDER_NAMES, word } from '../notes/bench-words';
import { PRIMER } from '../notes/pressure-signs';

// "N 150, 140 Match" on a box, and "Kestrel N 150 lot 7", say again what its record says.

const CLAUSE = /([,;:()\n]|[.!?](?!\d))(?!\d)/;
const LOT = new RegExp(
  `(?:${word(POWDER_NAMES)}\\s+(?:${word('from|of|aus|vom|van|de')}\\s+)?)?${word('lot|los|batch|partij')}\\s+(?:(?:de\\s+poudre|of\\s+powder)\\s+)?\\S*\\d\\S*`,
  'giu',
);

/** Whichever lot of their powder it was. */
export const withoutLots = (words: string): string => words.replace(LOT, ' ');

/** A batch may be one of rounds. */
const TIN = new RegExp(`${word('lot|los|partij')}\\s*((?:${LETTER}|[\\d/-])*)|${CONTAINER}`, 'giu');
const OTHER_PART = new RegExp(`${CASES}|${word(PRIMER, 'bullets?|geschosse?|kogels?')}`, 'iu');

/** From which lots words say that the powder is, each as its owner calls it; empty for “a new tin”. That of another part stands beside its name. */
export const powderLotsIn = (words: string): string[] =>
  OTHER_PART.test(words) ? [] : [...words.matchAll(TIN)].map(([, lot = '']) => lot);

const partsOf = (words: string): string[] => words.toLowerCase().match(/\p{L}+|\d+|[^\s\p{P}]/gu) ?? [];

/** A maker has many powders: only a name that tells which one is the rounds' own. */
function namesAnother(parts: readonly string[], powder: readonly string[]): boolean {
  const telling = powder.filter((part) => /\d/.test(part));
  const own = telling.length > 0 ? telling : powder;
  return parts.some((part) => powder.includes(part)) && !own.every((part) => parts.includes(part));
}

function isOwn(clause: string, { powder, bullet, bulletWeightGrains, cartridge }: Recipe): boolean {
  const parts = partsOf(withoutLots(clause));
  const ofPowder = partsOf(powder);
  const own = [...ofPowder, ...partsOf(`${bullet} ${bulletWeightGrains} gr ${cartridge}`)];
  return (
    (parts.length === 0 || parts.some((part) => /\p{L}/u.test(part))) &&
    parts.every((part) => own.includes(part)) &&
    !namesAnother(parts, ofPowder)
  );
}

/** Words without what only repeats the powder, bullet and cartridge of the rounds that they stand at. */
export const withoutOwnLabel = (words: string, { of }: Pick<KnownCharge, 'of'>): string =>
  of?.recipe.powder
    ? words
        .split(CLAUSE)
        .map((clause) => (isOwn(clause, of.recipe) ? '' : clause))
        .join('')
    : words;
