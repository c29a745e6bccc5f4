/*
 * Saves velocities for one point of a planned run and checks that the run turns up under its
 * rifle, dated by the day it was shot, until the telling is stopped.
 */
import { expect, test } from 'vitest';
import { createFiredRuns } from '../../calibration/shots/scope/first-shot';
import type { Core } from '../../core/core';
import { velocities } from '../model/testing/shot-step';
import { requirePlace } from './place';
import { tellFired } from './tell-fired';
import { phoneWithRun } from './testing/phone-with-run';

test('whoever tells of a new barrel finds the runs that were shot, and none that is only planned', async () => {
  const workbench = await (await phoneWithRun()).start();
  const told = createFiredRuns();
  const stop = tellFired({ subject: () => told } as unknown as Core, workbench);
  // The run exists already, but without results it counts as not fired.
  expect(told.getState().byRifle().size).toBe(0);
  await workbench.do.saveRun((run) => ({
    ...run,
    shotAt: '2026-05-01T00:00:00.000Z',
    results: run.results.map((result, i) => (i === 0 ? { ...result, ...velocities(2700) } : result)),
    updatedAt: '2030-01-01T00:00:00.000Z',
  }));
  const { run, profile } = requirePlace('run', workbench.place());
  expect(told.getState().byRifle().get(profile.rifle.id)).toMatchObject([
    { name: run.label, times: [{ at: ['2026-05-01'] }] },
  ]);
  stop();
  // Stopping puts the store's initial state back, so no runs of this workbench linger there.
  expect(told.getState().byRifle().size).toBe(0);
});
