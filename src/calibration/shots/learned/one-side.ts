import { leastMissRad } from '../../../ballistics/group-centre';
import type { ShotResult } from '../../ledger/shot-results';
import { wentRightRad } from './beside-aim';
import { readBeside } from './read-sideways';
import { SEVERAL, shotCountOf } from './told-miss';

/** Results that all went a little to one side, which may be chance for each, and not for all. */
export interface OneSide {
  count: number;
  side: 'left' | 'right';
}

/** The last ones that did: the wind sent them there, or the zero. `results`: the latest first; `addedRad`: what is dialled for the scope. */
export function onOneSide(results: readonly ShotResult[], addedRad: number): OneSide | undefined {
  const read = readBeside(results, addedRad);
  const isRight = (read[0]?.missedRad ?? 0) < 0;
  // What hit where it was aimed at went to no side, however its clicks were rounded.
  const end = read.findIndex(
    (result) => result.missedRad < 0 !== isRight || result.missedRad * wentRightRad(result) >= 0,
  );
  const alike = end < 0 ? read : read.slice(0, end);
  if (alike.length < SEVERAL) return undefined;
  const shotCount = alike.reduce((sum, each) => sum + shotCountOf(each), 0);
  const missedRad = alike.reduce((sum, each) => sum + each.missedRad * shotCountOf(each), 0) / shotCount;
  return Math.abs(missedRad) < leastMissRad({ shotCount })
    ? undefined
    : { count: alike.length, side: isRight ? 'right' : 'left' };
}
