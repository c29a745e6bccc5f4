import type { Question } from '../../core/asking';
import type { LocalData } from '../../document/local-data';
import { roundTo } from '../../shared/numbers';
import { listed } from '../../shared/words';
import { findRangeDay } from '../ledger/ledger-lookup';
import type { CalibrationLedger, CalibrationProposal, CalibrationRangeDay } from '../ledger/ledger-types';
import { CALCULATOR_NAMES, type CalculatorKey, calculatorValuesOf } from '../profiles/calculator-values';
import { calibratedPair, withoutCalibration } from '../profiles/calibrated-values';
import { selectBlindHoldoutEvidence } from '../range-day/results';
import { strayResultQuestion } from '../shots/learned/stray-results';
import { toldLedger } from '../shots/put-away';
import { withClicksAsKnown } from '../shots/scope/scope-then';
import { hitLines } from './fit-help';
import type { ProposalAction } from './review';
import { fitDayIdOf } from './workflow';

type Records = Pick<LocalData, 'calibration' | 'dopeRecords' | 'rifles' | 'loads'>;

/** What is asked before a decision that nobody can take back; null for all others. */
export function decisionQuestion(
  document: Records,
  action: ProposalAction,
  proposal: CalibrationProposal,
): Question | null {
  switch (action) {
    case 'evaluate': {
      const day = findRangeDay(document.calibration, fitDayIdOf(proposal) ?? '');
      return day
        ? (strayResultQuestion(withClicksAsKnown(document, toldLedger(document)), day, 'blind_holdout') ??
            evaluateQuestion(document.calibration, day))
        : null;
    }
    case 'revert':
      return {
        title: 'Go back to the earlier profile?',
        message: `${changesOfRevert(document, proposal)}\n\nThe calibration stays in the history, where you can apply it again.`,
        confirm: 'REVERT',
        cancel: 'KEEP IT',
        isDestructive: true,
      };
    case 'reject':
      return {
        title: 'Reject this candidate?',
        message:
          'It can’t be applied later, and its blind result can’t judge another one: a new calibration takes a new Range Day.',
        confirm: 'REJECT',
        isDestructive: true,
      };
    default:
      return null;
  }
}

/** The last look at what was entered, before anybody knows what it says of the candidate. */
function evaluateQuestion(ledger: CalibrationLedger, day: CalibrationRangeDay): Question | null {
  const lines = hitLines(ledger, selectBlindHoldoutEvidence(day, ledger));
  return lines
    ? {
        title: 'Did it hit like this?',
        message: `${lines}\n\nIf it was mistyped, press CORRECT RESULT first: the candidate is judged once, and another one takes a new Range Day.`,
        confirm: 'EVALUATE IT',
        cancel: 'LOOK AGAIN',
      }
    : null;
}

/** As solutions will feel it: a record that has changed since may have ended the calibration already. */
export function changesOfRevert(
  { calibration, rifles, loads }: Records,
  proposal: CalibrationProposal,
): string {
  const { rifleId, loadId } = proposal.baseProfile;
  const rifle = rifles.find(({ id }) => id === rifleId);
  const load = loads.find(({ id }) => id === loadId);
  if (!rifle || !load) return 'Its rifle or load is no longer there.';
  const valuesIn = (ledger: CalibrationLedger) => {
    const pair = calibratedPair(ledger, rifle, load);
    return calculatorValuesOf(pair.rifle, pair.load);
  };
  const [now, then] = [calibration, withoutCalibration(calibration, proposal.id)].map(valuesIn);
  if (!now || !then) return '';
  const changes = (Object.keys(now) as CalculatorKey[])
    .filter((key) => now[key] !== then[key])
    .map(
      (key) =>
        `${CALCULATOR_NAMES[key]} ${valueText(key, now[key])} goes, ${valueText(key, then[key])} comes back`,
    );
  const pair = `${rifle.name} / ${load.name}`;
  return changes.length > 0
    ? `${pair}: ${listed(changes)}.`
    : `Solutions for ${pair} stay as they are: they use the record’s own values already.`;
}

const UNITS: Partial<Record<CalculatorKey, string>> = {
  muzzleVelocityFps: ' fps',
  zeroDistanceM: ' m',
  sightHeightMm: ' mm',
};

export const valueText = (key: CalculatorKey, value: unknown): string =>
  `${typeof value === 'number' ? roundTo(value, 4) : value}${UNITS[key] ?? ''}`;
