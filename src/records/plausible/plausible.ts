import { roundTo } from '../../shared/numbers';
import { numberOrNull } from '../../shared/stored-values';
import {
  GRAINS_PER_GRAM,
  gramsInGrains,
  HPA_PER_INHG,
  HPA_PER_MMHG,
  METRES_PER_FOOT,
  MM_PER_INCH,
  weighed,
} from '../../shared/units';
import type { Doubt } from '../../ui/form/fields';

/** Another way to write a value: the question for it, and what it would then be here. */
export type Meant = readonly [question: string, here: (value: number) => number];

/** What a measured value can be in real life. Outside it something else was probably typed. */
interface Range {
  unit?: string;
  from: number;
  to: number;
  /** What a value below and one above would be. */
  beyond: readonly [below: string, above: string];
  meant?: readonly Meant[];
  /** The question where it is none of these. */
  otherwise?: string;
}

const times = (question: string, factor: number): Meant => [question, (value) => value * factor];

const INCHES = times('Inches?', MM_PER_INCH);
const CENTIMETRES = times('Centimetres?', 10);
const GRAMS = times('Grams?', GRAINS_PER_GRAM);
const MILLIMETRES = times('Millimetres?', 1 / MM_PER_INCH);
const THOUSANDTHS = times('Is the point missing?', 0.001);
export const TENTH = times('Is a point missing?', 0.1);
/** Beginners write "38,5 g" for grains. What that was converted to is no whole number, and back in grams it has few digits. */
export const GRAINS: Meant = [
  'Does “g” mean grains?',
  (value) => {
    const typed = roundTo(value / GRAINS_PER_GRAM, 1);
    return !Number.isInteger(value) && gramsInGrains(typed) === value ? typed : Number.NaN;
  },
];
/** "42.5 g" was converted, and whoever means grains would press a button that keeps it as typed: this one says what it is. */
export const keptInGrams = (grains: number): Pick<Doubt, 'kept' | 'isFault'> => ({
  kept: `IT IS ${weighed(grains).toUpperCase()}`,
  isFault: true,
});

const LENGTH_SLIPS = [INCHES, CENTIMETRES, TENTH];

const LEAST_CASE_WORK = 'less than anybody measures';
const CASE_WORK = {
  unit: 'mm',
  // Whoever measures in inches means 0.002 of one, and no tool tells so little of a millimetre.
  from: 0.015,
  meant: [INCHES, times('Thousandths of an inch?', 0.0254), times('Is a 0 missing?', 0.1)],
};

