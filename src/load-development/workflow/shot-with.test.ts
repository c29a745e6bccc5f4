/*
 * Follows one run through a change of barrel and checks what `shotWithText` says of it. The run
 * gets velocities, then the same rifle is given a former barrel that ended at different moments.
 * An entered day for the shots then settles what the time of writing left open.
 */
import { expect, test } from 'vitest';
import { nowAfter, nowIso } from '../../shared/times';
import type { DevelopmentRun } from '../model/records/run-types';
import { velocities } from '../model/testing/shot-step';
import { requirePlace } from '../workbench/place';
import { phoneWithRun } from '../workbench/testing/phone-with-run';
import { shotWithText } from './shot-with';

test('a run is of the barrel that was on when its shots were written down, unless their day says otherwise', async () => {
  const workbench = await (await phoneWithRun()).start();
  // Looked up anew at each call, because saving and hearing change what the workbench holds.
  const place = () => requirePlace('run', workbench.place());
  const save = (change: (run: DevelopmentRun) => Partial<DevelopmentRun>) =>
    workbench.do.saveRun((run) => ({ ...run, ...change(run), updatedAt: nowAfter(run.updatedAt) }));
  // Without `until` the rifle has no former barrel. An empty list of texts joins to an empty
  // string.
  const toldWith = (until?: string) => {
    const former = { part: '', published: '', barrelLengthMm: 500 };
    const { rifle } = place().profile;
    const formerBarrels = until ? [{ ...former, until }] : [];
    workbench.hear({
      rifles: [{ ...rifle, caliber: '6.5 mm', barrelLengthMm: 660, formerBarrels }],
    });
    return shotWithText([place().run], place().snapshot).join();
  };
  // Taken before the velocities are saved, while `changed` is taken after them. That order makes
  // the first an open question and the second a clear case.
  const begun = nowAfter(place().run.createdAt);
  await save(({ results }) => ({
    results: results.map((result) => ({ ...result, ...velocities(2700, 2710) })),
  }));
  const changed = nowAfter(nowIso());
  await save(() => ({ notes: 'Calm.', updatedAt: nowAfter(changed) }));
  const OPEN = /^The barrel was changed on .* Enter “Date shot” in the run/;
  expect(toldWith()).toBe('');
  expect(toldWith(changed)).toMatch(/^Shot with a former barrel, which was on until /);
  expect(toldWith(begun)).toMatch(OPEN);
  // Shot after the change, so it belongs to the present barrel and nothing is told.
  await save(() => ({ shotAt: nowAfter(begun) }));
  expect(toldWith(begun)).toBe('');
  await save(() => ({ shotAt: '2020-05-01T00:00:00.000Z' }));
  expect(toldWith(begun)).toMatch(/^Shot with a former barrel/);
});
