import type { DevelopmentTestPoint } from '../model/records/plan-types';
import type { DevelopmentPointResult } from '../model/records/run-types';
import { emptyResult } from '../model/runs/runs';
import { stableDevelopmentUuid } from '../model/values/ids';
import type { Mutable } from './replayed-cabinet';

/** Of a run that only the server's history tells of. Each run has results of its own: what is measured hangs on their ids. */
export const restoredResult = (runId: string, point: DevelopmentTestPoint) =>
  emptyResult(
    stableDevelopmentUuid(`owner-restore-result|${runId}|${point.id}`),
    point,
  ) as Mutable<DevelopmentPointResult>;
