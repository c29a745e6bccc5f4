import { textOf } from '../../shared/stored-values';
import { isMisspelt, isOneName, mayBeSamePowder } from '../charges/names/powder-names';
import { withoutLot } from '../charges/names/words-of-name';
import type { LoadProfile } from '../record-types';
import { firingsIn, withoutFirings } from '../rounds/fired-brass';
import { type Bullet, isOneBullet, isOtherWeight } from './bullet-names';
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

type Round = Partial<Pick<LoadProfile, 'powder' | 'bullet' | 'primer' | 'brass' | 'bulletWeightGrains'>>;

export const bulletOf = ({ bullet, bulletWeightGrains }: Round): Bullet => ({
  bullet: textOf(bullet),
  bulletWeightGrains: bulletWeightGrains || 0,
});

/**
 * Whether rounds have another part than others, or its next lot. Whoever gives a part a new name is asked what that means, and one that only got
 * another name is called so by now (`asCalledNow`): what is left is another part. What either doesn't say may be the same.
 */
export function isOtherPart(
  part: Exclude<keyof Round, 'bulletWeightGrains'>,
  one: Round,
  other: Round,
): boolean {
  const [said, says] = [one, other].map((each) => textOf(each[part]).trim()) as [string, string];
  if (!said || !says) return false;
  if (part === 'bullet' && isOtherWeight(bulletOf(one), bulletOf(other))) return true;
  return !isSurelyCalled(part, said, says, other.bulletWeightGrains);
}

/** Whether a book has one line for both names: "Varget, old tin" and "Varget, new tin", or "Match lot 3" and "Match lot 4", have one maximum. */
export const areOneLine = (
  member: 'powder' | 'bullet',
  before: string,
  now: string,
  bulletWeightGrains = 0,
): boolean =>
  (member === 'powder' && isOneName(before, now)) ||
  isSurelyCalled(member, withoutLot(before), withoutLot(now), bulletWeightGrains);
