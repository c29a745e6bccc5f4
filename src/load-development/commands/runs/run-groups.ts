import type { DevelopmentRun, ExecutionKind } from '../../model/records/run-types';
import { testConfigurationFingerprint } from '../../model/runs/runs';
import type { Mutable, ReplayedCabinet } from '../replayed-cabinet';

type Run = Mutable<DevelopmentRun>;

const LABELS: Record<ExecutionKind, (earlierRuns: number) => string> = {
  initial: () => 'Initial run',
  exact_repeat: (earlierRuns) => `Exact repeat ${earlierRuns}`,
  additional_sample: (earlierRuns) => `Additional sample ${earlierRuns}`,
};

/** The run and those that it goes back to, the first one first, as far as they have no group yet. */
function lineOf(run: Run, { runs }: ReplayedCabinet): Run[] {
  const line = new Set<Run>();
  for (
    let next: Run | undefined = run;
    next && !next.sampleGroupId && !line.has(next);
    next = runs.get(next.repeatOfRunId ?? '')
  ) {
    line.add(next);
  }
  return [...line].reverse();
}

/** Tells what each run tested as its phone would. Runs of one test share the answer: it takes a phone long. */
function testsIn({ revisions }: ReplayedCabinet): (run: Run) => string {
  const tests = new Map<string, string>();
  return ({ revisionId, stepId, rifleConfigurationEpochId }) => {
    const key = `${revisionId}|${stepId}|${rifleConfigurationEpochId}`;
    const revision = revisions.get(revisionId);
    const step = revision?.steps.find(({ id }) => id === stepId);
    if (!revision || !step) return '';
    const test = tests.get(key) ?? testConfigurationFingerprint(revision, step, rifleConfigurationEpochId);
    tests.set(key, test);
    return test;
  };
}

/**
 * Puts runs and their repeats together, once all that the server knows is read: a clock that was set back sends a repeat
 * before its source. Runs that stand as a phone saved them have their groups already.
 */
export function groupRuns(cabinet: ReplayedCabinet): void {
  const { runs, warnings } = cabinet;
  const testOf = testsIn(cabinet);
  const sizes = new Map<string, number>();
  const count = ({ sampleGroupId }: Run) => sizes.set(sampleGroupId, (sizes.get(sampleGroupId) ?? 0) + 1);
  for (const run of runs.values()) if (run.sampleGroupId) count(run);

  const group = (run: Run) => {
    const named = runs.get(run.repeatOfRunId ?? '');
    const source = named?.sampleGroupId ? named : null;
    if (!source && run.executionKind !== 'initial') {
      warnings.push(`The server does not hold the run that run ${run.id} repeats; it stands by itself.`);
    }
    if (source && run.executionKind === 'exact_repeat') {
      run.intendedSampleCountsByTestPoint = { ...source.intendedSampleCountsByTestPoint };
      run.intendedTotalShots = source.intendedTotalShots;
    }
    run.repeatOfRunId = source?.id ?? null;
    run.sampleGroupId = source?.sampleGroupId ?? run.id;
    const earlierRuns = sizes.get(run.sampleGroupId) ?? 0;
    run.repeatNumber = earlierRuns + 1;
    run.label = LABELS[run.executionKind](earlierRuns);
    run.testConfigurationFingerprint = testOf(run);
    count(run);
  };
  for (const each of runs.values()) for (const run of lineOf(each, cabinet)) group(run);
}
