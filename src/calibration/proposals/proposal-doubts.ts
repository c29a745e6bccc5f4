import { asFired } from '../../records/rifle/mounted-then';
import { formerRoundText } from '../../records/rounds/former-recipes';
import { findShot } from '../ledger/ledger-lookup';
import type { CalibrationLedger, CalibrationProposal } from '../ledger/ledger-types';
import { type ReplacedResult, replacedBehind, replacedText } from '../ledger/shot-results';
import { CALCULATOR_NAMES, calculatorValuesOf } from '../profiles/calculator-values';
import {
  calibratedValues,
  changesSince,
  type DoubtfulValue,
  type KnownBeside,
  type Pair,
} from '../profiles/calibrated-values';
import { fittedByNow } from '../profiles/fitted-by-now';
import { valueText } from './decision-questions';

// What a proposal was made of may be a slip, or of another rifle or load than there is now.

type Changes = DoubtfulValue['changes'];

/** Of a calibration that solutions use: the same that stands beside their clicks. */
export function doubtsInUse(
  ledger: CalibrationLedger,
  { id }: CalibrationProposal,
  { rifle, load }: Pair,
  told: KnownBeside,
): string[] {
  const { doubtful, outdated } = calibratedValues(ledger, rifle, load, told);
  const isOfThis = ({ proposalId }: { proposalId: string }) => proposalId === id;
  const isOpen = (value: { proposalId: string; isKept: boolean }) => isOfThis(value) && !value.isKept;
  const changes = doubtful.find(isOpen)?.changes ?? [];
  return doubtTexts(outdated.find(isOpen)?.overturned ?? [], changes, ['Revert it', 'revert this']);
}

/** Of one that may still be applied. */
export function doubtsOfCandidate(
  ledger: CalibrationLedger,
  proposal: CalibrationProposal,
  { rifle, load }: Pair,
  told: KnownBeside,
): string[] {
  const { id: proposalId, baseProfile, evidence } = proposal;
  const { calibrated } = calibratedValues(ledger, rifle, load);
  const kept = findShot(ledger, evidence[0]?.shotEventId ?? '');
  const shot = kept && asFired(kept, rifle).snapshot;
  const inUse = { ...calculatorValuesOf(rifle, load), ...calibrated };
  const foundWith = { ...baseProfile.values, ...fittedByNow(ledger, proposal, rifle)?.sight };
  const changes = changesSince({ proposalId, foundWith, shot }, inUse, { rifle, load }, told);
  return doubtTexts(replacedBehind(ledger, proposal, told.standing), changes, [
    'Don’t apply it',
    'don’t apply this',
  ]);
}

/** Why one that has ended can’t come back: it would pass for proven. */
export function lostProofText(
  ledger: CalibrationLedger,
  proposal: CalibrationProposal,
  { standing }: KnownBeside,
): string {
  const replaced = replacedText(replacedBehind(ledger, proposal, standing));
  return replaced && `The result at ${replaced}: calibrate again.`;
}

function doubtTexts(
  results: readonly ReplacedResult[],
  changes: Changes,
  [wayOut, wayOutOfMistake]: readonly [string, string],
): string[] {
  const values = changes.flatMap((change) =>
    change.key === 'barrel' || change.key === 'round'
      ? []
      : `${CALCULATOR_NAMES[change.key]} ${valueText(change.key, change.before)}, now ${valueText(change.key, change.now)}`,
  );
  const replaced = replacedText(results);
  const texts = [
    replaced && `The result at ${replaced}, and this rests on the old one. ${wayOut}, and calibrate again.`,
    ...changes.map(otherText),
    // What was fitted with a mistake makes up for it, and would go on doing so beside the corrected value.
    values.length > 0 &&
      `Changed since this was shot: ${values.join('; ')}. If the old value was a mistake, ${wayOutOfMistake}, and calibrate again.`,
  ];
  return texts.flatMap((text) => text || []);
}

function otherText(change: Changes[number]): string {
  if (change.key === 'barrel') return 'This was shot with another barrel than the rifle has now.';
  if (change.key !== 'round') return '';
  const { before, now } = change;
  return `This was shot with ${formerRoundText(before, now)}, and the load has ${formerRoundText(now, before)} now.`;
}
