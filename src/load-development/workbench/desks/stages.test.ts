/*
 * Checks how the stages of a plan lead the owner about: which view a stage opens, when it asks for
 * a run first, what it says when it is blocked, and which status it shows. The tests work on a
 * real workbench and real run editors over a stored plan; only the plan editors are a stub, and
 * alerts are collected as text. A test opens a stage or saves a run, then reads the route from the
 * workbench and the section, the open question and the statuses from the stages. Statuses come
 * from the place that lies open, so the tests move there before they read them.
 */
import { expect, test } from 'vitest';
import { memoryForms } from '../../../testing/memory-forms';
import { memorySecureStore } from '../../../testing/test-platform';
import { resolveAcceptedLoad } from '../../model/accepted-load/accepted-load';
import { withRecipeCharge } from '../../model/plans/recipe-charge';
import type { DevelopmentDecision } from '../../model/records/outcome-types';
import type { DevelopmentRun } from '../../model/records/run-types';
import { updateDevelopmentRun } from '../../model/runs/runs';
import { charge, createRun } from '../../model/testing/plan-fixture';
import { ofRun, velocitiesField } from '../../run-editor/fields';
import { pointFields, RUN_DETAILS } from '../../run-editor/run-fields';
import { ACCOUNT } from '../../store/testing/account';
import { openPlannedStore } from '../../store/testing/open-store';
import { requirePlace } from '../place';
import { analysisRoute, planRoute, runRoute } from '../route/route';
import { createWorkbench } from '../workbench';
import { createRunEditors } from './run-editors';
import { createStages } from './stages';

/** A plan that lies open, with as many runs of its step; `start` is the app's next life. */
async function openPlan(runCount: number) {
  // The runs are saved straight to the repository before any workbench opens, so that opening
  // finds them like records of an earlier day.
  const { database, repository, ...plan } = await openPlannedStore();
  const runs = Array.from({ length: runCount }, () => createRun(plan));
  for (const run of runs) await repository.saveRun(run);
  const secureStore = memorySecureStore();
  const forms = memoryForms();
  const said: string[] = [];
  const alert = (...texts: string[]) => said.push(texts.join(': '));
  async function start() {
    // A later start builds everything anew over the same database, secure store and forms. What it
    // still knows of the life before must have come through one of these three.
    const workbench = createWorkbench({ ownerUserId: ACCOUNT, database, secureStore });
    const runEditors = createRunEditors(workbench, forms);
    // Nothing is ever pending in the plan and leaving it goes straight through, so no unsaved plan
    // text can hold up a change of stage here.
    const planEditors = {
      isPending: () => false,
      leaveFor: async (...to: Parameters<typeof workbench.goTo>) => workbench.goTo(...to),
    };
    const stages = createStages({ workbench, runEditors, planEditors, alert });
    // Both follow the workbench before it opens; otherwise they would miss the change that opening
    // brings.
    workbench.subscribe(runEditors.follow);
    workbench.subscribe(stages.follow);
    await workbench.open();
    return { workbench, runEditors, stages };
  }
  const opened = await start();
  // Only the first life is led to the plan. A later one stays where opening has put it, which the
  // test about coming back relies on.
  opened.workbench.goTo(planRoute(plan.revision));
  return { ...opened, start, said, runs };
}

test('nobody chooses where only one thing can be opened, but a run is made only by whoever says so', async () => {
  const { workbench, stages } = await openPlan(0);
  stages.open('TARGETS');
  expect(workbench.getState().route.view).toBe('offline_targets');
  workbench.goTo(planRoute(workbench.place().revision!));
  // With no run there is nothing to open, and making one writes a record. So the route stays at
  // the plan and the stage is left as an open question.
  stages.open('AMMUNITION');
  expect(workbench.getState().route.view).toBe('plan');
  expect(stages.getState().asked).toMatchObject({ stage: 'AMMUNITION' });
});

