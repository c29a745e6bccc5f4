import { RADIANS_PER_MOA } from '../../ballistics/angles';
import type { DopeObservation } from '../ledger/ledger-types';

const SIGMA_MOA_OF_LEVEL = { high: 0.08, medium: 0.15, low: 0.3 } as const;
/** Of a result that is entered as most are. */
export const USUAL_SIGMA_MOA = SIGMA_MOA_OF_LEVEL.medium;

const SMALLEST_MOA = 0.03;
const LARGEST_MOA = 2;

/** How far off an observed elevation may be: by the shooter's own confidence, or by the size of the group. */
export function observationSigmaMoa({ confidence, group }: DopeObservation, distanceM: number): number {
  const share = confidence.value === null ? 0.5 : Math.min(1, Math.max(0, confidence.value));
  const statedMoa = SIGMA_MOA_OF_LEVEL[confidence.level] * (1.5 - share);
  return Math.min(LARGEST_MOA, Math.max(SMALLEST_MOA, statedMoa, centreSigmaMoa(group, distanceM)));
}

/** A group's centre is the better known the more shots it has. */
function centreSigmaMoa({ size, shotCount }: DopeObservation['group'], distanceM: number): number {
  const radiusMm = size?.meanRadiusMm ?? (size?.extremeSpreadMm ?? 0) / 2;
  const radiusMoa = Math.atan2(radiusMm, 1000 * distanceM) / RADIANS_PER_MOA;
  return Math.abs(radiusMoa) / Math.sqrt(Math.max(1, shotCount ?? 1));
}
