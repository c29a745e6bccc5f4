/*
 * Drives the load development tab as its owner would, and checks what it says, asks and saves.
 * openRuns sets up one ready plan with two planned runs, and its show function leads to the
 * ammunition or the results of a run. From there the tests prepare state through the workbench's
 * actions, type and press on the screen, reply to questions with answer, and read the outcome from
 * the page or from the workbench's snapshot. Many presses have to wait until the workbench is
 * resting, and those tests wait for that first.
 */
import { act, cleanup, fireEvent, screen, waitFor, within } from '@testing-library/react';
import { expect, test, vi } from 'vitest';
import { connectedApp } from '../../../account/testing/connected-app';
import { ChronographImport } from '../../../chronograph/screens/ChronographImport';
import { parseGarminShotViewCsv } from '../../../chronograph/shotview/parse-shotview';
import { putAway } from '../../../document/items/lifecycle';
import { SOMETHING_ELSE } from '../../../records/charges/counted-as';
import type { ComponentRecord, LoadProfile } from '../../../records/record-types';
import { normalizeLoads } from '../../../records/repair/load';
import type { ChronographSession } from '../../../records/velocity/chronograph-session';
import { nowAfter } from '../../../shared/times';
import { renderIn } from '../../../testing/render-in';
import { createDevelopmentTargetPack } from '../../documents/targets/pack';
import { powderText } from '../../model/plans/powder';
import { withRecipeCharge } from '../../model/plans/recipe-charge';
import { createDevelopmentSafetyAcknowledgement } from '../../model/plans/safety-notice';
import type { DevelopmentStep, DevelopmentTestPoint } from '../../model/records/plan-types';
import type { DevelopmentRun } from '../../model/records/run-types';
import { withHeld } from '../../model/runs/held-charge';
import { batchesOfRun } from '../../model/runs/reload-batches';
import { updateDevelopmentRun } from '../../model/runs/runs';
import { charge, createRun, ladder, projectile, rifle } from '../../model/testing/plan-fixture';
import { typedShot } from '../../model/testing/shot-fixture';
import { judgedBy } from '../../model/testing/shot-step';
import { createReadyBundle } from '../../store/testing/ready-plan';
import { analysisRoute, exportsRoute, planRoute, runRoute, targetsRoute } from '../../workbench/route/route';
import { hearOfPowder } from '../../workbench/testing/hear-of-powder';
import { openedBench } from '../../workbench/testing/opened-bench';
import { LoadDevelopmentTab } from '../LoadDevelopmentTab';

/** The tab, with two planned runs of one revision. */
async function openRuns(step?: DevelopmentStep) {
  // The tests reply to a question with answer, giving the label of the button they choose. What
  // was asked is collected in shown, so shown.at(-1) is the latest question, with its title and
  // message.
  const { core, connection, answer, shown } = await connectedApp();
  const { workbench, stages } = await openedBench(core);
  // The connection is marked as lost before the workspace is opened, so whatever follows has to
  // work without it.
  connection.isLost = true;
  await workbench.do.openWorkspace(rifle, projectile);
  const [profile] = workbench.getState().snapshot.profiles;
  const acknowledgement = createDevelopmentSafetyAcknowledgement({ profile: profile! });
  const bundle = createReadyBundle(profile!, acknowledgement, { step });
  const first = createRun({ ...bundle, acknowledgement });
  // The first run is passed as an existing one, so the second is created in knowledge of it. Both
  // come from the same bundle and share its test points; the tests tell them apart by label and
  // id.
  const second = createRun({ ...bundle, acknowledgement }, { existingRuns: [first] });
  const repository = workbench.repository();
  // These writes go to the repository directly, past the workbench. The refresh after them brings
  // the acknowledgement, the plan and the runs into its state before the tab is rendered.
  await repository.saveSafetyAcknowledgement(acknowledgement);
  await repository.savePlanBundle(bundle);
  for (const run of [first, second]) await repository.saveRun(run);
  await workbench.refresh();
  renderIn(core, <LoadDevelopmentTab />);
  return {
    core,
    answer,
    shown,
    documents: core.documents,
    workbench,
    revision: bundle.revision,
    runs: [first, second] as const,
    // Goes to the run first and then picks its section. Both happen inside one act, so the page
    // has caught up with both by the time this returns.
    show: (run: DevelopmentRun, section: 'ammunition' | 'results') =>
      act(() => {
        workbench.goTo(runRoute(run));
        stages.showSection(section);
      }),
  };
}

/**
 * Waits for the button to appear, and the async act lets what the press set off run on before the
 * test continues. It doesn't wait for the workbench to rest: a test that needs this does so
 * before.
 */
async function pressButton(name: string) {
  const button = await screen.findByRole('button', { name });
  await act(async () => void fireEvent.click(button));
}

// Both runs have the same points with the same charges, so the heading of an open point has to
// carry the label of its run. Without it, nothing at the point would tell which run is being typed
// into.
test('the point that is typed into says of which run it is', async () => {
  const { runs, show } = await openRuns();
  for (const run of runs) {
    show(run, 'results');
    within(screen.getByRole('button', { name: /^Hide POINT 1 / })).getByText(run.label);
  }
});

test('what the plan’s rule goes by is said before anything is loaded, and open where it is entered', async () => {
  // A step of two charges whose rule goes by group centres. Both sections have to name the two
  // values the rule needs, and in the results their fields say so by their placeholder.
  const step = judgedBy(ladder(['41', '41.5'], { kind: 'ocw' }), { strategy: 'ocw_centroid_window' });
  const { runs, show } = await openRuns(step);
  for (const section of ['ammunition', 'results'] as const) {
    show(runs[0], section);
    screen.getByText(
      /^For an answer, shoot 2 runs, .* 2 group centres \(X right \/ Y high\) at each point\.$/,
    );
  }
  for (const axis of ['X right', 'Y high']) {
    const field = screen.getByLabelText<HTMLInputElement>(`Point 1, Group centre ${axis} (mm)`);
    expect(field.placeholder).toBe('needed');
  }
});

test('whoever loads a run reads that its plan gives other charges by now, or a lower maximum', async () => {
  const { workbench, revision, runs, show } = await openRuns();
  show(runs[0], 'ammunition');
  // The boxes are made before the plan changes. So this run stays one of revision 1, and the
  // commit below has something to differ from.
  await act(() => workbench.do.createBatches());
  await act(async () => {
    workbench.goTo(planRoute(revision));
    // Revision 2 lowers the maximum to 41.2 gr and the first point from 41 to 40.2 gr. The second
    // point keeps its 41.5 gr, which is now above the maximum, and so the warning below names that
    // charge.
    const safetyEnvelope = { ...revision.safetyEnvelope, publishedMaxCharge: charge('41.2') };
    const [step] = revision.steps as [DevelopmentStep];
    const [first, ...others] = step.testPoints as [DevelopmentTestPoint, DevelopmentTestPoint];
    const testPoints = [{ ...first, value: '40.2', quantity: charge('40.2') }, ...others];
    const steps = [{ ...step, testPoints }];
    const fixedRecipe = withRecipeCharge(revision.fixedRecipe, charge('41'));
    await workbench.do.commitRevision({ safetyEnvelope, fixedRecipe, steps }, 'The maximum was a slip');
  });
  show(runs[0], 'ammunition');
  screen.getByText('0 of 3 batches confirmed');
  screen.getByText(/^41\.5 gr exceeds .* By now this plan gives 40 gr to 41\.2 gr \(revision 2\)/);
  // The s flag lets the dots match line breaks too, so the pattern finds the change at point 1 on
  // whichever line of the notice it stands.
  const since = /^This run is loaded as revision 1 .* revision 2 counts:.*point 1: 40\.2 gr, here 41 gr/s;
  // That is for later steps: here, the values are the charges.
  expect(screen.getByText(since).textContent).not.toContain('Powder charge');
  // Whoever goes to the targets of this run has to meet the same notice there, not just beside the
  // boxes.
  act(() => workbench.goTo(targetsRoute(runs[0])));
  screen.getByText(since);
});

/** A run whose boxes wait, after the plan was changed at its last point: those of the former one hold so many rounds each. */
async function openRunAfterChange(rounds: number) {
  const { workbench, answer, shown, revision, runs, show } = await openRuns();
  // Waits for the workbench to rest before it looks for the button. The empty act afterwards lets
  // the press run on as far as a question, which the test can then answer.
  const press = async (name: RegExp) => {
    await act(() => vi.waitUntil(() => !workbench.getState().isResting));
    fireEvent.click(screen.getByRole('button', { name }));
    await act(async () => {});
  };
  // The actual rounds in each box of a run, in the order of its points. A null is a box nobody has
  // confirmed, and 0 is one whose rounds have all gone to another run.
  const held = (run: DevelopmentRun) =>
    batchesOfRun(workbench.getState().snapshot.developmentBatches, run).map(
      ({ actualRoundsLoaded }) => actualRoundsLoaded,
    );
  show(runs[0], 'ammunition');
  await act(() => workbench.do.createBatches());
  await act(async () => {
    // All three boxes of the first run are confirmed with the same number before the plan changes,
    // so there are loaded rounds that a later run can take over.
    const boxes = workbench.getState().snapshot.developmentBatches;
    await workbench.do.confirmBatches(boxes.map(({ id }) => ({ batchId: id, rounds, notes: '' })));
    workbench.goTo(planRoute(revision));
    const [step] = revision.steps as [DevelopmentStep];
    // Only the third point changes, from 42 to 41.8 gr. The first two keep their charges, so their
    // rounds fit the new run; the former third box matches no point there and keeps what it holds.
    const testPoints = step.testPoints.map((point, i) =>
      i === 2 ? { ...point, value: 41.8, quantity: charge('41.8') } : point,
    );
    await workbench.do.commitRevision({ steps: [{ ...step, testPoints }] }, 'Less at the top');
  });
  await screen.findByText(/^Loaded for revision 1, and not fired yet: • \d rounds with 41 gr/);
  // The new run has to come from the revision just committed, which is the one at the workbench's
  // place. The revision returned by openRuns is still the former one.
  const { revision: changed, acknowledgement } = workbench.place();
  const run = createRun({ revision: changed!, acknowledgement: acknowledgement! });
  await act(async () => {
    await workbench.repository().saveRun(run);
    await workbench.refresh();
  });
  show(run, 'ammunition');
  await act(() => workbench.do.createBatches());
  return { workbench, answer, shown, runs, run, show, press, held };
}

