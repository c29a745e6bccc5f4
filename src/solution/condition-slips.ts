import { createDefaultEnvironment } from '../ballistics/environment/environment';
import type { Condition } from '../ballistics/firing-solution-inputs';
import type { BallisticSolution } from '../ballistics/firing-solution-types';
import { usualAltitudeM } from '../ballistics/solver/atmosphere';
import type { DocumentSettings } from '../document/local-data';
import { roundTo } from '../shared/numbers';
import { numberOrNull } from '../shared/stored-values';
import { nowMs } from '../shared/times';
import {
  displayPressure,
  displayTemperature,
  HPA_PER_MMHG,
  heightText,
  pressureText,
  storeTemperature,
  temperatureText,
} from '../shared/units';
import type { Doubt } from '../ui/form/fields';

type Units = Pick<DocumentSettings, 'distanceUnit' | 'temperatureUnit' | 'pressureUnit'>;

interface Air {
  /** Farther than that from the last clicks, somebody has climbed a mountain, or slipped. */
  farFrom: number;
  /** What the weather changes from one shot to the next. */
  near: number;
  shown(stored: number, units: Units): number;
  told(stored: number, units: Units): string;
  /** What the number on the screen would be in another unit, as it is stored. */
  inOtherUnit(shown: number, units: Units): readonly [question: string, stored: number] | undefined;
  /** What such a change means to whoever knows no unit of it. */
  place?(stored: number, before: number, units: Units): string;
  /** It is nearly the same from one shot to the next, wherever these are. */
  isSteady: boolean;
}

const AIR: { readonly [Name in Condition]?: Air } = {
  temperatureC: {
    farFrom: 15,
    near: 8,
    shown: (celsius, { temperatureUnit }) => displayTemperature(celsius, temperatureUnit),
    told: temperatureText,
    inOtherUnit: (shown, { temperatureUnit }) =>
      temperatureUnit === 'f' ? ['Celsius?', shown] : ['Fahrenheit?', storeTemperature(shown, 'f')],
    isSteady: false,
  },
  pressureHpa: {
    farFrom: 60,
    near: 30,
    shown: (hpa, { pressureUnit }) => displayPressure(hpa, pressureUnit),
    told: pressureText,
    inOtherUnit: (shown, { pressureUnit }) =>
      pressureUnit === 'hpa' ? ['Millimetres of mercury?', shown * HPA_PER_MMHG] : undefined,
    place(hpa, before, units) {
      const higherM = usualAltitudeM(hpa) - usualAltitudeM(before);
      return `, as if you stood ${heightText(Math.abs(higherM), units, 100)} ${higherM > 0 ? 'higher' : 'lower'}`;
    },
    isSteady: true,
  },
};

/** So soon, nobody stands five hundred metres higher. */
const SOON_MS = 15 * 60_000;

const hasOtherZeros = (one: string, other: string): boolean => one === `${other}0` || other === `${one}0`;
const hasOtherDigit = (one: string, other: string): boolean =>
  one.length === other.length && [...one].filter((digit, i) => digit !== other[i]).length === 1;

const EXAMPLES = createDefaultEnvironment();

/** Why air that is well possible by itself looks mistyped beside that of the last clicks. */
export function slipSinceLast(
  condition: Condition,
  value: number,
  units: Units,
  last?: BallisticSolution | null,
  calledRight: readonly number[] = [],
): Doubt | undefined {
  const air = AIR[condition];
  const before = numberOrNull(last?.inputs?.environment[condition]);
  if (!air || !last || before === null || Math.abs(value - before) <= air.farFrom) return undefined;
  // Nobody has measured what a new phone begins with.
  if (before === EXAMPLES[condition]) return undefined;
  // Whoever goes up and down a mountain has said so once.
  if (calledRight.some((known) => Math.abs(value - known) <= air.near)) return undefined;
  const shown = air.shown(value, units);
  const asking = (question: string, meant?: number): Doubt => ({
    message: `${air.told(value, units)} is far from the ${air.told(before, units)} of your last clicks${air.place?.(value, before, units) ?? ''}. ${question}`,
    ...(meant !== undefined && { instead: `${roundTo(air.shown(meant, units), 2)}` }),
  });
  const isSoon = Math.abs(nowMs() - Date.parse(last.calculatedAt)) < SOON_MS;
  const [typed, formerly] = [shown, air.shown(before, units)].map(String) as [string, string];
  if (isSoon && (hasOtherZeros(typed, formerly) || (air.isSteady && hasOtherDigit(typed, formerly)))) {
    return asking('Is a digit wrong?', before);
  }
  const [question = '', meant = 0] = air.inOtherUnit(shown, units) ?? [];
  if (question && Math.abs(meant - before) <= air.near) return asking(question, meant);
  return isSoon && air.isSteady ? asking('Is it right?') : undefined;
}
