import { roundDown, roundTo } from '../../shared/numbers';
import {
  GRAINS_PER_GRAM,
  HPA_PER_INHG,
  HPA_PER_MMHG,
  KMH_PER_MPH,
  KMH_PER_MPS,
  METRES_PER_FOOT,
  METRES_PER_YARD,
  MIL_PER_MOA,
  MM_PER_INCH,
} from '../../shared/units';
import {
  inDecimals,
  readPlainNumber,
  readTypedNumber,
  withoutThousandsComma,
  withPlainMinus,
} from './typed-number';

/** What people write for a unit, beside its name. */
const WRITTEN: Readonly<Record<string, readonly string[]>> = {
  m: ['metre', 'metres', 'meter', 'meters'],
  yd: ['yds', 'yard', 'yards'],
  ft: ['foot', 'feet'],
  cm: ['centimetre', 'centimetres', 'centimeter', 'centimeters'],
  mm: ['millimetre', 'millimetres', 'millimeter', 'millimeters'],
  in: ['"', '”', '″', "''", '’’', 'inch', 'inches'],
  thou: ['thousandthsofaninch'],
  fps: ['ft/s', 'ft/sec', 'feetpersecond'],
  'm/s': ['mps', 'm/sec', 'metrespersecond', 'meterspersecond'],
  'km/h': ['kmh', 'kph'],
  mph: [],
  kn: ['kt', 'kts', 'knot', 'knots'],
  gr: ['grs', 'grain', 'grains'],
  // As scales and their owners have it, in whichever language.
  g: ['gram', 'grams', 'gramme', 'grammes', 'gramm', 'gramo', 'gramos', 'grammo', 'grammi'],
  mg: ['milligram', 'milligrams', 'milligramme', 'milligrammes', 'milligramm', 'miligramo', 'miligramos'],
  deg: ['°', 'degree', 'degrees'],
  '°C': ['°', 'c', 'celsius'],
  '°F': ['°', 'f', 'fahrenheit'],
  hPa: ['mbar', 'mb', 'millibar', 'millibars'],
  kPa: [],
  inHg: ['inchesofmercury'],
  mmHg: ['millimetresofmercury', 'torr'],
  MOA: [],
  MIL: ['mils', 'mrad'],
  '%': [],
  "o'clock": ['o’clock'],
  clicks: ['click'],
};

/** How large the units of one measure are beside each other. No other one can be meant where any of them is written. */
const MEASURES: readonly Readonly<Record<string, number>>[] = [
  {
    m: 1,
    yd: METRES_PER_YARD,
    ft: METRES_PER_FOOT,
    cm: 0.01,
    mm: 0.001,
    in: MM_PER_INCH / 1000,
    thou: MM_PER_INCH / 1_000_000,
  },
  { 'km/h': 1, 'm/s': KMH_PER_MPS, fps: KMH_PER_MPS * METRES_PER_FOOT, mph: KMH_PER_MPH, kn: 1.852 },
  { gr: 1, g: GRAINS_PER_GRAM, mg: GRAINS_PER_GRAM / 1000 },
  { '°C': 1, '°F': 5 / 9 },
  { hPa: 1, kPa: 10, inHg: HPA_PER_INHG, mmHg: HPA_PER_MMHG },
  { MIL: 1, MOA: MIL_PER_MOA },
];

/** Where water freezes; all else begins at 0. */
const ZERO: Readonly<Record<string, number>> = { '°F': 32 };

/** What is left of a calculation, fine enough that the unit it came from says the same again. */
const DECIMALS: Readonly<Record<string, number>> = { fps: 1, mm: 3, in: 4, inHg: 3, g: 3, MOA: 3, MIL: 3 };

/** All up to the last digit, and what follows it. */
const WITH_UNIT = /^(.*\d[.,]?)\s*([^\d\s.,+-].*)$/;

const isWritten = (unit: string, written: string): boolean =>
  [unit, ...(WRITTEN[unit] ?? [])].some((name) => name.toLowerCase() === written.toLowerCase());

/** The unit that somebody has written: "in" for an inch sign. */
export const unitCalled = (written: string): string | undefined =>
  Object.keys(WRITTEN).find((unit) => isWritten(unit, written));

function split(typed: string) {
  const [, number = '', rest = ''] = WITH_UNIT.exec(inDecimals(typed).trim()) ?? [];
  const written = rest.replace(/\s|\.$/g, '');
  return { number, isIn: (unit: string) => isWritten(unit, written) };
}

/** Nothing here measures a thousand of these, so a comma between them can only be the decimal one. */
const NEVER_THOUSANDS: readonly string[] = ['cm', 'in', 'g', 'kPa', 'inHg', 'mmHg', 'MIL', 'MOA'];

/** The number before a unit; none where its comma may mean thousands. */
const readBefore = (unit: string, number: string): number | null =>
  (NEVER_THOUSANDS.includes(unit) ? readTypedNumber : readPlainNumber)(number);

/** What is added up never grows: its sum would pass what the same was converted to at once. */
const roundStep = (value: number, decimals: number): number =>
  Math.sign(value) * roundDown(Math.abs(value), decimals);

