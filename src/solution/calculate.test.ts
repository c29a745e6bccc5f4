import { expect, test, vi } from 'vitest';
import { exampleLoad, exampleRifle } from '../ballistics/testing/firing-solution-examples';
import { storedLedger } from '../calibration/testing/ledger-fixture';
import { createDefaultData } from '../document/defaults';
import type { LocalData } from '../document/local-data';
import type { RifleProfile } from '../records/record-types';
import { calculateSolution } from './calculate';

function range(change: Partial<LocalData> = {}) {
  let document: LocalData = {
    ...createDefaultData(),
    rifles: [exampleRifle],
    loads: [exampleLoad],
    activeRifleId: exampleRifle.id,
    activeLoadId: exampleLoad.id,
    ...change,
  };
  const update = vi.fn((edit: (current: LocalData) => LocalData) => {
    document = edit(document);
  });
  const ports = {
    documents: { latest: () => document, update },
    dialogs: { show: vi.fn() },
    report: vi.fn(),
    developedOf: () => ({}),
    cautionsNow: () => [],
    otherBoxNow: () => undefined,
    speakText: vi.fn(async (_text: string) => ({ status: 'completed' as const })),
  };
  return { ...ports, ports, update, latest: () => document };
}

const at = (targetDistanceM: number) => ({ ...createDefaultData().environment, targetDistanceM });

test('a solution is saved with its conditions before it is read out, and asks for no upload', async () => {
  const { ports, latest, update, speakText } = range();
  speakText.mockImplementation(async () => {
    expect(latest().lastSolution?.distanceM).toBe(450);
    return { status: 'completed' };
  });
  const solution = await calculateSolution(ports, { environment: at(450) });
  expect(latest()).toMatchObject({ lastSolution: solution, environment: { targetDistanceM: 450 } });
  expect(update).toHaveBeenCalledWith(expect.anything(), false);
  expect(speakText).toHaveBeenCalledWith(
    expect.stringMatching(/^450 metres\. .*Elevation adjustment: \d+ clicks up\./),
  );
});

test('after a reverted calibration the clicks are those of the scope that is mounted now', async () => {
  const calibration = storedLedger();
  const inMil = { ...exampleRifle, clickUnit: 'mil' as const, clickValue: 0.1 };
  const clicksOf = async (rifle: RifleProfile) => {
    const solution = await calculateSolution(range({ calibration, rifles: [rifle] }).ports, {
      environment: at(600),
    });
    return [solution?.elevationClicks, solution?.inputs.scopeAdjustment.label];
  };
  expect(await clicksOf(inMil)).toEqual([44, 'MANUAL · 0.1 MRAD/CLICK']);
  expect(await clicksOf(exampleRifle)).toEqual([60, 'MANUAL · ¼ MOA/CLICK']);
});

test('without spoken feedback the solution is saved in silence', async () => {
  const { ports, latest, speakText } = range({
    settings: { ...createDefaultData().settings, audibleFeedback: false },
  });
  await calculateSolution(ports);
  expect(latest().lastSolution).not.toBeNull();
  expect(speakText).not.toHaveBeenCalled();
});

test.each<[what: string, change: Partial<LocalData>, options: object, title: string, message: string]>([
  [
    'an incomplete profile',
    { loads: [{ ...exampleLoad, muzzleVelocityFps: 0, bullet: '' }] },
    {},
    'Complete this profile first',
    'A firing solution needs: Projectile, Measured muzzle velocity.',
  ],
  [
    'a distance out of range',
    {},
    { environment: at(4500) },
    'Cannot calculate safely',
    'Target distance (m) must be between 1 and 4000.',
  ],
  [
    'a field that holds half a number',
    {},
    { unreadable: ['Temperature is not a number: "-".'] },
    'Cannot calculate safely',
    'Temperature is not a number: "-". Correct it, then calculate.',
  ],
])('%s leaves the last solution and its conditions', async (_, change, options, title, message) => {
  const { ports, latest, dialogs } = range(change);
  const before = latest();
  expect(await calculateSolution(ports, options)).toBeUndefined();
  expect(dialogs.show).toHaveBeenCalledWith({ title, message });
  expect(latest()).toBe(before);
});

test('a solution that the document refuses is not read out', async () => {
  const { ports, update, speakText } = range();
  update.mockImplementation(() => {});
  expect(await calculateSolution(ports)).toBeUndefined();
  expect(speakText).not.toHaveBeenCalled();
});