test('a stage asks with which run it is meant, and then stays with that one', async () => {
  const { workbench, runEditors, stages, said, runs } = await openPlan(2);
  stages.open('RESULTS');
  expect(workbench.getState().route.view).toBe('plan');
  const place = workbench.place() as Parameters<typeof stages.choicesFor>[1];
  // The choice is looked up by run id and not by position, so the test doesn't depend on the order
  // in which runs are offered.
  const second = stages.choicesFor('RESULTS', place).find(({ runId }) => runId === runs[1]!.id);
  await stages.choose(second!);
  expect(workbench.getState().route).toMatchObject({ view: 'run', runId: runs[1]!.id });
  expect(stages.getState()).toMatchObject({ section: 'results', asked: null });

  // The run chosen for one stage holds for the next: no question comes up, although the plan has
  // two runs. The exports view also puts the section back to ammunition.
  stages.open('TARGETS');
  expect(workbench.getState().route).toMatchObject({ view: 'exports', runId: runs[1]!.id });
  expect(stages.getState().section).toBe('ammunition');
  stages.open('RESULTS');
  expect(workbench.getState().route.view).toBe('run');

  stages.open('ANALYSIS');
  // Popping takes the message away, so the next check can't pass on an old one.
  expect(said.pop()).toBe('Before analysis: Complete Results before opening Analysis.');
  const editor = runEditors.getState().editor!;
  const group = ofRun(pointFields(runs[1]!.results[0]!.id, 1).groupSize);
  // The typed size changes what blocks the analysis: first the results were missing, now they are
  // there but unsaved. Ammunition still opens, since it stays with the same run and loses nothing
  // typed.
  editor.edit(group.enter('14.2'));
  stages.open('ANALYSIS');
  expect(said.pop()).toContain('Save run changes');
  stages.open('AMMUNITION');
  expect(stages.getState().section).toBe('ammunition');

  await editor.save();
  stages.open('ANALYSIS');
  expect(workbench.getState().route).toMatchObject({ view: 'analysis', runId: runs[1]!.id });
  await workbench.do.generateAnalysis([runs[1]!.id]);
  // One run with one group size typed gives a sample of one; the other run, which wasn't selected,
  // adds nothing.
  expect(workbench.place().analysis?.pointAnalyses[0]?.curatedGroupSizeMm.n).toBe(1);

  // Opening a run by name passes over the question and moves away from the run that the stages had
  // stayed with.
  await stages.openRun(runs[0]!, 'ammunition');
  expect(workbench.getState().route).toMatchObject({ view: 'run', runId: runs[0]!.id });
  expect(stages.getState().section).toBe('ammunition');
});

test('nobody is asked which run is meant where there is only one', async () => {
  const { workbench, stages, said, runs } = await openPlan(1);
  // A single run is taken without asking, so what is said is already the blocker of that very run.
  stages.open('ANALYSIS');
  expect(said).toEqual(['Before analysis: Record at least one shot for this exact run before analysis.']);
  stages.open('RESULTS');
  expect(workbench.getState().route).toMatchObject({ view: 'run', runId: runs[0]!.id });
  expect(stages.getState()).toMatchObject({ section: 'results', asked: null });
});

test('nobody chooses among runs for the one analysis that they have in common', async () => {
  const { workbench, stages, runs } = await openPlan(2);
  for (const run of runs) {
    workbench.goTo(runRoute(run));
    // The function gets the stored run and gives back the changed one. The first result alone is
    // replaced, and the others are passed on so that the run keeps its remaining test points.
    await workbench.do.saveRun(({ results: [first, ...others], ...stored }) =>
      updateDevelopmentRun({ ...stored, results: [{ ...first!, groupSizeMm: 12 }, ...others] }, {}),
    );
  }
  workbench.goTo(planRoute(workbench.place().revision!));
  stages.open('ANALYSIS');
  // Runs were the question in the tests above; here both would lead to the same analysis, so there
  // is nothing to choose.
  expect(workbench.getState().route.view).toBe('analysis');
  expect(stages.getState().asked).toBeNull();
});

test('an analysis isn’t done while results wait to be counted, and “all” counts them', async () => {
  const { workbench, stages, runs } = await openPlan(3);
  const shoot = async (run: DevelopmentRun, change: Partial<DevelopmentRun> = {}) => {
    workbench.goTo(runRoute(run));
    await workbench.do.saveRun(({ results: [first, ...others], ...stored }) =>
      updateDevelopmentRun({ ...stored, results: [{ ...first!, groupSizeMm: 12 }, ...others] }, change),
    );
  };
  // Index 4 is the analysis, the fifth of six stages.
  const status = () => stages.stateAt(workbench.place()).stages[4]!.status;
  // Runs of the same millisecond stand in either order.
  const counted = () => workbench.place().analysis?.selectedRunIds.toSorted();
  const [first, second, third] = runs;
  await shoot(first!);
  // With one run shot, “all” makes no analysis. The first one is therefore asked for by its run
  // id, and only then does the stage count as done.
  await stages.analyseAll();
  expect(counted()).toBeUndefined();
  await workbench.do.generateAnalysis([first!.id]);
  expect(status()).toBe('COMPLETE');

  // A new result that the analysis hasn't counted turns the finished stage active again, until
  // “all” takes it in.
  await shoot(second!);
  expect(status()).toBe('ACTIVE');
  await stages.analyseAll();
  expect(counted()).toEqual([first!.id, second!.id].toSorted());
  expect(status()).toBe('COMPLETE');

  // The third run was shot at another distance, so “all” leaves it out: the first two stay
  // selected. The stage remains active because a result is still uncounted.
  await shoot(third!, { distanceM: 300 });
  await stages.analyseAll();
  expect(counted()).toEqual([first!.id, second!.id].toSorted());
  expect(status()).toBe('ACTIVE');
});

