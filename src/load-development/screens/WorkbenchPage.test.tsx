/*
 * Runs the whole tab over a connected app with a real workbench and repository, and checks what
 * its pages say and do. Each test opens a workspace, saves what it needs through the repository or
 * the workbench, and then reads the screen. Records written straight to the repository reach the
 * screen only after workbench.refresh(), so that call comes between saving and looking.
 */
import { act, fireEvent, screen } from '@testing-library/react';
import { expect, onTestFinished, test, vi } from 'vitest';
import { connectedApp } from '../../account/testing/connected-app';
import { exampleLoad, exampleRifle } from '../../ballistics/testing/firing-solution-examples';
import { cautionsOfRuns, createRunBoxes } from '../../reloading/book/rounds-at-hand';
import { renderIn } from '../../testing/render-in';
import { createDevelopmentSafetyAcknowledgement } from '../model/plans/safety-notice';
import { ladder, projectile, rifle } from '../model/testing/plan-fixture';
import { damagedRevisions } from '../store/testing/damaged-revisions';
import { createReadyBundle } from '../store/testing/ready-plan';
import { analysisRoute, planRoute } from '../workbench/route/route';
import { openedBench } from '../workbench/testing/opened-bench';
import { LoadDevelopmentTab } from './LoadDevelopmentTab';

/** A workspace on the screen, and a plan for it that isn't saved yet. */
async function openWorkspace() {
  // The bench is opened and has its workspace before the tab is drawn, so the tests start on a
  // ready page. The bundle is built from the stored profile but left unsaved, which lets each test
  // save all of it, a part of it or a damaged form.
  const { core, shown } = await connectedApp();
  const { workbench } = await openedBench(core);
  await workbench.do.openWorkspace(rifle, projectile);
  const [profile] = workbench.getState().snapshot.profiles;
  const bundle = createReadyBundle(profile!, createDevelopmentSafetyAcknowledgement({ profile: profile! }));
  renderIn(core, <LoadDevelopmentTab />);
  return { core, workbench, bundle, shown };
}

test('a plan whose revision is still elsewhere says so instead of opening nothing', async () => {
  const { workbench, bundle } = await openWorkspace();
  // Only the plan is saved, without the revision it points to, as when one record has arrived
  // before the other. The button must then be there but disabled.
  await workbench.repository().savePlan(bundle.plan);
  await act(() => workbench.refresh());
  screen.getByText('Its newest revision isn’t on this phone yet.');
  expect(screen.getByRole('button', { name: 'OPEN CURRENT PLAN' }).ariaDisabled).toBe('true');
});

test('boxes that hold too much are named above all plans, and what speaks against the load in use isn’t', async () => {
  const { core } = await openWorkspace();
  // The load in use holds 43 gr where the published charge allows at most 42, so it would earn a
  // caution of its own. The page must leave that out and name only the boxes, which is why the
  // whole list of buttons is compared and not just searched for one.
  const load = { ...exampleLoad, powder: 'N 150', powderChargeGrains: 43 };
  const said = { ...load, planId: 'p1', plan: 'Ladder', mostGrains: 42 };
  const cautionsNow = () => cautionsOfRuns([{ id: 'r', plan: 'Ladder', lines: ['K-01'], danger: 'above' }]);
  act(() => {
    core.documents.commit((data) => ({
      ...data,
      rifles: [exampleRifle],
      loads: [load],
      activeRifleId: exampleRifle.id,
      activeLoadId: load.id,
      publishedCharges: [said],
    }));
    // The caution about boxes is put straight into the store, so no run with filled boxes has to
    // be made first.
    core.subject(createRunBoxes).setState({ cautionsFor: cautionsNow });
  });
  expect(screen.getAllByRole('button', { name: /CHECK/ }).map(({ textContent }) => textContent)).toEqual([
    expect.stringMatching(/^More powder than the maximum is in boxes of “Ladder”/),
  ]);
});

