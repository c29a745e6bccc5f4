import { type Environment, isExampleAir } from '../../../ballistics/environment/environment';
import type { BallisticSolution } from '../../../ballistics/firing-solution-types';
import { firedAt, firedOn } from '../../../records/shot-time';
import { remembered } from '../../../shared/remembered';
import { localDateOnly } from '../../../shared/times';
import type { CalibrationLedger, UsedSolutionShotEvent } from '../../ledger/ledger-types';

// An old notebook seldom tells the air of its hits. Today’s frost or height was none of theirs.

type Now = Pick<BallisticSolution, 'inputs' | 'calculatedAt'>;

const isOpen = ({ snapshot }: UsedSolutionShotEvent, field: 'temperatureC' | 'pressureHpa'): boolean =>
  !!snapshot.unmeasured?.examples.includes(field);

/** People shoot in frost and in heat, and mostly between the two. How far from it a day may be, `UNKNOWN_C` says. */
const USUAL_C = 15;

/** Whether a shot’s warmth is only guessed. Whoever never enters any air has the same example beside all of their hits. */
export const isWarmthUnknown = ({ inputs, calculatedAt }: Now, shot: UsedSolutionShotEvent): boolean =>
  isOpen(shot, 'temperatureC') &&
  !isExampleAir(inputs.environment) &&
  firedOn(shot) !== localDateOnly(new Date(calculatedAt));

/** What the air of such a shot most likely was: as warm as usual, and as thick as where the rifle was shot about that time. */
export function usualAir(ledger: CalibrationLedger, shot: UsedSolutionShotEvent): Partial<Environment> {
  const at = Date.parse(firedAt(shot));
  const [first, ...others] = isOpen(shot, 'pressureHpa') ? measuredPressures(ledger) : [];
  if (!first) return { temperatureC: USUAL_C };
  const apart = (other: { ms: number }) => Math.abs(other.ms - at);
  const { pressureHpa } = others.reduce((best, each) => (apart(each) < apart(best) ? each : best), first);
  return { temperatureC: USUAL_C, pressureHpa };
}

const measuredPressures = remembered(({ shotEvents }: CalibrationLedger) =>
  shotEvents.flatMap((shot) =>
    isOpen(shot, 'pressureHpa')
      ? []
      : { ms: Date.parse(firedAt(shot)), pressureHpa: shot.snapshot.environment.pressureHpa },
  ),
);