test('a repeat has the distance of the run before it, so that both count together', async () => {
  const { workbench, stages, runs } = await openPlan(1);
  const shoot = (change: Partial<DevelopmentRun> = {}) =>
    workbench.do.saveRun(({ results: [first, ...others], ...stored }) =>
      updateDevelopmentRun({ ...stored, results: [{ ...first!, groupSizeMm: 12 }, ...others] }, change),
    );
  workbench.goTo(runRoute(runs[0]!));
  await shoot({ distanceM: 100, muzzleDevice: 'Brake', boreState: 'fouled' });
  await workbench.do.generateAnalysis([runs[0]!.id]);
  workbench.goTo(runRoute(runs[0]!));
  await workbench.do.repeatRun();
  // No distance is given here. If the repeat hadn't taken over the 100 m, it would be left out
  // like the run at 300 m above, and one run would be selected instead of two.
  await shoot();
  await stages.analyseAll();
  expect(workbench.place().analysis?.selectedRunIds).toHaveLength(2);
});

test('where no run lies open, the stages tell how far the plan has come with all of its runs', async () => {
  const { workbench, stages, runs } = await openPlan(2);
  const { revision } = workbench.place();
  // Goes back to the plan before each reading, since with a run open the statuses would be about
  // that run.
  const atPlan = () => {
    workbench.goTo(planRoute(revision!));
    return stages.stateAt(workbench.place()).stages.map(({ status }) => status);
  };
  // From the fourth stage on: results can be entered, while the analysis and what follows it wait
  // for them.
  expect(atPlan().slice(3)).toEqual(['READY', 'BLOCKED', 'BLOCKED']);
  const [run] = runs;
  workbench.goTo(runRoute(run!));
  await workbench.do.saveRun(({ results: [first, ...others], ...stored }) =>
    updateDevelopmentRun(
      { ...stored, results: [{ ...first!, groupSizeMm: 12 }, ...others] },
      { status: 'complete' },
    ),
  );
  // One of the two runs is complete and the other untouched, which is enough for the results to be
  // done and the analysis to be ready.
  expect(atPlan().slice(3)).toEqual(['COMPLETE', 'READY', 'BLOCKED']);
  workbench.goTo(analysisRoute(revision!, run!.stepId));
  await workbench.do.generateAnalysis([run!.id]);
  await workbench.do.choosePoint(run!.results[0]!.testPointId);
  expect(atPlan().slice(3)).toEqual(['COMPLETE', 'COMPLETE', 'COMPLETE']);
});

test('once a load was accepted, nothing before it is still to be done, whatever is written down later', async () => {
  const { workbench, stages, runs } = await openPlan(1);
  const [run] = runs as [DevelopmentRun];
  const statuses = () => stages.stateAt(workbench.place()).stages.map(({ status }) => status);
  const measure = (groupSizeMm: number) =>
    workbench.do.saveRun(({ results: [first, ...others], ...stored }) =>
      updateDevelopmentRun({ ...stored, results: [{ ...first!, groupSizeMm }, ...others] }, {}),
    );
  // Stands for six finished stages. The later use of with() copies it, so the last comparison
  // still sees six.
  const DONE = Array(6).fill('COMPLETE');
  workbench.goTo(runRoute(run));
  await measure(12);
  // What was shot was loaded before.
  expect(statuses().slice(0, 4)).toEqual(['COMPLETE', 'COMPLETE', 'READY', 'ACTIVE']);
  await workbench.do.generateAnalysis([run.id]);
  await workbench.do.choosePoint(run.results[0]!.testPointId);
  expect(statuses()).toEqual(DONE);

  const { profile, revision, analysis, snapshot } = requirePlace('analysis', workbench.place());
  const [decision] = snapshot.decisions as [DevelopmentDecision];
  const load = resolveAcceptedLoad({ profile, revision, analysis, decision, name: 'Summer' });
  await workbench.do.saveAcceptedLoad(load);
  // The analysis has counted 12 and the run now says 13, so the fifth stage alone is open again.
  // The accepted load keeps the others complete, also the results, which were active after the
  // first measure.
  await measure(13);
  expect(statuses()).toEqual(DONE.with(4, 'ACTIVE'));
  await workbench.do.generateAnalysis([run.id]);
  expect(statuses()).toEqual(DONE);
});

