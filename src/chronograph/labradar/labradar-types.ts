/** One measured point of a round's way downrange. */
export interface LabradarTracePoint {
  timeSeconds: number;
  /** Null where the device gave none: kept, but never plotted or fitted. */
  distanceM: number | null;
  velocityFps: number;
  signalToNoiseRatio: number | null;
}

/** `report_distance`: no Track reaches there, and the device's own Report tells a velocity. */
export type VelocityProvenance =
  'report_v0' | 'report_distance' | 'trace_exact' | 'trace_interpolated' | 'unavailable';

export interface LabradarDistanceVelocity {
  distanceM: number;
  velocityFps: number | null;
  provenance: VelocityProvenance;
  /** The two measured distances that an interpolated velocity lies between. */
  lowerTraceDistanceM: number | null;
  upperTraceDistanceM: number | null;
}

/** One fired round: a row of the Report, with its Track when there is one. */
export interface LabradarShot {
  /** Unique within the import. */
  physicalRoundId: string;
  seriesId: string;
  shotId: string;
  date: string;
  time: string;
  v0Fps: number | null;
  reportFileName: string;
  reportSourceSha256: string;
  trackFileName: string | null;
  trackSourceSha256: string | null;
  trace: readonly LabradarTracePoint[];
  /** One for each distance column; imports of older releases lack them. */
  distanceVelocities?: readonly LabradarDistanceVelocity[];
}

export interface LabradarDistanceStatistic {
  distanceM: number;
  /** The rounds with a velocity at this distance. */
  count: number;
  meanFps: number;
  /** Of the sample; null for a single round. */
  standardDeviationFps: number | null;
  extremeSpreadFps: number;
  minimumFps: number;
  maximumFps: number;
}

export interface LabradarRawTraceRow extends LabradarTracePoint {
  physicalRoundId: string;
  seriesId: string;
  shotId: string;
  /** Its place in the round's trace, from 0. */
  tracePointIndex: number;
  trackFileName: string | null;
  trackSourceSha256: string | null;
}

export interface LabradarGraphPoint {
  distanceM: number;
  velocityFps: number;
  provenance: VelocityProvenance;
}

export interface LabradarVelocityGraph {
  xUnit: 'm';
  yUnit: 'fps';
  roundSeries: readonly { id: string; label: string; points: readonly LabradarGraphPoint[] }[];
  meanSeries: readonly { distanceM: number; velocityFps: number; count: number }[];
}

export interface LabradarSourceFile {
  /** Its place among the given files, from 0. */
  sourceIndex: number;
  role: 'report' | 'track';
  fileName: string;
  /** As UTF-8. */
  byteLength: number;
  seriesId: string;
  shotId: string;
  parsedRowCount: number;
  sha256: string;
}

/** What the import was read from, and by what: evidence without it can't be applied. */
export interface LabradarParserManifest {
  parserId: string;
  semanticVersion: string;
  sourceSetSha256: string;
  parsedModelSha256: string;
  sourceFiles: readonly LabradarSourceFile[];
}

/** What every release has kept of an import. */
export interface LabradarImport {
  shots: readonly LabradarShot[];
  reportShotCount: number;
  reportFileCount: number;
  trackFileCount: number;
  joinedTrackCount: number;
  unmatchedTrackCount: number;
  warnings: readonly string[];
  statistics: { minimumV0Fps: number | null; maximumV0Fps: number | null };
  parserManifest?: LabradarParserManifest;
  distanceColumnsM?: readonly number[];
  distanceStatistics?: readonly LabradarDistanceStatistic[];
  rawTraceRows?: readonly LabradarRawTraceRow[];
  velocityGraph?: LabradarVelocityGraph;
}

export type CompleteLabradarImport = Required<LabradarImport>;
