/*
 * Measures the model's work on measured runs: canonical JSON, fingerprints, evidence, the
 * append-only check and the analysis. Two sets of data serve the cases. A planned run filled with
 * 100 imported shots goes through the first four, and a ladder shot ten times goes through the
 * analysis and the questions about its age.
 */
import { developmentAnalysisIsStale } from '../../src/load-development/model/analysis/currency';
import { runDevelopmentAnalysis } from '../../src/load-development/model/analysis/run-analysis';
import {
  appendCapturedRunEvidenceProjection,
  createDevelopmentEvidenceProjection,
} from '../../src/load-development/model/evidence/projection';
import { assertDevelopmentRunEvidenceAppendOnly } from '../../src/load-development/model/evidence/run-collections';
import { createReadyPlan, createRun, ladder } from '../../src/load-development/model/testing/plan-fixture';
import { importedVelocity } from '../../src/load-development/model/testing/shot-fixture';
import { judgedBy, shootStep, velocities } from '../../src/load-development/model/testing/shot-step';
import {
  canonicalDevelopmentJson,
  developmentFingerprint,
} from '../../src/load-development/model/values/fingerprint';
import type { BenchCase } from '../harness';

/**
 * Gives 41.0 to 41.9, ten points, which with ten shots each make the 100 of the run below.
 */
const charges = Array.from({ length: 10 }, (_, i) => `41.${i}`);
const planned = createRun(createReadyPlan([ladder(charges)]));
const run = {
  ...planned,
  results: planned.results.map((result, point) => ({
    ...result,
    shots: Array.from({ length: 10 }, (_, i) => importedVelocity(i + 1, 2700 + i, `file-${point}`)),
  })),
};
const flatSpot = judgedBy(ladder(charges, { kind: 'velocity_ladder' }), {
  strategy: 'velocity_adjacent_window',
  maximumVelocitySpreadFps: 10,
  maximumWithinPointSdFps: 10,
});
/**
 * Ten velocities from 2700 to 2709 spread over 9 fps with a standard deviation of about 3, which
 * stays within both limits of 10.
 */
const tenShots = velocities(...Array.from({ length: 10 }, (_, i) => 2700 + i));
/**
 * All ten runs share one row, and its ten points share one list of shots, so whatever works on
 * them must not change them in place.
 */
const shot = shootStep(flatSpot, Array(10).fill(charges.map(() => tenShots)));
const analysis = runDevelopmentAnalysis(shot);

/**
 * Equal in content to the run but without a single object in common, as after a reading from
 * storage, so the check can't rely on identity.
 */
const readAgain = JSON.parse(JSON.stringify(run));
const projection = createDevelopmentEvidenceProjection(run);

export const cases: BenchCase[] = [
  { name: 'canonical JSON of a run with 100 shots', run: () => canonicalDevelopmentJson(run) },
  { name: 'fingerprint of a run with 100 shots', run: () => developmentFingerprint(run) },
  {
    name: 'evidence of a run with 100 imported shots',
    run: () => appendCapturedRunEvidenceProjection(projection, run),
  },
  {
    name: 'append-only check of a run with 100 shots',
    run: () => assertDevelopmentRunEvidenceAppendOnly(readAgain, run),
  },
  { name: 'analysis of 10 runs of 10 points of 10 shots', run: () => runDevelopmentAnalysis(shot) },
  {
    name: 'whether such an analysis is stale, asked again',
    run: () => developmentAnalysisIsStale({ analysis, ...shot }),
  },
  {
    name: 'whether such an analysis is stale, after a change',
    // Copies the runs with every call: their values stay the same, but none is the object that was
    // analysed.
    run: () =>
      developmentAnalysisIsStale({ analysis, ...shot, runs: shot.runs.map((each) => ({ ...each })) }),
  },
];
