import type { Steps } from '../../../shared/in-turns';
import { type Stored, textOf } from '../../../shared/stored-values';
import type { ReplayedCabinet } from '../../commands/replayed-cabinet';
import { restoreAnalysis } from './analyses';
import { restoreBatches } from './batches';
import { restoreDecision } from './decisions';
import { restoreDisposition } from './dispositions';
import { orLeaveOut } from './leave-out';
import { restoreMeasurements } from './measurements';
import { type Projections, sentIn } from './projections';
import { readingsIn } from './readings';
import { createPackRestorer } from './target-packs';

/**
 * Makes records of what the server keeps in pieces. Comes once the whole history is read and the records that phones sent
 * stand as they were sent: only what no phone has a record of is made here.
 */
export function* deriveRecords(cabinet: ReplayedCabinet, projections: Projections): Steps<void> {
  const { server } = cabinet;
  const isSent = sentIn(projections);
  const readings = yield* readingsIn(cabinet);

  function* restoreAll(
    what: string,
    entityType: string,
    sent: Iterable<Stored>,
    restore: (item: Stored, cabinet: ReplayedCabinet) => void,
  ): Steps<void> {
    for (const item of sent) {
      if (isSent(entityType, textOf(item.id).toLowerCase())) continue;
      orLeaveOut(cabinet, what, () => restore(item, cabinet));
      yield;
    }
  }

  yield* restoreMeasurements(readings, cabinet, isSent);
  yield* restoreBatches(cabinet, isSent);
  yield* restoreAll(
    'An exclusion',
    'observation_disposition_event',
    server.dispositions,
    restoreDisposition(readings),
  );
  yield* restoreAll('An analysis', 'analysis_run', server.analyses, restoreAnalysis);
  yield* restoreAll('A decision', 'decision_record', server.decisions, restoreDecision);
  yield* restoreAll(
    'A pack of targets',
    'generated_artifact',
    server.targetPacks.values(),
    createPackRestorer(cabinet),
  );
}
