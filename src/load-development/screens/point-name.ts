import { remembered } from '../../shared/remembered';
import { withPowderByNow } from '../model/plans/powder';
import type { DevelopmentPointResult } from '../model/records/run-types';
import { pointLabel, pointNames } from '../run-editor/points';
import type { Place } from '../workbench/place';
import { saidOfCharges } from '../workflow/loaded-boxes';
import { usePlace } from './bench-context';

/** A run may have a hundred points, each with parts of its own that name it. */
const namesAt = remembered(({ plan, revision, step, run, snapshot }: Place) =>
  revision && step
    ? pointNames(
        withPowderByNow(revision, snapshot.powders),
        plan ? saidOfCharges({ plan, revision, snapshot }, run) : undefined,
      )
    : undefined,
);

/** What a test point of the run is called: what was changed there, and the powder in its rounds. "20 thou · powder 41.5 gr". */
export function usePointName(): (result: DevelopmentPointResult) => string {
  const names = namesAt(usePlace());
  return (result) => names?.get(result.testPointId) ?? pointLabel(result);
}