test('rounds from before that are said to be there as planned are all taken over, and none is lost', async () => {
  // With 8 rounds in each former box, the first new box gets the 7 that were typed and the second
  // takes over all 8. The third has no former rounds of its charge and gets the planned 5. Of the
  // former boxes only the third, with 42 gr, still has its 8.
  const { answer, runs, run, press, held } = await openRunAfterChange(8);
  fireEvent.change(screen.getByLabelText('Batch 1, actual rounds loaded'), { target: { value: '7' } });
  await press(/^ALL LOADED AS PLANNED/);
  await act(async () => answer('YES, THE SAME ROUNDS'));
  await waitFor(() => expect(held(run)).toEqual([7, 8, 5]));
  expect(held(runs[0])).toEqual([0, 0, 8]);
});

test('rounds from before a change of the plan are taken over by one press, and asked about where they are confirmed anew', async () => {
  // The rounds can be taken over in three ways: by confirming all boxes, by confirming one, and by
  // the button made for it. The first is declined here and has to leave every box at null. The
  // other two then move 5 rounds each, and the former run is left with the 5 of its third box.
  const { answer, shown, runs, run, show, press, held } = await openRunAfterChange(5);
  await press(/^ALL LOADED AS PLANNED/);
  expect(shown.at(-1)?.title).toBe('Are these the rounds from before?');
  await act(async () => answer('DON’T CONFIRM'));
  expect(held(run)).toEqual([null, null, null]);
  fireEvent.change(screen.getByLabelText('Batch 1, actual rounds loaded'), { target: { value: '5' } });
  await press(/^CONFIRM ACTUAL BATCH/);
  await act(async () => answer('YES, THE SAME ROUNDS'));
  await waitFor(() => expect(held(run)).toEqual([5, null, null]));
  await press(/^TAKE THESE ROUNDS OVER: 41\.5 GR/);
  await waitFor(() => expect(held(run)).toEqual([5, 5, null]));
  expect(held(runs[0])).toEqual([0, 0, 5]);
  show(runs[0], 'ammunition');
  // Two of the three former boxes were emptied, so exactly two say where their rounds went.
  expect(screen.getAllByText(/TAKEN OVER BY A LATER RUN/)).toHaveLength(2);
});

test('shots that are noted once their box was taken over leave open how many are left, and nobody counts it twice', async () => {
  const { workbench, answer, shown, runs, run, show, press, held } = await openRunAfterChange(5);
  await press(/^TAKE THESE ROUNDS OVER/);
  await waitFor(() => expect(held(run)).toEqual([5, 5, null]));
  show(runs[0], 'results');
  // The change is given as a function of the stored run. It so builds on what is stored by now,
  // not on the run returned by openRuns, which dates from before the boxes were taken over.
  await act(() =>
    workbench.do.saveRun(({ results: [first, ...others], ...stored }) =>
      updateDevelopmentRun({ ...stored, results: [{ ...first!, actualShotsFired: 2 }, ...others] }, {}),
    ),
  );
  screen.getByText(/has taken over rounds of this run, but more are noted/);
  show(run, 'results');
  // The box held 5 rounds, all 5 were taken over, and 2 shots were then noted in the former run: 7
  // for 5 rounds. If those 2 were among them, 5 less 2 leaves 3, and this is the number offered.
  const asked =
    /^Box “.*” \(41 gr\) held 5 rounds, but more are noted: • 2 shot in .* • 5 taken over for this run/;
  screen.getByText(asked);
  await press(/^3 LEFT$/);
  // The answer corrects the box of the later run from 5 to 3. The second box, about which nothing
  // was asked, keeps its 5.
  await waitFor(() => expect(held(run)).toEqual([3, 5, null]));
  expect(screen.queryByText(asked)).toBeNull();

  show(runs[0], 'ammunition');
  await press(/^Show POINT 2 /);
  // The former second box stands at 0 since its rounds were taken over. To type 5 there again
  // could mean new rounds or the same ones, which would then count in both runs, so it has to be
  // asked. Declining leaves the box at 0.
  fireEvent.change(screen.getByLabelText('Batch 2, actual rounds loaded'), { target: { value: '5' } });
  await press(/^APPEND LATEST BATCH CONFIRMATION/);
  expect(shown.at(-1)?.title).toBe('Loaded anew?');
  await act(async () => answer('DON’T CONFIRM'));
  expect(held(runs[0])).toEqual([0, 0, 5]);
});

test('once its powder got its true name, a plan asks whether its limits hold, and tells no run of another powder', async () => {
  const { workbench, documents, revision, runs, show } = await openRuns();
  const { fixedRecipe } = revision;
  const renamed = { ...fixedRecipe, powderManufacturer: '', powderName: 'Harrier 4' };
  const names = ['Harrier 4', powderText(fixedRecipe)];
  // This record ties the two names together: it lists both Harrier 4 and the powder text of the
  // recipe. The plan's powder is thereby known as the same one under a new name.
  const tin = { id: 'tin', categoryCode: 'powder', name: 'Harrier 4', names, values: [] };
  act(() =>
    documents.update((document) => ({ ...document, components: [tin as unknown as ComponentRecord] })),
  );
  show(runs[0], 'ammunition');
  screen.getByText(/^The limits of this plan, up to .* look them up for Harrier 4\./);
  screen.getByRole('button', { name: 'DO THEY HOLD FOR HARRIER 4?' });
  await act(async () => {
    workbench.goTo(planRoute(revision));
    // Taking the new name into the recipe settles the question about the limits. The primer
    // changes with it, so the run still differs from its plan and has a notice, in which the
    // powder must not appear.
    await workbench.do.commitRevision({ fixedRecipe: { ...renamed, primer: 'Magnum' } }, 'Looked up');
  });
  show(runs[0], 'ammunition');
  expect(screen.queryByText(/^The limits of this plan/)).toBeNull();
  expect(screen.getByText(/^This run is loaded as revision 1/).textContent).not.toContain('Harrier');
});

test('after its powder was changed, a plan says wherever results are looked for what was shot, and with which one', async () => {
  const { workbench, revision, runs, show } = await openRuns();
  show(runs[0], 'results');
  // One group size is enough to make this a run with results, so that there is something the
  // change of powder can put out of count.
  await act(() =>
    workbench.do.saveRun(({ results: [first, ...others], ...stored }) =>
      updateDevelopmentRun({ ...stored, results: [{ ...first!, groupSizeMm: 12 }, ...others] }, {}),
    ),
  );
  await act(async () => {
    workbench.goTo(planRoute(revision));
    // Unlike in the test before, no component record links the two names here. Harrier is
    // therefore another powder, and the results shot with the former one don't count for it.
    const fixedRecipe = { ...revision.fixedRecipe, powderManufacturer: '', powderName: 'Harrier' };
    await workbench.do.commitRevision({ fixedRecipe }, 'Out of stock');
  });
  const current = workbench.place().revision!;
  const told = /^All of it is kept\. It doesn’t count for Harrier/;
  screen.getByText(told);
  screen.getByText('REVISION 2 · ACTIVE');
  const [step] = current.steps;
  // After the commit the notice was read at the plan itself. Analysis and exports are the other
  // places where somebody would look for these results and find them gone.
  for (const route of [analysisRoute(current, step!.id), exportsRoute(current)]) {
    act(() => workbench.goTo(route));
    screen.getByText(told);
  }
  // A run that isn't shot yet takes nothing out of sight.
  act(() => workbench.goTo(planRoute(current)));
  await act(() => workbench.do.createRun(step!.id));
  act(() => workbench.goTo(analysisRoute(current, step!.id)));
  screen.getByText(told);
});

test('more shots than rounds were loaded are told where they are written down', async () => {
  const { workbench, runs, show } = await openRuns();
  show(runs[0], 'ammunition');
  await act(() => workbench.do.createBatches());
  const { developmentBatches } = workbench.getState().snapshot;
  const box = developmentBatches.find((each) => each.testPointId === runs[0].results[0]!.testPointId)!;
  // The box is confirmed with 3 rounds. Three velocities fit it and the fourth is one too many,
  // which has to be told while the text is merely typed: nothing is saved in this test after that.
  await act(() => workbench.do.confirmBatch(box.id, 3, ''));
  show(runs[0], 'results');
  const type = (velocities: string) =>
    fireEvent.change(screen.getByLabelText(/^Point 1, new velocities/), { target: { value: velocities } });
  type('2700 2705 2710');
  expect(screen.queryByText(/for a box of/)).toBeNull();
  type('2700 2705 2710 2715');
  screen.getByText(/^4 shots for a box of 3 rounds\./);
  // With the point closed, its field and the message beside it are out of sight, so the heading
  // has to carry the warning.
  fireEvent.click(screen.getByRole('button', { name: /^Hide POINT 1 / }));
  screen.getByText(/^4 shots for a box of 3 rounds · N 4/);
});

