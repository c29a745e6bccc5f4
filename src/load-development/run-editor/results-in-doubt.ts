import { takenBackShots } from '../model/evidence/taken-back';
import { sessionIn } from './chronograph-import';
import { seemsMisplaced } from './chronograph-rounds';
import { countedTwice } from './counted-twice';
import type { FiredRun } from './known-rounds';
import { placedApart } from './placed-apart';
import { moreThanLoaded, shotsFired } from './points';

/** Whether the results of a run ask its owner something. Whoever analyses them, or makes a load of them, must hear of that there, too. */
export function areResultsInDoubt(fired: FiredRun): boolean {
  const { run, snapshot } = fired;
  const { dispositions, developmentBatches, evidence } = snapshot;
  const takenBack = takenBackShots(dispositions);
  return (
    countedTwice(run, snapshot).length + placedApart(run, snapshot).length > 0 ||
    run.results.some((result) =>
      moreThanLoaded(shotsFired(result, 0, takenBack), result, run.id, developmentBatches),
    ) ||
    evidence.some((each) => {
      const session = each.runId === run.id ? sessionIn(each) : null;
      return session !== null && seemsMisplaced(fired, session.completeImport);
    })
  );
}
