import type { Question } from '../../../core/asking';
import type { LocalData } from '../../../document/local-data';
import { firedAt } from '../../../records/shot-time';
import { dayText } from '../../../shared/times';
import { findShot } from '../../ledger/ledger-lookup';
import { missText } from '../result-texts';
import { withWordOnZero } from '../zero/word-on-zero';
import { missAtZeroOf, zeroOfLoad } from '../zero/zero-of-load';
import { whenHit } from '../zero/zero-texts';

interface OverturnedZero extends Question {
  /** The document where the zero stays confirmed. */
  withYes(document: LocalData): LocalData;
}

/**
 * Asked once a result says that a load misses at a zero that was confirmed on an earlier day. A shot is dated when it is
 * recorded, and that may be days after it was fired; what happens on one day is recorded in its order.
 */
export function overturnedZero(
  before: LocalData,
  after: LocalData,
  shotEventId: string,
): OverturnedZero | null {
  const shot = findShot(after.calibration, shotEventId);
  if (!shot) return null;
  const { calculation } = shot.snapshot;
  const was = zeroOfLoad(before, calculation);
  const miss = missAtZeroOf(after, calculation);
  if (was?.state !== 'hits' || !miss) return null;
  const { since, saidBy } = was;
  if (dayText(since) === dayText(firedAt(shot))) return null;
  return {
    title: 'Was it fired before the zero was confirmed?',
    message: `${missText(miss, true)} By that, the load misses at the zero, which was confirmed ${whenHit(was)}. A shot that was fired before that, and is only entered now, says nothing of it.`,
    confirm: 'BEFORE THAT',
    cancel: 'SINCE THEN',
    isCancelFirst: true,
    withYes: (now) => withWordOnZero(now, calculation, false, { saidBy }),
  };
}
