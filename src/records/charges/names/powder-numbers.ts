import { LETTER } from '../../../shared/words';
import { INSTEAD, NEXT_LETTERS, POWDER, word } from '../notes/bench-words';
import { isNumberOfOther } from '../numbers/number-neighbours';
import { UNIT } from '../numbers/weights-in-words';
import { isWordOfAny } from './powder-names';

// Many call a powder by its number alone: "from the 560 tub". The words next to a number say whether it is of something else.

/** Beside these, a number is what the rounds were loaded with. */
const LOADED_WITH = word(
  'with|us(?:ed?|ing)|from|of|took|fill(?:ed)?|load(?:ed)?|(?:switch|swapp?|chang)ed|went|now|only|all|just|the|th(?:is|ese)|last|first|then|was|is',
  'mit|aus|von|alles?|nur|jetzt|der|die|das|dem|genommen|geladen|gewechselt|met|uit|van|alleen|nou|nu|gelaai|gebruikt?|toe|dan',
  'med|från|fra|alla|bara|bare|nå|avec|du|tous?|toutes?|con|del?|todos?|todas?',
);

const NUMBER = /(?<![\p{L}\d]|\d[.,/-])\d{3,4}(?!\d|[.,/:]\d|-\d\d?(?!\d))/gu;

/** "At 300, 600 and 900 m" tells three distances, and "560, 50 rounds" is no list. */
const AND = /(?:[-–/&+]|(?<!\p{L})(?:and|or|to|und|oder|bis|en|of|tot|och|og|et|ou|y|o)(?!\p{L}))/u.source;
const LISTED_AFTER = new RegExp(`^(?:,\\s*\\d+)*\\s*${AND}\\s*\\d+`, 'iu');
const LISTED_BEFORE = new RegExp(`(?:(?<!\\d)\\d{3,4}\\s*(?:,|${AND})\\s*)+$`, 'iu');

const MEASURED_AFTER = new RegExp(
  `^[\\s-]*(?:${UNIT}|(?:thou|[cm]m|fps|ft|feet|foot|m/s|mps|psi|bar|avg|average|fired|through|down|since|hpbt|grainers?)(?!${LETTER}))`,
  'iu',
);

/** Distances, velocities, years and counts. "42.0 / 2650" tells what a charge was good for. */
const MEASURED_BEFORE = new RegExp(
  `(?:@|\\d\\d(?:[.,]\\d)?(?:\\s*gr)?\\s*[/=]|${word(
    'at|in|since|(?:out|up|good) to|past|beyond|bei|seit|(?:v|m)v|v0|avg|averag\\w*|mean|ran|runs|counts?|total|rounds?|shots?',
    `(?:veloc|geschwind|snelheid|hastighet|vitesse|distan[cz]|entfern|afstand|avst[aå]nd|range|zero)${LETTER}*`,
  )})[\\s.:=]*$`,
  'iu',
);

/** “@100” is a distance. */
export const isMeasuredAt = ({ shown, before }: { shown: string; before: string }): boolean =>
  /^\d{3,4}$/.test(shown) && MEASURED_BEFORE.test(before);

/** No powder is called so. */
const THIS_YEAR = /^20[23]\d$/;

const NEXT = new RegExp(`^[\\s:=-]*${POWDER}`, 'iu');
const BEFORE = new RegExp(`${POWDER}(?:\\s+(?:of|de|von|van|av))?[\\s:=-]*$`, 'iu');
const BEFORE_LOADED = new RegExp(`${LOADED_WITH}$`, 'iu');

const BEFORE_INSTEAD = new RegExp(`^\\s+(?:${LETTER}+\\s+)?${word(INSTEAD)}`, 'iu');
const WITH = new RegExp(`${word('with|used|mit|met|gebruik|med|avec|con')}\\s+$`, 'iu');
const ENDS = /^\s*(?:$|[.,;:!?)\n])/;

/** "Bisley 600": whatever has such a name, it is no powder that anybody knows here. "Ladder 560" and "Load 560" name nothing else. */
const OTHER_NAME = /(?<!\p{L})(?!(?:Charge|Ladder|Ladung|Leer|Leiter|Load|Plan|Test)$)\p{Lu}\p{Ll}{2,}$/u;

/** What the rounds are of, as far as their record says so. */
interface Rounds {
  /** All that a powder may be called in words about them. */
  powders: readonly string[];
  bulletGrains?: number;
}

/** Few say "150" for an N 150: bullets weigh so much, and boxes hold as many. */
function isRarelyPowder(number: string, { powders, bulletGrains }: Rounds): boolean {
  const so = powders.filter((name) => name.includes(number));
  const isBehindLetters = (name: string) => /(?<!\p{L})\p{L}{1,3}[\s.-]*\d{3}(?!\d)/u.test(name);
  return (
    number.length === 3 &&
    (Number(number) === bulletGrains || (so.length > 0 ? so : powders).every(isBehindLetters))
  );
}

function isOfOther(number: string, before: string, after: string, rounds: Rounds): boolean {
  const [last = ''] = before.match(/\p{L}+(?=[\s.-]*$)/u) ?? [];
  // “TAC 140” has a bullet’s weight behind its powder, “Kestrel 150” the number of that.
  const numbered = rounds.powders.filter((name) => /\d/.test(name));
  if (NEXT.test(after) || BEFORE.test(before) || isWordOfAny(numbered)(last.toLowerCase())) return false;
  const [earlier, next] = [before.replace(LISTED_BEFORE, ''), after.replace(LISTED_AFTER, '')];
  return (
    THIS_YEAR.test(number) ||
    MEASURED_AFTER.test(next) ||
    MEASURED_BEFORE.test(earlier) ||
    isNumberOfOther(number, earlier, next) ||
    (OTHER_NAME.test(before.trimEnd()) && !BEFORE_LOADED.test(before.trimEnd())) ||
    (isRarelyPowder(number, rounds) &&
      !BEFORE_INSTEAD.test(after) &&
      !(WITH.test(before) && ENDS.test(after)))
  );
}

/** Words without the numbers that are of something else, as far as their neighbours say so: any other one may be a powder's. */
export const withoutOtherNumbers = (words: string, rounds: Rounds): string =>
  words.replace(NUMBER, (number, at: number) => {
    const end = at + number.length;
    const before = words.slice(Math.max(0, at - NEXT_LETTERS), at);
    return isOfOther(number, before, words.slice(end, end + NEXT_LETTERS), rounds) ? '·' : number;
  });

/** The numbers that may be a powder's. */
export const loneNumbersIn = (words: string, rounds: Rounds): string[] =>
  withoutOtherNumbers(words, rounds).match(NUMBER) ?? [];

/** Lighter numbers in a title are bullets: “140 match”. */
const HEAVIEST_BULLET = 300;
const CARTRIDGE_OR_YEAR = /^(?:30[038]|338|375|416|458|(?:19|20)\d\d)$/;

/** "560" beside a Norvik 600: in a title, nothing else says what the number is of. */
export const otherNumbersIn = (words: string, powders: readonly string[]): string[] => {
  const own = powders.flatMap((name) => name.match(/\d+/g) ?? []);
  return loneNumbersIn(words, { powders }).filter(
    (number) =>
      own.some(({ length }) => length === number.length) &&
      !own.includes(number) &&
      Number(number) >= HEAVIEST_BULLET &&
      !CARTRIDGE_OR_YEAR.test(number),
  );
};
