/*
 * Turns the results of the Range Day in use into a frozen G7 candidate. The fit result is what
 * passes between the steps: `fitRangeDaySteps` computes it without storing anything,
 * `freezeQuestion` words the confirmation from it, and `freezeFittedCandidate` writes it to the
 * ledger. Each step looks the day up again and needs it to be active still, so a fit can go stale
 * between them and is then refused.
 */
import type { Notice, Question } from '../../core/asking';
import type { Attempt } from '../../core/steps';
import { errorText } from '../../shared/error-text';
import { makeId } from '../../shared/ids';
import { isSameContent } from '../../shared/same-content';
import { replaceCalibrationRangeDay } from '../ledger/ledger';
import type { CalibrationLedger, CalibrationRangeDay } from '../ledger/ledger-types';
import { type Actor, attempt, type LedgerStep } from '../ledger/step';
import { calibrationRangeDayStatus, freezeCalibrationCandidate, rangeDayInUse } from '../range-day/lifecycle';
import { listRangeDayResultRows, missingForFit, selectCalibrationFitterEvidence } from '../range-day/results';
import { ANOTHER_DAY, silentBlindText } from './blind-proof';
import { hitLines, velocityFirst } from './fit-help';
import { type G7FitResult, g7FitSteps } from './g7-fit';
import { proposeCalibration } from './propose';

const FAILURE: Notice = {
  title: 'No defensible G7 proposal created',
  message: 'Review the multi-distance training evidence.',
};

/** Fits the results of the Range Day in use, a little at a time, as `g7FitSteps` does; a refusal is an answer. */
export function* fitRangeDaySteps(
  ledger: CalibrationLedger,
  ownDayId?: string,
): Generator<number, { fit: G7FitResult; refusal?: undefined } | { refusal: Notice }, void> {
  try {
    // `yield*` hands on the progress numbers and then gives the finished fit. The day is looked up
    // inside the `try`, at the first step of the generator, so a day that isn't active comes back
    // as a refusal, too.
    const fit = yield* g7FitSteps(ledger, requireActiveDay(ledger, ownDayId));
    const silent = silentBlindText(ledger, fit);
    // Thrown only to reach the `catch` below, so that a fit which the blind shot can't test is
    // refused in the same form as one that failed.
    if (silent) throw new Error(`${silent} ${ANOTHER_DAY}\n\n${velocityFirst(fit.baseProfile.values)}`);
    return { fit };
  } catch (error) {
    return { refusal: { title: FAILURE.title, message: errorText(error, FAILURE.message) } };
  }
}

function changeText({ baseBcG7, fittedBcG7, confidenceInterval: { low, high } }: G7FitResult): string {
  // The order of the array is the order of the names; the last two become the interval. For 0.243,
  // 0.251, 0.248 and 0.254 the text reads “G7 0.2430 → 0.2510 (95% CI 0.2480–0.2540).”
  const [before, after, ...between] = [baseBcG7, fittedBcG7, low, high].map((bcG7) => bcG7.toFixed(4));
  return `G7 ${before} → ${after} (95% CI ${between.join('–')}).`;
}

/** The last look at what was entered: a day freezes one candidate, and a slip that is found later takes another day. */
export function freezeQuestion(ledger: CalibrationLedger, fit: G7FitResult): Question {
  const missing = missingForFit(listRangeDayResultRows(requireActiveDay(ledger, dayOfFit(fit)), ledger));
  const without = missing
    ? `\n\nThe result at ${missing} was planned for it, too, and is missing. It can’t be added once the candidate is frozen.`
    : '';
  return {
    title: 'Freeze this candidate?',
    message: `${changeText(fit)}\n\n${hitLines(ledger, fit.evidence)}${without}\n\nIf one of these is wrong, correct it now: once frozen, the candidate stays as it is.`,
    confirm: 'FREEZE IT',
    cancel: 'LOOK AGAIN',
  };
}

/** Stores the proposal and freezes its candidate on the Range Day in use: both together or not at all. */
export function freezeFittedCandidate(
  ledger: CalibrationLedger,
  fit: G7FitResult,
  { at, actorId }: Actor,
): Attempt<LedgerStep> {
  return attempt(FAILURE, () => {
    // Looked up by the day of the evidence, not just by what is in use now, so the candidate lands
    // on the day it was fitted from.
    const day = requireActiveDay(ledger, dayOfFit(fit));
    // The fit takes seconds, in which a result may be entered or arrive from another phone.
    if (!isSameContent(selectCalibrationFitterEvidence(day, ledger), fit.evidence)) {
      throw new Error('The results have changed since this fit began. Propose again to include them.');
    }
    const { baseBcG7, fittedBcG7, confidenceInterval, candidateFingerprint } = fit;
    // Made here because both the proposal and the freeze event must carry the same id.
    const proposalId = makeId('calibration-proposal');
    // Has to come before the freeze: a proposal that still awaits its blind result is accepted
    // only while its Range Day is active. The result is a ledger with the proposal in it, which
    // the freeze then works on.
    const proposed = proposeCalibration(ledger, {
      id: proposalId,
      createdAt: at,
      createdBy: actorId,
      baseProfile: fit.baseProfile,
      candidateValues: fit.candidateValues,
      changes: [{ key: 'bc_g7', before: baseBcG7, after: fittedBcG7, unit: 'G7', confidenceInterval }],
      evidence: fit.evidence,
      residuals: fit.residuals,
      holdoutReport: {
        required: true,
        status: 'not_run',
        observationIds: [],
        errorBeforeMoa: null,
        errorAfterMoa: null,
        replacementSet: false,
      },
      trajectoryComparison: fit.trajectoryComparison,
      fitterVersion: fit.fitterVersion,
      fitterDiagnostics: fit.diagnostics,
    });
    const id = makeId('range-event');
    const frozen = freezeCalibrationCandidate(day, proposed, {
      id,
      at,
      actorId,
      proposalId,
      candidateFingerprint,
    });
    // Built on `proposed`, not on `ledger`; otherwise the day would be frozen for a proposal that
    // the ledger doesn't hold.
    return {
      ledger: replaceCalibrationRangeDay(proposed, day, frozen),
      notice: {
        title: 'Candidate frozen before blind validation',
        message: `${changeText(fit)} Now fire and record the sealed blind row.`,
      },
    };
  });
}

/**
 * The first link stands for all. Without evidence this is undefined, and the lookup runs without a
 * day of its own.
 */
const dayOfFit = ({ evidence }: G7FitResult): string | undefined => evidence[0]?.rangeDayId;

function requireActiveDay(ledger: CalibrationLedger, ownDayId?: string): CalibrationRangeDay {
  // No day in use and a day with any status but active both end in the error below.
  const day = rangeDayInUse(ledger, ownDayId);
  if (day && calibrationRangeDayStatus(day) === 'active') return day;
  throw new Error('This Range Day already has a frozen candidate.');
}
