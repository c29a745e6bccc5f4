import { grouped } from '../../../shared/grouped';
import type { Steps } from '../../../shared/in-turns';
import { remembered } from '../../../shared/remembered';
import type { DevelopmentDisposition } from '../../model/records/evidence-types';
import type { DevelopmentAnalysis } from '../../model/records/outcome-types';
import type { DevelopmentRun } from '../../model/records/run-types';
import { dispositionEvent } from '../evidence/disposition-commands';
import { measurementsOf } from '../evidence/measurements';
import {
  type EvidenceReferences,
  evidenceReferences,
  referenceTo,
  type ServerReference,
} from '../evidence/references';
import type { CommandWorld } from '../telling';
import { METRICS_OF_POINT } from './analysis-metrics';
import { compatibility, type RunPair } from './run-compatibility';

/** What an analysis rests on, as the server knows it. */
export interface AnalysisBasis {
  runs: readonly DevelopmentRun[];
  interpretationRefs: readonly ServerReference[];
  mappingRefs: readonly ServerReference[];
  dispositionRefs: readonly ServerReference[];
  compatibility: readonly RunPair[];
  /** Of each test point. */
  provenance: ReadonlyMap<string, readonly EvidenceReferences[]>;
}

// A commit takes 750,000 bytes. What a thousand shots and more rest on doesn't fit in, and would keep the analysis from the
// server for ever. The fingerprint of its input vouches for what is left out, the least telling first.

const ROOM_BYTES = 700_000;
const METRIC_BYTES = 350;
const REFERENCE_BYTES = 175;
const PAIR_BYTES = 600;

/** The metrics and the candidates, which go in three copies. */
const ownBytes = ({ pointAnalyses, candidates }: DevelopmentAnalysis): number =>
  pointAnalyses.length * METRICS_OF_POINT * METRIC_BYTES + 3 * JSON.stringify(candidates).length;

function createRoom(bytes: number): (needed: number) => boolean {
  let left = bytes;
  return (needed) => {
    if (needed > left) return false;
    left -= needed;
    return true;
  };
}

const dispositionsByRun = remembered((dispositions: readonly DevelopmentDisposition[]) =>
  grouped(dispositions, ({ runId }) => runId),
);

/** All that was measured in the runs, with the references to it. */
function* evidenceIn(runs: readonly DevelopmentRun[], world: CommandWorld) {
  const evidence: (EvidenceReferences & { testPointId: string })[] = [];
  for (const run of runs) {
    for (const measurement of measurementsOf(run)) {
      const { testPointId } = measurement;
      evidence.push({ testPointId, ...evidenceReferences(measurement, run, world) });
      yield;
    }
  }
  return evidence;
}

function* dispositionReferences(dispositions: readonly DevelopmentDisposition[], world: CommandWorld) {
  const references: ServerReference[] = [];
  for (const disposition of dispositions) {
    const event = dispositionEvent(disposition, world);
    if (event) references.push(referenceTo('observation_disposition_event', event));
    yield;
  }
  return references;
}

function* pairsOf(runs: readonly DevelopmentRun[]) {
  const pairs: RunPair[] = [];
  for (const pair of compatibility(runs)) {
    pairs.push(pair);
    yield;
  }
  return pairs;
}

export function* basisOf(analysis: DevelopmentAnalysis, world: CommandWorld): Steps<AnalysisBasis> {
  // A repeat is told as one only after the run that it repeats: in the snapshot they stand as they were made.
  const runs = world.snapshot.runs.filter(({ id }) => analysis.selectedRunIds.includes(id));
  const chosen = dispositionsByRun(world.snapshot.dispositions);
  const dispositions = runs.flatMap(({ id }) => chosen.get(id) ?? []);
  const measurements = runs.reduce((count, run) => count + [...measurementsOf(run)].length, 0);

  const hasRoom = createRoom(ROOM_BYTES - ownBytes(analysis));
  const namesPairs = hasRoom(((runs.length * (runs.length - 1)) / 2) * PAIR_BYTES);
  const namesDispositions = hasRoom(dispositions.length * REFERENCE_BYTES);
  const namesEvidence = hasRoom(measurements * REFERENCE_BYTES);
  const namesMappings = hasRoom(measurements * REFERENCE_BYTES);
  const namesProvenance = hasRoom(measurements * METRICS_OF_POINT * REFERENCE_BYTES);

  const evidence = namesEvidence ? yield* evidenceIn(runs, world) : [];
  return {
    runs,
    interpretationRefs: evidence.map(({ interpretation }) => interpretation),
    mappingRefs: namesMappings ? evidence.map(({ mapping }) => mapping) : [],
    dispositionRefs: namesDispositions ? yield* dispositionReferences(dispositions, world) : [],
    compatibility: namesPairs ? yield* pairsOf(runs) : [],
    provenance: grouped(namesProvenance ? evidence : [], ({ testPointId }) => testPointId),
  };
}
