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

/** The longest way that turrets have, with a tilted mount. */
const MOST_TURNED_RAD = 0.045;

export function flightNotices(
  solution: BallisticSolution,
  measured: Measured,
  units: DocumentSettings,
  misses: readonly RepeatedMiss[],
): FlightNotice[] {
  const { mach, elevationRadSigned, elevationClicks, inputs } = solution;
  const notices = temperatureNotices(solution, measured, units, misses);
  // A load that is slower than sound from the muzzle on flies steadily.
  const beganFaster = inputs.muzzleVelocityFps * METRES_PER_FOOT > TRANSONIC_MACH * SOUND_MPS;
  if (beganFaster && mach < TRANSONIC_MACH) {
    notices.push({
      text: `It arrives at Mach ${mach}. Near the speed of sound and below, no calculation is sure: confirm these clicks by shooting.`,
      aloud: { doubt: 'slow bullet' },
    });
  }
  if (Math.abs(elevationRadSigned) > MOST_TURNED_RAD) {
    notices.push({
      text: `${elevationClicks} clicks are more than any scope can turn. Is the distance right?`,
      aloud: { doubt: 'too many clicks' },
    });
  }
  return notices;
}
