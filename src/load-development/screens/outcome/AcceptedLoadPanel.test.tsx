import { act, fireEvent, screen } from '@testing-library/react';
import { expect, test, vi } from 'vitest';
import { connectedApp } from '../../../account/testing/connected-app';
import { createFormRequests } from '../../../records/form-requests';
import { nowAfter, nowIso } from '../../../shared/times';
import { renderIn } from '../../../testing/render-in';
import { EMPTY_FIXED_RECIPE } from '../../model/plans/plans';
import { withBoughtRounds } from '../../model/plans/recipe-charge';
import { createDevelopmentSafetyAcknowledgement } from '../../model/plans/safety-notice';
import { updateDevelopmentRun } from '../../model/runs/runs';
import { createRun, ladder, projectile, rifle } from '../../model/testing/plan-fixture';
import { createReadyBundle } from '../../store/testing/ready-plan';
import { analysisRoute, runRoute } from '../../workbench/route/route';
import { openedBench } from '../../workbench/testing/opened-bench';
import { withBarrelTold } from '../../workflow/shot-with';
import { LoadDevelopmentTab } from '../LoadDevelopmentTab';

/** Two lots of factory ammunition in place of a ladder. */
function ofBoughtRounds({ revision, ...bundle }: ReturnType<typeof createReadyBundle>) {
  const step = ladder(['Lot A', 'Lot B'], { variable: 'custom', customVariable: 'Lot' });
  const fixedRecipe = withBoughtRounds(EMPTY_FIXED_RECIPE);
  return { ...bundle, revision: { ...revision, fixedRecipe, steps: [step] } };
}

/** A ladder that was shot once, with its first charge chosen. */
async function chosenLadder(
  notes = 'Calm',
  planned = (bundle: ReturnType<typeof createReadyBundle>) => bundle,
) {
  const { core, answer } = await connectedApp();
  const { workbench, planEditors } = await openedBench(core);
  await workbench.do.openWorkspace(rifle, projectile);
  const [profile] = workbench.getState().snapshot.profiles;
  const acknowledgement = createDevelopmentSafetyAcknowledgement({ profile: profile! });
  const bundle = planned(createReadyBundle(profile!, acknowledgement));
  const run = createRun({ ...bundle, acknowledgement });
  const repository = workbench.repository();
  await repository.saveSafetyAcknowledgement(acknowledgement);
  await repository.savePlanBundle(bundle);
  await repository.saveRun(run);
  await workbench.refresh();

  const write = (notes: string) =>
    act(async () => {
      workbench.goTo(runRoute(run));
      await workbench.do.saveRun(({ results: [first, ...others], ...stored }) =>
        updateDevelopmentRun({ ...stored, results: [{ ...first!, groupSizeMm: 12, notes }, ...others] }, {}),
      );
      workbench.goTo({ ...analysisRoute(bundle.revision, run.stepId), runId: run.id });
    });
  await write(notes);
  await workbench.do.generateAnalysis([run.id]);
  await workbench.do.choosePoint(run.results[0]!.testPointId);
  return { core, answer, workbench, planEditors, run, write };
}

test('what was written of a load’s rounds goes with it, and is told again only with something new', async () => {
  const { core, workbench, run, write } = await chosenLadder('Flat primers');
  renderIn(core, <LoadDevelopmentTab />);
  const told = () => screen.queryAllByText(/you wrote: “Flat primers/).length;

  await act(() => vi.waitUntil(() => !workbench.getState().isResting));
  await act(
    async () => void fireEvent.click(screen.getByRole('button', { name: 'SAVE ACCEPTED LOAD ONCE' })),
  );
  await screen.findByText('ACCEPTED LOAD RECEIPT');
  expect(core.documents.latest().loads[0]?.notes).toContain('you wrote: “Flat primers”');
  workbench.goTo({ ...workbench.place().route, view: 'next_decision' });
  await screen.findByText('ACCEPTED LOAD RECEIPT');
  expect(told()).toBe(0);

  await write('Flat primers, heavy bolt lift');
  screen.getByText('ACCEPTED LOAD RECEIPT');
  await act(() => workbench.do.generateAnalysis([run.id]));
  screen.getByText('ACCEPTED LOAD RECEIPT');
  expect(told()).toBeGreaterThan(0);
});

test('comments on an accepted load lead to where it is said what its rounds held, and wait meanwhile', async () => {
  const { core, workbench, run } = await chosenLadder();
  renderIn(core, <LoadDevelopmentTab />);
  await act(() => vi.waitUntil(() => !workbench.getState().isResting));
  const { route } = workbench.place();
  const comments = () => screen.getByLabelText<HTMLTextAreaElement>('Comments (optional)');
  const held = () => screen.getAllByRole('button', { name: 'THE ROUNDS HELD SOMETHING ELSE' });
  fireEvent.change(comments(), { target: { value: 'skaal was dalk af' } });
  screen.getByText(/^This load counts as 41 gr .* behind .*, whatever is written here\. .* gr is the most/);
  fireEvent.change(comments(), { target: { value: 'two got a second throw' } });
  fireEvent.blur(comments());
  await screen.findByText(/^“second throw” is written here/);
  screen.getByRole('button', { name: 'THE CHARGE IS 41 GR' });
  await act(async () => void fireEvent.click(held()[0]!));
  expect(workbench.place().route).toMatchObject({ view: 'run', runId: run.id });
  await screen.findByLabelText(/Charge really in these rounds/);
  await act(async () => workbench.goTo(route));
  expect(comments().value).toBe('two got a second throw');
});

