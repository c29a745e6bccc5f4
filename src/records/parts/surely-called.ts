import { isMisspelt, isOneName, mayBeSamePowder } from '../charges/names/powder-names';
import { firingsIn, withoutFirings } from '../rounds/fired-brass';
import { isOneBullet } from './bullet-names';
import type { Member } from './made-with';
import { haveSameNumbers, isAmong, isCalled, isNamedMoreFully } from './part-names';

/** A maker stands in front. Words behind may tell of another part: "Magpie LR" and "Magpie LR Magnum". */
function isNamedOn(...names: [string, string]): boolean {
  const [short, long] = names.map((name) => name.trim().toLowerCase()).sort((a, b) => a.length - b.length);
  return long!.startsWith(`${short} `);
}

/** Whether another name for a part surely means the same: a slip that was mended, or its name in full. */
export function isSurelyCalled(
  member: Member | undefined,
  before: string,
  now: string,
  bulletWeightGrains = 0,
): boolean {
  if (isAmong([before], now)) return true;
  if (member === 'brass' && firingsIn(before) !== firingsIn(now)) {
    return isSurelyCalled(member, ...([before, now].map(withoutFirings) as [string, string]));
  }
  if (member === 'scope') return isNamedMoreFully(before, now) || isMisspelt(before, now);
  if (!haveSameNumbers(before, now, bulletWeightGrains)) return false;
  if (isMisspelt(before, now)) return true;
  // One letter behind it makes a primer a magnum one.
  if (member === 'primer') return isCalled(before, now) || isCalled(now, before);
  if (member !== 'bullet') return mayBeSamePowder(before, now) && !isNamedOn(before, now);
  return isOneBullet({ bullet: before, bulletWeightGrains }, { bullet: now, bulletWeightGrains });
}

/** Whether a book has one line for both names: "Varget, old tin" and "Varget, new tin" may be two lots, and have one maximum. */
export const areOneLine = (
  member: 'powder' | 'bullet',
  before: string,
  now: string,
  bulletWeightGrains = 0,
): boolean =>
  (member === 'powder' && isOneName(before, now)) || isSurelyCalled(member, before, now, bulletWeightGrains);
