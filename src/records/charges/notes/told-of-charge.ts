import { LETTER } from '../../../shared/words';
import { isShortFor } from '../../parts/bullet-names';
import { isSold } from '../names/made-powders';
import { withoutLots } from '../names/own-label';
import { isWordOfAny, partsOfName, powdersNamedIn } from '../names/powder-names';
import { isMeasuredAt, loneNumbersIn } from '../names/powder-numbers';
import {
  bareNumbersIn,
  isCharge,
  isNearCharge,
  openNumbersIn,
  partsOf,
  withoutDates,
} from '../numbers/bare-numbers';
import { numberNamed } from '../numbers/charge-names';
import { isSameCharge } from '../numbers/charge-words';
import { isNumberOfOther } from '../numbers/number-neighbours';
import { inFigures, withFewInFigures } from '../numbers/spelled-numbers';
import { withoutTolerances } from '../numbers/tolerances';
import { DIGITS, decimal, UNIT, type WrittenCharge, weightsIn } from '../numbers/weights-in-words';
import { INSTEAD, LOADED, OTHERWISE, POWDER, WEIGHED, WEIGHING, word } from './bench-words';
import { isThing, LANGUAGES } from './plain-words';
import { tellsOfPressure } from './pressure-signs';

// Whether a note on rounds may say that they hold something else than their record says: by words for powder and amounts, by a number that
// nothing explains, or because no rule can read it. Wherever such a note is written, its owner is asked by this.

const OF_POWDER = `${POWDER}|${WEIGHING}`;
const OF_LOADING = new RegExp(`${OF_POWDER}|${LOADED.source}`, 'iu');
const USED_NAME = new RegExp(`${word('us(?:ed|ing)|took|all with|alle mit|alles? met|alla med')}\\s+$`, 'iu');
const NAME = /(?<!\p{L})\p{Lu}\p{L}{2,}/gu;

/** Whether words may say what stands in the rounds, and not only how they were shot. */
export const isAboutLoading = (words: string, powders: readonly string[]): boolean =>
  OF_LOADING.test(words) || namesPowder(words, powders);

/** Whether words belong beside a charge: they may say what it is, or that it was too much. */
export const isOfCharge = (words: string, powders: readonly string[], grains?: number): boolean =>
  tellsOfPressure(words) || isAboutLoading(words, powders) || openNumbersIn(words, grains).length > 0;

/** No case holds twice a charge: that is the weight of a bullet, or of the case itself. */
const isTooHeavy = ({ grains }: WrittenCharge, ofRounds: number): boolean =>
  ofRounds > 0 && grains >= 2 * ofRounds;

const ALL_WEIGHED = new RegExp(WEIGHED, 'giu');

/** "Brass weighed 92-93 gr": where only such weights are told, nothing else was weighed. */
function withoutHeavy(words: string, ofRounds: number): string {
  const weights = weightsIn(words);
  return weights.length > 0 && weights.every((weight) => isTooHeavy(weight, ofRounds))
    ? words.replace(ALL_WEIGHED, ' ')
    : words;
}

function namesPowder(words: string, powders: readonly string[], ofRounds = 0): boolean {
  const parts = new Set(words.toLowerCase().match(/\p{L}+/gu));
  return (
    weightsIn(words).some(
      (weight) => !weight.isOther && !isSameCharge(weight.grains, ofRounds) && !isTooHeavy(weight, ofRounds),
    ) ||
    powders.some((powder) => partsOfName(powder).some((part) => parts.has(part))) ||
    loneNumbersIn(words, { powders }).length > 0 ||
    [...words.matchAll(NAME)].some(({ index }) => USED_NAME.test(words.slice(0, index)))
  );
}

/** "N140" and "H4350" are written in one; "CCI200" and "lot45" say what else they are. */
const CODE = /(?<![\p{L}\d])\p{L}{1,4}-?\d{2,4}(?![\d.,]*\d)/gu;
/** "All Zephyr" and "Zephyr used": a name that nobody here knows may be a powder. */
const ALL_OF_NAME = /(?<!\p{L})(?:[Aa]ll|[Oo]nly|[Nn]ow|[Aa]lles?|[Nn]ur)\s+\p{Lu}\p{L}{2,}/u;
const NAME_INSTEAD = new RegExp(`${/(?<!\p{L})\p{Lu}\p{L}{2,}\s+/u.source}(?:${INSTEAD})(?!${LETTER})`, 'u');

