import { RADIANS_PER_MOA } from '../../ballistics/angles';
import type { Environment } from '../../ballistics/environment/environment';
import { workingBcG7 } from '../../ballistics/firing-solution-inputs';
import type { LoadProfile, RifleProfile } from '../../records/record-types';
import { roundTo } from '../../shared/numbers';
import { listed } from '../../shared/words';
import type { EvidenceRole, RangeDayRow } from '../ledger/ledger-types';
import { CHANCE } from './g7-fit';
import { USUAL_SIGMA_MOA } from './observation-sigma';
import { calculatedElevationMoa } from './predicted-elevation';

type PlannedRow = Pick<RangeDayRow, 'distanceM' | 'evidenceRole'>;

/** A G7 is hardly ever farther off. */
const LARGEST_ERROR = 0.2;
const TRIED_ERROR = 0.05;
/** What a calibration often changes: far away less can be found, and a blind shot need not show that. */
const USUAL_ERROR = 0.05;

/** Tells of a plan why its day would most likely end without a calibration, with groups measured as most are. */
export function createPlanDoubts(rifle: RifleProfile, load: LoadProfile, environment: Environment) {
  const known = new Map<number, number>();

  /** How far the impact moves with the G7: by a tenth of this for one that is 10 % off. */
  function moveMoa(targetDistanceM: number): number {
    let move = known.get(targetDistanceM);
    if (move === undefined) {
      const [less = 0, more = 0] = [1 - TRIED_ERROR, 1 + TRIED_ERROR].map((share) =>
        calculatedElevationMoa(
          rifle,
          { ...load, bcG7: share * workingBcG7(load) },
          { ...environment, targetDistanceM },
        ),
      );
      move = Math.abs(less - more) / (2 * TRIED_ERROR);
      known.set(targetDistanceM, move);
    }
    return move;
  }

  return (rows: readonly PlannedRow[]): string[] => {
    const distancesOf = (role: EvidenceRole) =>
      rows.filter(({ evidenceRole }) => evidenceRole === role).map(({ distanceM }) => distanceM);
    const [fitM, blindM] = [distancesOf('calibration_fit'), distancesOf('blind_holdout')];
    if (fitM.length === 0 || blindM.length === 0) return [];
    try {
      const smallestError = (CHANCE * USUAL_SIGMA_MOA) / Math.hypot(...fitM.map(moveMoa));
      const isBlindSilent = blindM.every(
        (distanceM) => Math.max(smallestError, USUAL_ERROR) * moveMoa(distanceM) < USUAL_SIGMA_MOA,
      );
      const isFitWeak = smallestError > LARGEST_ERROR;
      return [
        ...(isFitWeak ? [weakFit(Math.max(...fitM))] : []),
        ...(isBlindSilent ? [silentBlind(blindM)] : []),
        ...(isBlindSilent && !isFitWeak ? ['Make the farthest distance of the day the BLIND HOLDOUT.'] : []),
      ];
    } catch {
      // What can't be calculated is said where it is calculated.
      return [];
    }
  };

  function weakFit(farthestM: number): string {
    const moveCm = Math.tan(LARGEST_ERROR * moveMoa(farthestM) * RADIANS_PER_MOA) * farthestM * 100;
    return `These fit distances are too short to find a better G7: even one that is ${100 * LARGEST_ERROR} % wrong moves the hits at ${farthestM} m by only ${roundTo(moveCm, 1)} cm, which ordinary groups don’t show. Fit farther distances. If you have none, measure the muzzle velocity instead, and make every row RECORD ONLY.`;
  }
}

const silentBlind = (blindM: readonly number[]): string =>
  `The blind shot at ${listed(blindM.map((distanceM) => `${distanceM} m`))} would prove nothing: the present G7 and a new one hit about the same there.`;