test('whoever has shot a test point twice is asked whether its size is that of one group', async () => {
  const { workbench, runs, show } = await openRuns();
  show(runs[0], 'results');
  const type = (field: string | RegExp, value: string) =>
    fireEvent.change(screen.getByLabelText(field), { target: { value } });
  type('Point 1, Group size (mm)', '8.7');
  // Five shots are planned per point, so one set raises no question. The same set twice makes 10,
  // which suggests two groups, and then a single group size is in doubt until the number of groups
  // is given.
  const once = '2700 2705 2710 2701 2706';
  type(/^Point 1, new velocities/, once);
  expect(screen.queryByText(/Several groups\?/)).toBeNull();
  type(/^Point 1, new velocities/, `${once} ${once}`);
  screen.getByText(/^10 shots, and 5 were planned\. Several groups\?/);
  type('Point 1, Number of groups', '2');
  expect(screen.queryByText(/Several groups\?/)).toBeNull();
  await act(() => vi.waitUntil(() => !workbench.getState().isResting));
  await act(async () => void fireEvent.click(screen.getByRole('button', { name: 'SAVE RUN CHANGES' })));
  // A function, so that each attempt of waitFor reads the snapshot anew. A value taken once would
  // stay the one from before the save.
  const saved = () => workbench.getState().snapshot.runs.find(({ id }) => id === runs[0].id)!.results[0];
  await vi.waitFor(() => expect(saved()).toMatchObject({ groupSizeMm: 8.7, groupsShot: 2 }));
});

test('a shot that was taken back and written down anew, or moved away and back, is one shot', async () => {
  const { workbench, runs, show } = await openRuns();
  const [first, second] = runs[0].results;
  // Three shots for a box of 3 rounds, the last of them mistyped. It is taken out and written anew
  // as 2710, and the new shot then goes to point 2 and back. If a former place were counted
  // besides the present one, the box would seem to have fired 4.
  const shots = [2700, 2705, 2170].map((fps, i) => typedShot(i + 1, fps));
  const results = runs[0].results.map((each) =>
    each === first ? { ...each, shots, actualShotsFired: 3 } : each,
  );
  // This write goes past the workbench, so the test itself moves updatedAt on from the stored
  // time, and the refresh afterwards makes the workbench read the run again.
  await workbench.repository().saveRun({ ...runs[0], results, updatedAt: nowAfter(runs[0].updatedAt) });
  await workbench.refresh();
  show(runs[0], 'ammunition');
  await act(() => workbench.do.createBatches());
  const { developmentBatches } = workbench.getState().snapshot;
  const box = developmentBatches.find((each) => each.testPointId === first!.testPointId)!;
  await act(() => workbench.do.confirmBatch(box.id, 3, ''));
  show(runs[0], 'results');
  // The id of the last shot at each point: the first entry belongs to point 1, the second to point
  // 2. The moves below use it to find the shot that was typed, whose id the test can't know
  // beforehand.
  const atFirst = () => {
    const run = workbench.getState().snapshot.runs.find(({ id }) => id === runs[0].id);
    return run!.results.map((result) => result.shots.at(-1)?.id ?? '');
  };
  await act(() => workbench.do.moveShots([shots[2]!.id], null));
  // The point may be open or closed after the move, so it is opened only where a Show button is
  // found.
  const open = screen.queryByRole('button', { name: /^Show POINT 1 / });
  if (open) fireEvent.click(open);
  fireEvent.change(screen.getByLabelText(/^Point 1, new velocities/), { target: { value: '2710' } });
  expect(screen.queryByText(/for a box of/)).toBeNull();
  await act(() => vi.waitUntil(() => !workbench.getState().isResting));
  await act(async () => void fireEvent.click(screen.getByRole('button', { name: 'SAVE RUN CHANGES' })));
  await vi.waitFor(() => expect(atFirst()[0]).not.toBe(shots[2]!.id));
  expect(screen.queryByText(/for a box of/)).toBeNull();
  await act(() => workbench.do.moveShots([atFirst()[0]!], second!.testPointId));
  await act(() => workbench.do.moveShots([atFirst()[1]!], first!.testPointId));
  expect(screen.getByLabelText<HTMLInputElement>('Point 1, Shots fired').value).toBe('3');
  expect(screen.queryByText(/for a box of/)).toBeNull();
});

test('another rifle’s rounds are added only after a question, and where they belong they name the run that has them', async () => {
  const { answer, documents, workbench, runs, show } = await openRuns();
  // Builds the text of a small file: a header and three rows, with speeds from 2701 to 2703 and
  // times one second apart.
  const text = ['#,Speed (FPS),Time', ...[2701, 2702, 2703].map((fps, i) => `${i + 1},${fps},10:02:1${i}`)];
  const session = {
    ...{ id: 'session-1', loadId: 'load-2', source: 'garmin', fileName: 'valley.csv' },
    garminShotViewImport: parseGarminShotViewCsv({ fileName: 'valley.csv', text: text.join('\n') }),
  } as unknown as ChronographSession;
  // The session belongs to this load, and the load to rifle-2. Its file is therefore absent from
  // the first list and appears only once the part for other rifles is opened.
  const load = { id: 'load-2', name: 'Valley load', rifleId: 'rifle-2' } as LoadProfile;
  act(() => documents.commit((data) => ({ ...data, loads: [load], chronographSessions: [session] })));
  const press = async (name: string | RegExp) => {
    await act(() => vi.waitUntil(() => !workbench.getState().isResting));
    await act(async () => void fireEvent.click(screen.getByRole('button', { name })));
  };
  // Collects the shots of all runs, so an empty list proves that a cancelled question has added
  // nothing anywhere.
  const shots = () =>
    workbench.getState().snapshot.runs.flatMap(({ results }) => results.flatMap((result) => result.shots));
  show(runs[0], 'results');
  await press('Show ROUNDS FROM THE CHRONOGRAPH');
  expect(screen.queryByText('valley.csv')).toBeNull();
  await press('Show ROUNDS OF OTHER RIFLES');
  await press('Show valley.csv');
  await press('SMALLEST FIRST');
  await press('ADD 3 ROUNDS TO THIS RUN');
  await act(async () => answer('CANCEL'));
  expect(shots()).toEqual([]);
  await press('ADD 3 ROUNDS TO THIS RUN');
  // Two questions follow each other. This one settles that the rounds come from another rifle; the
  // next one also comes for rounds of the run's own load, as the test with the factory load shows.
  await act(async () => answer('YES, ADD THEM'));
  await act(async () => answer('ADD THEM SO'));
  await vi.waitFor(() => expect(shots()).toHaveLength(3));

  // Seen from the second run, the same file offers the way to the run that has its rounds. There
  // it stands in the first list, although the load is of another rifle, and its three rounds can
  // be taken back until no shot is left.
  show(runs[1], 'results');
  await press('Show ROUNDS FROM THE CHRONOGRAPH');
  await press('Show ROUNDS OF OTHER RIFLES');
  await press('Show valley.csv');
  screen.getByText(/^Its rounds are in another run: Ridge rifle · /);
  await press('OPEN THAT RUN');
  expect(workbench.place().run?.id).toBe(runs[0].id);
  await press('Show ROUNDS FROM THE CHRONOGRAPH');
  await press('Show valley.csv');
  await press(/^TAKE 3 ROUNDS BACK/);
  await vi.waitFor(() => expect(workbench.place().run?.results[0]?.actualShotsFired).toBe(0));
});

