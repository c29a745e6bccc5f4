import { dayInFile } from '../../records/names/session-words';
import { paperTime } from '../../shared/times';
import type { LabradarDistanceVelocity, LabradarRawTraceRow, LabradarShot } from '../labradar/labradar-types';
import type { LabradarReportModel } from './report-model';

// What the printed report and the workbook both read of the model, older imports included.

/** What a round is called; imports of older releases gave rounds no name of their own. */
export const roundLabel = ({ physicalRoundId, seriesId, shotId }: LabradarShot): string =>
  physicalRoundId || `${seriesId || '?'}:${shotId}`;

/** Never empty: it begins with the muzzle. */
export function distanceColumns({ completeImport, importData }: LabradarReportModel): readonly number[] {
  if (completeImport?.distanceColumnsM.length) return completeImport.distanceColumnsM;
  const named = importData.shots.flatMap(({ distanceVelocities = [] }) =>
    distanceVelocities.map(({ distanceM }) => distanceM),
  );
  return [...new Set([0, ...named])].sort((a, b) => a - b);
}

export function velocityEntry(
  { distanceVelocities = [], v0Fps }: LabradarShot,
  distanceM: number,
): LabradarDistanceVelocity | undefined {
  const entry = distanceVelocities.find((velocity) => velocity.distanceM === distanceM);
  if (entry || distanceM !== 0) return entry;
  return {
    distanceM,
    velocityFps: v0Fps,
    provenance: v0Fps === null ? 'unavailable' : 'report_v0',
    lowerTraceDistanceM: null,
    upperTraceDistanceM: null,
  };
}

/** When the rounds were fired: as the device wrote it, unless their owner has said another day. */
export function capturedText({ importData, capturedAt }: LabradarReportModel): string {
  const inFile = [...new Set(importData.shots.flatMap(({ date }) => date || []))];
  const isOfFile = inFile[0] !== undefined && dayInFile(inFile[0]) === capturedAt;
  return isOfFile ? inFile.join(', ') : paperTime(capturedAt);
}

/** Every measured point of every round; `unknownSha256` stands for the digest that an older import lacks. */
export function rawTraceRows(
  { completeImport, importData }: LabradarReportModel,
  unknownSha256: string,
): readonly LabradarRawTraceRow[] {
  if (completeImport) return completeImport.rawTraceRows;
  return importData.shots.flatMap((shot) =>
    shot.trace.map((point, tracePointIndex) => ({
      physicalRoundId: roundLabel(shot),
      seriesId: shot.seriesId,
      shotId: shot.shotId,
      tracePointIndex,
      trackFileName: shot.trackFileName || 'Legacy track',
      trackSourceSha256: shot.trackSourceSha256 || unknownSha256,
      ...point,
    })),
  );
}
