import type { Environment } from '../ballistics/environment/environment';
import type { Question } from '../core/asking';
import type { DocumentSettings } from '../document/local-data';
import { doubtOf, type Measure } from '../records/plausible';
import { numberOr } from '../shared/stored-values';
import { distanceText, pressureText, temperatureText, windText } from '../shared/units';

type Units = Pick<DocumentSettings, 'distanceUnit' | 'temperatureUnit' | 'pressureUnit' | 'windUnit'>;

const STORED_UNITS: Units = { distanceUnit: 'm', temperatureUnit: 'c', pressureUnit: 'hpa', windUnit: 'kmh' };

const MEASURES: {
  readonly [Condition in keyof Environment]?: readonly [
    Measure,
    say: (value: number, units: Units) => string,
  ];
} = {
  targetDistanceM: ['distanceM', distanceText],
  temperatureC: ['temperatureC', temperatureText],
  pressureHpa: ['pressureHpa', pressureText],
  windSpeedKmh: ['windSpeedKmh', windText],
};

/** Why a condition looks mistyped, in the unit that it was typed in. */
export function conditionDoubt(
  condition: keyof Environment,
  value: unknown,
  units: Units,
): string | undefined {
  const [measure, say] = MEASURES[condition] ?? [];
  if (!measure || !say) return undefined;
  const [shown, stored] = [units, STORED_UNITS].map((chosen) => say(numberOr(value, 0), chosen));
  return doubtOf(measure, value, shown === stored ? undefined : shown)?.message;
}

/** Asked before clicks are calculated with conditions that nobody shoots in. */
export function conditionsQuestion(environment: Environment, units: Units): Question | null {
  const conditions = Object.keys(MEASURES) as (keyof Environment)[];
  const doubts = conditions.flatMap(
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
