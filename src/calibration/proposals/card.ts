import type {
  BlindHoldoutEvaluation,
  CalibrationLedger,
  CalibrationProposal,
  ParameterChange,
} from '../ledger-types';
import { calibrationRangeDayStatus } from '../range-day/lifecycle';
import { listRangeDayResultRows, type RangeDayResultRow } from '../range-day/results';
import { inWords } from '../words';
import { effectiveHoldoutEvaluation } from './blind-evaluation';
import type { ProposalAction } from './review';
import {
  calibrationProposalStatus,
  fitDayIdOf,
  freezeOf,
  isAwaitingHoldout,
  type ProposalStatus,
} from './workflow';

export interface CardLine {
  text: string;
  /** A verdict stands out, good or bad. */
  look?: 'accepted' | 'warning';
}

export interface CardButton {
  action: ProposalAction;
  isEnabled: boolean;
}

/** A proposal as it is read, with what can be decided about it now. */
export interface ProposalCard {
  proposal: CalibrationProposal;
  status: ProposalStatus;
  lines: readonly CardLine[];
  buttons: readonly CardButton[];
}

/** The proposals of a rifle and load, oldest first. */
export function proposalCards(ledger: CalibrationLedger, rifleId: string, loadId: string): ProposalCard[] {
  return ledger.calibrationProposals
    .filter(({ baseProfile }) => baseProfile.rifleId === rifleId && baseProfile.loadId === loadId)
    .map((proposal) => proposalCard(ledger, proposal));
}

function proposalCard(ledger: CalibrationLedger, proposal: CalibrationProposal): ProposalCard {
  const status = calibrationProposalStatus(proposal.id, ledger.calibrationWorkflowEvents);
  const evaluation = effectiveHoldoutEvaluation(ledger, proposal.id);
  const holdoutStatus = evaluation?.status ?? proposal.holdoutReport.status;
  const buttons = buttonsOf(proposal, status, holdoutStatus);
  const isUnjudged = buttons.some(({ action }) => action === 'evaluate');
  const lost = isUnjudged ? lostHoldout(ledger, proposal) : undefined;
  const texts = [
    inWords(status),
    `Proposal ${proposal.id} · ${proposal.fitterVersion}`,
    ...proposal.changes.flatMap(changeTexts),
    ...fitTexts(proposal, holdoutStatus),
  ];
  return {
    proposal,
    status,
    lines: [
      ...texts.map((text) => ({ text })),
      ...(evaluation ? verdictLines(evaluation) : []),
      ...(lost ? [{ text: lost, look: 'warning' as const }] : []),
    ],
    buttons: lost ? [] : buttons,
  };
}

/** Why the blind result that a candidate waits for will never come. */
function lostHoldout(ledger: CalibrationLedger, proposal: CalibrationProposal): string | undefined {
  const day = ledger.rangeDays.find(({ id }) => id === fitDayIdOf(proposal));
  if (!day) return undefined;
  if (!freezeOf(day, proposal.id)) {
    return 'This is not the candidate that was frozen on its Range Day, so it can’t be judged or applied.';
  }
  if (calibrationRangeDayStatus(day) !== 'completed') return undefined;
  const isUnfired = ({ row, state }: RangeDayResultRow) =>
    row.evidenceRole === 'blind_holdout' && state === 'awaiting_solution';
  return listRangeDayResultRows(day, ledger).some(isUnfired)
    ? 'Its Range Day ended without the blind shot, so this candidate can’t be judged or applied.'
    : undefined;
}

function changeTexts({ key, before, after, unit, confidenceInterval }: ParameterChange): string[] {
  const change = `${inWords(key)}: ${before} → ${after} ${unit}`;
  if (!confidenceInterval) return [change];
  const { low, high } = confidenceInterval;
  return [change, `95% confidence interval: ${low.toFixed(4)}–${high.toFixed(4)} ${unit}`];
}

function fitTexts(
  { evidence, residuals, fitterDiagnostics }: CalibrationProposal,
  holdoutStatus: string,
): string[] {
  const { distinctDistanceCount, jacobianRank, parameterCount, conditionNumber } = fitterDiagnostics;
  const { weightedRmsBeforeMoa, weightedRmsAfterMoa } = fitterDiagnostics;
  const fitCount = evidence.filter(({ inclusion }) => inclusion === 'fit').length;
  const distanceCount = distinctDistanceCount ?? new Set(residuals.map(({ distanceM }) => distanceM)).size;
  const rms = (moa: number | undefined) => moa?.toFixed(3) ?? '—';
  return [
    `Fit evidence ${fitCount} across ${distanceCount} distances · rank ${jacobianRank}/${parameterCount} · condition ${conditionNumber.toFixed(2)}.`,
    `Fit RMS ${rms(weightedRmsBeforeMoa)} → ${rms(weightedRmsAfterMoa)} MOA · hold-out ${holdoutStatus}.`,
    ...residuals.map(
      ({ distanceM, beforeMoa, afterMoa }) =>
        `${distanceM} m residue: ${beforeMoa.toFixed(3)} → ${afterMoa.toFixed(3)} MOA`,
    ),
  ];
}

function verdictLines(evaluation: BlindHoldoutEvaluation): CardLine[] {
  const { status, errorBeforeRmsMoa, errorAfterRmsMoa, observationIds, freezeAt, evaluatedAt, criterion } =
    evaluation;
  const local = (time: string) => new Date(time).toLocaleString();
  return [
    {
      text: `BLIND ${inWords(status)}: RMS ${errorBeforeRmsMoa.toFixed(3)} → ${errorAfterRmsMoa.toFixed(3)} MOA`,
      look: status === 'passed' ? 'accepted' : 'warning',
    },
    {
      text: `Observations ${observationIds.join(', ')} · frozen ${local(freezeAt)} · evaluated ${local(evaluatedAt)}`,
    },
    {
      text: `Pass rule: after RMS ≤ ${criterion.maxAfterRmsMoa.toFixed(2)} MOA and regression ≤ ${criterion.maxRegressionMoa.toFixed(2)} MOA.`,
    },
  ];
}

function buttonsOf(
  proposal: CalibrationProposal,
  status: ProposalStatus,
  holdoutStatus: string,
): CardButton[] {
  const enabled = (action: ProposalAction, isEnabled = true) => ({ action, isEnabled });
  const { required } = proposal.holdoutReport;
  switch (status) {
    case 'proposed':
      if (holdoutStatus !== 'not_run') return [enabled('review')];
      return isAwaitingHoldout(proposal) ? [enabled('evaluate')] : [];
    case 'under_review':
      return [enabled('apply', !required || holdoutStatus === 'passed'), enabled('reject')];
    case 'applied':
      return [enabled('revert')];
    default:
      return [];
  }
}
