import { fixedText, roundCalculated, roundTo } from './numbers';

// Stored values are in metres, feet per second, °C, hPa and km/h. A unit code that isn't named here shows and
// stores them unchanged.

export const METRES_PER_YARD = 0.9144;
export const METRES_PER_FOOT = 0.3048;
export const KG_PER_GRAIN = 0.00006479891;
export const GRAINS_PER_GRAM = 0.001 / KG_PER_GRAIN;
export const GRAINS_PER_POUND = 7000;
export const MM_PER_INCH = 25.4;
export const HPA_PER_INHG = 33.8639;
export const HPA_PER_MMHG = 1.33322;
export const KMH_PER_MPH = 1.60934;
export const KMH_PER_MPS = 3.6;
export const MIL_PER_MOA = Math.PI / 10.8;

export function displayDistance(metres: number, unit: string): number {
  return roundTo(unit === 'yd' ? metres / METRES_PER_YARD : metres, 1);
}

export function storeDistance(value: number, unit: string): number {
  return unit === 'yd' ? value * METRES_PER_YARD : value;
}

const storeVelocity = (value: number, unit: string) => (unit === 'mps' ? value / METRES_PER_FOOT : value);

export function displayVelocity(fps: number, unit: string): number {
  return roundTo(velocityIn(unit, fps), 0);
}

const velocityIn = (unit: string, fps: number) => (unit === 'mps' ? fps * METRES_PER_FOOT : fps);

export function displayTemperature(celsius: number, unit: string): number {
  return roundTo(unit === 'f' ? (celsius * 9) / 5 + 32 : celsius, 1);
}

export function storeTemperature(value: number, unit: string): number {
  return unit === 'f' ? ((value - 32) * 5) / 9 : value;
}

export function displayPressure(hpa: number, unit: string): number {
  return unit === 'inhg' ? roundTo(hpa / HPA_PER_INHG, 2) : roundTo(hpa, 1);
}

export function storePressure(value: number, unit: string): number {
  return unit === 'inhg' ? value * HPA_PER_INHG : value;
}

export function displayWind(kmh: number, unit: string): number {
  return roundTo(kmh / kmhPerWindUnit(unit), 1);
}

export function storeWind(value: number, unit: string): number {
  return value * kmhPerWindUnit(unit);
}

function kmhPerWindUnit(unit: string): number {
  if (unit === 'mph') return KMH_PER_MPH;
  return unit === 'mps' ? KMH_PER_MPS : 1;
}

/** A drag coefficient: three decimals, and a fourth that was measured. */
export const bcText = (bc: number): string => bc.toFixed(4).replace(/0$/, '');

/** What people call the units that the settings name by codes. */
const UNIT_NAMES: Readonly<Record<string, string>> = {
  mps: 'm/s',
  c: '°C',
  f: '°F',
  hpa: 'hPa',
  inhg: 'inHg',
  kmh: 'km/h',
  moa: 'MOA',
  mil: 'MIL',
};

export const unitName = (unit: string): string => UNIT_NAMES[unit] ?? unit;

interface Measure<Setting extends string> {
  /** The setting that holds the unit for it. */
  setting: Setting;
  storedIn: string;
  display(value: number, unit: string): number;
  /** The way back, with the decimals of the stored value that are kept: shown again, it is what was typed. */
  store(value: number, unit: string): number;
  decimals: number;
}

type Units<Setting extends string> = Readonly<Record<Setting, string>>;

/** A stored value, or several, as they are shown: in the chosen unit, which stays on the same line. */
const textOf =
  <Setting extends string>({ setting, display }: Measure<Setting>) =>
  (values: number | readonly number[], units: Units<Setting>, between = ', '): string => {
    const shown = [values].flat().map((value) => display(value, units[setting]));
    return `${shown.join(between)}\u00a0${unitName(units[setting])}`;
  };

/** The same where the chosen unit isn't the stored one; else nothing. */
const otherOf =
  <Setting extends string>(measure: Measure<Setting>) =>
  (values: number | readonly number[], units: Units<Setting>, between?: string): string => {
    const isStored = units[measure.setting] === measure.storedIn || [values].flat().length === 0;
    return isStored ? '' : textOf(measure)(values, units, between);
  };

/** Rules tell these finer than anybody reads them, so that the chosen unit is worked out of more than a rounded value. */
export const forReading = (told: string): string =>
  told.replace(
    /\d+\.\d{2,}(?=[^a-z]*\s(?:cm|°C)(?!\w))/gi,
    (value) => `${roundCalculated(Number(value), 1)}`,
  );

