import { createDefaultSettings } from '../../../document/settings';
import type { CellValue } from '../../../paper/workbook/sheet';
import { compareText } from '../../../shared/text-order';
import { type AllUnits, chosenUnit } from '../../../shared/units';
import { orderedDevelopmentCaptures } from '../../model/analysis/captures';
import {
  type EffectiveDispositions,
  effectiveDevelopmentDispositions,
  exclusionOfObservation,
} from '../../model/evidence/dispositions';
import { runWithout, takenBackShots } from '../../model/evidence/taken-back';
import { heldText, joinedWarnings, type RoundCharge, roundCharges } from '../../model/plans/round-charge';
import type { DevelopmentDisposition } from '../../model/records/evidence-types';
import type { DevelopmentAnalysis } from '../../model/records/outcome-types';
import type {
  DevelopmentPointResult,
  DevelopmentRun,
  DevelopmentShot,
  SummaryCapture,
} from '../../model/records/run-types';
import { roundsAsHeld } from '../../model/runs/held-charge';
import { grainsOf } from '../../model/values/quantity';
import { numberedPoint } from '../../run-editor/points';
import {
  type CaptureMetric,
  DEVELOPMENT_CAPTURE_METRIC_FIELDS,
  developmentCaptureMetricStates,
  effectiveDevelopmentCaptureFields,
} from './captures';
import { inOrderOfMaking, namesIn, plannedBy, type RevisionRecords } from './revision-records';

/** By the name of each column, what it holds of a row. */
export type Columns<Row> = Readonly<Record<string, (row: Row) => CellValue>>;

/** Those in which every value is kept. */
export const STORED_UNITS = createDefaultSettings();

/** Behind a table's own columns, each velocity in the unit that its reader has chosen. */
export function withChosenVelocities<Row>(columns: Columns<Row>, units: AllUnits): Columns<Row> {
  const unit = chosenUnit('fps', units);
  const inChosen = Object.entries(columns).flatMap(([name, cell]) => {
    const shown = (fps: CellValue) => (typeof fps === 'number' ? unit?.show(fps) : null);
    const isVelocity = name.includes('fps') && !name.endsWith('_state');
    return isVelocity ? [[name.replace('fps', units.velocityUnit), (row: Row) => shown(cell(row))]] : [];
  });
  return unit ? { ...columns, ...Object.fromEntries(inChosen) } : columns;
}

/** What one run says of one test point. */
export interface PointRow {
  run: DevelopmentRun;
  result: DevelopmentPointResult;
  /** "Point 3 · 41.4 gr". */
  name: string;
  /** As they were loaded for that run. */
  round: RoundCharge | undefined;
}

export interface ShotRow extends PointRow {
  shot: DevelopmentShot;
  /** The owner's choice that leaves the velocity or the impact out. */
  excluded: Readonly<Record<'velocity' | 'impact', DevelopmentDisposition | null>>;
}

export interface CaptureRow extends PointRow {
  capture: SummaryCapture;
  /** Among those of its test point, from 1. */
  position: number;
  states: ReturnType<typeof developmentCaptureMetricStates>[string];
}

export interface RecordedPoint extends PointRow {
  shots: readonly ShotRow[];
  captures: readonly CaptureRow[];
  /** The owner's choice that leaves its group out. */
  excludedGroup: DevelopmentDisposition | null;
}

/**
 * All that the runs of a revision recorded, in the order in which every table lists it. What was taken back, or stands at another test
 * point by now, was never shot there: the disposition history tells of it.
 */
export function recordedPoints(
  records: NamedRecords & Pick<RevisionRecords, 'dispositions'>,
  runs: readonly DevelopmentRun[],
): RecordedPoint[] {
  const { dispositions } = records;
  const effective = effectiveDevelopmentDispositions(dispositions);
  const takenBack = takenBackShots(dispositions);
  const rowsOf = pointRows(records);
  return inOrderOfMaking(runs)
    .flatMap((run) => rowsOf(runWithout(run, takenBack)))
    .map((point) => ({
      ...point,
      shots: shotRows(point, effective),
      captures: captureRows(point),
      excludedGroup: exclusionOfGroup(point, effective),
    }));
}

type NamedRecords = Pick<RevisionRecords, 'revision' | 'others' | 'warnings' | 'roundNotes'>;

