import { roundTo } from '../../../shared/numbers';
import { gramsInGrains, isOfGrams } from '../../../shared/units';
import { word } from '../../../shared/words';
import { isAboveMaximum } from '../known-charge';
import { clausesAround } from './around';
import { lastNamed, numberNamed } from './charge-names';
import { isBeyondBook } from './on-top';
import { FEWEST_GRAINS, weighedIn } from './weight-units';
import { DIGITS, decimal, type WrittenCharge, weightsIn } from './weights-in-words';
import { mayBeAdded, meaningOf, numbersIn, phraseOf, type WrittenNumber } from './written-numbers';

// Which numbers in somebody's own words may be a powder charge. No text is ever taken for one: its owner is asked.

/** No case holds twice a charge: that is the name of a powder, or a bullet's weight. Beside no powder, any number may be one. */
export const isAbove = (grains: number, most: number, upTo = 2): boolean =>
  isAboveMaximum(grains, most) && (most === 0 || grains < upTo * most);

/** Much more stands beside charges of plans that compare bullets: 55 gr beside a maximum of 28 gr. */
export const HOT = 1.25;

/** Hardly more than a maximum fits into the case. Swapped digits do, such as 46.1 for 41.6. */
export const roomFor = (mostGrains: number): number => mostGrains * 1.15;

/** Scales show hundredths of a gram or tenths of a grain: 2.85 g are 43.98 gr, and 43.9 or 44 on the other one. Ladders go further. */
export const isSameCharge = (one: number, other: number): boolean => roundTo(Math.abs(one - other), 2) < 0.1;

export const isNear = (grains: number, charge: number): boolean =>
  grains * HOT > charge && grains < charge * HOT;

/** All numbers that may mean more powder than this: where a charge may stand, each of them counts. Beside 2.7 g, 2.85 is one, too. */
export const numbersAbove = (words: string, most: number, upTo?: number): string[] => {
  const grainsAt = ({ shown, number }: WrittenNumber) =>
    isOfGrams(most) && GRAMS.test(shown) ? gramsInGrains(number) : number;
  // Nobody loads a rifle with 3 gr, and whoever weighs in grams writes 2.9.
  const isTooFew = (shown: string) => !/[.,]/.test(shown) && !(Number(shown) >= FEWEST_GRAINS);
  const above = numbersIn(words).filter(
    (at) =>
      !at.percent && !isTooFew(at.shown) && isAbove(grainsAt(at), most, upTo) && meaningOf(at) !== 'measure',
  );
  return [...new Set(above.map(({ shown }) => shown))];
};

interface Beside {
  bulletGrains?: number;
  /** The words may be about anything: only a weight with its unit counts. */
  onlyWithUnit?: boolean;
  /** There, so does a number that words about rounds stand around: "favourite load 46". */
  isOfRounds?: (at: WrittenNumber) => boolean;
  /** Their owner weighs in grams, and leaves out the unit there: "loaded 2,95". */
  isInGrams?: boolean;
}

const ALONE = new RegExp(`^\\s*${DIGITS}\\s*$`);

/** A tenth is hardly ever counted: "loaded 43.5". */
const TENTHS = /^\d{2,3}[.,]\d{1,2}$/;
const GRAMS = /^\d[.,]\d{2,3}$/;
/** Groups and holds are written so, too: "2.9 at 300". */
const TENTHS_OF_GRAMS = /^\d[.,]\d$/;
const GROUP = new RegExp(word('groups?|gruppen?|groep(?:en)?|grupper?|groupes?|gruppo|grupo'), 'iu');
/** Shots and distances come in hundreds. */
const WHOLE = /^(?!\d00$)\d{2,3}$/;

/** Numbers of this form that nothing around them says to be anything else. */
const openNumbers = (
  words: string,
  form: RegExp,
  isOfInterest = (_: WrittenNumber) => true,
): WrittenCharge[] =>
  numbersIn(words)
    .filter((at) => form.test(at.shown) && isOfInterest(at) && !meaningOf(at))
    .map(({ shown, number }) => ({ shown, grains: number }));

/** What a number of inches measures stands on either side of it: "2.95 ogive", "last group 2.8". */
const isMeasured = (at: WrittenNumber): boolean =>
  clausesAround(at).some((words) => GROUP.test(words) || numberNamed(words) === 'otherNumber');

