import type { CalibrationLedger } from '../../ledger/ledger-types';
import { notedAnewIds, resultByNow } from '../../ledger/standing-shots';
import type { Zeroing } from './zeroing';

type Named = Pick<Zeroing, 'rifleId' | 'knownShots' | 'stillMisses'>;

/**
 * A word on the zero, naming its shots and result as they are known by now. Whoever corrects what a group hit, or with which sheet or dial it
 * was fired, takes nothing back that they have said of the scope since. Of another rifle, to which a group went later, they have said nothing.
 */
export function asNamedNow<Word extends Named>(ledger: CalibrationLedger, word: Word): Word {
  const { rifleId, knownShots = [], stillMisses } = word;
  const anew = knownShots.flatMap((id) => notedAnewIds(ledger).get(id) ?? []);
  const byNow = stillMisses ? resultByNow(ledger, stillMisses) : undefined;
  const result = byNow?.shot.snapshot.rifle.id === rifleId ? byNow.observation.id : undefined;
  const isOther = result !== undefined && result !== stillMisses;
  if (anew.length === 0 && !isOther) return word;
  return {
    ...word,
    ...(anew.length > 0 && { knownShots: [...new Set([...knownShots, ...anew])] }),
    ...(isOther && { stillMisses: result }),
  };
}
