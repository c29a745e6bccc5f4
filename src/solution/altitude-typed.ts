import type { Condition } from '../ballistics/firing-solution-inputs';
import { usualAltitudeM, usualPressureHpa } from '../ballistics/solver/atmosphere';
import type { DocumentSettings } from '../document/local-data';
import { PLAUSIBLE } from '../records/plausible/plausible';
import { roundTo } from '../shared/numbers';
import { displayPressure, METRES_PER_FOOT, pressureText } from '../shared/units';
import type { Doubt } from '../ui/form/fields';
import { readTypedCount } from '../ui/form/typed-number';
import { inUnit, namesUnit } from '../ui/form/typed-unit';

/** Less is no height that anybody tells: "29.9 in" are inches of mercury. */
const LEAST_M = 10;
const HIGHEST_M = 9000;

type Units = Pick<DocumentSettings, 'pressureUnit'>;

/** The pressure as how high the range lies: whoever has only a weather page mostly knows that, and no phone's number keys have an "m". */
export function altitudeField({ distanceUnit }: Pick<DocumentSettings, 'distanceUnit'>) {
  const [suffix, metres] = distanceUnit === 'yd' ? ['ft', METRES_PER_FOOT] : ['m', 1];
  return {
    label: 'Altitude',
    note: 'Of the range, above the sea',
    suffix,
    // The air by the sea often weighs more than it usually does.
    display: (hpa: number) => Math.max(0, Math.round(usualAltitudeM(hpa) / metres)),
    store: (altitude: number) => roundTo(usualPressureHpa(altitude * metres), 2),
  };
}

/** What the air usually weighs there; undefined where nobody shoots. */
const airAt = (altitudeM: number | null): number | undefined =>
  altitudeM === null || altitudeM < LEAST_M || altitudeM > HIGHEST_M
    ? undefined
    : Math.round(usualPressureHpa(altitudeM));

/** The air never weighs so much, and whoever sees inches of mercury types no thousands of hectopascals. */
export const airAtTypedAltitude = (typedHpa: number, { pressureUnit }: Units): number | undefined =>
  pressureUnit === 'hpa' && typedHpa > PLAUSIBLE.pressureHpa.to ? airAt(typedHpa) : undefined;

/** "The air there usually weighs about 756 hPa", which is offered in place of the altitude. */
export const offeringAir = (question: string, pressureHpa: number, settings: Units): Doubt => ({
  message: `${question} The air there usually weighs about ${pressureText(pressureHpa, settings)}: enter that, or what a weather meter reads there.`,
  instead: `${roundTo(displayPressure(pressureHpa, settings.pressureUnit), 2)}`,
});

/** Where somebody typed "2400 m" for the pressure, what the air weighs up there. */
export function altitudeNote(condition: string, typed: string, settings: Units): Doubt | undefined {
  if (condition !== ('pressureHpa' satisfies Condition) || !namesUnit(typed, 'm')) return undefined;
  const air = airAt(readTypedCount(inUnit(typed, 'm')));
  return air === undefined ? undefined : offeringAir(`“${typed.trim()}” is an altitude.`, air, settings);
}