/** A scale shows its number without a unit. As grams, "2.74" is more than a maximum of 41.5 gr, whatever their owner weighs in otherwise. */
export const mayBeGramsAbove = (words: string, most: number): boolean =>
  numbersIn(words).some((at) => {
    const grains = gramsInGrains(at.number);
    const isMore = isAboveMaximum(grains, most) && grains < roomFor(most);
    const isWeighed = GRAMS.test(at.shown) || (TENTHS_OF_GRAMS.test(at.shown) && isOfEach(at));
    return isMore && isWeighed && !meaningOf(at) && !isMeasured(at);
  });

const mayBeBare =
  ({ onlyWithUnit, isOfRounds }: Beside) =>
  (at: WrittenNumber): boolean =>
    !onlyWithUnit || isOfRounds?.(at) === true;

/** "Scale was on grams: 2.47 each". */
const NAMES_GRAMS = /gram/iu;

const EACH_BEFORE = new RegExp(
  `${word('all[ae]?s?|each|every|je|jeweils|elke?|toutes?|todas?|tutte')}\\s*$`,
  'iu',
);
const EACH_BEHIND = new RegExp(
  `^\\s*${word('each|inside|in (?:each|all|them)|drin|je|in allen|erin|in elke|i alla|i alle|chacune?|cada')}`,
  'iu',
);

/** "Alle 2,9", "3,0 drin" */
const isOfEach = ({ before, behind }: WrittenNumber): boolean =>
  EACH_BEFORE.test(before) || EACH_BEHIND.test(behind);

const gramsIn = (words: string, isOfInterest: (at: WrittenNumber) => boolean): WrittenCharge[] => [
  ...openNumbers(words, GRAMS, isOfInterest),
  ...openNumbers(
    words,
    TENTHS_OF_GRAMS,
    (at) => isOfInterest(at) && !isMeasured(at) && (NAMES_GRAMS.test(words) || isOfEach(at)),
  ),
];

const bareChargesIn = (words: string, beside: Beside): WrittenCharge[] => [
  ...(ALONE.test(words) && !beside.onlyWithUnit
    ? [{ shown: words.trim(), grains: decimal(words.trim()) }]
    : openNumbers(words, TENTHS, mayBeBare(beside))),
  ...(beside.isInGrams || NAMES_GRAMS.test(words) ? gramsIn(words, mayBeBare(beside)) : []).map(
    ({ shown, grains }) => ({
      shown,
      grains: gramsInGrains(grains),
    }),
  ),
];

/** "2.5 gr more" is no charge of 2.5 grams: "gr" may be either, and so many grains are a difference. */
const isDifference = (words: string, { shown }: WrittenCharge): boolean => {
  const alike = numbersIn(words).filter((at) => at.unit && phraseOf(at) === shown);
  return (
    alike.length > 0 &&
    alike.every(
      (at) =>
        mayBeAdded(at) &&
        weighedIn(at.unit, at.number).length > 1 &&
        ['onTop', 'less'].includes(meaningOf(at) ?? ''),
    )
  );
};

const chargesIn = (words: string, beside: Beside): WrittenCharge[] =>
  [
    ...weightsIn(words).filter((weight) => !isDifference(words, weight)),
    ...bareChargesIn(words, beside),
  ].filter(({ grains }) => grains !== beside.bulletGrains);

/** What reads like a charge where this one might stand. */
export const chargesNear = (words: string, charge: number, beside: Beside = {}): WrittenCharge[] =>
  chargesIn(words, beside).filter(({ grains }) => isNear(grains, charge));

export const chargeNear = (words: string, charge: number, beside?: Beside): WrittenCharge | undefined =>
  chargesNear(words, charge, beside)[0];

/** What reads like another charge than this one: "40,9" beside 39.2 gr. */
export const weightBeside = (words: string, charge: number, beside?: Beside): WrittenCharge | undefined => {
  const near = chargesNear(words, charge, beside);
  // "2.69 g" is read in both units, and one of them may be this very charge.
  const isOwn = ({ shown }: WrittenCharge) =>
    near.some((each) => each.shown === shown && isSameCharge(each.grains, charge));
  return greatest(near.filter((each) => !isOwn(each)));
};

export const chargeBeside = (...given: Parameters<typeof weightBeside>): string | undefined =>
  weightBeside(...given)?.shown;

/** Whoever has stood by 44 gr must hear of 46 gr that is written behind it later. */
const greatest = <Charge extends WrittenCharge>(charges: Charge[]): Charge | undefined =>
  charges.sort((one, other) => other.grains - one.grains)[0];

