import { remembered } from '../../shared/remembered';
import type { DevelopmentRevision } from '../model/records/plan-types';
import type { DevelopmentPointResult } from '../model/records/run-types';
import type { LoadDevelopmentSnapshot } from '../model/records/snapshot';
import { pointLabel, pointNames } from '../run-editor/points';
import { chargesAbove } from '../workflow/loaded-boxes';
import { usePlace } from './bench-context';

/** A run may have a hundred points, each with parts of its own that name it. */
const namesIn = remembered((snapshot: LoadDevelopmentSnapshot) =>
  remembered((revision: DevelopmentRevision) => {
    const plan = snapshot.plans.find(({ id }) => id === revision.planId);
    return pointNames(revision, plan && chargesAbove({ plan, revision, snapshot }));
  }),
);

/** What a test point of the run is called: what was changed there, and the powder in its rounds. "20 thou · powder 41.5 gr". */
export function usePointName(): (result: DevelopmentPointResult) => string {
  const { revision, step, snapshot } = usePlace();
  const names = revision && step && namesIn(snapshot)(revision);
  return (result) => names?.get(result.testPointId) ?? pointLabel(result);
}
