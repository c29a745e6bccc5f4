import { LETTER } from '../shared/words';
import { isNumberOfOther } from './charge-names';
import { UNIT } from './weights-in-words';

// Many call a powder by its number alone: "from the 560 tub". The words next to a number say whether it is of something else.

/** Any of these words, wherever it stands by itself. */
export const word = (...words: string[]) => `(?<!${LETTER})(?:${words.join('|')})(?!${LETTER})`;

/** What powder stands in. */
export const CONTAINER = word(
  'tubs?|jars?|cans|can(?!\\s+(?!of|was|is|for|and|instead)\\p{L})|tins?|jugs?|canisters?|bottles?|kegs?|hoppers?|dosen?|büchsen?|flaschen?',
  'blik(?:kie)?|potjes?|bus(?:sen)?|bottel|burk(?:en)?|boks(?:en)?|flask(?:a|e|en)|bo[iî]tes?|botes?|latas?',
);
export const POWDER = `(?:${CONTAINER}|${word(
  `${LETTER}*(?:powder|pulver|kruit|krut|poeder|poeier)${LETTER}*|poudre|p[oó]lvora|propellant`,
)})`;

/** Beside these, a number is what the rounds were loaded with. */
const LOADED_WITH = word(
  'with|us(?:ed?|ing)|from|of|took|fill(?:ed)?|load(?:ed)?|(?:switch|swapp?|chang)ed|went|now|only|all|just|the|th(?:is|ese)|last|first|then|was|is',
  'mit|aus|von|alles?|nur|jetzt|der|die|das|dem|genommen|geladen|gewechselt|met|uit|van|alleen|nou|nu|gelaai|gebruikt?|toe|dan',
  'med|från|fra|alla|bara|bare|nå|avec|du|tous?|toutes?|con|del?|todos?|todas?',
);

const NUMBER = /(?<![\p{L}\d]|\d[.,/-])\d{3,4}(?!\d|[.,/:]\d|-\d\d?(?!\d))/gu;

/** "300, 600 and 900 m" are three distances, and "560, 50 rounds" is no list. */
const LISTED =
  /^(?:,\s*\d+)*\s*(?:[-–/&+]|(?<!\p{L})(?:and|or|to|und|oder|bis|en|of|tot|och|og|et|ou|y|o)(?!\p{L}))\s*\d+/iu;

const MEASURED_AFTER = new RegExp(
  `^[\\s-]*(?:${UNIT}|(?:thou|[cm]m|fps|ft|feet|foot|m/s|mps|psi|bar|avg|average|fired|through|down|since|hpbt|grainers?)(?!${LETTER}))`,
  'iu',
);

/** Distances, velocities, years and counts. */
const MEASURED_BEFORE = new RegExp(
  `(?:@|${word(
    'at|in|since|(?:out|up|good) to|past|beyond|bei|seit|(?:v|m)v|v0|avg|averag\\w*|mean|ran|runs|counts?|total|rounds?|shots?',
    `(?:veloc|geschwind|snelheid|hastighet|vitesse|distan[cz]|entfern|afstand|avst[aå]nd|range|zero)${LETTER}*`,
  )})[\\s.:=]*$`,
  'iu',
);

const NEXT = new RegExp(`^[\\s:=-]*${POWDER}`, 'iu');
const BEFORE = new RegExp(`${POWDER}[\\s:=-]*$`, 'iu');
const BEFORE_LOADED = new RegExp(`${LOADED_WITH}$`, 'iu');

/** "Bisley 600": whatever has such a name, it is no powder that anybody knows here. */
const OTHER_NAME = /(?<!\p{L})\p{Lu}\p{Ll}{2,}$/u;

function isOfOther(before: string, after: string, isOfPowder: (word: string) => boolean): boolean {
  const [last = ''] = before.match(/\p{L}+(?=[^\p{L}\d]*$)/u) ?? [];
  if (NEXT.test(after) || BEFORE.test(before) || isOfPowder(last.toLowerCase())) return false;
  const next = after.replace(LISTED, '');
  return (
    MEASURED_AFTER.test(next) ||
    MEASURED_BEFORE.test(before) ||
    isNumberOfOther(before, next) ||
    (OTHER_NAME.test(before.trimEnd()) && !BEFORE_LOADED.test(before.trimEnd()))
  );
}

/** Words without the numbers that are of something else, as far as their neighbours say so: any other one may be a powder's. */
export function withoutOtherNumbers(words: string, isOfPowder: (word: string) => boolean): string {
  return words.replace(NUMBER, (number, at: number) =>
    isOfOther(words.slice(0, at), words.slice(at + number.length), isOfPowder) ? '·' : number,
  );
}

/** Whether a number stands there that may be a powder's. */
export const hasLoneNumber = (words: string, isOfPowder: (word: string) => boolean): boolean =>
  withoutOtherNumbers(words, isOfPowder).search(NUMBER) >= 0;
