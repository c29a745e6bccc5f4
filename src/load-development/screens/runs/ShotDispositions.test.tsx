/*
 * Drives the shot dispositions as a user would, against a real workbench over a test database, and
 * checks what is then on the screen and in the snapshot. Each test starts from a run stored with
 * shots at its first points, presses buttons by their names and waits for the workbench to settle.
 * Shots that were moved or taken back are judged by applying the dispositions to the stored run,
 * as the results view does.
 */
import { act, fireEvent, screen } from '@testing-library/react';
import { expect, test, vi } from 'vitest';
import { renderIn } from '../../../testing/render-in';
import { signedInApp } from '../../../testing/signed-in-app';
import { memorySecureStore } from '../../../testing/test-platform';
import type { OwnersBench } from '../../load-development';
import { runWithout, TAKEN_BACK, takenBackShots } from '../../model/evidence/taken-back';
import type { DevelopmentPointResult } from '../../model/records/run-types';
import { createRun } from '../../model/testing/plan-fixture';
import { importedVelocity } from '../../model/testing/shot-fixture';
import { exclusionOf, velocities } from '../../model/testing/shot-step';
import { ACCOUNT } from '../../store/testing/account';
import { openPlannedStore } from '../../store/testing/open-store';
import { isOpen } from '../../workbench/place';
import { runRoute } from '../../workbench/route/route';
import { createWorkbench } from '../../workbench/workbench';
import { BenchContext, usePlace } from '../bench-context';
import { ShotDispositions } from './ShotDispositions';

/**
 * Takes the place from the hook at each drawing, so the component gets the new snapshot after a
 * disposition was saved. Nothing is drawn while no run is open.
 */
function Page() {
  const place = usePlace();
  return isOpen('run', place) ? <ShotDispositions place={place} /> : null;
}

/** A run that was shot at its first test points; the first of them is open. */
async function openedRun({
  isLeftOut = false,
  shot = [velocities(2700)],
}: {
  isLeftOut?: boolean;
  shot?: Partial<DevelopmentPointResult>[];
} = {}) {
  const { database, repository, ...plan } = await openPlannedStore();
  const planned = createRun(plan);
  // Shots are laid over the planned results by position: shot[0] goes to the first point.
  // Spreading undefined adds nothing, so points beyond the list stay as planned.
  const run = { ...planned, results: planned.results.map((result, i) => ({ ...result, ...shot[i] })) };
  await repository.saveRun(run);
  if (isLeftOut) await repository.saveDisposition(exclusionOf(run));
  // Opened after the run was saved, and over the same database, so it loads that run as it would
  // after a restart.
  const workbench = createWorkbench({ ownerUserId: ACCOUNT, database, secureStore: memorySecureStore() });
  await workbench.open();
  workbench.goTo(runRoute(run));
  const { core, answer } = signedInApp();
  renderIn(
    core,
    <BenchContext value={{ workbench } as OwnersBench}>
      <Page />
    </BenchContext>,
  );
  // Waits for the button first, as an earlier press may still be bringing it up, and then for the
  // workbench to stop resting before it clicks.
  const press = async (name: string | RegExp) => {
    const button = await screen.findByRole('button', { name });
    await act(() => vi.waitUntil(() => !workbench.getState().isResting));
    fireEvent.click(button);
  };
  // The point's own fold is inside this one, so the two have to be opened in this order.
  await press('Show SHOT DISPOSITIONS');
  await press(/^Show POINT 1 · 41 gr/);
  return { press, workbench, answer };
}

test('a shot that was left out with its whole run comes back with it, and can be left out alone', async () => {
  const { press, workbench } = await openedRun({ isLeftOut: true });
  // While the whole run is left out, the shot offers no way back of its own. The run has to be
  // reinstated first.
  expect(screen.queryByRole('button', { name: 'REINSTATE VELOCITY' })).toBeNull();
  await press('REINSTATE THE WHOLE RUN');
  await press('CHRONOGRAPH ERROR');
  await press('EXCLUDE VELOCITY');
  await screen.findByText('Velocity EXCLUDED · Impact INCLUDED · source manual');
  screen.getByText('Why: chronograph error');
  // The last entry is looked at because the list already holds those about the whole run.
  expect(workbench.getState().snapshot.dispositions.at(-1)).toMatchObject({
    targetType: 'shot_velocity',
    reason: 'chronograph_error',
    timing: 'after_review',
  });
  await press('REINSTATE VELOCITY');
  await screen.findByRole('button', { name: 'EXCLUDE VELOCITY' });
});

