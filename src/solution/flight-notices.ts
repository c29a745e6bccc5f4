import type { BallisticSolution } from '../ballistics/firing-solution-types';
import type { RepeatedMiss } from '../calibration/shots/learned/told-miss';
import type { DocumentSettings } from '../document/local-data';
import type { FormRequest } from '../records/form-requests';
import { METRES_PER_FOOT } from '../shared/units';
import type { SpokenDoubt } from './announcement';
import { type Measured, temperatureNotices } from './temperature-notices';

/** What makes clicks doubtful that were worked out for a flight like this one. */
export interface FlightNotice {
  text: string;
  aloud: SpokenDoubt;
  /** The form where something better is entered. */
  request?: FormRequest;
}

const SOUND_MPS = 340;
/** Below it, air flows past parts of the bullet faster than sound, and past others slower. */
const TRANSONIC_MACH = 1.2;

/** A load that is slower than sound from the muzzle on flies steadily. */
export const hasSlowedBelow = (limit: number, { mach, inputs }: BallisticSolution): boolean =>
  inputs.muzzleVelocityFps * METRES_PER_FOOT > TRANSONIC_MACH * SOUND_MPS && mach < limit;

export function flightNotices(
  solution: BallisticSolution,
  measured: Measured,
  units: DocumentSettings,
  misses: readonly RepeatedMiss[],
): FlightNotice[] {
  const notices = temperatureNotices(solution, measured, units, misses);
  if (hasSlowedBelow(TRANSONIC_MACH, solution)) {
    notices.push({
      text: `It arrives at Mach ${solution.mach}. Near the speed of sound and below, no calculation is sure: confirm these clicks by shooting.`,
      aloud: { doubt: 'slow bullet' },
    });
  }
  return notices;
}
