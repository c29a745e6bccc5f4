import type { Condition } from '../ballistics/firing-solution-inputs';
import { usualPressureHpa } from '../ballistics/solver/atmosphere';
import type { DocumentSettings } from '../document/local-data';
import { pressureText } from '../shared/units';
import { readTypedCount } from '../ui/form/typed-number';
import { inUnit, namesUnit } from '../ui/form/typed-unit';

/** Less is no height that anybody tells: "29.9 in" are inches of mercury. */
const LEAST_M = 10;
const HIGHEST_M = 9000;

/** "The air there usually weighs about 756 hPa"; undefined where nobody shoots. */
export function airAtAltitude(
  altitudeM: number | null,
  settings: Pick<DocumentSettings, 'pressureUnit'>,
): string | undefined {
  if (altitudeM === null || altitudeM < LEAST_M || altitudeM > HIGHEST_M) return undefined;
  const pressure = pressureText(Math.round(usualPressureHpa(altitudeM)), settings);
  return `The air there usually weighs about ${pressure}: enter that, or what a weather meter reads there.`;
}

/** Where somebody typed "2400 m" for the pressure, what the air weighs up there. */
export function altitudeNote(
  condition: string,
  typed: string,
  settings: Pick<DocumentSettings, 'pressureUnit'>,
): string | undefined {
  if (condition !== ('pressureHpa' satisfies Condition) || !namesUnit(typed, 'm')) return undefined;
  const air = airAtAltitude(readTypedCount(inUnit(typed, 'm')), settings);
  return air && `“${typed.trim()}” is an altitude. ${air}`;
}