test('the rounds of a factory load stand last, and are added only after one question that names both', async () => {
  const { answer, documents, shown, workbench, runs, show } = await openRuns();
  // Makes a session of three speeds counted up from the given one. Unless told otherwise it is
  // created after the second run, so it can have been fired in either of them.
  const saved = (id: string, loadId: string, from: number, createdAt = nowAfter(runs[1].createdAt)) => {
    const fileName = `${id}.csv`;
    const rows = [0, 1, 2].map((i) => `${i + 1},${from + i},1${from % 10}:02:1${i}`);
    const text = ['#,Speed (FPS),Time', ...rows].join('\n');
    const garminShotViewImport = parseGarminShotViewCsv({ fileName, text });
    // The factory session gets the later updatedAt. A list sorted by that alone would put it
    // first, so its last place below shows that the load matters more.
    const updatedAt = id === 'factory' ? '2026-06-02' : '2026-06-01';
    return { id, loadId, source: 'garmin', fileName, createdAt, updatedAt, garminShotViewImport };
  };
  const at = '2001-01-01T08:00:00.000Z';
  const common = {
    ...{ createdAt: at, updatedAt: at, rifleId: rifle.id, componentAttachments: [] },
    bulletWeightGrains: 140,
  };
  // Both loads are for the rifle of the runs, so only the bullet sets them apart: the handload has
  // the one of the workspace with 140 gr, the factory load another one with 123 gr.
  const loads = [
    { ...common, id: projectile.key, name: 'Handload', bullet: projectile.model, powder: '' },
    { ...common, id: 'load-2', name: 'Valley factory', bullet: 'Heron 123 gr', bulletWeightGrains: 123 },
  ];
  const sessions = [
    saved('factory', 'load-2', 2541),
    saved('ladder', projectile.key, 2701),
    saved('of last year', projectile.key, 2681, '2001-06-01T08:00:00.000Z'),
  ];
  act(() =>
    documents.commit((data) => ({
      ...data,
      loads: normalizeLoads(loads, []),
      chronographSessions: sessions as unknown as ChronographSession[],
    })),
  );
  const press = async (name: string | RegExp) => {
    await act(() => vi.waitUntil(() => !workbench.getState().isResting));
    await act(async () => void fireEvent.click(screen.getByRole('button', { name })));
  };
  const shots = () =>
    workbench.getState().snapshot.runs.flatMap(({ results }) => results.flatMap((result) => result.shots));
  show(runs[0], 'results');
  // Three files are there, but the closed heading announces just one as waiting to be shared out.
  screen.getByText('1 to share out · nothing to type');
  await press('Show ROUNDS FROM THE CHRONOGRAPH');
  const files = screen.getAllByRole('button', { name: /^Show .*\.csv$/ });
  // First the handload measured after the runs were made, then the handload from long before them,
  // and last the factory load, though it is as recent as the first.
  expect(files.map((each) => each.getAttribute('aria-label'))).toEqual([
    'Show ladder.csv',
    'Show of last year.csv',
    'Show factory.csv',
  ]);
  await press('Show factory.csv');
  await press('SMALLEST FIRST');
  await press('ADD 3 ROUNDS TO THIS RUN');
  expect(shown.at(-1)?.message).toMatch(/measured with Valley factory .*123 gr.* loaded with .*140 gr/);
  await act(async () => answer('NO'));
  // NO leaves all runs without shots. It doesn't count as an answer for later either, since the
  // next press has to ask the same question again.
  expect(shots()).toEqual([]);
  await press('ADD 3 ROUNDS TO THIS RUN');
  await act(async () => answer('YES, ADD THEM'));
  await act(async () => answer('LOOK AGAIN'));
  // What was answered isn't asked again.
  await press('ADD 3 ROUNDS TO THIS RUN');
  await act(async () => answer('ADD THEM SO'));
  await vi.waitFor(() => expect(shots()).toHaveLength(3));
  await press('Show ladder.csv');
  await press('SMALLEST FIRST');
  await press('ADD 3 ROUNDS TO THIS RUN');
  await act(async () => answer('ADD THEM SO'));
  // The 3 rounds of the factory load and the 3 of the handload make 6. The handload needed one
  // answer only, as its bullet is the one of the run.
  await vi.waitFor(() => expect(shots()).toHaveLength(6));
  screen.getByText('3 imported');
});

test.each(['Run notes', 'Wind / conditions'])(
  '%s that tell of more powder than is published are asked about before they are saved, and said of the rounds that hold it',
  async (field) => {
    const { workbench, runs, answer, shown, show } = await openRuns();
    show(runs[0], 'results');
    fireEvent.click(screen.getByRole('button', { name: /^Show .*run 1/i }));
    // The published maximum is 42.5 gr, so 45 gr in a note is too much for any of these rounds.
    // The press on save has to stop at a question before anything is stored.
    fireEvent.change(screen.getByLabelText(field), { target: { value: 'All with 45 gr' } });
    await act(() => vi.waitUntil(() => !workbench.getState().isResting));
    await act(async () => void fireEvent.click(screen.getByRole('button', { name: 'SAVE RUN CHANGES' })));
    await vi.waitFor(() =>
      expect(shown.at(-1)?.message).toMatch(/“45 gr” is written here, and .* is the most/),
    );
    // Each case fills only one of the two fields. Joining them lets the same check serve both,
    // before and after the question is answered.
    const saved = () => workbench.getState().snapshot.runs.find(({ id }) => id === runs[0].id)!;
    expect(saved().notes + saved().wind).toBe('');
    await act(async () => answer(SOMETHING_ELSE));
    fireEvent.click(await screen.findByRole('switch', { name: 'Point 2' }));
    await pressButton('THEY HOLD 45 GR');
    await vi.waitFor(() => expect(saved().notes + saved().wind).toBe('All with 45 gr'));
    // The switch that was pressed is the one of point 2, so the 45 gr are recorded there and the
    // points beside it stay as they were.
    expect(saved().results.map(({ heldGrains }) => heldGrains)).toEqual([undefined, 45, undefined]);
  },
);

// Each row gives the field, what was found in the rounds, what is typed over it, the planned load
// as the question names it, and what is stored in the end. The second row shows that an emptied
// charge ends as null and isn't filled with the planned 41.
test.each([
  ['Charge', 42.9, '41', '41 GR N 150', 41],
  ['Charge', 42.9, '', '41 GR N 150', null],
  ['Powder', 'Harrier', '', '41 GR N 150', ''],
])(
  'what rounds were found to hold isn’t taken back unasked, and can be said again: %s %s, then “%s”',
  async (name, found, typed, planned, kept) => {
    const { workbench, runs, show } = await openRuns();
    const [run] = runs;
    const [point] = run.results;
    const member = name === 'Charge' ? 'heldGrains' : 'heldPowder';
    show(run, 'ammunition');
    await act(() => workbench.do.createBatches());
    const [box] = batchesOfRun(workbench.getState().snapshot.developmentBatches, run);
    await act(() => workbench.do.confirmBatch(box!.id, 5, '', ''));
    // The finding is stored before the results are opened, so the field starts with it and typing
    // something else means taking it back.
    await act(() =>
      workbench.do.saveRun((each) => withHeld(each, [point!.testPointId], { [member]: found })),
    );
    show(run, 'results');
    const field = () => screen.getByLabelText<HTMLInputElement>(new RegExp(`${name} really in these rounds`));
    const typeAndSave = async () => {
      fireEvent.change(field(), { target: { value: typed } });
      await act(() => vi.waitUntil(() => !workbench.getState().isResting));
      await act(async () => void fireEvent.click(screen.getByRole('button', { name: 'SAVE RUN CHANGES' })));
      screen.getByText(new RegExp(`recorded with .*${found}.* Were they loaded with ${planned}`, 'i'));
    };
    const held = () =>
      workbench.getState().snapshot.runs.find(({ id }) => id === run.id)!.results[0]![member];
    // At first the finding is upheld: the field gets its value back, and the stored one was never
    // touched. The second time the planned load is confirmed, and only then does the stored value
    // give way, while the field keeps what was typed.
    await typeAndSave();
    fireEvent.click(screen.getByRole('button', { name: /^THEY HOLD / }));
    expect([field().value, held()]).toEqual([String(found), found]);
    await typeAndSave();
    await act(async () => void fireEvent.click(screen.getByRole('button', { name: `YES, ${planned}` })));
    await vi.waitFor(() => expect(held()).toBe(kept));
    expect(field().value).toBe(typed);
  },
);

test('feet per second in a field for metres are asked about as such', async () => {
  const { documents, workbench, runs, show } = await openRuns();
  // With metres per second as the unit, the summary field asks for m/s, but the run still stores
  // feet per second. The last check therefore reads a field in fps.
  act(() =>
    documents.commit((data) => ({ ...data, settings: { ...data.settings, velocityUnit: 'mps' as const } })),
  );
  show(runs[0], 'results');
  fireEvent.click(screen.getByRole('button', { name: 'Show CHRONOGRAPH SUMMARY' }));
  const average = screen.getByLabelText<HTMLInputElement>('Point 1, Summary average m/s');
  fireEvent.change(average, { target: { value: '2668' } });
  await act(() => vi.waitUntil(() => !workbench.getState().isResting));
  await act(async () => void fireEvent.click(screen.getByRole('button', { name: 'SAVE RUN CHANGES' })));
  screen.getByText('2668 m/s is faster than any rifle load. Is it in fps?');
  // 2668 fps times 0.3048 is 813.2 m/s when rounded. The press puts that into the field and also
  // carries on with the save, for the button isn't pressed again, and what is stored is 2668 fps.
  fireEvent.click(screen.getByRole('button', { name: /^Change .* to 813\.2$/ }));
  expect(average.value).toBe('813.2');
  const saved = () => workbench.getState().snapshot.runs.find(({ id }) => id === runs[0].id);
  await vi.waitFor(() => expect(saved()?.results[0]?.summaryAverageVelocityFps).toBe(2668));
});

