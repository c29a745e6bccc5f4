import { radToCentre } from '../../../ballistics/missing-at-zero';
import type { LocalData } from '../../../document/local-data';
import type { UsedSolutionShotEvent } from '../../ledger/ledger-types';
import { hasSameZero } from '../learned/told-miss';
import type { ZeroedPair } from '../scope/sighting';
import { type FormerZero, formerZero } from './flight-from-zero';
import { turnedUpSince } from './places';
import type { Zeroed } from './shown-zeroings';
import { zeroOfLoad } from './zero-of-load';

/**
 * From which zero each shot counted, with what its load missed by there, where the scope was turned since by clicks that are known. Nobody has
 * said by how much one was knocked: `movedAt` is when that may last have been.
 */
export function zeroThenOf(
  document: Zeroed & Pick<LocalData, 'loads'>,
  solution: ZeroedPair,
  movedAt: string,
): (shot: UsedSolutionShotEvent) => FormerZero | null {
  const zero = zeroOfLoad(document, solution);
  const missingRad = zero?.state === 'misses' ? radToCentre(zero.result.missingClicks).elevation : 0;
  return (shot) => {
    const former = formerZero(document, shot);
    const isOfScope = shot.usedAt > movedAt && hasSameZero(shot, solution);
    const turnedRad = isOfScope ? turnedUpSince(document, solution)(shot.usedAt) : undefined;
    // What was shot before a knock counted from another zero than what was shot since.
    return former && turnedRad !== undefined
      ? { ...former, at: `${former.at} turned`, missedThereRad: turnedRad + missingRad }
      : former;
  };
}