/** "Red Dot" and "Trail Boss": each of their words is an everyday one. */
const TWO_WORDS = /(?<!\p{L})\p{Lu}\p{L}+(?=(\s+\p{Lu}\p{L}+))/gu;

const NO_POWDER = /^(?:cci|lot|fed|box|gm)/iu;

/** "A grain up": behind a number, they may weigh a bullet. */
const GRAINS = `(?<!\\d[\\s-]*)${word('grains?|greine?|granos?|gr[aã]os?|korrels?')}`;
/** "Runout < 0.05 mm", "~300 m", "no more than 41 shots", "over 10 rounds", "hot at 35 °C": such a word belongs to what is counted or measured there. */
const OF_NUMBER = new RegExp(
  `(?:${OTHERWISE}\\s+(?:${word('than|as|als|dan|que|at|bei|by|bij|à')}\\s+)?|(?:[<>~≤≥]|${word('under|below|unter|less than|moins de|limite?|grenze|max(?:imum)?|au plus')})\\s*)(?=(${DIGITS}))`,
  'giu',
);
const withoutMeasured = (words: string): string =>
  words.replace(OF_NUMBER, (told, number: string, at: number) => {
    const from = at + told.length;
    return isNumberOfOther(number, words.slice(0, from), words.slice(from + number.length)) ? ' ' : told;
  });

/** Somebody else's words for the charge: nobody here has read them. */
const SAID_ELSEWHERE = word(
  `recipes?|formula|rezept(?:e[ns]?|s)?|recept|recette|receta|what\\s+(?:${LETTER}+\\s+){1,3}(?:says?|said|loads?|uses?)`,
  'same\\s+(?:charge|load)?\\s*as|wie\\s+(?:beim|letztes)|charges?|ladung(?:en)?|dials?|settings?|proof|fill(?:ed|ing)?|by\\s+feel|for\\s+(?:the\\s+road|luck|good\\s+measure)|loaded\\s+up',
  `(?:${LETTER}+['’]s|his|her|their|old|other|same)\\s+loads?`,
);
/** How full cases are. */
const UP_TO_THERE = word(
  'on\\s+top',
  '(?<!(?:sized|turned|cleaned|annealed)\\s+)(?:up\\s+)?to\\s+the\\s+shoulder',
  'bis\\s+(?:zu[mr]\\s+)?(?:hülsenmund|schulter|hals)',
);

const HINTS = new RegExp(
  `${OF_POWDER}|${SAID_ELSEWHERE}|${UP_TO_THERE}|${OTHERWISE}|${GRAINS}|[+?~<>]`,
  'iu',
);

/** A die may be set higher, and so may the humidity be. */
const OTHER_SET = new RegExp(
  `(?<!${LETTER})${/(?:\p{L}*(?:matri[zcsx]\p{L}*|stempel)|dies?|humidity|\p{L}*feuchte?|\p{L}*temperatur\p{L}*)/u.source}(?:\\s+${LETTER}+)?\\s+(?:high(?:er)?|low(?:er)?|up|höher|hoch|hoger|hoër|högre|høyere)(?!${LETTER})|(?<!${LETTER})(?:high|low|hohe[mnrs]?) (?:humidity|${LETTER}*feuchte?|temp${LETTER}*)`,
  'giu',
);

/**
 * "More often" and "10 more of these" are no more powder, "better than the N540 load" tells of other rounds, and "don’t mix with the others"
 * of none.
 */