/** From the .17 rimfires to the .50 and the big-game rifles, subsonic loads and muzzle loaders included. */
export const PLAUSIBLE = {
  muzzleVelocityFps: {
    unit: 'fps',
    from: 850,
    to: 4700,
    beyond: ['slower than any rifle load', 'faster than any rifle load'],
    meant: [times('Metres per second?', 1 / METRES_PER_FOOT), TENTH],
  },
  bulletWeightGrains: {
    unit: 'gr',
    from: 15,
    to: 1000,
    beyond: ['lighter than any rifle bullet', 'heavier than any rifle bullet'],
    meant: [GRAMS, TENTH],
  },
  bulletLengthInches: {
    unit: 'in',
    from: 0.25,
    to: 3.2,
    beyond: ['shorter than any rifle bullet', 'longer than any rifle bullet'],
    meant: [MILLIMETRES, THOUSANDTHS],
  },
  bulletDiameterInches: {
    unit: 'in',
    from: 0.17,
    to: 0.75,
    beyond: ['thinner than any rifle bullet', 'thicker than any rifle bullet'],
    meant: [MILLIMETRES, THOUSANDTHS],
  },
  bcG7: {
    from: 0.02,
    to: 0.8,
    beyond: ['less than any rifle bullet has', 'more than any rifle bullet has'],
    meant: [THOUSANDTHS],
  },
  powderChargeGrains: {
    unit: 'gr',
    from: 0.5,
    to: 300,
    beyond: ['less than any cartridge is loaded with', 'more than any cartridge holds'],
    meant: [GRAINS, TENTH],
  },
  barrelLengthMm: {
    unit: 'mm',
    from: 100,
    to: 1150,
    beyond: ['shorter than any barrel', 'longer than any barrel'],
    meant: [INCHES, CENTIMETRES],
  },
  twistInches: {
    unit: 'in',
    from: 2.5,
    to: 100,
    beyond: ['a faster twist than any barrel has', 'a slower twist than any barrel has'],
    meant: [MILLIMETRES],
  },
  sightHeightMm: {
    unit: 'mm',
    from: 10,
    to: 100,
    beyond: ['lower than any scope sits', 'higher than any scope sits'],
    meant: [INCHES, CENTIMETRES],
  },
  zeroDistanceM: {
    unit: 'm',
    // 25 yards are a usual zero, and 20 m mostly a slip for 200.
    from: 22,
    to: 600,
    beyond: ['nearer than most rifles are zeroed', 'farther than most rifles are zeroed'],
    meant: [times('Is a 0 missing?', 10), times('Is there a 0 too many?', 0.1)],
  },
  clickMoa: {
    unit: 'MOA',
    from: 0.1,
    to: 1,
    beyond: ['a finer click than any turret has', 'a coarser click than any turret has'],
    meant: [['So many clicks to one?', (value) => 1 / value]],
  },
  clickMil: {
    unit: 'MRAD',
    from: 0.02,
    to: 0.3,
    beyond: ['a finer click than any turret has', 'a coarser click than any turret has'],
    // Leaflets say how far a click moves the hits.
    meant: [
      times('So many centimetres at 100 m?', 0.1),
      times('So many metres at 100 m?', 10),
      times('So many millimetres at 100 m?', 0.01),
    ],
  },
  distanceM: {
    unit: 'm',
    from: 5,
    to: 4000,
    beyond: ['nearer than anybody shoots', 'farther than anybody shoots'],
  },
  temperatureC: {
    unit: '°C',
    from: -50,
    to: 55,
    beyond: ['colder than anybody shoots in', 'hotter than anybody shoots in'],
    meant: [['Fahrenheit?', (value) => (value - 32) / 1.8]],
  },
  pressureHpa: {
    unit: 'hPa',
    from: 500,
    to: 1090,
    beyond: ['thinner air than anybody shoots in', 'more than the air ever weighs'],
    meant: [
      times('Inches of mercury?', HPA_PER_INHG),
      times('Kilopascals?', 10),
      times('Millimetres of mercury?', HPA_PER_MMHG),
    ],
  },
  windSpeedKmh: {
    unit: 'km/h',
    from: 0,
    // Whoever thinks in km/h types 15 or 20 for an ordinary wind, also where the field is in m/s.
    to: 50,
    beyond: ['less than no wind', 'more wind than almost anybody shoots in'],
    meant: [times('Is the minus a slip?', -1)],
  },
  shotAngleDeg: {
    unit: 'degrees',
    from: -60,
    to: 60,
    beyond: ['steeper than anybody shoots', 'steeper than anybody shoots'],
  },
  caseLengthMm: {
    unit: 'mm',
    from: 10,
    to: 105,
    beyond: ['shorter than any case', 'longer than any case'],
    meant: LENGTH_SLIPS,
  },
  cbtoMm: {
    unit: 'mm',
    from: 10,
    to: 130,
    beyond: ['shorter than any cartridge', 'longer than any cartridge'],
    meant: LENGTH_SLIPS,
  },
  coalMm: {
    unit: 'mm',
    from: 10,
    to: 145,
    beyond: ['shorter than any cartridge', 'longer than any cartridge'],
    meant: LENGTH_SLIPS,
  },
  caseWeightGrains: {
    unit: 'gr',
    // The smallest hornets have 50. Between, a case in grams would be one of few, and a powder charge stands in the next column.
    from: 40,
    to: 1100,
    beyond: ['lighter than any case', 'heavier than any case'],
    meant: [['Grams?', (value) => (value < 25 ? value * GRAINS_PER_GRAM : Number.NaN)]],
    otherwise: 'Is it the powder charge?',
  },
  roundWeightGrains: {
    unit: 'gr',
    from: 65,
    to: 2500,
    beyond: ['lighter than any round', 'heavier than any round'],
    meant: [GRAMS],
  },
  shoulderBumpMm: {
    ...CASE_WORK,
    // Case heads separate long before half a millimetre.
    to: 0.2,
    beyond: [LEAST_CASE_WORK, 'farther than a shoulder should be pushed back'],
  },
  neckTensionMm: {
    ...CASE_WORK,
    to: 0.3,
    beyond: [LEAST_CASE_WORK, 'more than any neck is squeezed'],
  },
  /** The check bars of printed targets, from two sheets on one page to twice the paper. */
  checkBarMm: {
    unit: 'mm',
    from: 50,
    to: 200,
    beyond: ['shorter than any printer makes a 100 mm bar', 'longer than any printer makes a 100 mm bar'],
    meant: [CENTIMETRES, INCHES, TENTH],
  },
  impactCm: {
    unit: 'cm',
    from: -100,
    to: 100,
    beyond: ['off any target', 'off any target'],
    meant: [times('Millimetres?', 0.1)],
  },
  impactMm: {
    unit: 'mm',
    from: -1000,
    to: 1000,
    beyond: ['off any target', 'off any target'],
  },
} as const satisfies Readonly<Record<string, Range>>;

