import type { Environment } from '../ballistics/environment/environment';
import { CONDITION_LIMITS, type Condition, isRefused } from '../ballistics/firing-solution-inputs';
import type { Question } from '../core/asking';
import type { DocumentSettings } from '../document/local-data';
import { doubtOf, type Measure } from '../records/plausible';
import { numberOr } from '../shared/stored-values';
import { distanceText, pressureText, temperatureText, windText } from '../shared/units';

type Units = Pick<DocumentSettings, 'distanceUnit' | 'temperatureUnit' | 'pressureUnit' | 'windUnit'>;

const STORED_UNITS: Units = { distanceUnit: 'm', temperatureUnit: 'c', pressureUnit: 'hpa', windUnit: 'kmh' };

const MEASURES: {
  readonly [Name in Condition]?: readonly [Measure, say: (value: number, units: Units) => string];
} = {
  targetDistanceM: ['distanceM', distanceText],
  temperatureC: ['temperatureC', temperatureText],
  pressureHpa: ['pressureHpa', pressureText],
  windSpeedKmh: ['windSpeedKmh', windText],
};

/** Why a condition looks mistyped, in the unit that it was typed in. */
export function conditionDoubt(condition: Condition, value: unknown, units: Units): string | undefined {
  const [measure, say] = MEASURES[condition] ?? [];
  if (!measure || !say) return undefined;
  const [shown, stored] = [units, STORED_UNITS].map((chosen) => say(numberOr(value, 0), chosen));
  return doubtOf(measure, value, shown === stored ? undefined : shown)?.message;
}

const CONDITIONS = Object.keys(CONDITION_LIMITS) as Condition[];

/** Asked before clicks are calculated with conditions that nobody shoots in. What is refused anyway is no question. */
export function conditionsQuestion(environment: Environment, units: Units): Question | null {
  if (CONDITIONS.some((condition) => isRefused(condition, environment[condition]))) return null;
  const doubts = CONDITIONS.flatMap(
    (condition) => conditionDoubt(condition, environment[condition], units) ?? [],
  );
  if (doubts.length === 0) return null;
  return {
    title: 'Are the conditions right?',
    message: doubts.join('\n\n'),
    confirm: 'CALCULATE WITH THEM',
    cancel: 'CHANGE THEM',
    isDestructive: true,
  };
}
