import { shotAngleText } from '../ballistics/condition-fields';
import { createDefaultEnvironment, type Environment } from '../ballistics/environment/environment';
import type { EnvironmentProvenance, TracedEnvironment } from '../ballistics/environment/provenance';
import { mayBeForSeaLevel } from '../ballistics/environment/sea-level';
import { CONDITION_LIMITS, type Condition, isRefused } from '../ballistics/firing-solution-inputs';
import type { BallisticSolution } from '../ballistics/firing-solution-types';
import type { Notice } from '../core/asking';
import type { DocumentSettings, LocalData } from '../document/local-data';
import { doubtOf, type Measure, PLAUSIBLE } from '../records/plausible/plausible';
import { roundTo } from '../shared/numbers';
import { numberOr, numberOrNull } from '../shared/stored-values';
import { dayText } from '../shared/times';
import {
  displayPressure,
  displayWind,
  distanceText,
  pressureText,
  temperatureText,
  windText,
} from '../shared/units';
import type { Doubt } from '../ui/form/fields';
import { askingInstead } from '../ui/form/typed-unit';
import { airAtTypedAltitude, offeringAir } from './altitude-typed';
import { slipSinceLast } from './condition-slips';

type Units = Pick<DocumentSettings, 'distanceUnit' | 'temperatureUnit' | 'pressureUnit' | 'windUnit'>;

const STORED_UNITS: Units = { distanceUnit: 'm', temperatureUnit: 'c', pressureUnit: 'hpa', windUnit: 'kmh' };

const MEASURES: {
  readonly [Name in Condition]?: readonly [Measure, say: (value: number, units: Units) => string];
} = {
  targetDistanceM: ['distanceM', distanceText],
  temperatureC: ['temperatureC', temperatureText],
  pressureHpa: ['pressureHpa', pressureText],
  windSpeedKmh: ['windSpeedKmh', windText],
  shotAngleDeg: ['shotAngleDeg', (degrees) => `${degrees} degrees`],
};

/** The conditions, and what clicks were last calculated with. */
export type KnownConditions = TracedEnvironment & Partial<Pick<LocalData, 'lastSolution'>>;

/** Why a condition looks mistyped, in the unit that it was typed in. */
export function conditionDoubt(
  condition: Condition,
  value: unknown,
  units: Units,
  { environment, provenance, lastSolution }: KnownConditions,
): Doubt | undefined {
  const [measure, say] = MEASURES[condition] ?? [];
  // What was fetched is no slip of a finger.
  if (!measure || !say || provenance.fields[condition].source === 'internet_suggestion') return undefined;
  // Nobody shoots steeper down than up, and a minus is no word for it.
  const told = condition === 'shotAngleDeg' ? Math.abs(numberOr(value, 0)) : numberOr(value, 0);
  const [shown, stored] = [units, STORED_UNITS].map((chosen) => say(told, chosen));
  const doubt = doubtOf(measure, told, { typed: shown === stored ? undefined : shown });
  if (doubt) {
    const other = OTHERWISE[condition]?.(doubt, told, units);
    // As the field will show it.
    const instead = doubt.instead && `${roundTo(Number(doubt.instead), 1)}`;
    return other ?? { ...doubt, instead };
  }
  const { calledRight } = provenance.fields[condition];
  const slip = slipSinceLast(condition, told, units, lastSolution, calledRight);
  if (slip?.instead) return slip;
  const message =
    condition === 'pressureHpa'
      ? seaLevelDoubt(told, units, provenance, lastSolution)
      : condition === 'shotAngleDeg' && heightDoubt(numberOr(value, 0), units, environment);
  return message ? { message } : slip;
}

/** What else people type there than the unit that is shown. */
const OTHERWISE: {
  readonly [Name in Condition]?: (doubt: Doubt, told: number, units: Units) => Doubt | undefined;
} = {
  pressureHpa: otherPressure,
  windSpeedKmh: otherWind,
};