test('words that are saved without the run are asked about in the same way', async () => {
  const { answer, workbench, runs, show } = await openRuns();
  show(runs[0], 'results');
  fireEvent.click(screen.getByRole('button', { name: 'Show MANUAL RECORDS & COMMENTS' }));
  // These comments belong to the manual record, which is stored as evidence and not in the run.
  // They take another way to the store, and 45 gr in them needs the same question there.
  fireEvent.change(screen.getByLabelText('Overall comments'), { target: { value: 'From now on 45 gr' } });
  fireEvent.change(screen.getByLabelText(/^Shooting date/), { target: { value: '26 aug 2006' } });
  const saveAnd = async (said: string) => {
    await act(() => vi.waitUntil(() => !workbench.getState().isResting));
    await act(async () => void fireEvent.click(screen.getByRole('button', { name: 'SAVE MANUAL RECORD' })));
    await act(async () => answer(said));
  };
  // To go back and change the words stores nothing. The other answer stores one record, and the
  // date typed in words then stands in the field as 2006-08-26.
  await saveAnd('CHANGE THEM');
  expect(workbench.getState().snapshot.evidence).toEqual([]);
  await saveAnd('THE PLANNED CHARGES ARE RIGHT');
  await vi.waitFor(() => expect(workbench.getState().snapshot.evidence).toHaveLength(1));
  expect(screen.getByLabelText<HTMLInputElement>(/^Shooting date/).value).toBe('2006-08-26');
  // Opens the point and gives its label field. Several buttons may match the name, so the last one
  // on the page is taken.
  const labelAt = (place: number) => {
    fireEvent.click(screen.getAllByRole('button', { name: new RegExp(`^Show POINT ${place} `) }).at(-1)!);
    return screen.getByLabelText<HTMLInputElement>(`Point ${place} user label`);
  };
  // The field of point 2 is looked up first, then the label of point 1 is written into it. Two
  // points with the same label are asked about at the next save, and declining leaves the one
  // record as it was.
  fireEvent.change(labelAt(2), { target: { value: labelAt(1).value } });
  await saveAnd('CHANGE THEM');
  expect(workbench.getState().snapshot.evidence).toHaveLength(1);
});

test('a batch that was counted again says what was confirmed before', async () => {
  const { workbench, runs, show } = await openRuns();
  show(runs[0], 'ammunition');
  await act(() => workbench.do.createBatches());
  const { developmentBatches } = workbench.getState().snapshot;
  const batch = developmentBatches.find(({ batchCode }) => batchCode.endsWith('-P1'));
  // Two confirmations of the same box, first 6 and then 5 rounds. The 6 has been superseded and is
  // told as earlier; the 5 is what holds now, so exactly one line begins that way.
  await act(() => workbench.do.confirmBatch(batch!.id, 6, 'One spare'));
  await act(() => workbench.do.confirmBatch(batch!.id, 5, 'Counted again\nNecks tight'));
  fireEvent.click(screen.getByRole('button', { name: /^Show POINT 1 / }));
  screen.getByText(/^Earlier: 6 · One spare · /);
  expect(screen.getAllByText(/^Earlier: /)).toHaveLength(1);
  // Without its line break, one note would run into the other.
  expect(screen.getByLabelText<HTMLTextAreaElement>('Batch 1, loading notes').value).toBe(
    'Counted again\nNecks tight',
  );
});

test.each([
  ['alone', /^CONFIRM ACTUAL BATCH: 41 GR/, '1 of 3 batches confirmed'],
  ['with all others', /^ALL LOADED AS PLANNED/, '3 of 3 batches confirmed'],
])(
  'whoever notes another charge at a box can say that its rounds hold that, confirming it %s',
  async (_, button, told) => {
    // A charge of 41.3 gr is below the published 42.5, so the question is about what the rounds
    // hold and not about too much. It interrupts the confirmation, which has to go on afterwards
    // as it was begun: for one box or for all three.
    const { workbench, answer, runs, show } = await openRuns();
    show(runs[0], 'ammunition');
    await act(() => workbench.do.createBatches());
    const type = (label: string, value: string) =>
      fireEvent.change(screen.getByLabelText(label), { target: { value } });
    type('Batch 1, actual rounds loaded', '5');
    type('Batch 1, loading notes', 'all 41.3 gr');
    await act(() => vi.waitUntil(() => !workbench.getState().isResting));
    fireEvent.click(screen.getByRole('button', { name: button }));
    await act(async () => answer(SOMETHING_ELSE));
    await pressButton('THEY HOLD 41.3 GR');
    await screen.findByText(/^POINT 1 · 41 gr · LOADED WITH 41\.3 gr · NOTED: “all 41\.3 gr”$/);
    await screen.findByText(told);
  },
);

// Each row gives a name for the case, the field, what is typed there, and the warning it must
// raise. In two rows 42.9 gr exceeds the published 42.5 gr; in the lot's row it is the powder that
// differs, for which 41 gr is too much.
test.each([
  [
    'note at its box',
    'Batch 1, loading notes',
    'weighs 42.9 gr',
    /^(At their box: )?“42\.9 gr” is written here, and 42\.5 gr /,
  ],
  ['lot at its box', 'Batch 1, other powder lot', 'Harrier lot 3', /40\.5 gr .*“Harrier lot 3” reads like/s],
  ['charge', 'Point 1, Charge really in these rounds (gr)', '42.9', /^By now 42\.5 gr is the most /],
])(
  'a %s that is only typed warns at the box and beside the results of its rounds',
  async (_, field, text, told) => {
    const { workbench, runs, show } = await openRuns();
    const [run] = runs;
    show(run, 'ammunition');
    await act(() => workbench.do.createBatches());
    const [box] = batchesOfRun(workbench.getState().snapshot.developmentBatches, run);
    await act(() => workbench.do.confirmBatch(box!.id, 5, ''));
    // From here on 40.5 gr is the most for Harrier. Box 1 holds 41 gr, which is fine for its own
    // powder but not for this one, if the lot reads like it.
    act(() => hearOfPowder(workbench, 'Harrier', 40.5));
    const isAtBox = field.startsWith('Batch');
    // The label of the field tells in which section it stands. The warning has to appear there
    // first and then in the other section.
    const [typedIn, other] = isAtBox
      ? (['ammunition', 'results'] as const)
      : (['results', 'ammunition'] as const);
    show(run, typedIn);
    if (isAtBox) fireEvent.click(screen.getByRole('button', { name: /^Show POINT 1 / }));
    const type = (value: string) => {
      fireEvent.change(screen.getByLabelText(field), { target: { value } });
      fireEvent.blur(screen.getByLabelText(field));
    };
    // Typed, emptied and typed again: the warning has to follow the text both ways. There is no
    // press on save in between, so what the other section shows comes from text that is merely
    // typed.
    type(text);
    await screen.findByText(told);
    type('');
    await vi.waitFor(() => expect(screen.queryByText(told)).toBeNull());
    type(text);
    show(run, other);
    await screen.findByText(told);
  },
);

test('a note that was typed before the app ended is asked about where its box is opened again', async () => {
  const { core, workbench, runs, show } = await openRuns();
  const [run] = runs;
  show(run, 'ammunition');
  await act(() => workbench.do.createBatches());
  await pressButton('Show POINT 2 · 41.5 gr');
  fireEvent.change(screen.getByLabelText('Batch 2, loading notes'), { target: { value: 'weighs 42.9 gr' } });
  // Unmounting the tab and rendering it again on the same core is like a new start for the page:
  // the state of its components is gone, and the typed note has to come back from elsewhere.
  cleanup();
  renderIn(core, <LoadDevelopmentTab />);
  screen.getByText(/^At their box: “42\.9 gr” is written here/);
  await pressButton('Show POINT 2 · 41.5 gr');
  await screen.findByRole('button', { name: /THEY HOLD 42\.9 GR/ });
  // While the point was closed, the warning stood outside its box. Now the box asks for itself,
  // and the same words must not be there twice.
  expect(screen.getAllByText(/“42\.9 gr” is written here/)).toHaveLength(1);
});

test('a box says what its rounds count as beside notes that no rule understands, and how to say otherwise', async () => {
  const { workbench, runs, show } = await openRuns();
  const [run] = runs;
  show(run, 'ammunition');
  await act(() => workbench.do.createBatches());
  expect(screen.queryByText(/whatever is written here/)).toBeNull();
  // The note has no number in it, so there is no charge to ask about. The page then says what the
  // rounds count as whatever the note means, and names the limit beside it.
  fireEvent.change(screen.getByLabelText('Batch 1, loading notes'), { target: { value: 'skaal was af' } });
  screen.getByText(
    /^These rounds count as 41 gr .* behind .*whatever is written here\. 42\.5 gr is the most/,
  );
  await pressButton(SOMETHING_ELSE);
  // With an unknown charge the rounds are not to be fired, and the sentence that they count as 41
  // gr has to go, since it would contradict that.
  await pressButton('NOBODY KNOWS WHAT THEY HOLD');
  await screen.findByText(/^POINT 1 · .*LOADED WITH an unknown charge, NOT TO BE FIRED/);
  expect(screen.queryByText(/whatever is written here/)).toBeNull();
});

test.each([
  ['THEY HOLD ANOTHER CHARGE', /^Point 1, Charge really in these rounds/],
  ['SOME HOLD ANOTHER CHARGE', /^Point 1, Charge of some of these rounds/],
])(
  'whoever knows what a box holds is led to where that is typed, also while they fill it: %s',
  async (said, field) => {
    const { workbench, runs, show } = await openRuns();
    show(runs[0], 'ammunition');
    await act(() => workbench.do.createBatches());
    // The note names no charge, so the buttons can't offer one. Each of them leads to a field
    // instead: one for the charge of all these rounds, the other for the charge of some. The box
    // isn't confirmed at this time.
    fireEvent.change(screen.getByLabelText('Batch 1, loading notes'), { target: { value: 'a few topped' } });
    await pressButton(SOMETHING_ELSE);
    await pressButton(said);
    await screen.findByLabelText(field);
  },
);

