/*
 * Decides whether the blind test of a proposal lets it be applied, and throws where it does not.
 * An evaluation in the ledger takes precedence over the report stored in the proposal, and it must
 * pass the integrity rules before its verdict is read. Those rules tie it to the candidate's
 * fingerprint and to the results that the ledger still holds as effective.
 */
import { isSealed, recordFingerprint } from '../../shared/record-integrity';
import { check, type Rule } from '../ledger/integrity-rule';
import type { BlindHoldoutEvaluation, CalibrationLedger, CalibrationProposal } from '../ledger/ledger-types';
import { effectiveResult } from '../ledger/shot-results';
import { effectiveHoldoutEvaluation } from './blind-evaluation';
import { requireBlindProof } from './blind-proof';

/** Lets only a candidate go on that passed its blind test, by a verdict that still holds. */
export function requirePassedHoldout(ledger: CalibrationLedger, proposal: CalibrationProposal): void {
  const evaluation = effectiveHoldoutEvaluation(ledger, proposal.id);
  const { required, status } = proposal.holdoutReport;
  if (evaluation) {
    // Comes before the status, so that a damaged or outdated evaluation is reported as such,
    // whatever its verdict says.
    check('', evaluation, INTACT_AUDIT, { ledger, proposal });
    if (evaluation.status !== 'passed') {
      throw new Error('Required blind hold-out validation failed and blocks APPLY.');
    }
    requireBlindProof(ledger, proposal);
  } else if (required && status !== 'passed') {
    throw new Error('Required blind hold-out validation must pass before APPLY.');
  } else if (status !== 'passed' && status !== 'not_required') {
    throw new Error('Incomplete or failed hold-out review blocks APPLY.');
  }
}

/**
 * What the rules need besides the evaluation: the second compares the proposal, the last two look
 * up the ledger, and the others judge the evaluation by itself.
 */
interface Audit {
  ledger: CalibrationLedger;
  proposal: CalibrationProposal;
}

/** The verdict still stands on the very results that it was made from. */
const INTACT_AUDIT: readonly Rule<BlindHoldoutEvaluation, Audit>[] = [
  [
    'Blind hold-out evaluation integrity fingerprint failed.',
    (evaluation) => !isSealed(evaluation, 'recordFingerprint'),
  ],
  [
    'The blind evaluation does not match the exact frozen candidate.',
    ({ candidateFingerprint }, { proposal }) =>
      candidateFingerprint !== recordFingerprint(proposal.candidateValues),
  ],
  [
    'Blind hold-out evaluation observation IDs are not exact and ordered.',
    ({ observationIds, rows }) =>
      rows.length !== observationIds.length ||
      rows.some(({ observationId }, i) => observationId !== observationIds[i]),
  ],
  [
    'Blind observation <part> is no longer the effective immutable result; APPLY is blocked.',
    ({ rows }, { ledger }) => rows.find((row) => !effectiveResult(ledger, row))?.observationId,
  ],
  [
    'Blind evaluation row <part> no longer matches its historical shot identity.',
    ({ rows }, { ledger }) =>
      rows.find((row) => {
        // A row without an effective shot already differs in its row ID, so the distance is read
        // only where a shot exists. Like the rule before, this one yields the observation ID of
        // the first offending row, or undefined if there is none.
        const shot = effectiveResult(ledger, row)?.shot;
        return shot?.rangeDayRowId !== row.rangeDayRowId || shot.target.distanceM !== row.distanceM;
      })?.observationId,
  ],
];
