import type { Question } from '../../core/asking';
import { counted, listed } from '../../shared/words';
import { runsShot } from '../model/analysis/run-evidence';
import { changeLines } from '../model/plans/revision-words';
import { pointsLoadedAs, stepTestedAs } from '../model/plans/same-test';
import type { DevelopmentRevision, DevelopmentStep } from '../model/records/plan-types';
import type { LoadDevelopmentSnapshot } from '../model/records/snapshot';
import { developmentQuantityLabel } from '../model/values/quantity';
import { runsCountedFor } from './counting-runs';
import type { Plans } from './plan-words';

// No analysis counts runs together that tested other points. So one more point ends what was shot of a step, unless it stands in another
// one: its owner hears that before the plan is saved.

type Content = Pick<DevelopmentRevision, 'title' | 'fixedRecipe' | 'safetyEnvelope' | 'steps'>;

interface EndedTest {
  step: DevelopmentStep;
  shotCount: number;
  /** What came to the points that were shot; empty where one of those is gone, too. */
  added: readonly DevelopmentStep['testPoints'][number][];
}

type Snapshot = Pick<Plans, 'revisions' | 'powders'> & Pick<LoadDevelopmentSnapshot, 'runs' | 'dispositions'>;

/** The tests that were shot and end with this change, though it leaves some of their rounds as they are: whoever changes these knows that. */
function endedTests(revision: DevelopmentRevision, content: Content, snapshot: Snapshot): EndedTest[] {
  const after = { ...revision, ...content };
  const runsOf = runsCountedFor(revision, snapshot);
  return revision.steps.flatMap((shot) => {
    const step = content.steps.find(({ id }) => id === shot.id);
    const runs = runsShot(runsOf(shot.id), snapshot.dispositions);
    const tested = { revision, step: shot };
    if (!step || runs.length === 0 || stepTestedAs(after, tested, snapshot.powders)) return [];
    const kept = shot.testPoints.map(({ id }) =>
      pointsLoadedAs({ revision: after, step }, tested, id, snapshot.powders),
    );
    if (kept.every((points) => points.length === 0)) return [];
    const isWhole = kept.every((points) => points.length > 0);
    const results = runs.flatMap((run) => run.results);
    return {
      step,
      shotCount: results.reduce((sum, { actualShotsFired }) => sum + actualShotsFired, 0),
      added: isWhole ? step.testPoints.filter((point) => !kept.flat().includes(point)) : [],
    };
  });
}

export interface EndedTestsQuestion {
  question: Question;
  /** The points that leave what was shot as it is, once they stand in another step. */
  apart: readonly { stepId: string; pointIds: readonly string[] }[];
}

/** Asked before a plan is saved in which shots count no more that did before. */
export function endedTestsQuestion(
  revision: DevelopmentRevision,
  content: Content,
  snapshot: Snapshot,
): EndedTestsQuestion | null {
  const ended = endedTests(revision, content, snapshot);
  if (ended.length === 0) return null;
  const names = listed(ended.map(({ step }) => `“${step.name}”`));
  const shots = counted(
    ended.reduce((sum, { shotCount }) => sum + shotCount, 0),
    'shot',
  );
  const ends = `${shots} of ${names} would count no more, because no analysis compares them with a test that has other points.`;
  const asked = { confirm: 'SHOOT ALL OF IT AGAIN', cancel: 'CHANGE IT' };
  if (ended.every(({ added }) => added.length > 0)) {
    const points = listed(
      ended.flatMap(({ added }) =>
        added.map(({ quantity, value, label }) => developmentQuantityLabel(quantity, value) || label),
      ),
    );
    return {
      question: {
        ...asked,
        title: `Test ${points} in another step?`,
        message: `${ends}\n\nWith ${points} in another step, they go on to count.`,
        another: { label: 'IN ANOTHER STEP' },
      },
      apart: ended.map(({ step, added }) => ({ stepId: step.id, pointIds: added.map(({ id }) => id) })),
    };
  }
  const shotSteps = content.steps.map((step) =>
    ended.some((each) => each.step === step) ? revision.steps.find(({ id }) => id === step.id)! : step,
  );
  const changes = changeLines({ ...content, steps: shotSteps }, content).map((line) => `• ${line}`);
  return {
    question: {
      ...asked,
      title: `Shoot ${names} again?`,
      message: `${[ends, ...changes].join('\n')}\n\nTo go on with what was shot, leave its points as they are, and add another step for the new ones.`,
      isCancelFirst: true,
    },
    apart: [],
  };
}
