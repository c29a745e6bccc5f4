/*
 * Takes the Range Day in use from its fitted shots to a frozen candidate, asking the shooter
 * wherever the answer could make the fit pointless. Questions about velocity, stray results and
 * the zero come before the fit, which runs in slices and reports its progress to a store; those
 * about a guessed velocity and the freeze come after it. Only then does the ledger change. As
 * every question and slice gives other code time to run, the run checks after each one that it is
 * still the latest.
 */
import { createStore } from 'zustand/vanilla';
import { isConfirmed } from '../../core/asking';
import type { DocumentStore } from '../../document/document-store';
import type { Dialogs } from '../../platform/dialogs';
import type { DevelopedByLoad } from '../../records/velocity/retold-velocities';
import { inSlices, type SlicePorts } from '../../shared/in-slices';
import { latestRun } from '../../shared/latest-run';
import type { LedgerSteps } from '../ledger/ledger-steps';
import { rangeDayInUse } from '../range-day/lifecycle';
import { strayResultQuestion } from '../shots/learned/stray-results';
import { putAwayRefusal, toldLedger } from '../shots/put-away';
import { withClicksAsKnown } from '../shots/scope/scope-then';
import { velocityQuestion } from './before-fit';
import { fitRangeDaySteps, freezeFittedCandidate, freezeQuestion } from './propose-candidate';
import { velocityFirstQuestion } from './velocity-instead';
import { zeroQuestion } from './zero-before-fit';

interface FitPorts extends SlicePorts {
  documents: Pick<DocumentStore, 'latest' | 'update'>;
  steps: LedgerSteps;
  dialogs: Pick<Dialogs, 'show'>;
  /** What load development has measured. */
  developedNow(): DevelopedByLoad;
}

/** The fit of the Range Day in use: it takes a phone seconds, in which the app goes on answering. */
export function createCandidateFit({ documents, steps, dialogs, developedNow, ...slicePorts }: FitPorts) {
  /** How far it is, from 0 to 1; null while none runs. */
  const state = createStore<{ progress: number | null }>(() => ({ progress: null }));
  // A new run or a reset makes the runs before it stale; they notice at their next check and stop.
  const runs = latestRun();

  return {
    ...state,

    async proposeG7Calibration(): Promise<void> {
      // This holds off a second fit only while progress is shown. During the questions progress is
      // null, so another call begins a new run, and the earlier one ends once its dialog is
      // answered.
      if (state.getState().progress !== null) return;
      const document = documents.latest();
      const day = rangeDayInUse(document.calibration, document.rangeDayId);
      const refusal = putAwayRefusal(document, day, 'calibration_fit');
      if (refusal) {
        steps.take(() => ({ refusal }));
        return;
      }
      const { isLatest } = runs.begin();
      const ofVelocity = day && velocityQuestion(document, day);
      if (ofVelocity && !((await isConfirmed(dialogs, ofVelocity)) && isLatest())) return;
      const told = withClicksAsKnown(document, toldLedger(document));
      const question = day && strayResultQuestion(told, day, 'calibration_fit');
      if (question && !((await isConfirmed(dialogs, question)) && isLatest())) return;
      // Read afresh, because the document may have changed while the earlier questions were open.
      const ofZero = day && zeroQuestion(documents.latest(), day);
      if (ofZero && !((await isConfirmed(dialogs, ofZero)) && isLatest())) return;
      state.setState({ progress: 0 });
      const latest = documents.latest();
      const calibration = withClicksAsKnown(latest, latest.calibration);
      const fitted = await inSlices(
        fitRangeDaySteps(calibration, latest.rangeDayId),
        slicePorts,
        (progress) => {
          if (isLatest()) state.setState({ progress });
          // Returning false tells the slices that a stale run needn't be finished.
          return isLatest();
        },
      );
      // A stale run leaves the progress alone: the reset has cleared it already, and a newer run
      // may be showing its own.
      if (!fitted || !isLatest()) return;
      state.setState({ progress: null });
      // Where the shots say that the rifle isn't zeroed, nobody's word holds against them.
      if (ofZero && !fitted.refusal) documents.update(ofZero.withYes);
      if (!fitted.refusal) {
        const ofGuess = velocityFirstQuestion(documents.latest(), fitted.fit, developedNow());
        if (ofGuess && !((await isConfirmed(dialogs, ofGuess)) && isLatest())) return;
        const ofFreeze = freezeQuestion(calibration, fitted.fit);
        if (!((await isConfirmed(dialogs, ofFreeze)) && isLatest())) return;
      }
      // The candidate is frozen into the ledger handed over at this moment, not into the copy that
      // was fitted seconds earlier. A refused fit skips both questions and is passed on as it is.
      steps.take((ledger, actor) =>
        fitted.refusal ? fitted : freezeFittedCandidate(ledger, fitted.fit, actor),
      );
    },

    /** Another account's record was opened. */
    reset(): void {
      // Cancelling comes first, so that no running fit can write its progress over the cleared
      // one.
      runs.cancel();
      state.setState({ progress: null });
    },
  };
}
