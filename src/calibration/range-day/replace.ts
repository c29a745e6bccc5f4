/*
 * Replaces a range day whose sheets can't be printed again by a new one with the same rows. The
 * offer comes first and yields either a question or a refusal; the replacement then closes the old
 * day, makes a new sheet for each row and starts a new day that points back to the old one. Both
 * go through the same check for shots, since a plan that was fired upon must stay as it is.
 */
import type { Notice, Question } from '../../core/asking';
import type { Attempt } from '../../core/steps';
import { makeId } from '../../shared/ids';
import { replaceCalibrationRangeDay } from '../ledger/ledger';
import type { CalibrationLedger, CalibrationRangeDay } from '../ledger/ledger-types';
import { shotOfRow } from '../ledger/standing-shots';
import { type Actor, attempt } from '../ledger/step';
import { completeCalibrationRangeDay } from './lifecycle';
import { createPlannedTargetBundle } from './planned-target';
import { MODE_OF_PURPOSE, type Outing, type StartedStep, startedStep } from './start';
import { fittingLabels, plannedDistanceLabel, targetLabels } from './target-labels';

/** Asks whether a plan whose sheets can't be printed again may be replaced, or tells why it can't be. */
export function offerRangeDayReplacement(
  ledger: CalibrationLedger,
  day: CalibrationRangeDay,
  reason: string,
): { question: Question; refusal?: undefined } | { refusal: Notice } {
  const refusal = firedUpon(ledger, day, reason);
  if (refusal) return { refusal };
  return {
    question: {
      title: 'Create exact replacement Range Day?',
      message: `${reason}\n\nThe original plan will be retained byte-for-byte and closed with an append-only lifecycle event. A new plan with new target IDs and complete current template metadata will then start.`,
      confirm: 'CREATE REPLACEMENT',
    },
  };
}

function firedUpon(
  ledger: CalibrationLedger,
  { rows }: CalibrationRangeDay,
  reason: string,
): Notice | undefined {
  // Counts rows that have a shot, not shots: a plan of three rows with one of them fired gives 1.
  // A single one is enough to refuse.
  const shotCount = rows.filter(({ id }) => shotOfRow(ledger, id)).length;
  if (shotCount === 0) return undefined;
  return {
    title: 'Historical target cannot be replaced automatically',
    message: `${reason}\n\n${shotCount} shot record(s) already reference this immutable plan. Nothing was changed. Retain the original paper target or complete the linked observations before closing this Range Day.`,
  };
}

/** Closes a plan whose sheets can't be printed again, and starts the same plan with new ones. */
export function replaceRangeDay(
  ledger: CalibrationLedger,
  old: CalibrationRangeDay,
  reason: string,
  { rifle, load, paperSize, distanceUnit }: Outing,
  actor: Actor,
): Attempt<StartedStep> {
  const failure = {
    title: 'Replacement Range Day failed',
    message: 'No historical or replacement plan was changed.',
  };
  // A shot may have arrived from another phone while the question stood there.
  const refusal = firedUpon(ledger, old, reason);
  // Leaves before anything is closed or made.
  if (refusal) return { refusal };
  return attempt(failure, () => {
    // One bundle for each row, in row order, because both lists are handed on side by side below.
    // A row's retained paper size and labels win over those of the outing: a row kept as A3 stays
    // A3 though the outing says A4. The outing's rifle, load and unit serve only rows without
    // retained labels.
    const bundles = old.rows.map(({ purpose, distanceM, printableTarget }) =>
      createPlannedTargetBundle({
        mode: MODE_OF_PURPOSE[purpose],
        paperSize: printableTarget?.paperSize ?? paperSize,
        context: printableTarget?.context
          ? fittingLabels(printableTarget.context)
          : targetLabels(rifle, load, plannedDistanceLabel(distanceM, distanceUnit)),
      }),
    );
    // The closing event is made first, as the ledger that the new day starts from must already
    // hold the closed one.
    const closed = completeCalibrationRangeDay(old, ledger, { id: makeId('range-event'), ...actor });
    // Taken from the old day and not from the outing, so the new plan stays with the same profile
    // version, rifle, load and lot even if others are active by now.
    const { profileVersionId, rifleId, loadId, loadLot } = old;
    const started = startedStep(
      replaceCalibrationRangeDay(ledger, old, closed),
      {
        name: `Replacement for ${old.name}`,
        replacesRangeDayId: old.id,
        profileVersionId,
        rifleId,
        loadId,
        loadLot,
      },
      old.rows,
      bundles,
      actor,
    );
    // The notice comes after the spread, so it stands in place of one that the started step may
    // bring along.
    return {
      ...started,
      notice: {
        title: 'Replacement Range Day started',
        message: `Historical plan ${old.id} was retained and closed. New plan ${started.day.id} has complete immutable target metadata.`,
      },
    };
  });
}
