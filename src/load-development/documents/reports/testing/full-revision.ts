/*
 * Builds a large, deliberately awkward revision for tests of the report documents. Steps are made
 * once when the module loads; each call then plans them, shoots runs in turn on the first two, and
 * adds exclusions and one analysis. The result has the shape the reports take as input, plus the
 * acknowledgement with which the runs were created. Odd texts are spread over labels and notes by
 * index, so every call places them alike.
 */
import { runDevelopmentAnalysis } from '../../../model/analysis/run-analysis';
import type { DevelopmentStep } from '../../../model/records/plan-types';
import type { DevelopmentRun, SummaryCapture } from '../../../model/records/run-types';
import { NOTHING_MEASURED } from '../../../model/runs/runs';
import { createReadyPlan, createRun, ladder } from '../../../model/testing/plan-fixture';
import { importedImpact, typedShot } from '../../../model/testing/shot-fixture';
import { exclusionOf } from '../../../model/testing/shot-step';
import type { RevisionRecords } from '../revision-records';

/**
 * Later spreads win: a capture starts with nothing measured, and the given members replace
 * whatever they name.
 */
export const captureOf = (id: string, members: Partial<SummaryCapture> = {}): SummaryCapture => ({
  id,
  source: 'manual',
  sourceReference: null,
  capturedAt: '2026-08-20T12:00:00.000Z',
  ...NOTHING_MEASURED,
  notes: '',
  ...members,
});

/** What people, imports and other spreadsheets leave in a text. */
export const ODD_TEXTS = [
  '=SUM(A1:A9)',
  '-2 clicks, "flyer"',
  "<b>Bold</b> & 'quoted'",
  'First line\nsecond line',
  'Bell\u0007 and half a character \ud83d',
  'Été 🎯 Größe',
  'long '.repeat(400) + 'long\n'.repeat(300),
];

const STEPS = 10;
const POINTS = 30;
const RUNS = 20;

const steps: DevelopmentStep[] = Array.from({ length: STEPS }, (_, order) => {
  // Charges are written with a decimal comma, from "40,00" for the first point to "41,45" for the
  // thirtieth.
  const values = Array.from({ length: POINTS }, (_, i) => (40 + i * 0.05).toFixed(2).replace('.', ','));
  // The angle brackets in the name make a document that fails to escape its texts show up.
  const step = ladder(values, { id: `step-${order}`, order, name: `Step ${order} <fine>` });
  const testPoints = step.testPoints.map((point, i) => ({
    ...point,
    id: `${step.id}-${point.id}`,
    label: i === 7 ? ODD_TEXTS[1]! : point.label,
  }));
  // The step id is put before each point id, so points of different steps stay distinct even where
  // the ladder repeats its ids.
  return { ...step, testPoints };
});

/** Ten steps of thirty points, shot in twenty runs: more than anybody has, with every odd value in it. */
export function fullRevision(shotsEach = 2): RevisionRecords & { acknowledgement: object } {
  const { profile, plan, revision, acknowledgement } = createReadyPlan(steps);
  const runs: DevelopmentRun[] = [];
  for (let i = 0; i < RUNS; i += 1) {
    // Runs 0 and 1 repeat nothing, as index -1 finds no run. From then on even runs repeat run 0
    // and odd ones run 1, which is why each run must be pushed before the next is made.
    const run = createRun(
      { revision, acknowledgement },
      { stepId: steps[i % 2]!.id, existingRuns: runs, repeatOfRunId: runs[i % 2 === i ? -1 : i % 2]?.id },
    );
    // Shots alternate between typed and imported. Every tenth point gets two captures, "b" before
    // "a", so their ids are out of order.
    const results = run.results.map((result, point) => ({
      ...result,
      shots: Array.from({ length: shotsEach }, (_, shot) =>
        shot % 2 === 0
          ? {
              ...typedShot(shot + 1, 2700 + point + shot / 8),
              notes: ODD_TEXTS[(i + point) % ODD_TEXTS.length]!,
            }
          : importedImpact(shot + 1, -12.25, point / 10),
      ),
      captures:
        point % 10 === 0
          ? [
              captureOf(`capture-${i}-${point}-b`, { groupSizeMm: 12.5, notes: ODD_TEXTS[(i + point) % 6]! }),
              captureOf(`capture-${i}-${point}-a`, {
                groupSizeMm: 14.005,
                groupSizeMoa: 0.4821,
                meanRadiusMm: 4,
                centroidXmm: -1.5,
                centroidYmm: 0,
                summaryAverageVelocityFps: 2712.5,
                summaryEsFps: 18,
                summarySdFps: 6.25,
                notes: i === 0 && point === 0 ? ODD_TEXTS[6]! : '',
              }),
            ]
          : [],
    }));
    runs.push({ ...run, status: 'complete', distanceM: 100, results });
  }
  // Both exclusions fall on even runs, thus on the step analysed below. The second needs a first
  // shot to point at, so shotsEach must be at least 1.
  const dispositions = [
    exclusionOf(runs[2]!),
    exclusionOf(runs[0]!, 'shot_velocity', runs[0]!.results[0]!.shots[0]!.id),
  ];
  // Only the first step is analysed; the ten odd runs belong to a step without an analysis.
  const stepRuns = runs.filter(({ stepId }) => stepId === steps[0]!.id);
  const analysis = runDevelopmentAnalysis({ revision, stepId: steps[0]!.id, runs: stepRuns, dispositions });
  return { profile, plan, revision, acknowledgement, runs, dispositions, analyses: [analysis] };
}