/** How high they are, or hectopascals while inches of mercury are shown. */
function otherPressure({ message }: Doubt, told: number, units: Units): Doubt | undefined {
  const air = airAtTypedAltitude(told, units);
  if (air) return offeringAir(askingInstead(message, `Is ${told} your altitude in metres?`), air, units);
  const typed = displayPressure(told, units.pressureUnit);
  const { from, to } = PLAUSIBLE.pressureHpa;
  return units.pressureUnit !== 'hpa' && typed >= from && typed <= to
    ? {
        message: askingInstead(message, 'Hectopascals?'),
        instead: `${displayPressure(typed, units.pressureUnit)}`,
      }
    : undefined;
}

function otherWind({ message }: Doubt, told: number, { windUnit }: Units): Doubt | undefined {
  const typed = displayWind(told, windUnit);
  return windUnit !== 'kmh' && typed > 0 && typed <= PLAUSIBLE.windSpeedKmh.to
    ? {
        message: askingInstead(message, 'Kilometres per hour?'),
        instead: `${displayWind(typed, windUnit)}`,
      }
    : undefined;
}

/** Few mountains let anybody see a target this far above or below. */
const HIGHEST_M = 500;

/** An angle that is well possible by itself may not be so at this distance: it was typed wrongly, or is another target's. */
function heightDoubt(
  shotAngleDeg: number,
  units: Units,
  { targetDistanceM }: Environment,
): string | undefined {
  const heightM = Math.round(Math.sin((shotAngleDeg * Math.PI) / 180) * numberOr(targetDistanceM, 0));
  if (Math.abs(heightM) <= HIGHEST_M) return undefined;
  const [distance, height] = [targetDistanceM, Math.abs(heightM)].map((metres) =>
    distanceText(metres, units),
  );
  const where = heightM > 0 ? 'above' : 'below';
  return `A shot angle of ${shotAngleText(shotAngleDeg)} puts a target at ${distance} ${height} ${where} you. Is it right?`;
}

/** What was fetched or calculated with at a range tells how high it lies. */
function seaLevelDoubt(
  pressureHpa: number,
  units: Units,
  { fields: { pressureHpa: field } }: EnvironmentProvenance,
  lastSolution?: BallisticSolution | null,
): string | undefined {
  const isLess = (known: number | null): known is number => !!known && mayBeForSeaLevel(pressureHpa, known);
  const asking = (why: string) =>
    `${pressureText(pressureHpa, units)} may be the value for sea level: ${why}. Is it right?`;
  const fetched = numberOrNull(field.suggestionValue);
  if (field.suggestionAt && isLess(fetched)) {
    const day = field.isUndated ? '' : ` on ${dayText(field.suggestionAt)}`;
    return asking(`the air at your range weighed ${pressureText(fetched, units)}${day}`);
  }
  const solved = numberOrNull(lastSolution?.inputs?.environment.pressureHpa);
  // The example of a new phone is no range's.
  if (!lastSolution || !isLess(solved) || solved === createDefaultEnvironment().pressureHpa) return undefined;
  return asking(
    `your last clicks were for ${pressureText(solved, units)}, on ${dayText(lastSolution.calculatedAt)}`,
  );
}

const CONDITIONS = Object.keys(CONDITION_LIMITS) as Condition[];

/** The first with which nothing can be calculated. */
export const refusedCondition = (environment: Environment): Condition | undefined =>
  CONDITIONS.find((condition) => isRefused(condition, environment[condition]));

interface ConditionsQuestion extends Notice {
  /** Whoever wants to change them is led to the first one. */
  doubts: readonly { condition: Condition; message: string }[];
}

/**
 * Asked before clicks are calculated with conditions that nobody shoots in, but for what somebody has just called right. What is refused
 * anyway is no question.
 */
export function conditionsQuestion(
  known: KnownConditions,
  units: Units,
  calledRight: readonly string[] = [],
): ConditionsQuestion | null {
  const { environment } = known;
  if (refusedCondition(environment)) return null;
  const doubts = CONDITIONS.flatMap((condition) => {
    const { message } = conditionDoubt(condition, environment[condition], units, known) ?? {};
    return message && !calledRight.includes(message) ? { condition, message } : [];
  });
  if (doubts.length === 0) return null;
  return {
    title: 'Are the conditions right?',
    message: doubts.map(({ message }) => message).join('\n\n'),
    doubts,
  };
}