export type Measure = keyof typeof PLAUSIBLE;

/** In which it is stored. */
export function unitOf(measure: Measure): string | undefined {
  const { unit }: Range = PLAUSIBLE[measure];
  return unit;
}

/** In few digits, but to a tenth at least: 825 m/s are 2706.7 fps, and 2707 fps would be 825.1 m/s. */
export const offered = (value: number): string =>
  String(Number(Math.abs(value) < 1000 ? value.toPrecision(4) : value.toFixed(1)));

interface Seen {
  /** What the user sees of the value in a unit of their own, so that no other one was meant. */
  typed?: string;
  /** Whether another value can stand beside what is known: only such a one is offered. */
  fits?(other: number): boolean;
}

/** What was probably meant by a value that can hardly be right. */
export function otherMeaning(
  measure: Measure,
  value: number,
  fits: NonNullable<Seen['fits']> = () => true,
): Pick<Doubt, 'instead'> & { question: string } {
  const { from, to, meant = [], otherwise = 'Is it right?' }: Range = PLAUSIBLE[measure];
  const canBe = (other: number) => other >= from && other <= to && fits(other);
  const [question = otherwise, here] = meant.find(([, other]) => canBe(other(value))) ?? [];
  return { question, instead: here && offered(here(value)) };
}

/** Why a value looks mistyped. Nothing and 0 are values that the user still has to take. */
export function doubtOf(measure: Measure, value: unknown, { typed, fits }: Seen = {}): Doubt | undefined {
  const { unit, from, to, beyond }: Range = PLAUSIBLE[measure];
  const number = numberOrNull(value);
  if (!number || (number >= from && number <= to)) return undefined;
  const { question, instead } = otherMeaning(measure, number, typed ? () => false : fits);
  const stored = `${Number(number.toPrecision(6))}${unit ? ` ${unit}` : ''}`;
  return {
    message: `${typed ?? stored} is ${beyond[number < from ? 0 : 1]}. ${question}`,
    instead,
    ...(question === GRAINS[0] && keptInGrams(number)),
  };
}

/** For a field: its value is asked about when it can hardly be this measure. */
export const plausible = (measure: Measure) => ({
  doubt: (value: number): Doubt | undefined => doubtOf(measure, value),
});

/** A tube of an inch above the thinnest receiver. */
const LOWEST_SCOPE_MM = 25;

/** Open sights may be lower than any scope. */
export const sightHeightDoubt = (heightMm: number, scope: string): Doubt | undefined =>
  doubtOf('sightHeightMm', heightMm) ??
  (heightMm && heightMm < LOWEST_SCOPE_MM && scope.trim()
    ? {
        message: `${heightMm} mm is lower than any scope sits above the bore. Is it the height of its rings?`,
      }
    : undefined);

export const SIGHT_HEIGHT_HINT = 'From the centre of the bore to the centre of the scope.';
