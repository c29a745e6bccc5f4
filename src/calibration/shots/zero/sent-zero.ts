import { wholeClicks } from '../../../ballistics/angles';
import type { MissingClicks } from '../../../ballistics/missing-at-zero';
import type { LocalData } from '../../../document/local-data';
import type { LoadProfile } from '../../../records/record-types';
import { isSameRound } from '../learned/same-round';
import { isSameSighting, sightingOf, type ZeroedPair } from '../scope/sighting';
import type { SentZero, Zeroing } from './zeroing';

/** A miss at the zero that the sender of a rifle tells of, in clicks of now. */
export interface SentMiss extends SentZero {
  missingClicks: MissingClicks;
}

export interface StillSent extends SentZero {
  isHit: boolean;
}

/** What came with a rifle still tells of its load, until the scope is zeroed here, or rifle or load are changed. */
export function sentZeroOf(
  document: Pick<LocalData, 'rifles' | 'loads'>,
  solution: ZeroedPair,
  set: Zeroing | undefined,
): StillSent | undefined {
  const load = document.loads.find(({ id }) => id === solution.loadId);
  if (!load || set?.sent?.loadId !== load.id) return undefined;
  const isUnchanged =
    isSameRound(set.round ?? {}, load) && isSameSighting(set, sightingOf(document, solution));
  return isUnchanged ? { ...set.sent, isHit: saysSentHit(set, load) } : undefined;
}

/** Whether the sender knew that it hits. Older files only tell of a miss, and not of which round. */
export const saysSentHit = ({ sent, round }: Zeroing, { id }: Pick<LoadProfile, 'id'>): boolean =>
  sent?.loadId === id && !!round && !sent.missingRad;

export function sentMissOf(sent: SentZero | undefined, { inputs }: ZeroedPair): SentMiss | undefined {
  if (!sent?.missingRad) return undefined;
  const { elevation, wind } = sent.missingRad;
  const missingClicks = {
    elevation: wholeClicks(elevation, inputs),
    wind: wholeClicks(wind, inputs),
    exactRad: sent.missingRad,
  };
  return { ...sent, missingClicks };
}
