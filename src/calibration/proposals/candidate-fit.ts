import { createStore } from 'zustand/vanilla';
import type { DocumentStore } from '../../document/document-store';
import { inSlices, type SlicePorts } from '../../shared/in-slices';
import { latestRun } from '../../shared/latest-run';
import type { LedgerSteps } from '../ledger/ledger-steps';
import { rangeDayInUse } from '../range-day/lifecycle';
import { putAwayRefusal } from '../shots/put-away';
import { fitRangeDaySteps, freezeFittedCandidate } from './propose-candidate';

interface FitPorts extends SlicePorts {
  documents: Pick<DocumentStore, 'latest'>;
  steps: LedgerSteps;
}

/** The fit of the Range Day in use: it takes a phone seconds, in which the app goes on answering. */
export function createCandidateFit({ documents, steps, ...slicePorts }: FitPorts) {
  /** How far it is, from 0 to 1; null while none runs. */
  const state = createStore<{ progress: number | null }>(() => ({ progress: null }));
  const runs = latestRun();

  return {
    ...state,

    async proposeG7Calibration(): Promise<void> {
      if (state.getState().progress !== null) return;
      const document = documents.latest();
      const refusal = putAwayRefusal(document, rangeDayInUse(document.calibration), 'calibration_fit');
      if (refusal) {
        steps.take(() => ({ refusal }));
        return;
      }
      const { isLatest } = runs.begin();
      state.setState({ progress: 0 });
      const fitted = await inSlices(fitRangeDaySteps(document.calibration), slicePorts, (progress) => {
        if (isLatest()) state.setState({ progress });
        return isLatest();
      });
      if (!fitted || !isLatest()) return;
      state.setState({ progress: null });
      steps.take((ledger, actor) =>
        fitted.refusal ? fitted : freezeFittedCandidate(ledger, fitted.fit, actor),
      );
    },

    /** Another account's record was opened. */
    reset(): void {
      runs.cancel();
      state.setState({ progress: null });
    },
  };
}