export const leading = (chosen: string, told: string): string =>
  chosen ? `${chosen} (${forReading(told)})` : told;
export const following = (chosen: string): string => (chosen ? ` (${chosen})` : '');

/** For what is told in its stored unit always: the chosen one leads, if it is another. */
const firstOf =
  <Setting extends string>(measure: Measure<Setting>) =>
  (told: string, values: number | readonly number[], units: Units<Setting>, between?: string): string =>
    leading(otherOf(measure)(values, units, between), told);

/** For a column or line whose heading names the stored unit: the chosen one follows, if it is another. */
const besideOf =
  <Setting extends string>(measure: Measure<Setting>) =>
  (values: number | readonly number[], units: Units<Setting>, between?: string): string =>
    following(otherOf(measure)(values, units, between));

const distance = {
  setting: 'distanceUnit',
  storedIn: 'm',
  store: storeDistance,
  decimals: 2,
  /** Forms hold hundredths of a metre, and solutions and plans tenths of these: that must not make 655.9 of 656 yards. */
  display(metres: number, unit: string): number {
    const shown = displayDistance(metres, unit);
    const whole = Math.round(shown);
    return Math.abs(storeDistance(whole, unit) - metres) < 0.056 ? whole : shown;
  },
} as const;
const velocity = {
  setting: 'velocityUnit',
  storedIn: 'fps',
  display: displayVelocity,
  store: storeVelocity,
  decimals: 1,
} as const;
/**
 * Chronographs tell tenths, whoever types one does, and a spread is a few of them. Readings in metres are kept to a thousandth of a
 * foot: what that leaves behind the third decimal would send half of all means that end in 5 down.
 */
const measuredVelocity = {
  ...velocity,
  display: (fps: number, unit: string) => roundTo(roundTo(velocityIn(unit, fps), 3), 1),
} as const;
const temperature = {
  setting: 'temperatureUnit',
  storedIn: 'c',
  display: displayTemperature,
  store: storeTemperature,
  decimals: 2,
} as const;
const pressure = {
  setting: 'pressureUnit',
  storedIn: 'hpa',
  display: displayPressure,
  store: storePressure,
  decimals: 2,
} as const;
const wind = {
  setting: 'windUnit',
  storedIn: 'kmh',
  display: displayWind,
  store: storeWind,
  decimals: 2,
} as const;
const angle = {
  setting: 'angularUnit',
  storedIn: 'moa',
  /** Of what is next to nothing, a third decimal is left. */
  display(moa: number, unit: string): number {
    const shown = unit === 'mil' ? moa * MIL_PER_MOA : moa;
    return roundCalculated(shown, Math.abs(shown) < 0.1 ? 3 : 2);
  },
  store: (value: number, unit: string) => (unit === 'mil' ? value / MIL_PER_MOA : value),
  decimals: 3,
} as const;

export const distanceText = textOf(distance);
export const distanceFirst = firstOf(distance);
export const distanceBeside = besideOf(distance);
export const velocityText = textOf(velocity);
export const measuredVelocityText = textOf(measuredVelocity);
export const measuredVelocityBeside = besideOf(measuredVelocity);
export const measuredVelocityFirst = firstOf(measuredVelocity);
export const temperatureText = textOf(temperature);
export const temperatureFirst = firstOf(temperature);
export const pressureText = textOf(pressure);
export const pressureFirst = firstOf(pressure);
export const windText = textOf(wind);
export const windFirst = firstOf(wind);
export const angleText = textOf(angle);
export const angleBeside = besideOf(angle);
const angleFirst = firstOf(angle);
/** "0.395 MOA", after the chosen unit. That is worked out of the angle itself: the rounded text may be of another hundredth. */
export const moaFirst = (moa: number, units: Units<'angularUnit'>, decimals = 3): string =>
  angleFirst(`${fixedText(moa, decimals)} MOA`, moa, units);

/** Whoever has a scope in MIL reads angles in its turrets' and reticle's own unit, whatever was chosen for all scopes. */
export const inScopeUnit = <Chosen extends Units<'angularUnit'>>(
  units: Chosen,
  scope: { readonly clickUnit: string } | undefined,
): Chosen => (scope?.clickUnit === 'mil' ? { ...units, angularUnit: 'mil' } : units);

const STORED_IN = {
  m: distance,
  fps: measuredVelocity,
  '°C': temperature,
  hPa: pressure,
  'km/h': wind,
} as const;
const TYPED_IN: Readonly<Record<string, Measure<keyof AllUnits>>> = { ...STORED_IN, MOA: angle };

