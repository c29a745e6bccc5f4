import { remembered, rememberedText } from '../../../shared/remembered';
import { LETTER, word } from '../../../shared/words';
import { monthsCalled } from '../../../ui/form/calendar-names';
import { unitCalled } from '../../../ui/form/typed-unit';
import { type Around, clausesAround } from './around';
import { isOfPart, lastNamed, numberNamed } from './charge-names';
import { isLess, isOnTop, MOST_ADDED_GRAINS, percentBehind, withMore } from './on-top';
import { isPartOfName } from './part-of-name';
import { BEFORE_UNIT, UNIT } from './weight-units';
import { DIGITS, decimal, plainNumbers } from './weights-in-words';

// Every number in somebody's own words, and what it is by the words around it. What that means for a charge is judged elsewhere.

export interface WrittenNumber extends Around {
  shown: string;
  number: number;
  /** Of a weight. */
  unit: string;
  /** " %", where it is a share of something. */
  percent: string;
  /** A whole number without a unit may count something. */
  mayCount: boolean;
}

/** "44,5 in Lapua cases" tells no inches, and "44. Rounds are hot" counts none. */
const NEXT = /^\s*(?!in\s+\p{L})((?:°|\p{L}+\/)?\p{L}+|[%°"′€$£×])|^([.,]-)/iu;
const nextOf = (behind: string): string => {
  const [, word, dash = ''] = NEXT.exec(behind) ?? [];
  return word ?? dash;
};

const RANGE = /^-(\d+)/;
/** "45-50 min": what stands behind both ends is said of either. */
const nextOfRange = ({ number, behind }: WrittenNumber): string => {
  const [range = '', end = ''] = RANGE.exec(behind) ?? [];
  return nextOf(Number(end) > number ? behind.slice(range.length) : behind);
};

const MONEY = /[€$£]\s*$/;
const CURRENCY =
  /^(?:euros?|eur|dollars?|usd|bucks|rand|zar|kronen?|kr|chf|fran(?:ken|cs?)|gbp|quid)(?:\/\p{L}+)?$/iu;
const TORQUE = /^(?:[cm]?nm|lbs?|torque|(?:dreh|vrid|åtdragnings|dreie|draai)?moment|wringkrag|koppel)$/iu;
const OTHER_UNIT = /^(?:m?s|kg|l|[′€$£]|[.,]-|hours?|stunden?|uur|ure|timmar|timer|heures?|horas?|ore)$/iu;
const isOtherUnit = rememberedText(
  (word) =>
    [OTHER_UNIT, TORQUE, CURRENCY].some((units) => units.test(word)) ||
    !['gr', 'g', 'mg', undefined].includes(unitCalled(word)),
);

const TIMED = new RegExp(
  word(
    'between|apart|every|later|wait(?:ed|ing)?|rest(?:ed|ing)?|paus(?:e[dn]?|ing)|cool(?:ed|ing)?|par|timer?|flight',
    'zwischen|später|gewartet|tussen|later|gewacht|mell[ao][nm]|entre|tra',
  ),
  'iu',
);
/** "In the low 40s" tells how warm it was. */
const TENS_BEFORE = /(?:the|low|mid|high|upper)[\s-]+$/i;

/** "Threw 42s instead" tells of charges, and "45s between shots" of seconds. */
const areSeveral = (at: WrittenNumber): boolean =>
  at.number >= MOST_ADDED_GRAINS &&
  /^s(?![\p{L}\d])/u.test(at.behind) &&
  !(at.number % 10 === 0 && TENS_BEFORE.test(at.before)) &&
  !clausesAround(at).some((words) => TIMED.test(words));

/** Either number of "46x20" may be the charge; that of "46x 43.5" surely is the second. */
const TIMES_WHOLE = new RegExp(`^\\s*[x×]\\s*\\d+(?![.,]?\\d|[\\s-]*${UNIT})`, 'i');

/** What is counted at a bench and a range: "45 rounds", "43 left", "44x", "43rd". A word that is missing here costs one question. */
const COUNTED =
  /^(?:[x×]|nd|rd|th|rounds?|rnds?|rds|es|sd|shots?|cases?|bullets?|primers?|left|pcs|minutes?|mins?|hours?|days?|years?|schuss|hits?|treffer|träffar|treff|impacts?|impactos?|patronen?|hülsen?|stück|stk|grad|st|skudd|skott|hylso?r|hylser|skote?n?|patroner|hulse|hulzen|doppies|tiros|coups|cartouches?|cartuchos?|cartucce|grad(?:er?|en|os)|degrés)$/iu;

/** "46/50 hits", "Treffer: 46/50" */
const HITS = 'hits?|treffer|träffar|treff|impacts?|impactos?|score|points|punkte|ringe';
const SCORE_BEHIND = new RegExp(`^(?:/\\d+)?\\s+${word(HITS)}`, 'iu');
const SCORE_BEFORE = new RegExp(`${word(HITS)}[\\s:]*(?:\\d+/)?$`, 'iu');

/** "Left: 45" */
const COUNTED_BEFORE = new RegExp(`${word('left|remaining|übrig|kvar|igjen|oor|over')}:\\s*$`, 'iu');

/** "Shot 46 of them", "46 of 50" */
const OF_THEM = new RegExp(
  `^\\s+${word('(?:of|von|van|av|de|sur) \\d+', 'of (?:them|these|those)', 'davon', 'daarvan', 'av dem', 'de ellos', 'd’entre elles')}`,
  'iu',
);

/** "28 may be too much" names none. */
const isMonth = rememberedText((word) => /^\p{Lu}/u.test(word) && monthsCalled(word).length > 0);
const LAST_WORD = /(\p{L}+)\.?\s+$/u;
const isDay = ({ number, before, behind }: WrittenNumber): boolean =>
  number <= 31 && [LAST_WORD.exec(before)?.[1] ?? '', nextOf(behind.replace(/^\./, ''))].some(isMonth);

const TOLERANCE = `±|[+-]\\s*/?\\s*-|${word('within|innerhalb|binnen|inom|innenfor|dans|dentro')}`;
const SHARED = word(
  `${LETTER}*(?:humid|feucht|vocht|fukt|veloc|speed|geschwind|snelheid|hastighe|vitess|group|gruppe|spread|streuung|spreiding|spridning)${LETTER}*`,
  'rh|rf|full|voll?|slope',
);
const FEW_WORDS = `(?:${LETTER}+\\s+){0,2}`;
const SHARE_BEFORE = new RegExp(`(?:${TOLERANCE}|${SHARED}\\s+${FEW_WORDS})\\s*$`, 'iu');
const SHARE_BEHIND = new RegExp(`^\\s*${FEW_WORDS}${SHARED}`, 'iu');

/** "All within 1 %", "velocity is 2 % higher", "5 % RH": any other share may be one of the charge. */
const isOtherShare = ({ before, behind, percent }: WrittenNumber): boolean =>
  SHARE_BEFORE.test(before) || SHARE_BEHIND.test(behind.slice(percent.length));

/** "Groups 0.8 bigger", "barometer up 5.5": right before so small a number stands what it measures. */
const MEASURED_BEFORE = new RegExp(
  `${word(
    'groups?|gruppen?|streukreise?|groep(?:en|ering)?|grupper?|samling|groupes?|groupements?|gruppo|grupo|agrupaci[oó]n',
    'barometer|pressure|luftdruck|jam|bc|hausse',
  )}(?:\\s+(?:up|of|was))?:?\\s*$`,
  'iu',
);

/** "0.2 deeper", "un dixième plus profond" */
const DEEPER = new RegExp(
  `^\\s*(?:${LETTER}+\\s+)?${word('(?:deep|long|short)er', '(?:tief|läng|kürz)er', 'dieper|korter|langer|djupare|dypere|längre', 'profonde?s?|profund[oa]s?')}`,
  'iu',
);

/** "100 mg more" is as little as "0.1 g more". */
export const mayBeAdded = ({ number, unit }: WrittenNumber): boolean =>
  (/^m/i.test(unit) ? number / 1000 : number) < MOST_ADDED_GRAINS;

/** What a number is: the first line that fits says it. Where none does, it may be a charge. */
const MEANINGS = {
  measure: (at: WrittenNumber) =>
    MONEY.test(at.before) ||
    (at.percent ? isOtherShare(at) : isOtherUnit(nextOfRange(at)) && !areSeveral(at)),
  name: isPartOfName,
  count: (at: WrittenNumber) => {
    const { mayCount, before, behind } = at;
    return (
      mayCount &&
      ((COUNTED.test(nextOfRange(at)) && !TIMES_WHOLE.test(behind)) ||
        [OF_THEM, SCORE_BEHIND].some((counted) => counted.test(behind)) ||
        [COUNTED_BEFORE, SCORE_BEFORE].some((counted) => counted.test(before)))
    );
  },
  setting: (at: WrittenNumber) =>
    !at.unit &&
    (lastNamed(clausesAround(at)[0]) === 'otherNumber' ||
      DEEPER.test(at.behind) ||
      (mayBeAdded(at) && MEASURED_BEFORE.test(at.before))),
  ofPart: (at: WrittenNumber) => at.unit !== '' && isOfPart(clausesAround(at)),
  onTop: (at: WrittenNumber) => (mayBeAdded(at) || at.percent !== '') && isOnTop(at),
  less: (at: WrittenNumber) => (at.unit || at.percent) !== '' && isLess(at),
  share: ({ percent }: WrittenNumber) => percent !== '',
  otherWeight: (at: WrittenNumber) => at.unit !== '' && numberNamed(clausesAround(at)[1]) === 'otherWeight',
  weight: ({ unit }: WrittenNumber) => unit !== '',
  // The phone takes a while to learn the months of other languages.
  day: (at: WrittenNumber) => at.mayCount && isDay(at),
} as const;
type Meaning = keyof typeof MEANINGS;
const ALL_MEANINGS = Object.keys(MEANINGS) as Meaning[];

/** Looked for only where the number itself is of interest: notes are full of others. */
export const meaningOf = remembered((at: WrittenNumber): Meaning | undefined =>
  ALL_MEANINGS.find((each) => MEANINGS[each](at)),
);

const NUMBER = new RegExp(`(?<![\\d.,])${DIGITS}(?![.,]*\\d)`, 'giu');
const UNIT_BEHIND = new RegExp(`^[\\s-]*${BEFORE_UNIT}(${UNIT})`, 'iu');

/** With its unit, or with what says that it came on top. */
export const phraseOf = (at: WrittenNumber): string =>
  at.unit
    ? at.shown + UNIT_BEHIND.exec(at.behind)![0]
    : at.percent
      ? at.shown + at.percent
      : withMore(at.shown, at);

/** In long notes, reading all that stands around each of their numbers would hold up typing. */
const AROUND = 30;

export const numbersIn = rememberedText((text): readonly WrittenNumber[] => {
  const words = plainNumbers(text);
  return [...words.matchAll(NUMBER)].map(({ 0: shown, index }) => {
    const end = index + shown.length;
    const behind = words.slice(end, end + AROUND);
    const [, unit = ''] = UNIT_BEHIND.exec(behind) ?? [];
    const percent = percentBehind(behind);
    return {
      shown,
      number: decimal(shown),
      before: words.slice(Math.max(0, index - AROUND), index),
      behind,
      unit,
      percent,
      mayCount: !unit && !percent && /^\d+$/.test(shown),
    };
  });
});