test.each(['DON’T CONFIRM', 'LOADED, NOT TO BE FIRED'])(
  'rounds that hold too much can be loaded anew as planned, and their box says only that: %s',
  async (said) => {
    const { workbench, answer, runs, show } = await openRuns();
    show(runs[0], 'ammunition');
    await act(() => workbench.do.createBatches());
    const type = (label: string, value: string) =>
      fireEvent.change(screen.getByLabelText(label), { target: { value } });
    type('Batch 1, actual rounds loaded', '5');
    // 43.3 gr is above the published 42.5. After the owner has said that the rounds hold it, a
    // second question follows: whether to confirm such a box at all. Each row takes one of its
    // answers.
    type('Batch 1, loading notes', 'all 43.3 gr');
    await act(() => vi.waitUntil(() => !workbench.getState().isResting));
    fireEvent.click(screen.getByRole('button', { name: /^CONFIRM ACTUAL BATCH: 41 GR/ }));
    await act(async () => answer(SOMETHING_ELSE));
    await pressButton('THEY HOLD 43.3 GR');
    await act(() => vi.waitUntil(() => !workbench.getState().isResting));
    await act(async () => answer(said));
    await screen.findByText(/^POINT 1 · 41 gr · LOADED WITH 43\.3 gr, ABOVE THE PUBLISHED /);
    await act(() => vi.waitUntil(() => !workbench.getState().isResting));
    // After DON’T CONFIRM the point is still open with its unsaved text. After the other answer
    // the box is confirmed and its point closed, so it has to be opened to reach the button.
    if (said === 'DON’T CONFIRM') screen.getByText('What is typed here isn’t saved yet.');
    else fireEvent.click(screen.getByRole('button', { name: /^Show POINT 1 / }));
    fireEvent.click(screen.getByRole('button', { name: 'LOADED ANEW, AS PLANNED' }));
    await act(async () => answer('YES, 41 GR N 150'));
    // The heading has to end right after 41 gr: neither the 43.3 nor the note about it may remain.
    // With nothing left to correct, the button goes as well.
    await screen.findByText(/^POINT 1 · 41 gr$/);
    expect(screen.queryByRole('button', { name: 'LOADED ANEW, AS PLANNED' })).toBeNull();
  },
);

test.each([
  ['THE CHARGE IS 41 GR', /^POINT 1 · 41 gr · NOTED: “two got 0\.8 more”$/],
  ['SOME HOLD 41.8 GR', /^POINT 1 · 41 gr · LOADED WITH up to 41\.8 gr, ABOVE THE PUBLISHED 41\.6 gr/],
])('a loaded box whose note means too much by now asks what its rounds hold: %s', async (said, told) => {
  const { workbench, answer, runs, show } = await openRuns();
  show(runs[0], 'ammunition');
  await act(() => workbench.do.createBatches());
  const [box] = batchesOfRun(workbench.getState().snapshot.developmentBatches, runs[0]!);
  // The note means 41 plus 0.8, so 41.8 gr, which is below 42.5 and passes when the box is
  // confirmed.
  await act(() => workbench.do.confirmBatch(box!.id, 5, 'two got 0.8 more'));
  // Now 41.6 gr is the most for this powder, and the 41.8 gr of the note are too much for a box
  // that is already loaded. The heading has to say so without anyone touching the box.
  act(() => hearOfPowder(workbench, 'N 150', 41.6));
  await act(() => vi.waitUntil(() => !workbench.getState().isResting));
  fireEvent.click(screen.getByRole('button', { name: /^Show POINT 1 .* PERHAPS 41\.8 gr, AND TOO MUCH/ }));
  await pressButton('SAY WHAT THEY HOLD');
  // That the planned charge is right can be answered in the question itself. That some rounds hold
  // more is one step further, behind the answer for something else, and is a button on the page.
  if (said.startsWith('SOME')) {
    await act(async () => answer(SOMETHING_ELSE));
    await pressButton(said);
  } else await act(async () => answer(said));
  await screen.findByText(told);
  expect(screen.queryByRole('button', { name: 'SAY WHAT THEY HOLD' })).toBeNull();
});

test('whoever notes at a box that a bottle held another powder can say so of all that was loaded from it', async () => {
  const { workbench, answer, runs, show } = await openRuns();
  show(runs[0], 'ammunition');
  await act(() => workbench.do.createBatches());
  // Harrier may be loaded with 40.5 gr at most. All three charges of this run, from 41 to 42 gr,
  // are above that.
  act(() => hearOfPowder(workbench, 'Harrier', 40.5));
  const type = (label: string, value: string) =>
    fireEvent.change(screen.getByLabelText(label), { target: { value } });
  type('Batch 1, actual rounds loaded', '5');
  screen.getByText(/^On the box: 41 gr N 150 · Fielding Match 140 gr · Find the charge /);
  type('Batch 1, loading notes', 'Harrier was in the bottle');
  await act(() => vi.waitUntil(() => !workbench.getState().isResting));
  fireEvent.click(screen.getByRole('button', { name: /^CONFIRM ACTUAL BATCH: 41 GR/ }));
  await act(async () => answer(SOMETHING_ELSE));
  await pressButton('THEY HOLD HARRIER');
  // The bottle served more than one box, so this answer gives the other powder to the rounds of
  // every point. Point 3 is then told as holding Harrier although its box isn't confirmed: the
  // count stays at 1 of 3.
  await act(async () => answer('ALL OF THEM DO'));
  await act(() => vi.waitUntil(() => !workbench.getState().isResting));
  await act(async () => answer('LOADED, NOT TO BE FIRED'));
  await screen.findByText('1 of 3 batches confirmed');
  screen.getByText(/^POINT 3 · 42 gr · LOADED WITH 42 gr Harrier, ABOVE THE PUBLISHED 40\.5 gr/);
});

test.each([
  ['taken apart', 0, 'LOADED'],
  ['fired', 5, '5 LEFT'],
])(
  'a box whose rounds were all %s is full again once its owner says so, with as many as before',
  async (_, fired, told) => {
    const { workbench, answer, shown, runs, show } = await openRuns();
    const [run] = runs;
    show(run, 'ammunition');
    await act(() => workbench.do.createBatches());
    const [box] = batchesOfRun(workbench.getState().snapshot.developmentBatches, run);
    // Sets the shots fired at the first point to the number of the row and leaves the other points
    // alone.
    const shoot = (each: DevelopmentRun) =>
      updateDevelopmentRun(each, {
        results: each.results.map((result, i) => (i === 0 ? { ...result, actualShotsFired: fired } : result)),
      });
    await act(() => workbench.do.saveRun(shoot));
    // With 5 shots noted, the 5 rounds are used up by themselves. In the other row nothing was
    // fired, so the last argument has to say that none are left.
    await act(() => workbench.do.confirmBatch(box!.id, 5, '', '', fired ? undefined : 'none left'));
    const noteAndSay = async (note: string, said: string) => {
      fireEvent.click(screen.getByRole('button', { name: /^Show POINT 1 / }));
      fireEvent.change(screen.getByLabelText('Batch 1, loading notes'), { target: { value: note } });
      await act(() => vi.waitUntil(() => !workbench.getState().isResting));
      fireEvent.click(screen.getByRole('button', { name: /^APPEND LATEST BATCH CONFIRMATION/ }));
      await vi.waitFor(() => expect(shown.at(-1)?.title).toBe('Is this box full again?'));
      await act(async () => answer(said));
    };
    // A note on an empty box can be about the former rounds or about new ones. To say that it is
    // still empty keeps the 5 that were loaded, and the heading goes on telling why none are
    // there.
    await noteAndSay('Dented', 'NO, STILL EMPTY');
    await screen.findByText(fired ? /actual 5 · ALL SHOT$/ : /actual 5 · NO ROUNDS LEFT$/);
    // Now more than is published by then: whoever fills it is warned of that, too.
    act(() => hearOfPowder(workbench, 'N 150', 40));
    await noteAndSay('Once more', 'YES, WITH 5 ROUNDS');
    await act(async () => answer('LOADED, NOT TO BE FIRED'));
    // The new 5 rounds are added to those that were fired: 5 and 5 make 10, of which 5 are left.
    // Rounds that were taken apart don't add up, so that box is back at 5.
    await screen.findByText(new RegExp(`actual ${5 + fired} · ${told}$`));
  },
);

test('more rounds than were loaded into a box are confirmed once their owner has said what those hold', async () => {
  const { workbench, answer, shown, runs, show } = await openRuns();
  show(runs[0], 'ammunition');
  await act(() => workbench.do.createBatches());
  const { developmentBatches } = workbench.getState().snapshot;
  const batch = developmentBatches.find(({ batchCode }) => batchCode.endsWith('-P1'))!;
  await act(() => workbench.do.confirmBatch(batch.id, 5, ''));
  fireEvent.click(screen.getByRole('button', { name: /^Show POINT 1 / }));
  // The box is confirmed with 5 rounds, and 10 are typed. The question reminds of the former 5 and
  // their charge, as the number alone doesn't say what the added ones hold.
  fireEvent.change(screen.getByLabelText('Batch 1, actual rounds loaded'), { target: { value: '10' } });
  const confirm = async (said: string) => {
    await act(() => vi.waitUntil(() => !workbench.getState().isResting));
    fireEvent.click(screen.getByRole('button', { name: /^APPEND LATEST BATCH CONFIRMATION/ }));
    await vi.waitFor(() => expect(shown.at(-1)?.message).toBe('This box had 5 rounds with 41 gr N 150.'));
    await act(async () => answer(said));
  };
  // Declining leaves the confirmed 5 in place. Only the second answer, which gives all rounds the
  // same load, brings the box to 10.
  await confirm('DON’T CONFIRM');
  screen.getByText(/actual 5 · LOADED$/);
  await confirm('ALL HOLD 41 GR N 150');
  await screen.findByText(/actual 10 · LOADED$/);
});