/** A number that was typed with another unit of the same measure; without a value where a comma may mean thousands. */
function inOther(
  typed: string,
  unit: string,
  isStep = false,
): { number: string; name: string; value?: string } | undefined {
  const { number, isIn } = split(typed);
  const measure = MEASURES.find((sizes) => unit in sizes);
  const name = number && !isIn(unit) && measure && Object.keys(measure).find(isIn);
  if (!name) return undefined;
  const value = readBefore(name, number);
  if (value === null) return { number, name };
  const here = ((value - (ZERO[name] ?? 0)) * measure[name]!) / measure[unit]! + (ZERO[unit] ?? 0);
  // "+2 in" also says on which side.
  const side = number.startsWith('+') ? '+' : '';
  return { number, name, value: side + (isStep ? roundStep : roundTo)(here, DECIMALS[unit] ?? 2) };
}

/** "2650" of "2650 fps" in a field that shows this unit, and of "807.72 m/s"; any other text stays as it was typed. */
export function inUnit(typed: string, unit = '', isStep?: boolean): string {
  if (!unit) return typed;
  const { number, isIn } = split(typed);
  return number && isIn(unit) ? number : (inOther(typed, unit, isStep)?.value ?? inDecimals(typed));
}

/** What an angle makes in a field; nothing where neither is known. */
export interface AnglesRead {
  /** How far away its target was. */
  targetDistanceM?: number;
  /** How much is marked on its turret for one click. */
  clickMil?: number;
}

/** Whoever typed another unit, an angle or a fraction sees what they have entered. */
export function unitNote(
  typed: string,
  unit = '',
  { isStep, ...angles }: AnglesRead & { isStep?: boolean } = {},
): string | undefined {
  if (!unit) return undefined;
  const meant = withAngleRead(typed, angles);
  const isPlain = meant === typed && inDecimals(typed) === withPlainMinus(typed);
  const value = inOther(meant, unit, isStep)?.value ?? (isPlain ? undefined : inUnit(meant, unit));
  return value && `Counts as ${value} ${unit}.`;
}

/**
 * "0.2 mil", read in a reticle, or "5 clicks" of its turret as they are on a target this far away, in metres, and "12 MOA" in the clicks
 * of a turret; all else stays as it was typed.
 */
export function withAngleRead(typed: string, { targetDistanceM, clickMil }: AnglesRead): string {
  const { number, isIn } = split(typed);
  const inMil = { MIL: 1, MOA: MIL_PER_MOA, ...(targetDistanceM && clickMil && { clicks: clickMil }) };
  const angle = number && (Object.keys(inMil) as (keyof typeof inMil)[]).find(isIn);
  const size = angle ? readBefore(angle, number) : null;
  if (!angle || size === null) return typed;
  const mil = size * inMil[angle]!;
  const side = number.startsWith('+') ? '+' : '';
  if (targetDistanceM) return `${side}${roundTo((mil * targetDistanceM) / 1000, 4)} m`;
  return clickMil ? `${side}${roundTo(mil / clickMil, 0)} clicks` : typed;
}

/** How far a number that was typed in another unit may be off in this one: "2.79 g" stands for 42.98 to 43.13 gr. */
export function typedWithin(typed: string, unit = ''): number {
  const other = inOther(typed, unit);
  if (other?.value === undefined) return 0;
  const decimals = other.number.split(/[.,]/)[1]?.length ?? 0;
  const half = roundTo(0.5 / 10 ** decimals, decimals + 1);
  return Number(inOther(`${half} ${other.name}`, unit, true)?.value);
}

/** Whether the number was typed with another unit of the same measure, and can be read. */
export const namesOtherUnit = (typed: string, unit = ''): boolean =>
  inOther(typed, unit)?.value !== undefined;

/** Whether somebody has typed a unit behind the number, this one or another of the same measure. */
export function namesUnit(typed: string, unit = ''): boolean {
  const { number, isIn } = split(typed);
  return number !== '' && (isIn(unit) || inOther(typed, unit) !== undefined);
}

/** With what is said of it. The point of "43.7 gr" ends no sentence. */
const LAST_QUESTION = /((?:[^.?]|\.(?=\d))*)\?[^?]*$/;

/** The question that a doubt ends with, in other words. */
export const askingInstead = (message: string, question: string): string =>
  message.replace(LAST_QUESTION, ` ${question}`);

/** Whether it ends with "Metres per second?" */
export function asksForUnit(message: string): boolean {
  const [, question = ''] = LAST_QUESTION.exec(message) ?? [];
  return unitCalled(question.replace(/\s/g, '')) !== undefined;
}

/** That is no question for somebody who has typed a unit, and what that would be no way out. */
export function withoutUnitAsked<Told extends { message: string; instead?: string }>(
  told: Told,
  question: string,
): Told {
  return asksForUnit(told.message)
    ? { ...told, message: askingInstead(told.message, question), instead: undefined }
    : told;
}

/** What is told of a text that is no number; of "200 yd" in a field for fps, that it must be one in fps. */
export function namingUnit(message: string, typed: string, unit = ''): string {
  const other = inOther(typed, unit);
  const thousands = other?.value === undefined && other && withoutThousandsComma(other.number);
  if (thousands) {
    return `Is it ${thousands} ${other.name} or ${readTypedNumber(other.number)} ${other.name}? Type it without the comma.`;
  }
  const { number, isIn } = split(typed);
  const isOther = unit && number && !isIn(unit) && Object.keys(WRITTEN).some(isIn);
  const named = isOther ? message.replace('a valid number', `a number in ${unit}`) : message;
  const isNone = message.endsWith('a valid number.');
  return unit === 'clicks' && isNone
    ? `${named} Enter clicks, such as 48, or an angle, such as 12 MOA.`
    : named;
}