/** How somebody types and reads a value that is stored in another unit than they chose. */
export interface ChosenUnit {
  name: string;
  show(stored: number): number;
  store(shown: number): number;
}

/** None where a value is shown in the unit that it is stored in. */
export function chosenUnit(storedIn: string, units: AllUnits): ChosenUnit | undefined {
  const measure = Object.hasOwn(TYPED_IN, storedIn) ? TYPED_IN[storedIn] : undefined;
  const unit = measure && units[measure.setting];
  if (!unit || unit === measure.storedIn) return undefined;
  return {
    name: unitName(unit),
    show: (stored) => measure.display(stored, unit),
    store: (shown) => roundTo(measure.store(shown, unit), measure.decimals),
  };
}

const MM_ON_TARGET: Readonly<Record<string, number>> = { cm: 10, mm: 1 };

/** The same of what is measured on a target, which has no setting of its own: whoever shoots at yards does so in inches. */
export function unitOnTarget(
  storedIn: string,
  { distanceUnit }: Units<'distanceUnit'>,
): ChosenUnit | undefined {
  const mm = MM_ON_TARGET[storedIn];
  if (!mm || distanceUnit !== 'yd') return undefined;
  return {
    name: 'in',
    show: (stored) => roundTo((stored * mm) / MM_PER_INCH, 2),
    // 1.2 in are 3.048 cm: stored as 3.05, they would be told as 3.1.
    store: (inches) => roundTo((inches * MM_PER_INCH) / mm, 3),
  };
}

/** The decimals that are worth showing of a value in this unit. */
export const decimalsIn = (unit: string): number =>
  Object.hasOwn(TYPED_IN, unit) ? TYPED_IN[unit]!.decimals : 4;

/** A tenth of a degree Fahrenheit is less than one of Celsius; of all others, the shown digits bring back what was typed. */
const toldValue = (value: number, unit: keyof typeof STORED_IN): number =>
  unit === '°C'
    ? roundTo(value, temperature.decimals)
    : STORED_IN[unit].display(value, STORED_IN[unit].storedIn);

/** For a text that tells a value in its stored unit always: what was typed as 29.92 inHg is 1013.2 hPa, without its thirteen decimals. */
export const storedText = (value: number, unit: keyof typeof STORED_IN): string =>
  `${toldValue(value, unit)} ${unit}`;

/** The one way in which sentences tell a charge: one that was weighed in grams has more digits than anybody can weigh. */
export const weighed = (grains: number): string => `${roundTo(grains, 2)} gr`;

/** The same of rounds that may have several: "41 to 41.6 gr". */
export const weighedAll = (least: number, most = least): string =>
  most > least ? `${roundTo(least, 2)} to ${weighed(most)}` : weighed(least);

/** What so many grams are everywhere, typed with their unit or offered as what was meant. */
export const gramsInGrains = (grams: number): number => roundTo(grams * GRAINS_PER_GRAM, 2);

const GRAINS_PER_UNIT: Readonly<Record<string, number>> = {
  g: GRAINS_PER_GRAM,
  gram: GRAINS_PER_GRAM,
  grams: GRAINS_PER_GRAM,
  mg: GRAINS_PER_GRAM / 1000,
};

/** A powder charge that was written in this unit; in grains where it names no other. */
export const inGrains = (charge: number, unit: string): number =>
  charge * (GRAINS_PER_UNIT[unit.toLowerCase()] ?? 1);

/** Scales for grams show hundredths, and people type grains in tenths. */
export const isOfGrams = (grains: number): boolean =>
  roundTo(grains, 2) !== roundTo(grains, 1) && mayBeOfGrams(grains);

const mayBeOfGrams = (grains: number): boolean =>
  roundTo(roundTo(grains / GRAINS_PER_GRAM, 2) * GRAINS_PER_GRAM, 2) === roundTo(grains, 2);

/** Behind a charge in grains, what it weighs on the scale of whoever loads in grams. Of 42.9 gr, only other charges tell that. */
export const alsoInGrams = (grains: number, isInGrams = false): string =>
  isOfGrams(grains) || (isInGrams && mayBeOfGrams(grains))
    ? ` (${roundTo(grains / GRAINS_PER_GRAM, 2).toFixed(2)}\u00a0g)`
    : '';

export type AllUnits = Units<
  'distanceUnit' | 'velocityUnit' | 'temperatureUnit' | 'pressureUnit' | 'windUnit' | 'angularUnit'
>;
/** `decimals`: with how many the values were told. */
type Other = (values: readonly number[], units: AllUnits, between?: string, decimals?: number) => string;