test('the ammunition of a step is its only run; without one, nothing is made unasked', async () => {
  const { workbench, stages, runs } = await openPlan(1);
  const stepId = runs[0]!.stepId;
  stages.openAmmunition(stepId);
  expect(workbench.getState().route).toMatchObject({ view: 'run', runId: runs[0]!.id });

  // A second plan in a store of its own, so the run of the first can't be found here.
  const empty = await openPlan(0);
  empty.stages.openAmmunition(stepId);
  expect(empty.stages.getState().asked?.stage).toBe('AMMUNITION');
  expect(empty.workbench.getState().snapshot.runs).toEqual([]);
});

test('whoever wants the ammunition of one step isn’t offered that of another', async () => {
  const { workbench, stages } = await openPlan(1);
  const [first] = requirePlace('plan', workbench.place()).revision.steps;
  // A copy of the first step whose step and test points get ids of their own, so that the existing
  // run can't be taken for one of this step.
  const second = {
    ...first!,
    id: 'later',
    testPoints: first!.testPoints.map((point, i) => ({ ...point, id: `later-${i}` })),
  };
  await workbench.do.commitRevision({ steps: [first!, second] }, 'Once more');
  stages.openAmmunition('later');
  const { asked } = stages.getState();
  const offered = stages.choicesFor('AMMUNITION', requirePlace('plan', workbench.place()), asked?.stepId);
  // The one run belongs to the first step, so all that is left to offer is a new run for the later
  // one.
  expect(offered.map(({ key }) => key)).toEqual(['new:later']);
});

test('a given-up plan says so, and not that something before it is missing', async () => {
  const { workbench, stages, said, runs } = await openPlan(1);
  // The run also has no shots, which would block the analysis by itself. That the plan is given up
  // has to be said first, since nothing could be entered before it is active again.
  await workbench.do.changePlanStatus('abandoned');
  workbench.goTo(runRoute(runs[0]!));
  stages.open('ANALYSIS');
  expect(said).toEqual([
    'Before analysis: Reactivate this plan from the workspace before creating new work.',
  ]);
});

test('whoever was writing results when the app went comes back to them', async () => {
  const { workbench, runEditors, start, runs } = await openPlan(1);
  workbench.goTo(runRoute(runs[0]!));
  const editor = runEditors.getState().editor!;
  const sectionAfterStart = async () => (await start()).stages.getState().section;

  // Neither edit is saved, so the next life can tell from unsaved text alone where the owner was.
  // Notes belong to the ammunition section, velocities to the results.
  editor.edit(ofRun(RUN_DETAILS.notes).enter('Loaded at night'));
  expect(await sectionAfterStart()).toBe('ammunition');
  editor.edit(velocitiesField(runs[0]!.results[0]!.id, 1).enter('2712'));
  expect(await sectionAfterStart()).toBe('results');
});

test('the charge that a ladder has found leaves its run at its stages, and the way back leads to the plan as it is now', async () => {
  const { workbench, stages, runs } = await openPlan(1);
  const { fixedRecipe } = requirePlace('plan', workbench.place()).revision;
  const found = withRecipeCharge(fixedRecipe, charge('41.5'));
  expect(await workbench.do.commitRevision({ fixedRecipe: found }, 'For the seating depth')).toBe(true);
  const place = requirePlace('plan', workbench.place());
  // The run still points to the revision it was made from. It is offered all the same, because the
  // two recipes differ in nothing but the charge.
  expect(place.revision.id).not.toBe(runs[0]!.revisionId);
  expect(stages.choicesFor('RESULTS', place)).toMatchObject([{ runId: runs[0]!.id, blocker: null }]);
  stages.open('RESULTS');
  await stages.choose(stages.choicesFor('RESULTS', place)[0]!);
  expect(workbench.getState().route).toMatchObject({ view: 'run', runId: runs[0]!.id });
  stages.open('PLAN');
  // The open run belongs to the older revision, yet the way back takes the newest one. Otherwise
  // the owner would land in a plan without the charge just found.
  expect(workbench.getState().route).toEqual(planRoute(place.revision));

  const primer = { ...found, primer: 'Magnum' };
  await workbench.do.commitRevision({ fixedRecipe: primer }, 'Another primer');
  // Another primer makes it another recipe, so the run no longer counts for the plan and nothing
  // is offered.
  expect(stages.choicesFor('RESULTS', requirePlace('plan', workbench.place()))).toEqual([]);
});