/** Whoever reads what a run has shown reads what was noted of its rounds, too: it may be another powder. */
export function pointRows({
  warnings = {},
  roundNotes = {},
  ...revisions
}: NamedRecords): (run: DevelopmentRun) => PointRow[] {
  const names = namesIn(revisions, warnings);
  return (run) => {
    const planned = plannedBy(revisions, run);
    const step = planned.steps.find(({ id }) => id === run.stepId);
    const rounds = step ? roundsAsHeld(roundCharges(planned, step), run.results) : [];
    const noted = roundNotes[run.id];
    const ofRun = noted ? namesIn(revisions, joinedWarnings(warnings, noted)) : names;
    return run.results.map((result) => ({
      ...{ run, result, name: numberedPoint(result, ofRun) },
      round: rounds.find(({ point }) => point.id === result.testPointId),
    }));
  };
}

export const exclusionOfGroup = (
  { run, result }: Pick<PointRow, 'run' | 'result'>,
  effective: EffectiveDispositions,
): DevelopmentDisposition | null =>
  exclusionOfObservation({ effective, runId: run.id, pointResultId: result.id, metric: 'group' });

function shotRows(point: PointRow, effective: EffectiveDispositions): ShotRow[] {
  const ordered = [...point.result.shots].sort(
    (a, b) => a.shotNumber - b.shotNumber || compareText(a.id, b.id),
  );
  return ordered.map((shot) => {
    const ids = { runId: point.run.id, pointResultId: point.result.id, shotId: shot.id };
    const exclusion = (metric: 'velocity' | 'impact') =>
      exclusionOfObservation({ effective, ...ids, metric });
    return { ...point, shot, excluded: { velocity: exclusion('velocity'), impact: exclusion('impact') } };
  });
}

export function captureRows(point: PointRow): CaptureRow[] {
  const { captures } = point.result;
  const states = developmentCaptureMetricStates(captures, point.result);
  return orderedDevelopmentCaptures(captures).map((capture, i) => ({
    ...point,
    capture,
    position: i + 1,
    states: states[capture.id]!,
  }));
}

// What the table for spreadsheets and the sheets of the workbook have in common.

export const RUN_COLUMNS = {
  run_id: ({ run }) => run.id,
  execution_kind: ({ run }) => run.executionKind,
  sample_group_id: ({ run }) => run.sampleGroupId,
  configuration_fingerprint: ({ run }) => run.testConfigurationFingerprint,
} satisfies Columns<PointRow>;

export const POINT_COLUMNS = {
  test_point_id: ({ result }) => result.testPointId,
  test_point_label: ({ name }) => name,
} satisfies Columns<PointRow>;

/**
 * What was in the rounds, also where something else was planned: whoever draws velocities over charges needs the number. Where some held more, none
 * is true of all.
 */
export const LOADED_COLUMNS = {
  loaded_charge_gr: ({ round }) =>
    round?.charge ? grainsOf(round.charge) : round?.instead && heldText(round),
  loaded_powder: ({ round }) => round?.powder,
} satisfies Columns<PointRow>;

export const ANALYSIS_COLUMNS = {
  analysis_id: ({ analysis }) => analysis?.id,
  analysis_input_fingerprint: ({ analysis }) => analysis?.inputFingerprint,
} satisfies Columns<{ analysis: DevelopmentAnalysis | null }>;

const METRIC_NAMES: Readonly<Record<CaptureMetric, string>> = {
  groupSizeMm: 'group_size_mm',
  groupSizeMoa: 'group_size_moa',
  meanRadiusMm: 'mean_radius_mm',
  centroidXmm: 'centroid_x_mm',
  centroidYmm: 'centroid_y_mm',
  summaryAverageVelocityFps: 'summary_average_velocity_fps',
  summaryEsFps: 'summary_es_fps',
  summarySdFps: 'summary_sd_fps',
};

/** A column for each metric of a capture; a row may be without one. */
export const metricColumns = <Row>(
  headerOf: (name: string) => string,
  cell: (row: Row, metric: CaptureMetric) => CellValue,
): Columns<Row> =>
  Object.fromEntries(
    DEVELOPMENT_CAPTURE_METRIC_FIELDS.map((metric) => [
      headerOf(METRIC_NAMES[metric]),
      (row: Row) => cell(row, metric),
    ]),
  );

export const effectiveFields = ({ states }: Pick<CaptureRow, 'states'>): string =>
  effectiveDevelopmentCaptureFields(states).join('|');
