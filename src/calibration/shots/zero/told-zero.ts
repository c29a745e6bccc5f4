import type { LocalData } from '../../../document/local-data';
import { knockSeenFarther } from '../learned/knock-farther';
import type { ZeroedPair } from '../scope/sighting';
import { type ZeroOfLoad, zeroOfLoad } from './zero-of-load';
import type { SeenTurn } from './zeroing';

/**
 * What to tell of a load’s zero: what was found out there, and shots from farther away by which the scope may have been knocked since,
 * with whichever load of its rifle. How much of that miss is the scope’s, only a shot at the zero tells: until then, it moves no clicks.
 */
export function toldZero(document: LocalData, solution: ZeroedPair): ZeroOfLoad | null {
  const zero = zeroOfLoad(document, solution);
  const rifle = document.rifles.find(({ id }) => id === solution.rifleId);
  const result = rifle && knockSeenFarther(document, rifle);
  if (!result || (zero?.state === 'unknown' && zero.turn)) return zero;
  const turn: SeenTurn = { result, isKnocked: true, isFarther: true };
  if (zero?.state === 'misses') return { ...zero, turn };
  // No load is known to hit there any more.
  return { ...(zero?.state === 'hits' ? { hit: zero } : zero), state: 'unknown', hitting: [], turn };
}