test('whoever types 0 at a loaded box can say that none are left, and what was loaded stays', async () => {
  const { workbench, answer, runs, show } = await openRuns();
  show(runs[0], 'ammunition');
  await act(() => workbench.do.createBatches());
  const { developmentBatches } = workbench.getState().snapshot;
  const batch = developmentBatches.find(({ batchCode }) => batchCode.endsWith('-P1'))!;
  await act(() => workbench.do.confirmBatch(batch.id, 5, ''));
  fireEvent.click(screen.getByRole('button', { name: /^Show POINT 1 / }));
  fireEvent.change(screen.getByLabelText('Batch 1, actual rounds loaded'), { target: { value: '0' } });
  await act(() => vi.waitUntil(() => !workbench.getState().isResting));
  fireEvent.click(screen.getByRole('button', { name: /^APPEND LATEST BATCH CONFIRMATION/ }));
  // The typed 0 isn't stored as the number that was loaded. The box keeps its actual 5 and is
  // marked as having none left, and the field returns to 5.
  await act(async () => answer('NO ROUNDS LEFT'));
  await screen.findByText(/actual 5 · NO ROUNDS LEFT$/);
  expect(screen.getByLabelText<HTMLInputElement>('Batch 1, actual rounds loaded').value).toBe('5');
  await act(() => vi.waitUntil(() => !workbench.getState().isResting));
  // Takes the mark back by a single press. Since the 5 were kept, nobody has to type how many
  // there were.
  fireEvent.click(screen.getByRole('button', { name: 'SOME ARE LEFT' }));
  await screen.findByText(/actual 5 · LOADED$/);
});

test.each([
  [4, '3 of 3 batches confirmed', 'ALL LOADED · ENTER RESULTS'],
  [0, '3 of 3 batches confirmed, 1 without rounds', 'ENTER RESULTS'],
])(
  'one touch says that all boxes were loaded as planned, but for the %d rounds that were typed',
  async (rounds, told, next) => {
    const { workbench, runs, show } = await openRuns();
    show(runs[0], 'ammunition');
    await act(() => workbench.do.createBatches());
    // A slip in what is published would let each of these charges through.
    screen.getByText('Published for N 150: 40 gr to 42.5 gr · Manual, page 212');
    // Only the first box gets a number of its own. The other two are left to the button, which
    // confirms them with the planned 5.
    fireEvent.change(screen.getByLabelText('Batch 1, actual rounds loaded'), {
      target: { value: String(rounds) },
    });
    await act(() => vi.waitUntil(() => !workbench.getState().isResting));
    fireEvent.click(
      screen.getByRole('button', { name: /^ALL LOADED AS PLANNED: 41 GR TO 42 GR .* IN EACH ROUND$/ }),
    );
    await screen.findByText(told);
    const { developmentBatches } = workbench.getState().snapshot;
    // Sorted, as the order of the boxes doesn't matter here. The default sort compares as text,
    // which gives the right order for single digits. A typed 0 has to survive and not be replaced
    // by the planned 5.
    expect(developmentBatches.map((batch) => batch.actualRoundsLoaded).sort()).toEqual([rounds, 5, 5]);
    expect(screen.getByRole('button', { name: next })).toBeTruthy();
  },
);

test('a session on the chronograph’s page leads to its open rounds in a run that may have fired them, until one has', async () => {
  const { core, answer, documents, workbench, runs } = await openRuns();
  // Speeds given at the end are added to the three fixed ones. Called again with the same id, this
  // gives the same session with more shots in it.
  const session = (id: string, loadId: string, createdAt: string, ...later: number[]) => {
    const speeds = [2701, 2702, 2703, ...later];
    const text = ['#,Speed (FPS),Time', ...speeds.map((fps, i) => `${i + 1},${fps},10:02:1${i}`)];
    return {
      ...{ id, loadId, createdAt, source: 'garmin', fileName: `${id}.csv`, calibrationEvents: [] },
      ...{
        evidenceLinkEvents: [],
        rawVelocitiesFps: [],
        acceptedVelocitiesFps: [],
        rejectedVelocitiesFps: [],
      },
      garminShotViewImport: parseGarminShotViewCsv({ fileName: `${id}.csv`, text: text.join('\n') }),
    } as unknown as ChronographSession;
  };
  workbench.goTo(runRoute(runs[0]));
  // The first run is marked as loaded and the second stays planned. A third one is made next,
  // loaded as well but with all its shots written down, so it must not be offered for the rounds.
  await act(() => workbench.do.saveRun((run) => updateDevelopmentRun(run, { status: 'loaded' })));
  // A run that only waits for its groups has no use for a chronograph.
  await act(() => vi.waitUntil(() => !workbench.getState().isResting));
  await act(() => workbench.do.repeatRun());
  // Called for each point, so every point gets shots of its own and no two share the same objects.
  const shotsOfPoint = () => [2701, 2702, 2703, 2704, 2705].map((fps, i) => typedShot(i + 1, fps));
  await act(() =>
    workbench.do.saveRun((run) => {
      const results = run.results.map((result) => ({ ...result, shots: shotsOfPoint() }));
      return updateDevelopmentRun(run, { status: 'loaded', results });
    }),
  );
  // A time after the newest run was made. Of the three sessions only ladder can belong here:
  // long-ago is older than the runs, and the third is from a load for another rifle.
  const later = nowAfter(workbench.place().run!.createdAt);
  const sessions = [
    session('ladder', 'load-1', later),
    session('long-ago', 'load-1', '2020-01-01T00:00:00.000Z'),
    session('of-another-rifle', 'load-2', later),
  ];
  const loads = [rifle.id, 'rifle-2'].map((rifleId, i) => ({ id: `load-${i + 1}`, name: 'Match', rifleId }));
  act(() => {
    documents.commit((data) => ({ ...data, loads: loads as LoadProfile[], chronographSessions: sessions }));
  });
  renderIn(core, <ChronographImport />);
  const ways = () => screen.queryAllByRole('button', { name: /^SHARE THE ROUNDS OUT IN / });
  // The one that was loaded comes first.
  expect(ways().map(({ textContent }) => textContent!.slice(-5))).toEqual(['RUN 1', 'RUN 2']);
  await act(async () => void fireEvent.click(ways()[0]!));
  // The press leads over to the development tab and to the chosen run, and the file is already
  // open there: its button says Hide.
  await screen.findByRole('button', { name: 'Hide ladder.csv' });
  expect([core.navigation.getState().tab, workbench.place().run?.id]).toEqual(['development', runs[0].id]);
  await act(() => vi.waitUntil(() => !workbench.getState().isResting));
  await act(async () => void fireEvent.click(screen.getByRole('button', { name: 'SMALLEST FIRST' })));
  await act(
    async () => void fireEvent.click(screen.getByRole('button', { name: 'ADD 3 ROUNDS TO THIS RUN' })),
  );
  await act(async () => answer('ADD THEM SO'));
  await vi.waitFor(() => expect(ways()).toEqual([]));
  // What is measured later in the same session was fired there, too.
  act(() => {
    // The same session, now with a fourth shot of 2704. Three of its rounds are in run 1, so the
    // open one is offered for that run alone.
    const longer = session('ladder', 'load-1', later, 2704);
    documents.commit((data) => ({ ...data, chronographSessions: [longer] }));
  });
  expect(ways().map(({ textContent }) => textContent!.slice(-5))).toEqual(['RUN 1']);
  // Replaces the whole list of sessions, so an empty list means that the file is gone.
  const put = (chronographSessions: ChronographSession[]) =>
    act(() => documents.commit((data) => ({ ...data, chronographSessions })));
  const [stored] = documents.latest().chronographSessions;
  // The source of the 3 shots is put in the trash, then removed, then put back. The run counts the
  // shots all the while, so the first two states have to be told, and the notice goes with the
  // third.
  put([putAway(stored!, { action: 'trash', nextState: 'trashed' }, later)]);
  screen.getByText(/^“ladder\.csv” \(saved .*\) is in Trash, and this run still counts 3 shots of it\.$/);
  put([]);
  screen.getByText(/^“ladder\.csv” .* isn’t among your chronograph sessions, and this run still counts 3 /);
  screen.getByRole('button', { name: 'TAKE 3 ROUNDS BACK OUT OF THIS RUN' });
  put([stored!]);
  expect(screen.queryByText(/this run still counts/)).toBeNull();
  // Rounds that had strayed there find the way to any run.
  const added = workbench.getState().snapshot.evidence.find(({ kind }) => kind === 'chronograph_import');
  // Goes by the id in the payload of the evidence. With its rounds taken back, the session is
  // bound to no run any more, and both open runs are offered for it again.
  await act(async () => void (await workbench.do.takeBackImport(`${added!.payload.id}`)));
  expect(ways().map(({ textContent }) => textContent!.slice(-5))).toEqual(['RUN 1', 'RUN 2']);
});

