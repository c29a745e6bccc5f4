import { expect, test } from 'vitest';
import { calculateBallistics } from '../ballistics/firing-solution';
import { calibratedBcG7 } from '../calibration/profiles/calibrated-values';
import { countingDope } from '../calibration/shots/dope-record-texts';
import { learnedMisses, quietMiss } from '../calibration/shots/learned/learned-miss';
import { missText } from '../calibration/shots/shot-texts';
import { withWordOnZero } from '../calibration/shots/zero/word-on-zero';
import { zeroToSend } from '../calibration/shots/zero/zero-texts';
import { createShooter } from '../calibration/testing/outing';
import { createDefaultData } from '../document/defaults';
import type { LocalData, StoredRecord } from '../document/local-data';
import { loads } from '../records/document-parts';
import { personalProfileCopy, personalProfileExport } from '../records/profiles/profile-file';
import type { LoadProfile } from '../records/record-types';
import { correctionsOf, dialByResults, dialsBeside, signed } from './beside-clicks';
import { firingContext } from './firing-context';

/** Somebody whose bullets drop more than the calculator believes, and who has shot groups that say so. */
function sender(trueBcG7 = 0.27): LocalData {
  const shooter = createShooter({ trueBcG7, conditions: { windSpeedKmh: 0 } });
  const dopeRecords: StoredRecord[] = [];
  for (const distanceM of [100, 500, 700, 900]) {
    const { dopeRecord } = shooter.enterResult(shooter.fire(distanceM), { shotCount: '5' });
    dopeRecords.unshift(dopeRecord!);
  }
  const { rifle, load, ledger: calibration } = shooter;
  return {
    ...createDefaultData(),
    ...{ rifles: [rifle], loads: [load], activeRifleId: rifle.id, activeLoadId: load.id },
    ...{ calibration, dopeRecords },
  };
}

const copyOf = (sent: LocalData): LocalData =>
  personalProfileCopy(
    JSON.stringify(personalProfileExport(sent, { calibratedBcG7, zeroToSend, countingDope })),
  ).addTo(createDefaultData());

function solve(document: LocalData, targetDistanceM: number) {
  const { calibratedRifle, calibratedLoad } = firingContext(document);
  const environment = { ...document.environment, windSpeedKmh: 0, targetDistanceM };
  return calculateBallistics(calibratedRifle!, calibratedLoad!, environment);
}

/** What to dial, and whose results ask for it. */
function dialled(document: LocalData, distanceM: number) {
  const solution = solve(document, distanceM);
  const misses = learnedMisses(document, solution);
  const byResults = dialByResults('elevation', misses);
  return {
    clicks: byResults
      ? signed(byResults)
      : dialsBeside(solution, correctionsOf(document, solution)).at(-1)!.elevationClicks,
    by: byResults && (misses[0]!.resultsOf ?? 'shooter'),
  };
}

test('whoever gets a rifle and load in a file dials by what their sender’s results show of the flight', () => {
  const own = sender();
  const copy = copyOf(own);
  for (const distanceM of [500, 600, 800, 900, 1000]) {
    const sent = dialled(own, distanceM);
    expect(sent.by).toBe('shooter');
    expect(dialled(copy, distanceM)).toEqual({ ...sent, by: 'sender' });
    // The flight is the same from a zero of one's own.
    const zeroed = withWordOnZero(copy, solve(copy, distanceM), true);
    expect(dialled(zeroed, distanceM)).toEqual({ ...sent, by: 'sender' });
  }
  // Who got it may send it on.
  expect(dialled(copyOf(copy), 900)).toEqual(dialled(copy, 900));
});

test('another recipe ends what its sender’s results say, and so does a file without their results', () => {
  const copy = copyOf(sender());
  const [load] = copy.loads as [LoadProfile];
  const heavier = {
    ...load,
    powderChargeGrains: load.powderChargeGrains + 2,
    updatedAt: '2099-05-01T08:00:00.000Z',
  };
  const remade = { ...copy, loads: loads.edited!(copy.loads, [heavier]) } as LocalData;
  expect(dialled(copy, 900).by).toBe('sender');
  expect(dialled(remade, 900).by).toBeUndefined();
  expect(dialled({ ...copy, dopeRecords: [] }, 900).by).toBeUndefined();
});

test('what a result asks for no longer, or not yet, is told with the reason', () => {
  const own = sender(0.291);
  const copy = copyOf(own);
  const quietAt = (document: LocalData) => {
    const solution = solve(document, 900);
    const quiet = quietMiss(document, solution);
    return { by: dialled(document, 900).by, told: quiet && `${missText(quiet, true)} ${quiet.why}` };
  };
  const missed = /On 1 May, \d+ UP hit [\d.]+ cm low at 900 m\. /.source;
  expect(quietAt(own)).toEqual({ by: 'shooter', told: null });
  expect(quietAt(copy)).toEqual({ by: 'sender', told: null });
  // So small a miss may have been that of the zero which was set anew since.
  for (const [document, by] of [
    [own, ''],
    [copy, 'By its sender: '],
  ] as const) {
    const { told } = quietAt(withWordOnZero(document, solve(document, 900), true));
    expect(told).toMatch(new RegExp(`^${by}${missed}That counted from the 100 m zero of then: shoot`));
  }
  const uncounted = copy.dopeRecords.map((record) => ({ ...record, firedFor: undefined }));
  expect(quietAt({ ...copy, dopeRecords: uncounted.slice(0, 1) })).toEqual({
    told: expect.stringMatching(new RegExp(`^By its sender: ${missed}Of how many shots, nobody has said`)),
  });
});
