import { compareText } from '../../shared/text-order';
import { capitalized, counted, listed } from '../../shared/words';
import { isSound } from '../kinds/record-members';
import { holdsResult } from '../model/analysis/run-evidence';
import { runWithout, takenBackShots } from '../model/evidence/taken-back';
import { named, powdersOfStep } from '../model/plans/plan-powders';
import { isOnePowder, powderText } from '../model/plans/powder';
import { changeLines, revisionDifferences, revisionName, sameSteps } from '../model/plans/revision-words';
import type { DevelopmentPlan, DevelopmentRevision } from '../model/records/plan-types';
import type { LoadDevelopmentSnapshot } from '../model/records/snapshot';
import { stepCountedFor } from './counting-runs';
import { otherLotsIn } from './new-lot';
import type { Plans } from './plan-words';

export interface PlanWithRuns {
  plan: DevelopmentPlan;
  revision: DevelopmentRevision;
  snapshot: Pick<Plans, 'revisions' | 'powders'> &
    Pick<LoadDevelopmentSnapshot, 'runs' | 'dispositions' | 'developmentBatches'>;
}

/** What results are worth for a revision that didn't plan them; `apart`: the same test, with powder that no analysis counts together. */
export type Worth = 'here' | 'apart' | 'not';

const FEW_CHANGES = 2;

const COUNTS: Readonly<Record<Worth, string>> = {
  here: 'counts here',
  apart: 'of another lot',
  not: 'doesn’t count here',
};

/** What was changed between a test that was shot and what this revision plans; empty where it has no such test. */
function changedSince(planned: DevelopmentRevision, stepId: string, revision: DevelopmentRevision): string {
  const step = planned.steps.find(({ id }) => id === stepId);
  const place = step ? sameSteps(revision.steps, planned.steps).indexOf(step) : -1;
  if (!step || place < 0) return '';
  const tested = { ...revision, steps: revision.steps.map((each, i) => (i === place ? step : each)) };
  // Of the recipe, much has changed that makes no other test.
  const isOfStep = revisionDifferences(tested, revision).length > 0;
  const before = isOfStep ? tested : { ...tested, fixedRecipe: planned.fixedRecipe };
  // Whoever looks at an older revision has changed that one.
  return planned.revisionNumber > revision.revisionNumber
    ? `changed before it was shot: ${changeLines(revision, before, FEW_CHANGES).join(', ')}`
    : `changed since: ${changeLines(before, revision, FEW_CHANGES).join(', ')}`;
}

/** The runs that were shot as other revisions of the plan say, the newest first, and whether they count for this one. */
export function shotElsewhere({ plan, revision, snapshot }: PlanWithRuns) {
  const takenBack = takenBackShots(snapshot.dispositions);
  return snapshot.runs
    .filter(({ planId, revisionId }) => planId === plan.id && revisionId !== revision.id)
    .map((run) => runWithout(run, takenBack))
    .filter(({ results }) => results.some(holdsResult))
    .sort((a, b) => compareText(b.createdAt, a.createdAt))
    .map((run) => {
      const planned = snapshot.revisions.find((each) => each.id === run.revisionId && isSound(each));
      const same = stepCountedFor(run, revision, snapshot);
      const step = revision.steps.find(({ id }) => id === same);
      const otherLots = planned && step ? otherLotsIn(run, planned, { revision, step, snapshot }) : [];
      const counts: Worth = same === undefined ? 'not' : otherLots.length > 0 ? 'apart' : 'here';
      return {
        run,
        planned,
        powder: planned ? powdersOfStep(planned, run.stepId) : '',
        plannedIn: planned ? revisionName(planned, revision) : 'another revision',
        pointCount: run.results.filter(holdsResult).length,
        counts,
        changed:
          planned && counts === 'not' ? changedSince(planned, run.stepId, revision) : otherLots.join(', '),
      };
    });
}

export type ShotElsewhere = ReturnType<typeof shotElsewhere>[number];

/** Of runs that are worth the same. Whoever has changed the powder must neither take the day's work for lost nor for that of the new one. */
export function shotElsewhereWords(
  { revision, snapshot: { powders: names } }: PlanWithRuns,
  shot: readonly ShotElsewhere[],
): { title: string; worth: string } {
  const powders = [...new Set(shot.map(({ powder }) => powder))].filter(Boolean);
  const points = counted(
    shot.reduce((sum, { pointCount }) => sum + pointCount, 0),
    'point',
  );
  const counts = shot[0]?.counts ?? 'not';
  // Of two ladders that were shot with one powder, only one may count.
  const title =
    `SHOT ${powders.length > 0 ? `WITH ${listed(powders)}` : 'IN OTHER REVISIONS'} · ${points} · ${COUNTS[counts]}`.toUpperCase();
  const now = powderText(revision.fixedRecipe);
  const isOther =
    now !== '' &&
    powders.length > 0 &&
    powders.every((powder) => !isOnePowder(named(powder), revision.fixedRecipe, names));
  const here = revisionName(revision);
  if (counts === 'here') {
    return {
      title,
      worth: `It counts for ${here}, too, which plans the same test, and is analysed by itself.`,
    };
  }
  if (counts === 'apart') {
    const lots = [...new Set(shot.map((each) => each.changed))].join(', ');
    return {
      title,
      worth: `${capitalized(here)} plans the same test with another tin: ${lots}. The same charge of another lot has another velocity, so no analysis counts the two together.`,
    };
  }
  if (isOther) {
    return { title, worth: `All of it is kept. It doesn’t count for ${now}, the powder of ${here}.` };
  }
  const [changed, ...others] = new Set(shot.map((each) => each.changed));
  const why = changed && others.length === 0 ? ` ${capitalized(changed)}.` : '';
  return { title, worth: `All of it is kept. It doesn’t count for ${here}.${why}` };
}