test('whoever is asked about words away from the run can say there what its rounds hold, or type it at the run', async () => {
  const { core, answer, workbench } = await chosenLadder();
  workbench.goTo({ ...workbench.place().route, view: 'next_decision' });
  renderIn(core, <LoadDevelopmentTab />);
  const { route } = workbench.place();
  async function sayOfFirst(value: string, name: string) {
    await act(() => vi.waitUntil(() => !workbench.getState().isResting));
    fireEvent.change(screen.getByLabelText('Analysis note'), { target: { value } });
    fireEvent.click(screen.getByRole('button', { name: 'SAVE ANALYSIS NOTE' }));
    await act(() => vi.waitUntil(() => workbench.getState().busy === ''));
    await act(async () => answer('THEY HOLD SOMETHING ELSE'));
    fireEvent.click(await screen.findByLabelText('Point 1'));
    await act(async () => void fireEvent.click(screen.getByRole('button', { name })));
  }
  await sayOfFirst('two got a double charge', 'SOME HOLD ANOTHER CHARGE');
  const field = await screen.findByLabelText(/Charge of some of these rounds/);
  await act(() => vi.waitUntil(() => document.activeElement === field));
  expect(workbench.place().route.view).toBe('run');

  await act(async () => workbench.goTo(route));
  await sayOfFirst('the first had 43.8 gr', 'THEY HOLD 43.8 GR');
  await act(() => vi.waitUntil(() => workbench.getState().snapshot.evidence.length === 1));
  const held = workbench.place().run?.results.map(({ heldGrains }) => heldGrains);
  expect(held).toEqual([43.8, undefined, undefined]);
  expect(workbench.place().route).toEqual(route);
});

test('bought rounds are asked for no powder: they come among the loads by name, bullet and velocity', async () => {
  const { core, workbench } = await chosenLadder('Calm', ofBoughtRounds);
  renderIn(core, <LoadDevelopmentTab />);
  await act(() => vi.waitUntil(() => !workbench.getState().isResting));
  expect(screen.queryByRole('button', { name: 'SAVE ACCEPTED LOAD ONCE' })).toBeNull();
  await act(async () => void fireEvent.click(screen.getByRole('button', { name: 'ADD THEM AS A NEW LOAD' })));
  expect(core.subject(createFormRequests).getState().request).toMatchObject({
    kind: 'load',
    rifleId: rifle.id,
    entries: { name: expect.stringContaining('Lot A'), weight: String(projectile.weightGrains) },
  });
});

test('a chosen charge gets a step of its own in the plan with one press, and only one', async () => {
  const { core, workbench, planEditors } = await chosenLadder();
  renderIn(core, <LoadDevelopmentTab />);
  await act(() => vi.waitUntil(() => !workbench.getState().isResting));
  const { route } = workbench.place();
  const planned = () => planEditors.getState().editor?.getState().content.steps ?? [];
  for (const _ of ['first press', 'second press']) {
    await act(async () => workbench.goTo(route));
    await act(
      async () => void fireEvent.click(screen.getByRole('button', { name: 'PLAN MORE SHOTS OF 41 gr' })),
    );
    await act(() => vi.waitUntil(() => planned().length === 2));
    expect(planned().map(({ kind, testPoints }) => [kind, ...testPoints.map(({ value }) => value)])).toEqual([
      ['charge_groups', '41', '41.5', '42'],
      ['confirmation', '41'],
    ]);
  }
  await act(async () => void (await planEditors.getState().editor!.commit()));
  await act(async () => workbench.goTo(route));
  await screen.findByText('NEXT IN YOUR PLAN');
  expect(screen.queryByRole('button', { name: /^PLAN MORE SHOTS/ })).toBeNull();
});

test('every page that tells figures of a former barrel says whose they are, and so does the report', async () => {
  const { core, workbench } = await chosenLadder();
  const former = { part: '', published: '', barrelLengthMm: 500, until: nowAfter(nowIso()) };
  workbench.hear({ rifles: [{ ...rifle, caliber: '6.5 mm', barrelLengthMm: 660, formerBarrels: [former] }] });
  renderIn(core, <LoadDevelopmentTab />);
  await act(() => vi.waitUntil(() => !workbench.getState().isResting));
  const { route, snapshot } = workbench.place();
  for (const view of ['analysis', 'next_decision'] as const) {
    await act(async () => workbench.goTo({ ...route, view }));
    await screen.findByText(/^Shot with a former barrel/);
  }
  const [analysis] = snapshot.analyses;
  expect(withBarrelTold(analysis!, snapshot).warnings[0]).toMatch(/^Shot with a former barrel/);
});
