import type { BallisticSolution } from '../ballistics/firing-solution-types';
import type { RepeatedMiss } from '../calibration/shots/told-miss';
import type { DocumentSettings } from '../document/local-data';
import { numberOrNull } from '../shared/stored-values';
import { METRES_PER_FOOT, temperatureText } from '../shared/units';
import type { SpokenDoubt } from './announcement';
import { dialledByResults } from './beside-clicks';
import type { FiringContext } from './firing-context';
import { showsVelocityError } from './solution-basis';

/** What makes clicks doubtful that were worked out for a flight like this one. */
interface FlightNotice {
  text: string;
  aloud: SpokenDoubt;
}

const SOUND_MPS = 340;
/** Below it, air flows past parts of the bullet faster than sound, and past others slower. */
const TRANSONIC_MACH = 1.2;

/** The longest way that turrets have, with a tilted mount. */
const MOST_TURNED_RAD = 0.045;

/** By then the powder has changed the clicks at 600 m by one or several. */
const OTHER_TEMPERATURE_C = 15;

type Measured = Pick<FiringContext, 'calibratedLoad' | 'calibratedAtC' | 'velocityAtC'>;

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

/** Powder burns slower in the cold. What was measured there has that in it, and so has a G7 that was fitted to such shots. */
function temperatureNotices(
  { loadId, inputs }: BallisticSolution,
  { calibratedLoad: load, calibratedAtC, velocityAtC: measuredAtC }: Measured,
  units: DocumentSettings,
  misses: readonly RepeatedMiss[],
): FlightNotice[] {
  const nowC = numberOrNull(inputs.environment?.temperatureC);
  if (nowC === null || load?.id !== loadId) return [];
  const isOther = (thenC: number | null): thenC is number =>
    thenC !== null && Math.abs(thenC - nowC) >= OTHER_TEMPERATURE_C;
  const velocityAtC = measuredAtC() ?? null;
  const shown = dialledByResults('elevation', misses);
  // Whoever has measured it in such weather since knows how fast it is there.
  if (!shown && velocityAtC !== null && !isOther(velocityAtC)) return [];
  // Clicks by results are for the powder of those groups, whatever was measured before.
  const sources: [what: string, thenC: number | null | undefined][] = shown
    ? [['groups behind these clicks were shot', nowC + (shown.warmerC ?? 0)]]
    : [
        ['calibration was shot', calibratedAtC().find(isOther)],
        ['muzzle velocity was measured', velocityAtC],
      ];
  return sources.flatMap(([what, thenC = null]): FlightNotice[] => {
    if (!isOther(thenC)) return [];
    const [then, now] = [thenC, nowC].map((temperature) => temperatureText(temperature, units));
    const change =
      thenC < nowC
        ? 'warm powder is faster, and these clicks may hit high'
        : 'cold powder is slower, and these clicks may hit low';
    return [
      {
        text: `The ${what} at ${then}. Now it is ${now}: ${change}. Measure the velocity today, or check the clicks with a group.`,
        aloud: { doubt: 'other temperature' },
      },
    ];
  });
}

/** Said once and quietly, where the powder may move this hit and nobody can tell by how much; else empty. */
export function unknownTemperatureText(
  solution: BallisticSolution,
  { calibratedLoad: load, calibratedAtC, velocityAtC }: Measured,
): string {
  const isUnknown = load?.id === solution.loadId && calibratedAtC().length === 0 && velocityAtC() === null;
  return isUnknown && showsVelocityError(solution)
    ? 'Cold powder is slower, and nobody has entered how warm it was when this load’s velocity was measured. Enter that, or measure again on a much colder or warmer day.'
    : '';
}
