import { act, fireEvent, screen } from '@testing-library/react';
import { expect, test, vi } from 'vitest';
import { renderIn } from '../../../testing/render-in';
import { signedInApp } from '../../../testing/signed-in-app';
import { memorySecureStore } from '../../../testing/test-platform';
import type { OwnersBench } from '../../load-development';
import { TAKEN_BACK } from '../../model/evidence/taken-back';
import { createRun } from '../../model/testing/plan-fixture';
import { exclusionOf, velocities } from '../../model/testing/shot-step';
import { ACCOUNT } from '../../store/testing/account';
import { openPlannedStore } from '../../store/testing/open-store';
import { isOpen } from '../../workbench/place';
import { runRoute } from '../../workbench/route/route';
import { createWorkbench } from '../../workbench/workbench';
import { BenchContext, usePlace } from '../bench-context';
import { ShotDispositions } from './ShotDispositions';

function Page() {
  const place = usePlace();
  return isOpen('run', place) ? <ShotDispositions place={place} /> : null;
}

/** A run with one shot at its first test point. */
async function openedRun({ isLeftOut = false } = {}) {
  const { database, repository, ...plan } = await openPlannedStore();
  const planned = createRun(plan);
  const [first, ...others] = planned.results;
  const run = { ...planned, results: [{ ...first!, ...velocities(2700) }, ...others] };
  await repository.saveRun(run);
  if (isLeftOut) await repository.saveDisposition(exclusionOf(run));
  const workbench = createWorkbench({ ownerUserId: ACCOUNT, database, secureStore: memorySecureStore() });
  await workbench.open();
  workbench.goTo(runRoute(run));
  renderIn(
    signedInApp().core,
    <BenchContext value={{ workbench } as OwnersBench}>
      <Page />
    </BenchContext>,
  );
  const press = async (name: string) => {
    const button = await screen.findByRole('button', { name });
    await act(() => vi.waitUntil(() => !workbench.getState().isResting));
    fireEvent.click(button);
  };
  await press('Show SHOT DISPOSITIONS');
  await press('Show POINT 1 · 41 gr');
  return { press, workbench };
}

test('a shot that was left out with its whole run comes back with it, and can be left out alone', async () => {
  const { press, workbench } = await openedRun({ isLeftOut: true });
  expect(screen.queryByRole('button', { name: 'REINSTATE VELOCITY' })).toBeNull();
  await press('REINSTATE THE WHOLE RUN');
  await press('CHRONOGRAPH ERROR');
  await press('EXCLUDE VELOCITY');
  await screen.findByText('Velocity EXCLUDED · Impact INCLUDED · source manual');
  screen.getByText('Why: chronograph error');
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
