import { useMemo } from 'react';
import type { DevelopmentPointResult } from '../model/records/run-types';
import { pointLabel, pointNames } from '../run-editor/points';
import { chargesAbove } from '../workflow/loaded-boxes';
import { usePlace } from './bench-context';

/** What a test point of the run is called: what was changed there, and the powder in its rounds. "20 thou · powder 41.5 gr". */
export function usePointName(): (result: DevelopmentPointResult) => string {
  const { plan, revision, step, snapshot } = usePlace();
  return useMemo(() => {
    const names =
      plan && revision && step && pointNames(revision, chargesAbove({ plan, revision, snapshot }));
    return (result) => names?.get(result.testPointId) ?? pointLabel(result);
  }, [plan, revision, step, snapshot]);
}