/** How much velocity changes with each degree. */
const otherSlope: Other = (slopes, { velocityUnit, temperatureUnit }, between = ', ') => {
  if (velocityUnit === 'fps' && temperatureUnit === 'c') return '';
  const degrees = temperatureUnit === 'f' ? 5 / 9 : 1;
  const shown = slopes.map((slope) => roundTo(velocityIn(velocityUnit, slope) * degrees, 3));
  return `${shown.join(between)}\u00a0${unitName(velocityUnit)} per\u00a0${unitName(temperatureUnit)}`;
};

/** "0.34 MOA" is rounded: with a third decimal, its MIL would tell of more than was measured, unless it is next to nothing. */
const otherAngle: Other = (angles, units, between = ', ', decimals = angle.decimals) => {
  if (units.angularUnit !== 'mil') return '';
  const shown = angles.map((moa) => angle.display(moa, 'mil'));
  const told = decimals < angle.decimals ? shown.map((mil) => roundTo(mil, 2) || mil) : shown;
  return `${told.join(between)}\u00a0${unitName('mil')}`;
};

/** Whoever shoots at yards thinks of a target in inches. What is told in hundredths of a centimetre may have been typed in those of an inch. */
const otherImpact = (
  impactsCm: readonly number[],
  { distanceUnit }: Units<'distanceUnit'>,
  between = ', ',
  decimals = 1,
): string => {
  if (distanceUnit !== 'yd') return '';
  const inches = impactsCm.map((cm) => roundCalculated((cm * 10) / MM_PER_INCH, decimals > 1 ? 2 : 1));
  return `${inches.join(between)}\u00a0in`;
};

/** Rifles are measured in whole millimetres, which must not make 1.7 of an inch and three quarters. */
function rifleInches(mm: number): number {
  const inches = mm / MM_PER_INCH;
  const rounded = [10, 4].map((parts) => Math.round(inches * parts) / parts);
  return rounded.find((each) => Math.abs(inches - each) * MM_PER_INCH <= 0.5) ?? rounded[0]!;
}

/**
 * How long its barrel is, or how high its scope sits; or from what to what that was changed. Rifles are measured in millimetres on every page, and
 * whoever shoots at yards knows both in inches.
 */
export function rifleLengthText(mm: number | readonly number[], units: Units<'distanceUnit'>): string {
  const all = [mm].flat();
  const inches = units.distanceUnit === 'yd' ? `${all.map(rifleInches).join(' to ')}\u00a0in` : '';
  return leading(inches, `${all.join(' to ')}\u00a0mm`);
}

/** How high a place lies, rounded to so much: whoever shoots at yards knows that in feet. */
export function heightText(metres: number, { distanceUnit }: Units<'distanceUnit'>, to = 1): string {
  const [height, name] = distanceUnit === 'yd' ? [metres / METRES_PER_FOOT, 'ft'] : [metres, 'm'];
  return `${to * Math.round(height / to)}\u00a0${name}`;
}

/** What was measured on a target in millimetres, in inches for whoever shoots at yards. All other lengths keep them. */
function otherOnTarget(mm: number | null, units: Units<'distanceUnit'>): string {
  const unit = unitOnTarget('mm', units);
  return unit && mm !== null ? `${unit.show(mm)}\u00a0${unit.name}` : '';
}

export const onTargetText = (mm: number, units: Units<'distanceUnit'>): string =>
  otherOnTarget(mm, units) || `${roundCalculated(mm, 1)}\u00a0mm`;
export const onTargetFirst = (told: string, mm: number | null, units: Units<'distanceUnit'>): string =>
  leading(otherOnTarget(mm, units), told);
export const onTargetBeside = (mm: number | null, units: Units<'distanceUnit'>): string =>
  following(otherOnTarget(mm, units));

/** Of a wind that was only reckoned, in whole km/h, tenths of a mile would tell of more. */
export const roughWind: Other = (speeds, units, between = ', ') =>
  units.windUnit === 'mph'
    ? `${speeds.map((kmh) => Math.round(kmh / KMH_PER_MPH)).join(between)}\u00a0mph`
    : windOther(speeds, units, between);

const windOther = otherOf(wind);

/** By the unit that values are told in, the same in the chosen one; empty where that is no other. */
export const IN_CHOSEN_UNIT: Readonly<Record<string, Other>> = {
  m: otherOf(distance),
  fps: otherOf(measuredVelocity),
  'fps/°C': otherSlope,
  MOA: otherAngle,
  '°C': otherOf(temperature),
  hPa: otherOf(pressure),
  'km/h': windOther,
  cm: otherImpact,
};