test('whoever moves a shot reads in its log why', async () => {
  const { press, workbench } = await openedRun();
  // The reason and the note are given before the move, and both end up in the one note of the log.
  // Matching against a list of one also proves that the move wrote a single disposition.
  await press('WRONG BATCH');
  fireEvent.change(screen.getByLabelText('Disposition note'), { target: { value: 'boxes mixed up' } });
  await press('MOVE OR TAKE BACK');
  await press('41.5 gr');
  await vi.waitFor(() =>
    expect(workbench.getState().snapshot.dispositions).toMatchObject([
      { ...TAKEN_BACK, note: 'wrong batch: “boxes mixed up”' },
    ]),
  );
});

// Each row pairs the answer to the question with what the first point should then know: 43.8 stays
// while some rounds are left, and null follows once none are.
test.each([
  ['SOME ARE LEFT', 43.8],
  ['NONE ARE LEFT', null],
])('what was found in rounds stays known until all of them are gone: %s', async (label, grainsOfSome) => {
  const found = { ...velocities(2700), actualShotsFired: 1, grainsOfSome: 43.8 };
  const { press, workbench, answer } = await openedRun({ shot: [found] });
  await press('MOVE OR TAKE BACK');
  await press('41.5 gr');
  // A function, because each save brings a new snapshot and results kept from before would not
  // change.
  const results = () => workbench.place().run!.results;
  // The shot has to be at the second point and the workbench idle before the question is answered.
  // The second wait lets the answer be saved before the first point is checked.
  await act(() => vi.waitUntil(() => results()[1]!.shots.length === 1 && workbench.getState().busy === ''));
  await act(async () => answer(label));
  await act(() => vi.waitUntil(() => workbench.getState().busy === ''));
  expect(results()[0]).toMatchObject({ grainsOfSome });
});

test('a shot that was taken back by mistake can be had again, also where it was the only one', async () => {
  const { press, workbench } = await openedRun({ shot: [{ ...velocities(2700), actualShotsFired: 1 }] });
  // Gives the count of shots fired and the number of shots on record with the taken-back ones
  // removed. Both must fall from 1 to 0 and return, or the count and the list would disagree.
  const standing = () => {
    const { runs, dispositions } = workbench.getState().snapshot;
    const { shots, actualShotsFired } = runWithout(runs[0]!, takenBackShots(dispositions)).results[0]!;
    return [actualShotsFired, shots.length];
  };
  await press('MOVE OR TAKE BACK');
  await press('WRITTEN DOWN BY MISTAKE');
  await screen.findByText('Taken back: it counts nowhere.');
  expect(standing()).toEqual([0, 0]);
  await press('IT WAS FIRED HERE');
  await screen.findByRole('button', { name: 'MOVE OR TAKE BACK' });
  expect(standing()).toEqual([1, 1]);
});

test('the rounds of two test points that were taken for one another are exchanged by moving each as a whole', async () => {
  // Round 1 gets 2701 and round 4 gets 2704, so each velocity tells which round it came from after
  // the exchange.
  const fired = (...rounds: number[]) => ({
    shots: rounds.map((round) => importedVelocity(round, 2700 + round)),
    actualShotsFired: rounds.length,
  });
  const { press, workbench } = await openedRun({ shot: [fired(1, 2), fired(3, 4)] });
  const moveAll = async (to: string) => {
    // There is one such button for each shot, and press expects a single match, so the first of
    // them is clicked directly.
    fireEvent.click((await screen.findAllByRole('button', { name: 'MOVE OR TAKE BACK' }))[0]!);
    await press('WITH ALL 2 THAT CAME WITH IT');
    await press(to);
  };
  // After this move the second point holds its own two rounds and the two that arrived. The next
  // move still finds a choice for 2, so rounds go by what they came with and not by the point they
  // are at.
  await moveAll('41.5 gr');
  await press('Show POINT 2 · 41.5 gr');
  await moveAll('41 gr');
  const standing = () => {
    const { runs, dispositions } = workbench.getState().snapshot;
    const { results } = runWithout(runs[0]!, takenBackShots(dispositions));
    return results.map(({ shots }) => shots.map(({ velocityFps }) => velocityFps));
  };
  // Compares the first two points, where the pairs must have changed places and kept their order.
  await vi.waitFor(() =>
    expect(standing().slice(0, 2)).toEqual([
      [2703, 2704],
      [2701, 2702],
    ]),
  );
});