test('a plan that is damaged inside says so, and leaves the way to the others', async () => {
  const { core, workbench, bundle } = await openWorkspace();
  await workbench.repository().savePlanBundle(bundle);
  // Damaged records may be logged as errors, which would clutter the test's output. The spy is
  // taken off when the test ends, even if it fails.
  vi.spyOn(console, 'error').mockImplementation(() => {});
  onTestFinished(() => void vi.restoreAllMocks());
  for (const [how, damaged] of damagedRevisions(bundle.revision)) {
    const payload = JSON.stringify(damaged);
    // The statement has no WHERE clause, as the bundle's revision is the only one this test saves.
    core.storage.database().run('UPDATE ld_revisions SET rowid = rowid + 1, payload_json = ?', [payload]);
    await act(async () => {
      await workbench.refresh();
      workbench.goTo(planRoute(bundle.revision));
    });
    // The kind of damage is passed as the message, so a failure tells which round of the loop it
    // was.
    expect(screen.queryByText(/^“Find the charge” is damaged/), how).not.toBeNull();
    // Going back is part of the check, and it also puts the next round on the workspace page to
    // start from.
    await act(async () => void fireEvent.click(screen.getByRole('button', { name: '← WORKSPACE' })));
    screen.getByRole('button', { name: 'OPEN CURRENT PLAN' });
  }
});

test('the second tap of a double one records nothing more', async () => {
  const { workbench, bundle } = await openWorkspace();
  const { revision } = bundle;
  const [step] = revision.steps;
  await workbench.repository().savePlanBundle(bundle);
  await act(async () => {
    await workbench.refresh();
    workbench.goTo(analysisRoute(revision, step!.id));
    await workbench.do.generateAnalysis([]);
  });
  const record = () => fireEvent.click(screen.getByRole('button', { name: 'RECORD: NO CANDIDATE SELECTED' }));
  const decisions = () => workbench.getState().snapshot.decisions.length;
  // After a change of page or a finished action the workbench rests for a moment and takes no
  // press. Each tap that should count has to wait for the end of that.
  const rested = () => act(() => vi.waitUntil(() => !workbench.getState().isResting));
  await rested();
  record();
  // Waiting for busy to clear as well shows that the next tap is held off by the rest and not by a
  // save still running.
  await act(() => vi.waitUntil(() => decisions() === 1 && workbench.getState().busy === ''));
  // This tap falls within the rest, so busy stays empty. After the rest the third tap counts, and
  // the total of two shows that the second left no record.
  record();
  expect(workbench.getState().busy).toBe('');
  await rested();
  record();
  await act(() => vi.waitUntil(() => decisions() === 2));
});

test('a plan is put away from whichever of its pages lies open', async () => {
  const { workbench, bundle, shown } = await openWorkspace();
  await workbench.repository().savePlanBundle(bundle);
  await act(() => workbench.refresh());
  await act(async () => workbench.goTo(analysisRoute(bundle.revision, bundle.revision.steps[0]!.id)));
  await act(() => vi.waitUntil(() => !workbench.getState().isResting));
  fireEvent.click(screen.getByRole('button', { name: 'HIDE PLAN' }));
  // Hiding asks first. The dialog is caught in shown, and its last button is pressed here in place
  // of the user.
  shown.at(-1)?.buttons?.at(-1)?.onPress?.();
  await screen.findByRole('button', { name: 'SHOW HIDDEN PLANS · 1' });
});

// Both plans are called Spring and have 10 shots, so only the charges differ: 39.6 to 40.5 gr and
// 39.8 to 40.4 gr. getByText throws on no match and on several, so each line must appear exactly
// once.
test('plans of one name are told apart by what they test', async () => {
  const { workbench } = await openWorkspace();
  for (const charges of [
    ['39.6', '40.5'],
    ['39.8', '40.4'],
  ]) {
    await act(() => workbench.do.createPlan('Spring', { steps: [ladder(charges)] }));
  }
  await act(async () => workbench.goTo({ ...workbench.getState().route, view: 'workspace' }));
  screen.getByText(/ · 39\.6 gr to 40\.5 gr, 10 shots · /);
  screen.getByText(/ · 39\.8 gr to 40\.4 gr, 10 shots · /);
});
