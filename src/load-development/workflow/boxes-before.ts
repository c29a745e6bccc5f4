import { isSound } from '../kinds/record-members';
import { stateOf } from '../model/analysis/run-evidence';
import { withPowderByNow } from '../model/plans/powder';
import { sameSteps } from '../model/plans/revision-words';
import { boxText, roundCharges } from '../model/plans/round-charge';
import { pointsLoadedAs } from '../model/plans/same-test';
import type { DevelopmentRevision, DevelopmentStep } from '../model/records/plan-types';
import type { DevelopmentBatch, DevelopmentRun } from '../model/records/run-types';
import type { LoadDevelopmentSnapshot } from '../model/records/snapshot';
import { heldInstead } from '../model/runs/held-charge';
import { batchesOfRun, roundsLeft } from '../model/runs/reload-batches';
import { isTakenFrom } from '../model/runs/taken-over';
import { stepCountedFor } from './counting-runs';
import { loadedFrom, saidOfCharges } from './loaded-boxes';
import type { Plans } from './plan-words';

// A run stays with the revision that planned it, and so do its boxes. Once the plan says otherwise, their rounds are still on the bench.

type Records = Plans & Pick<LoadDevelopmentSnapshot, 'runs' | 'developmentBatches' | 'dispositions'>;

interface PlannedStep {
  revision: DevelopmentRevision;
  step: DevelopmentStep;
  snapshot: Records;
}

/** A box that was loaded for a former revision of the plan. */
export interface BoxBefore {
  box: DevelopmentBatch;
  run: DevelopmentRun;
  planned: DevelopmentRevision;
  /** How many rounds it still holds. */
  left: number;
  /** "52 gr Kestrel N 150 · NOTED: “necks a bit tight”" */
  held: string;
  /** The test point that gets the same rounds by now; undefined where none does. */
  pointId: string | undefined;
}

export function leftInBox(boxId: string, { developmentBatches, runs }: Omit<Records, 'revisions'>) {
  const box = developmentBatches.find(({ id }) => id === boxId);
  const run = runs.find(({ id }) => id === box?.runId);
  const result = run?.results.find(({ testPointId }) => testPointId === box?.testPointId);
  return box && { box, left: roundsLeft(box, result) };
}

/** The boxes of the step that still hold rounds of former revisions, the newest run first. */
export function boxesBefore({ revision, step, snapshot }: PlannedStep): BoxBefore[] {
  const { plans, runs, developmentBatches, powders } = snapshot;
  const plan = plans.find(({ id }) => id === revision.planId);
  const place = revision.steps.findIndex(({ id }) => id === step.id);
  const taken = new Set<string>();
  return runs
    .filter((run) => run.planId === revision.planId && run.revisionId !== revision.id)
    .sort((a, b) => (a.createdAt < b.createdAt ? 1 : -1))
    .flatMap((run) => {
      const { revision: planned, step: loaded } = loadedFrom(run.id, snapshot);
      if (
        !plan ||
        !planned ||
        !loaded ||
        !isSound(planned) ||
        planned.revisionNumber > revision.revisionNumber
      )
        return [];
      const isOfStep = sameSteps(revision.steps, planned.steps)[place] === loaded;
      // Nobody counts what is left after a whole day at the range.
      if (!isOfStep || stateOf(run, loaded, snapshot) === 'complete') return [];
      const said = saidOfCharges({ plan, revision: planned, snapshot }, run);
      const rounds = roundCharges(withPowderByNow(planned, powders), loaded, said);
      return batchesOfRun(developmentBatches, run).flatMap((box): BoxBefore[] => {
        const left = leftInBox(box.id, snapshot)?.left ?? 0;
        const round = rounds.find(({ point }) => point.id === box.testPointId);
        if (left === 0 || !round) return [];
        const test = { revision: planned, step: loaded };
        const result = run.results.find(({ testPointId }) => testPointId === box.testPointId);
        // No test point was planned with what somebody has found in them since.
        const point = heldInstead(result ?? {}, round)
          ? undefined
          : pointsLoadedAs({ revision, step }, test, box.testPointId, powders).find(
              ({ id }) => !taken.has(id),
            );
        if (point) taken.add(point.id);
        return [{ box, run, planned, left, held: boxText(round), pointId: point?.id }];
      });
    });
}

/** Those of runs that don't count for the revision any more: no list of its runs has them. */
export const boxesAside = (at: PlannedStep): BoxBefore[] =>
  boxesBefore(at).filter(({ run }) => stepCountedFor(run, at.revision, at.snapshot) === undefined);

/** Whether another run has taken over what was loaded for this one: nothing is left to fire there. */
export function isTakenOver(run: DevelopmentRun, snapshot: Omit<Records, 'revisions'>): boolean {
  const { developmentBatches: all } = snapshot;
  const own = all.filter(({ runId }) => runId === run.id);
  return (
    own.every(({ id }) => leftInBox(id, snapshot)?.left === 0) && own.some((box) => isTakenFrom(box, all))
  );
}
