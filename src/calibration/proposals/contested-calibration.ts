import type { LocalData } from '../../document/local-data';
import { pairName } from '../../records/names/pair-name';
import { rememberedFor } from '../../shared/remembered';
import { listed } from '../../shared/words';
import type { CalibrationLedger, CalibrationProposal } from '../ledger/ledger-types';
import { isLatestDecision } from '../ledger/profile-versions';
import { CALCULATOR_NAMES, type CalculatorKey, calculatorValuesOf } from '../profiles/calculator-values';
import { calibratedPair, changedValues, type Pair, withoutCalibration } from '../profiles/calibrated-values';
import { usablePair } from '../range-day/pair-warning';
import { canApplyAgain } from './apply-again';
import { valueText } from './decision-questions';
import { type Overruled, overruledDecisions } from './overruled-decisions';
import type { ProposalAction } from './review';

/** A calibration that two phones have decided on differently, so that one of them calculates with another value than before. */
export interface ContestedCalibration {
  /** What is kept once somebody has said that it is right so. */
  answer: string;
  text: string;
  /** The values in use, and those that gave way. */
  now: string;
  before: string;
  proposal: CalibrationProposal;
  /** Takes the decision that gave way again; null where only the load can say so. */
  retake: ProposalAction | null;
}

/** The first that nobody has settled yet, on whichever phone. */
export const contestedCalibration = rememberedFor(
  ['calibration', 'rifles', 'loads', 'confirmedChanges'],
  (document: LocalData): ContestedCalibration | null => {
    const { calibration, confirmedChanges } = document;
    for (const overruled of overruledDecisions(calibration)) {
      const pair = usablePair(document, overruled.proposal.baseProfile);
      if (!pair || confirmedChanges.includes(overruled.decision.id)) continue;
      const contested = contestedBy(document, overruled, pair);
      if (contested) return contested;
    }
    return null;
  },
);

function contestedBy(
  document: LocalData,
  { decision, proposal, isLost }: Overruled,
  { rifle, load }: Pair,
): ContestedCalibration | null {
  const { calibration } = document;
  const valuesIn = (ledger: CalibrationLedger) => {
    const pair = calibratedPair(ledger, rifle, load);
    return calculatorValuesOf(pair.rifle, pair.load);
  };
  const inUse = valuesIn(calibration);
  const isApplied = decision.type === 'applied';
  const values = isApplied
    ? decision.profileVersion.values
    : { ...valuesIn(withoutCalibration(calibration, proposal.id)) };
  const gaveWay = Object.entries(changedValues(proposal, values))
    .map(([name, value]) => {
      const key = name as CalculatorKey;
      return { name: CALCULATOR_NAMES[key], now: valueText(key, inUse[key]), before: valueText(key, value) };
    })
    .filter(({ now, before }) => now !== before);
  if (gaveWay.length === 0) return null;
  const [now, before] = [gaveWay.map((value) => value.now), gaveWay.map((value) => value.before)].map(
    listed,
  ) as [string, string];
  const changes = gaveWay.map((value) => `${value.name} ${value.now} now, not ${value.before}`);
  const canRetake = isApplied
    ? canApplyAgain(calibration, proposal)
    : isLatestDecision(calibration, proposal);
  const why = isLost ? 'has entered a result behind it differently' : 'has decided otherwise';
  const byHand = canRetake ? '' : ` If ${before} is right, enter it in the load.`;
  return {
    answer: decision.id,
    text: `One phone has ${decision.type} a calibration of ${pairName(document, proposal.baseProfile)}, and another one ${why}. What reached the server first counts: solutions use ${listed(changes)}.${byHand}`,
    now,
    before,
    proposal,
    retake: canRetake ? (isApplied ? 'apply_again' : 'revert') : null,
  };
}
