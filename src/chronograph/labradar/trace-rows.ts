import { remembered } from '../../shared/remembered';
import type {
  CompleteLabradarImport,
  LabradarImport,
  LabradarRawTraceRow,
  LabradarShot,
} from './labradar-types';

/** Every measured point of every round, each with its round and its source. */
export function traceRows(shots: readonly LabradarShot[]): LabradarRawTraceRow[] {
  return shots.flatMap(({ physicalRoundId, seriesId, shotId, trace, trackFileName, trackSourceSha256 }) =>
    trace.map((point, tracePointIndex) => ({
      physicalRoundId,
      seriesId,
      shotId,
      tracePointIndex,
      ...point,
      trackFileName,
      trackSourceSha256,
    })),
  );
}

/** As a session keeps the import: its trace rows would say once more, at twice the length, what its rounds say. */
export const withoutTraceRows = (importData: LabradarImport): LabradarImport => ({
  ...importData,
  rawTraceRows: [],
});

/** The import as it was read from its files. */
export const withTraceRows = remembered(
  (importData: CompleteLabradarImport): CompleteLabradarImport =>
    importData.rawTraceRows.length > 0
      ? importData
      : { ...importData, rawTraceRows: traceRows(importData.shots) },
);