test('a run that was begun by mistake can be given up once all is taken back out of it, and gone on with', async () => {
  const { workbench, runs, show } = await openRuns();
  show(runs[0], 'results');
  // The way out is absent at first because nothing was ever written in the run, and absent again
  // while its two shots count. It appears only once both are taken out.
  const way = () => screen.queryByRole('button', { name: 'GIVE THIS RUN UP' });
  expect(way()).toBeNull();
  const shots = [typedShot(1, 2700), typedShot(2, 2706)];
  await act(() =>
    workbench.do.saveRun(({ results: [first, ...others], ...stored }) =>
      updateDevelopmentRun({ ...stored, results: [{ ...first!, shots }, ...others] }, {}),
    ),
  );
  expect(way()).toBeNull();
  // A null as the target takes the shots out of the run's points without giving them to another
  // one. The run then has something written in it of which nothing counts, and that is what brings
  // up the card.
  await act(() =>
    workbench.do.moveShots(
      shots.map(({ id }) => id),
      null,
    ),
  );
  const rest = () => act(() => vi.waitUntil(() => !workbench.getState().isResting));
  await rest();
  await act(async () => void fireEvent.click(way()!));
  const status = () => workbench.getState().snapshot.runs.find(({ id }) => id === runs[0].id)?.status;
  const back = await screen.findByRole('button', { name: 'GO ON WITH THIS RUN' });
  expect(status()).toBe('stopped');
  await rest();
  await act(async () => void fireEvent.click(back));
  // Back to planned, not to partial: none of the results that were taken out has returned.
  await vi.waitFor(() => expect(status()).toBe('planned'));
});

test('the unit that was meant is offered until somebody types on, also to whoever looks again', async () => {
  const { runs, show } = await openRuns();
  show(runs[0], 'results');
  const velocities = screen.getByLabelText('Point 1, new velocities in feet per second');
  const offered = () => screen.queryByRole('button', { name: 'THEY ARE METRES PER SECOND' }) !== null;
  fireEvent.focus(velocities);
  // Read as feet per second, these numbers would be very slow, so metres may be meant. The offer
  // waits until the field is left, so that it doesn't disturb the typing, and a mere return to the
  // field must not take it away.
  fireEvent.change(velocities, { target: { value: '742, 748, 745' } });
  expect(offered()).toBe(false);
  fireEvent.blur(velocities);
  await vi.waitFor(() => expect(offered()).toBe(true));
  fireEvent.focus(velocities);
  expect(offered()).toBe(true);
});

test('a date that can be two days is asked about, and saved as the one that was meant', async () => {
  const { workbench, runs, show } = await openRuns();
  show(runs[0], 'results');
  // The lookahead skips buttons that begin with Show or hide, so the first other part that can be
  // opened is the one pressed.
  fireEvent.click(screen.getAllByRole('button', { name: /^Show (?!or hide)/ })[0]!);
  const shot = screen.getByLabelText<HTMLInputElement>('Date shot');
  fireEvent.focus(shot);
  // This can be the 5th of August or the 8th of May, so the day is asked once the field is left.
  // The answer is written back as 2006-08-05, which has only one reading, and is stored as
  // midnight UTC.
  fireEvent.change(shot, { target: { value: '5/8-06' } });
  fireEvent.blur(shot);
  fireEvent.click(await screen.findByRole('button', { name: '5 August 2006' }));
  expect(shot.value).toBe('2006-08-05');
  await act(() => vi.waitUntil(() => !workbench.getState().isResting));
  await act(async () => void fireEvent.click(screen.getByRole('button', { name: 'SAVE RUN CHANGES' })));
  const saved = () => workbench.getState().snapshot.runs.find(({ id }) => id === runs[0].id);
  await vi.waitFor(() => expect(saved()?.shotAt).toBe('2006-08-05T00:00:00.000Z'));
});

test('a mistyped velocity is taken back, and the cursor waits for the right one', async () => {
  const { workbench, runs, show } = await openRuns();
  const [run] = runs;
  show(run, 'results');
  await act(() =>
    workbench.do.saveRun(({ results: [first, ...others], ...stored }) => {
      const shots = [2690, 2639, 2694].map((fps, i) => typedShot(i + 1, fps));
      return updateDevelopmentRun({ ...stored, results: [{ ...first!, shots }, ...others] }, {});
    }),
  );
  await act(() => vi.waitUntil(() => !workbench.getState().isResting));
  // The point may be closed after the save, and the button for a wrong velocity is within it.
  if (screen.queryByRole('button', { name: /^Show POINT 1 / })) {
    fireEvent.click(screen.getByRole('button', { name: /^Show POINT 1 / }));
  }
  fireEvent.click(screen.getByRole('button', { name: 'A VELOCITY IS WRONG' }));
  // The velocity itself is the button. One press takes it out, so the list below keeps 2690 and
  // 2694 in their order.
  await act(async () => void fireEvent.click(screen.getByRole('button', { name: '2639' })));
  await screen.findByText('RECORDED RAW VELOCITIES: 2690 (manual), 2694 (manual)');
  // The focus may move a little after the shot is gone, so this is tried until it holds. The label
  // tells that it went to the field for new velocities of the same point.
  await vi.waitFor(() =>
    expect(document.activeElement?.getAttribute('aria-label')).toMatch(/^Point 1, new velocities/),
  );
});

test('boxes are called after their plan as it was called when it last had their powder', async () => {
  const { workbench, revision, runs, show } = await openRuns();
  const commit = (patch: Partial<typeof revision>) =>
    act(async () => {
      // A commit works on the place where the workbench is. Each one therefore goes to the active
      // revision first, which after the first commit is no longer the one from openRuns.
      const { plan, snapshot } = workbench.place();
      workbench.goTo(planRoute(snapshot.revisions.find(({ id }) => id === plan!.activeRevisionId)!));
      expect(await workbench.do.commitRevision(patch, 'Called anew')).toBe(true);
    });
  show(runs[0], 'ammunition');
  // This commit changes the title and keeps the powder; the next one changes both. The boxes are
  // made only after the two, so their name has to be looked up: Spring is the last title that went
  // with the powder of this run.
  await commit({ title: 'Spring' });
  // With another powder, the plan's next name says nothing of these rounds.
  await commit({ title: 'Osprey', fixedRecipe: { ...revision.fixedRecipe, powderName: 'Osprey' } });
  show(runs[0], 'ammunition');
  await act(() => workbench.do.createBatches());
  const codes = workbench.getState().snapshot.developmentBatches.map(({ batchCode }) => batchCode);
  expect(codes).toEqual(codes.map(() => expect.stringMatching(/^Spring /)));
  // With no boxes at all, the comparison above would pass as two empty lists.
  expect(codes).not.toEqual([]);
});

test('whoever scans a target at the wrong test point reads whose it is', async () => {
  const { workbench, runs, revision, show } = await openRuns();
  const [run] = runs;
  const [profile] = workbench.getState().snapshot.profiles;
  const pack = createDevelopmentTargetPack({ profile: profile!, revision, run, density: 4 });
  const file = { uri: 'file:///targets.pdf', fileName: 'targets.pdf', sha256: 'ab'.repeat(32) };
  const printed = { ...file, metadata: { printBatchId: pack.printBatchId }, manifest: { ...pack } };
  // Recorded as a printed sheet of this run, with the pack as its manifest, so that the app has
  // something to look a scanned code up in.
  await act(() => workbench.do.recordArtifact({ ...printed, kind: 'target_pdf', revision, run }));
  show(run, 'results');
  await act(
    async () => void fireEvent.click(screen.getByRole('button', { name: 'Show OPTIONAL TARGET PHOTO' })),
  );
  // Goes from a place in the results to its test point, from there to the assignment in the pack,
  // and on to the printed copy, whose code is then pasted into the field.
  const scan = (place: number) => {
    const { id } = pack.assignments.find(
      ({ testPointId }) => testPointId === run.results[place]!.testPointId,
    )!;
    const { qrPayload } = pack.printInstances.find(({ assignmentId }) => assignmentId === id)!;
    fireEvent.change(screen.getByLabelText('Scan or paste printed target QR'), {
      target: { value: qrPayload },
    });
  };
  // The photo part that is open belongs to the first point. The code of the second has to be
  // turned away with the charge it belongs to, and that of the first has to be accepted and clear
  // the message.
  scan(1);
  screen.getByText('It is the target of 41.5 gr. Add its photo there.');
  scan(0);
  screen.getByText('QR VERIFIED BY USER INPUT');
  expect(screen.queryByText(/^It is the target of/)).toBeNull();
});

test('a run of mixed rounds tells its order, with as many as it is to have', async () => {
  // Two points with 5 shots each give an order of 10 rounds. A sample of 7 per point makes 14, so
  // the order has to follow the counts of the run and not those of the plan.
  const { workbench, runs, show } = await openRuns(ladder(['41', '41.5'], { firingOrder: 'randomized' }));
  show(runs[0], 'results');
  within(screen.getByRole('button', { name: 'Show FIRE IN THIS ORDER' })).getByText('Drawn for 10 rounds.');
  await act(() => workbench.do.addSample(7));
  // The sample is a run of its own, and the workbench is at it once it is added. The run from
  // openRuns would still tell of 10 rounds.
  show(workbench.place().run!, 'results');
  within(screen.getByRole('button', { name: 'Show FIRE IN THIS ORDER' })).getByText('Drawn for 14 rounds.');
});