const NOT_OF_THESE =
  /(?<!\p{L})(?:left over|(?:shots?|shoots?|hits?|impacts?|groups?) (?:high|low)(?:er)?|magazine? max(?:imum)?[\s:]+\d+(?:[.,]\d+)?|touch(?:es|ing)? the (?:lands|rifling)|(?:weather|day|barrel) (?:is|was) hot|hot (?:weather|day)|verschluss (?:geht|öffnet) (?:sich )?leicht|half of (?:these|those|them) (?:are )?for|(?:don['’]?t|do not|never) mix(?: (?:these|them))?(?: with(?: the)? others?)?|nicht (?:mit (?:den )?anderen )?mischen|(?:more|less)\s+(?:often|frequently|careful(?:ly)?|accurate|consistent)|than(?:\s+(?:the|my|any))?\s+\p{L}[\p{L}\d-]*|more of (?:these|those|them))(?!\p{L})/giu;

/**
 * What is done to all cases while they are empty, and to each charge. "Turned" alone may be said of the measure, and "sized" of the charge.
 */
const USUAL_WORK = new RegExp(
  word(
    'trickled\\s+to\\s+the\\s+(?:last\\s+)?kernel|(?:weighed|trickled)\\s+(?:each|every|all)(?:\\s+(?:single|the))?(?:\\s+(?:charges?|loads?))?',
    '(?:each|every|all)(?:\\s+single)?\\s+(?:charges?|loads?)\\s+(?:weighed|trickled)',
    '(?:alle|jede)\\s+ladung(?:en)?\\s+(?:einzeln\\s+)?gewogen|(?:toutes\\s+les|chaque)\\s+charges?\\s+pesées?',
    '(?:nur\\s+(?:den\\s+)?)?(?:hülsen)?hals\\s+kalibriert',
    'scales?\\s+(?:was\\s+)?(?:checked|calibrated)(?:\\s+with(?:\\s+an?)?(?:\\s+\\d+\\s*g)?(?:\\s+weight)?)?',
    'waage\\s+(?:mit\\s+(?:\\d+\\s*g\\s+)?(?:gewicht\\s+)?)?(?:geprüft|kalibriert)|balance\\s+(?:contrôlée|calibrée|étalonnée)(?:\\s+avec\\s+\\d+\\s*g)?',
    `(?:(?:necks?|cases?|brass)\\s+)?(?:annealed|trimmed|deburred|chamfered|tumbled)`,
    '(?:necks?|cases?|brass)\\s+(?:turned|sized|cleaned)',
    '(?:hülsen(?:hälse)?\\s+)?(?:geglüht|getrimmt|entgratet)|(?:hülsen)?hälse\\s+abgedreht',
    '(?:doppies\\s+)?uitgegloei',
  ),
  'giu',
);

export const withoutUsualWork = (note: string): string => note.replace(USUAL_WORK, ' ');

/** What people say of their tools, of a day or of a person, and of no powder. */
const THINGS =
  'neck tension|tension|necks?|crimp|trigger|winds?|rain|snow|fog|weather|sky|sun|lighting|press|dies?|stock|scope|lube|halsspannung|abzug|wind|regen|presse';
const WEAK = 'light|heavy|strong|high|low|hot|weak|wrong|different|leicht|schwer|stark|hoch|tief';
const PARTS =
  'primers?|bullets?|cases?|labels?|bags?|boxes|scope|barrel|battery|dies?|zünder|geschosse?|hülsen?|etikett';

/** The same words may tell of powder elsewhere: "light", "half", "other" and "replaced". */
const OF_THINGS = new RegExp(
  word(
    `(?:${THINGS})(?:\\s+(?:is|was|are|were|feels?|felt|looks?|a|bit|little|very|too|still|now|quite|ist|war|sehr|etwas))*\\s+(?:${WEAK})(?:er)?`,
    `(?:${WEAK})\\s+(?:${THINGS}|breeze|gusts?|drizzle|recoil|bulb)`,
    '(?:good|bad|poor|dim|bright|low)\\s+light',
    'mixed\\s+(?:head\\s?stamps?|brass|lots?|cases|primers?|makes|brands|weather)',
    `(?<=(?:${PARTS})(?:\\s+${LETTER}+){0,4}[\\s,]+)(?:replaced|changed|swapped|ersetzt)`,
    'thr(?:ow|ew|own)\\s+(?:out|away)|(?:label|mark|number)l?ed\\s+wrong(?:ly)?',
    '(?:an)?other\\s+(?:day|time|match|year|range|club|shooter)s?',
  ),
  'giu',
);

/** “A bit gritty” and “half the box”: how much of that there is. */
const DEGREE =
  /(?<!\p{L})half\s+(?:of\s+)?(?:(?:an?|the)\s+)?(?=(?:hour|day|past|way|time|box|bag|tray|batch)(?!\p{L}))|(?<!\p{L})(?:an?\s+)?(?:bit|little|tad|touch)\s+(?=(?:\p{L}+(?:ish|ed|y)|crooked|rough|tight|loose|soft|late|old|slow|short|long)(?!\p{L}))|(?<!\p{L})(?:etwas|ein (?:wenig|bisschen))\s+(?=(?:ver\p{L}+t|\p{L}+ig|schief|eng|rau)(?!\p{L}))/giu;

/** Only rounds and people are so many, and what is numbered: "two of them", "box 3 of 5". Whatever else few are of, may be scoops. */
const NUMBERED = new RegExp(
  `${word('box|bag|tray|row|stand|stage|table|target|shelf|day|match|round|run|tag|runde|kiste|platz|for|für')}\\s+\\d+(?:\\s+(?:of|von)\\s+\\d+)?(?![.,]?\\d)|(?<![\\d.,])\\d+\\s+(?:of\\s+(?:them|these|those)(?!${LETTER})|(?:st|nd|rd|th)(?!${LETTER}))`,
  'giu',
);
/** "4x fired" counts no throws. */
const FIRED = new RegExp(
  word(
    `(?:\\d+\\s*(?:x|times|st|nd|rd|th|mal|\\.)|once|twice|(?:zum\\s+)?${LETTER}+ten\\s+mal)[\\s-]*(?:fired|firings?|(?:be|ge)schossen|abgefeuert)`,
  ),
  'giu',
);

/** A note without what is surely said of something else than the rounds at which it stands. */
const ofTheseRounds = (note: string): string =>
  [OTHER_SET, NOT_OF_THESE, OF_THINGS, DEGREE, FIRED].reduce(
    (rest, other) => rest.replace(other, ' '),
    withoutMeasured(withoutUsualWork(withoutTolerances(note))),
  );

/** "2 flyers", "3 split necks" */
const isOfThings = (after: string): boolean =>
  (/^\s+(\p{L}+)(?:\s+(\p{L}+))?/u.exec(after)?.slice(1) ?? []).some((each) => isThing(each ?? ''));

/** Nobody puts more scoops or throws into one case, or weighs to hundredths. */
const MOST_THROWS = 5;
const LEAST_ADDED = 0.1;

/** Also "x2", and no "M2". */
const BARE = new RegExp(`(?<!(?!x)${LETTER}|[\\d.,-])${DIGITS}`, 'giu');

/** "2x", "alle 2", "½", "1.5 on top": so little is no charge, and may be added to one, or be throws of it. */
function mayCountThrows(words: string): boolean {
  const told = withFewInFigures(withoutDates(withoutLots(words))).replace(NUMBERED, ' ');
  return (
    /[¼-¾⅐-⅞]|(?<![\d/])\d\/\d(?![\d/])/.test(told) ||
    [...told.matchAll(BARE)].some(
      ({ 0: number, index }) =>
        number !== '1' &&
        decimal(number) < MOST_THROWS &&
        decimal(number) >= LEAST_ADDED &&
        // “5x5” and “4-16x44” are sizes.
        !/^[x×-]\d/.test(told.slice(index + number.length)) &&
        !/\d[x×-]$/.test(told.slice(0, index)) &&
        !isOfThings(told.slice(index + number.length)) &&
        !isNumberOfOther(number, told.slice(0, index), told.slice(index + number.length)),
    )
  );
}

/** "Getrim tot 44.4": whatever the number is of, the rule for numbers knows. */
const NUMBERS = new RegExp(`(?:${word('to|tot|bis')}\\s+)?${DIGITS}(?:[\\s-]*${UNIT})?`, 'giu');
const CLAUSES = /[,;:.!()\n]+(?!\d)/;
/** A single letter is a unit or an initial, unless it is a word of Chinese; and a flame may stand for a hot load. */
const WORDS = /\p{L}{2,}(?:['’]\p{L}+)?|[\u0370-\u1fff\u2190-\u2712\u2715-\u{1ffff}]/gu;
/** Of so many words that are known, one more may be missing. */
const KNOWN_FOR_ONE = 3;

const unweighed = (bullet: string) => ({ bullet, bulletWeightGrains: 0 });

/**
 * Whether a note is in a language that can be read: only there, the lack of words for powder and amounts says something. `own`: what the rounds’
 * other parts are called.
 */
function canBeRead(note: string, own: readonly string[]): boolean {
  const isOfParts = isWordOfAny(own);
  // “OAL” says what its number is of, and “SMK” is short for the rounds’ own Sitka MatchKing.
  const isOwn = (each: string) =>
    isOfParts(each.toLowerCase()) ||
    numberNamed(each) === 'otherNumber' ||
    own.some((name) => isShortFor(unweighed(each), unweighed(name)));
  const clauses = withFewInFigures(note)
    .replace(NUMBERS, ' ')
    .split(CLAUSES)
    .map((clause) => ({
      clause,
      words: (clause.match(WORDS) ?? []).filter((each) => !isOwn(each)),
    }))
    .filter(({ words }) => words.length > 0);
  return LANGUAGES.some(({ isPlain, isWellKnown, hasNames, vague, manner, ...language }) => {
    const isKnown = (each: string) => isPlain(each.toLowerCase());
    // Of friends and places. By itself, a name may be that of the powder.
    const isName = (each: string) => hasNames === true && /^\p{Lu}\p{Ll}/u.test(each) && !isSold(each);
    const hasKnown = clauses.some(({ words }) => words.some(isKnown));
    return clauses.every(({ clause, words }) => {
      const unknown = words.filter((each) => !isKnown(each) && !(hasKnown && isName(each)));
      const isRead =
        unknown.length === 0 ||
        (isWellKnown === true && words.length - unknown.length >= unknown.length * KNOWN_FOR_ONE);
      const tellsHow =
        vague?.test(clause) &&
        (manner?.test(clause) ||
          !words.some((each) => language.isThing?.(each.toLowerCase()) || (isName(each) && !isKnown(each))));
      return isRead && !tellsHow;
    });
  });
}

/**
 * Whether anything in a note on loaded rounds hints at another charge, powder or bullet than theirs, or can’t be read. Whoever confirms them has
 * said what they hold, so only such a note is worth a question: one that always comes is answered unread.
 */
export const mayTellOfCharge = (
  note: string,
  powders: readonly string[],
  grains = 0,
  own: readonly string[] = [],
): boolean =>
  tellsOfCharge(note, powders, grains) ||
  !canBeRead(withoutLots(withoutHeavy(ofTheseRounds(note), grains)), own);

/** The same of what is said there, and not only of words that nobody can read. */
export function tellsOfCharge(note: string, powders: readonly string[], grains = 0): boolean {
  const words = withoutHeavy(ofTheseRounds(note), grains);
  return HINTS.test(words) || mayNameOther(note, powders, grains) || mayCountThrows(words);
}

/** Whether a note holds what may be the name or the number of another powder or charge. */
export function mayNameOther(note: string, powders: readonly string[], grains = 0): boolean {
  const words = ofTheseRounds(note);
  return (
    ALL_OF_NAME.test(words) ||
    NAME_INSTEAD.test(words) ||
    [...words.matchAll(TWO_WORDS)].some(([first, second]) => isSold(first + second)) ||
    namesPowder(words, powders, grains) ||
    powdersNamedIn(words, powders).length > 0 ||
    // "Trimmed to 51.0": work that is usual tells what its number is of.
    bareNumbersIn(inFigures(withoutTolerances(note))).some(
      (number) =>
        !isMeasuredAt(number) && isNearCharge(number, grains) && isCharge(number, powders.flatMap(partsOf)),
    ) ||
    [...words.matchAll(CODE)].some(([code]) => !NO_POWDER.test(code) && (/\d{3}/.test(code) || isSold(code)))
  );
}
