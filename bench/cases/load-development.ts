import {
  appendCapturedRunEvidenceProjection,
  createDevelopmentEvidenceProjection,
} from '../../src/load-development/model/evidence/projection';
import { assertDevelopmentRunEvidenceAppendOnly } from '../../src/load-development/model/evidence/run-collections';
import {
  canonicalDevelopmentJson,
  developmentFingerprint,
} from '../../src/load-development/model/fingerprint';
import { createReadyPlan, createRun, ladder } from '../../src/load-development/model/testing/plan-fixture';
import { importedVelocity } from '../../src/load-development/model/testing/shot-fixture';
import type { BenchCase } from '../harness';

const charges = Array.from({ length: 10 }, (_, i) => `41.${i}`);
const planned = createRun(createReadyPlan([ladder(charges)]));
const run = {
  ...planned,
  results: planned.results.map((result, point) => ({
    ...result,
    shots: Array.from({ length: 10 }, (_, i) => importedVelocity(i + 1, 2700 + i, `file-${point}`)),
  })),
};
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
];
