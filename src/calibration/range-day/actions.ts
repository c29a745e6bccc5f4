import { applyManualEnvironmentEdit } from '../../ballistics/environment/provenance';
import { ask, type Question } from '../../core/asking';
import type { Navigation } from '../../core/navigation';
import type { Attempt } from '../../core/steps';
import type { DocumentStore } from '../../document/document-store';
import type { Dialogs } from '../../platform/dialogs';
import { withPair } from '../../records/active-pair';
import { isPairInUse, pairName } from '../../records/names/pair-name';
import { distanceText } from '../../shared/units';
import { withPrintedTargets } from '../../targets/photos/printed-targets';
import { findRangeDay } from '../ledger/ledger-lookup';
import type { LedgerSteps } from '../ledger/ledger-steps';
import type { CalibrationLedger, CalibrationRangeDay, RangeDayRow } from '../ledger/ledger-types';
import type { Actor } from '../ledger/step';
import {
  completedNotice,
  completeRangeDay,
  hasCandidate,
  nextPlannedDistance,
  rangeDayView,
} from './controls';
import type { RangeDayPlanRow } from './draft';
import { usablePair } from './pair-warning';
import {
  appendPlannedTargetLinkRepair,
  repairQuestion,
  replacementReason,
  resolvePlannedTargetOutput,
} from './planned-output';
import { offerRangeDayReplacement, replaceRangeDay } from './replace';
import type { SheetOutput } from './sheet-output';
import { type Outing, type StartedStep, startPlannedRangeDay } from './start';

interface RangeDayPorts {
  documents: Pick<DocumentStore, 'latest' | 'update'>;
  dialogs: Dialogs;
  navigation: Pick<Navigation, 'navigateToTab'>;
  steps: LedgerSteps;
  sheet: SheetOutput;
}

/** What can be done with a Range Day, from its plan to its end. */
export function createRangeDayActions({ documents, dialogs, navigation, steps, sheet }: RangeDayPorts) {
  const { take, takeTapByTap } = steps;

  function begin(step: (ledger: CalibrationLedger, actor: Actor) => Attempt<StartedStep>): boolean {
    const started = take(step, (document, { links, targetDistanceM }) => ({
      // The sheet printed last counts as the one on the frame, and that is the first of the plan.
      ...withPrintedTargets(document, [...links].reverse()),
      environment: { ...document.environment, targetDistanceM },
    }));
    if (started) sheet.takePlanned(started.currentTarget, started.targetDistanceM);
    return started !== null;
  }

  function offerReplacement(day: CalibrationRangeDay, reason: string, outing: Outing): void {
    const offer = offerRangeDayReplacement(documents.latest().calibration, day, reason);
    if (offer.refusal) dialogs.show(offer.refusal);
    else
      ask(dialogs, offer.question, () =>
        begin((ledger, actor) => replaceRangeDay(ledger, day, reason, outing, actor)),
      );
  }

  const complete = (dayId: string) => takeTapByTap((ledger, actor) => completeRangeDay(ledger, dayId, actor));

  /** A day that ends while another load is in use leaves nothing on the page. Whether it has told so. */
  function tellOtherPage(dayId: string): boolean {
    const document = documents.latest();
    const day = findRangeDay(document.calibration, dayId);
    if (!day || isPairInUse(document, day)) return false;
    const notice = completedNotice(document.calibration, day, pairName(document, day));
    if (usablePair(document, day)) {
      ask(dialogs, { ...notice, confirm: 'USE THAT LOAD', cancel: 'STAY HERE' }, () =>
        documents.update((current) => withPair(current, day)),
      );
    } else dialogs.show(notice);
    return true;
  }

  /** Asks until the answer is about what is open by then: a candidate may be frozen beneath the question. */
  function endEarly(dayId: string, then?: () => void, read?: Question): void {
    const question = rangeDayView(documents.latest().calibration, dayId)?.endEarly;
    if (question && question.message !== read?.message) {
      ask(dialogs, question, () => endEarly(dayId, then, question));
    } else if (complete(dayId)) {
      if (then) then();
      else tellOtherPage(dayId);
    }
  }

  function calculateAt(targetDistanceM: number): void {
    documents.update((document) => {
      const { environment, provenance } = applyManualEnvironmentEdit(
        document.environment,
        document.environmentProvenance,
        { targetDistanceM },
      );
      return { ...document, environment, environmentProvenance: provenance };
    }, false);
    navigation.navigateToTab('solution');
  }

  return {
    /** False: the plan stays as it was drafted. */
    startPlannedRangeDay: (rows: readonly RangeDayPlanRow[], outing: Outing): boolean =>
      begin((ledger, actor) => startPlannedRangeDay(ledger, { rows, ...outing }, actor)),

    /** Prints the sheet of a row again; the outing tells what a new one would be for, if it takes that. */
    printPlannedRangeTarget(
      day: CalibrationRangeDay,
      { printableTarget, distanceM }: RangeDayRow,
      outing: Outing,
    ): void {
      const { printedTargets } = documents.latest().targetPhotoWorkspace;
      const output = resolvePlannedTargetOutput(printableTarget, printedTargets);
      switch (output.status) {
        case 'ready':
          void sheet.sendExactPlannedTargetToPrint(output.target, output.link, distanceM);
          break;
        case 'repair_required':
          ask(dialogs, repairQuestion(output), () => {
            documents.update(({ targetPhotoWorkspace, ...document }) => ({
              ...document,
              targetPhotoWorkspace: appendPlannedTargetLinkRepair(targetPhotoWorkspace, output),
            }));
            void sheet.sendExactPlannedTargetToPrint(output.target, output.repairLink, distanceM);
          });
          break;
        case 'replacement_required':
          offerReplacement(day, replacementReason(output), outing);
      }
    },

    /** Leads to the solution tab, ready to calculate the next row of the plan. */
    setNextRangeDayDistance(): void {
      const { calibration, rangeDayId } = documents.latest();
      const next = nextPlannedDistance(calibration, rangeDayId);
      if (!next.refusal) {
        calculateAt(next.targetDistanceM);
        return;
      }
      const { refusal, insteadM } = next;
      if (insteadM === undefined) dialogs.show(refusal);
      else {
        const confirm = `SET ${distanceText(insteadM, documents.latest().settings)}`;
        ask(dialogs, { ...refusal, confirm }, () => calculateAt(insteadM));
      }
    },

    completeRangeDay(dayId: string): void {
      if (!complete(dayId) || tellOtherPage(dayId)) return;
      const { calibration } = documents.latest();
      const day = findRangeDay(calibration, dayId);
      // A frozen candidate leads on to its blind result.
      if (day && !hasCandidate(day)) dialogs.show(completedNotice(calibration, day));
    },

    /** For a day that can't be completed: asks first, telling what stays open. `then` follows once it has ended. */
    endRangeDayEarly: (dayId: string, then?: () => void) => endEarly(dayId, then),
  };
}