/** What reads like more than this. */
export function weightAbove(words: string, most: number, beside: Beside = {}): WrittenCharge | undefined {
  const { bulletGrains = 0 } = beside;
  return greatest(
    chargesIn(words, beside).filter(
      ({ shown, grains }) =>
        // Without a unit, hardly any number is a charge that doesn't fit into the case: "trimmed, 54.9".
        (/\p{L}/u.test(shown) || grains < roomFor(most)) &&
        (isAbove(grains, most, HOT) || (isAboveMaximum(grains, most) && grains < bulletGrains / 2)),
    ),
  );
}

export const chargeAbove = (...given: Parameters<typeof weightAbove>): string | undefined =>
  weightAbove(...given)?.shown;

interface ToldCharge extends WrittenCharge {
  /** Words tell only what came on top of a charge: of rounds with several, each has another sum. */
  isAdded?: boolean;
}

/** Nobody weighs a charge so badly: whoever writes of a grain or more tells what was added. */
const LEAST_ADDED_GRAINS = 1;

/** Which charge rounds have with what came on top, where that is more than they may. "0.1 gr" are grains, and may be grams where their owner weighs in those. */
const withAdded = (
  words: string,
  most: number,
  { charge, onlyWithUnit, isInGrams }: Beside & { charge: number },
): ToldCharge[] =>
  numbersIn(words).flatMap((at) => {
    const from = isBeyondBook(at) ? most : charge;
    const tooMuchWith = (shown: string, grains: number, upTo = roomFor(most)) => {
      const all = roundTo(from + grains, 2);
      return isAboveMaximum(all, most) && all < upTo ? [{ shown, grains: all, isAdded: true }] : [];
    };
    if (at.percent) {
      // "107 %" is so much of the charge, and "7 %" came on top of it.
      const mayBeMore = ['onTop', 'share'].includes(meaningOf(at) ?? '');
      return mayBeMore ? tooMuchWith(phraseOf(at), roundTo((from * (at.number % 100)) / 100, 1)) : [];
    }
    if (!mayBeAdded(at) || (onlyWithUnit && !at.unit)) return [];
    const meant = weighedIn(at.unit || 'gr', at.number);
    const meaning = meaningOf(at);
    // Half a gram too much is said of a charge, however much that is.
    const upTo = meaning === 'onTop' && at.unit && meant.length === 1 ? 2 * most : undefined;
    return meant
      .slice(0, isInGrams || NAMES_GRAMS.test(words) ? undefined : 1)
      .filter(
        (grains) =>
          meaning === 'onTop' ||
          (meaning === 'weight' && at.number < FEWEST_GRAINS && grains >= LEAST_ADDED_GRAINS),
      )
      .flatMap((grains) => tooMuchWith(phraseOf(at), grains, upTo));
  });

const TIMES = /^\s*[x×]\s*(\d+)/i;
/** No step of a ladder is longer. */
const STEP_GRAINS = 2;

/** "50x43" beside a charge of 43 gr are 50 rounds, and "46x20" may be 20 with 46 gr. */
const isCountOf = ({ behind }: WrittenNumber, charge: number): boolean => {
  const [, times = ''] = TIMES.exec(behind) ?? [];
  return times !== '' && Math.abs(Number(times) - charge) < STEP_GRAINS;
};

const WITH = new RegExp(`${word('with|mit|met|med|avec|con|com')}\\s*$`, 'iu');
const LOADED = new RegExp(
  `^\\s*${word('loaded', 'geladen|gelaai', 'laddad?e?t?', 'ladet|lada', 'chargée?s?', 'cargad[oa]s?', 'caricat[aeio]')}`,
  'iu',
);

/** "Point 3 loaded with 46", "Ladung 46": by so much it is believed as with its unit. */
const isSaidOfCharge = ({ before, behind }: WrittenNumber): boolean =>
  WITH.test(before) || LOADED.test(behind) || lastNamed(before) === 'charge';

/** What only its owner can tell: a whole number, as in "went up to 45", or what came on top of the charge, as in "1.5 gr too much". */
export function perhapsAbove(
  words: string,
  most: number,
  beside: Beside & { charge: number },
): ToldCharge | undefined {
  const isMore = (at: WrittenNumber) =>
    isAboveMaximum(at.number, most) && at.number < (isSaidOfCharge(at) ? most * HOT : roomFor(most));
  return greatest<ToldCharge>([
    ...openNumbers(
      words,
      WHOLE,
      (at) => isMore(at) && !isCountOf(at, beside.charge) && mayBeBare(beside)(at),
    ),
    ...(beside.charge > 0 ? withAdded(words, most, beside) : []),
  ]);
}
