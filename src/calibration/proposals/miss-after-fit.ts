/*
 * Decides whether a result just entered should raise the question if the scope was already off
 * when the load was calibrated. The earlier document tells what was known of the zero, the later
 * one supplies the miss, the last decision on the profile and the shots behind it. Null means that
 * there is nothing to ask.
 */
import type { Question } from '../../core/asking';
import type { LocalData } from '../../document/local-data';
import { firedAt } from '../../records/shot-time';
import { dayText } from '../../shared/times';
import { findShot, requireProposal } from '../ledger/ledger-lookup';
import { profileEventsOf } from '../ledger/profile-versions';
import { calibratedBcG7 } from '../profiles/calibrated-values';
import { missText } from '../shots/result-texts';
import { zeroedAt } from '../shots/zero/last-zeroed';
import { missAtZeroOf, zeroOfLoad } from '../shots/zero/zero-of-load';
import { changesOfRevert } from './decision-questions';

interface MissAfterFit extends Question {
  proposalId: string;
}

/**
 * Asked once a load first misses at the zero on the day of its calibration: one angle everywhere looks like another coefficient,
 * and only the shooter knows whether the scope was off by then. A hit there on that day has answered it.
 */
export function missAfterFit(before: LocalData, after: LocalData, shotEventId: string): MissAfterFit | null {
  const shot = findShot(after.calibration, shotEventId);
  if (!shot) return null;
  const { calculation } = shot.snapshot;
  const day = dayText(firedAt(shot));
  const was = zeroOfLoad(before, calculation);
  const miss = missAtZeroOf(after, calculation);
  // The miss must come from this very shot and must need elevation clicks; one that is only
  // sideways says nothing about G7.
  if (miss?.shot.id !== shotEventId || miss.missingClicks.elevation === 0) return null;
  // A hit counts only if somebody has said it and it dates from the day of this shot; one from the
  // day before does not silence the question.
  const hasHitToday = was?.state === 'hits' && was.saidBy !== undefined && dayText(was.since) === day;
  // A zero already known as missed has had its first miss, which is what keeps the question from
  // being repeated.
  if (was?.state === 'misses' || hasHitToday) return null;

  const { rifleId, loadId } = calculation;
  const load = after.loads.find(({ id }) => id === loadId);
  // Only the latest event counts: once a calibration is reverted, an earlier application no longer
  // matters.
  const decided = profileEventsOf(after.calibration, rifleId, loadId).at(-1);
  if (decided?.type !== 'applied' || !load || calibratedBcG7(after, load) === null) return null;
  const proposal = requireProposal(after.calibration, decided.proposalId);
  // The first shot of the evidence stands for the whole fit, both for its day and for the zero it
  // was fired with.
  const fitted = findShot(after.calibration, proposal.evidence[0]?.shotEventId ?? '');
  // If the scope was zeroed after that shot, the miss belongs to another zero and cannot cast
  // doubt on the fit.
  const isOfThisZero = !!fitted && fitted.usedAt > zeroedAt(after, calculation);
  if (!isOfThisZero || dayText(firedAt(fitted)) !== day) return null;
  // Confirming ends the calibration, hence the destructive mark; the message adds what the revert
  // would change.
  return {
    proposalId: proposal.id,
    title: 'Was the scope off all day?',
    message: `${missText(miss, true)} The calibration of that day counts on a hit there.

If the scope was off already, the calibration has made up for it, and its clicks are wrong at other distances. End it, zero the scope, and shoot another Range Day. ${changesOfRevert(after, proposal)}

If the scope was turned or knocked since, the calibration stays right.`,
    confirm: 'OFF ALL DAY, END IT',
    cancel: 'MOVED SINCE, KEEP IT',
    isDestructive: true,
  };
}
