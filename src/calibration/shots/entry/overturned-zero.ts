import type { Question } from '../../../core/asking';
import type { LocalData } from '../../../document/local-data';
import { enteredAt, firedOn } from '../../../records/shot-time';
import { localDateOnly } from '../../../shared/times';
import { daysOf } from '../../../ui/form/typed-date';
import { findShot } from '../../ledger/ledger-lookup';
import type { UsedSolutionShotEvent } from '../../ledger/ledger-types';
import { missText } from '../result-texts';
import { withWordOnZero } from '../zero/word-on-zero';
import { missAtZeroOf, zeroOfLoad } from '../zero/zero-of-load';
import { whenHit } from '../zero/zero-texts';

interface OverturnedZero extends Question {
  /** The document where the zero stays confirmed. */
  withYes(document: LocalData): LocalData;
}

/** Whether a hit may be of a later day than it stands for in the history: of a half-known one, that is the first that it can be. */
function mayBeSince(hit: UsedSolutionShotEvent, day: string): boolean {
  const { writtenDay } = hit.snapshot;
  const [, last = day] = (writtenDay && daysOf(writtenDay)) || [];
  return !!writtenDay && last >= day && localDateOnly(new Date(enteredAt(hit))) > day;
}

/**
 * Asked once a result says that a load misses at a zero that was confirmed on a day of which its shooter only knows the year or season: the
 * miss may be older. Where both days are known, they tell which was first.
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
  if (!was.result || !mayBeSince(was.result.shot, firedOn(shot))) return null;
  return {
    title: 'Was it fired before the zero was confirmed?',
    message: `${missText(miss, true)} By that, the load misses at the zero, which was confirmed ${whenHit(was)}. If this shot was fired before that, it says nothing of it.`,
    confirm: 'BEFORE THAT',
    cancel: 'SINCE THEN',
    isCancelFirst: true,
    withYes: (now) => withWordOnZero(now, calculation, false, { saidBy: was.saidBy }),
  };
}
