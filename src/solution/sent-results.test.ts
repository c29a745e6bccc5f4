import { expect, test } from 'vitest';
import type { Environment } from '../ballistics/environment/environment';
import { calculateBallistics } from '../ballistics/firing-solution';
import { exampleLoad } from '../ballistics/testing/firing-solution-examples';
import { joinCalibrationLedgers } from '../calibration/ledger/ledger-merge';
import { calibratedBcG7 } from '../calibration/profiles/calibrated-values';
import { entriesOf } from '../calibration/shots/entry/correction';
import type { ResultEntries } from '../calibration/shots/entry/result-entries';
import { saveShotResult } from '../calibration/shots/entry/save-result';
import { learnedMisses, quietMiss } from '../calibration/shots/learned/learned-miss';
import { missText } from '../calibration/shots/result-texts';
import { countingDope } from '../calibration/shots/sent-dope';
import { withWordOnZero } from '../calibration/shots/zero/word-on-zero';
import { zeroToSend } from '../calibration/shots/zero/zero-texts';
import { createShooter, taken } from '../calibration/testing/outing';
import { createDefaultData } from '../document/defaults';
import type { LocalData, StoredRecord } from '../document/local-data';
import { loads } from '../records/document-parts';
import { personalProfileCopy } from '../records/profiles/profile-copy';
import { personalProfileExport } from '../records/profiles/profile-export';
import type { LoadProfile } from '../records/record-types';
import { nowMs } from '../shared/times';
import { correctionsOf, dialByResults, dialsBeside, signed } from './beside-clicks';
import { calibrationDoubt } from './calibration-cautions';
import { firingContext } from './firing-context';

interface Sender {
  trueBcG7?: number;
  conditions?: Partial<Environment>;
  /** How low the load hits at the zero, and so everywhere. */
  lowMoa?: number;
  hasZeroedSince?: boolean;
  /** Of two loads, the one that was never shot at the zero. */
  isUnseen?: boolean;
}

/** Somebody whose bullets drop more than the calculator believes, and who has shot groups that say so. */
function sender({
  trueBcG7 = 0.27,
  conditions = {},
  lowMoa = 0,
  hasZeroedSince,
  isUnseen = false,
}: Sender = {}): LocalData {
  const load = { ...exampleLoad, verified: !isUnseen };
  const shooter = createShooter({ trueBcG7, load, conditions: { windSpeedKmh: 0, ...conditions } });
  const dopeRecords = [...(isUnseen ? [] : [100]), 500, 700, 900].map(
    (distanceM): StoredRecord =>
      shooter.enterResult(shooter.fire(distanceM), { shotCount: '5' }, lowMoa).dopeRecord!,
  );
  const ofOne = documentOf(shooter, dopeRecords);
  const document = isUnseen ? { ...ofOne, loads: [load, { ...load, id: 'load-2' }] } : ofOne;
  return hasZeroedSince ? zeroed(document) : document;
}

function documentOf(
  { rifle, load, ledger: calibration }: ReturnType<typeof createShooter>,
  dopeRecords: StoredRecord[],
): LocalData {
  const active = { activeRifleId: rifle.id, activeLoadId: load.id };
  return { ...createDefaultData(), rifles: [rifle], loads: [load], ...active, calibration, dopeRecords };
}

/** Somebody whose load had hit at the zero, until the scope was knocked an hour ago. */
function knockedSender(): LocalData {
  let at = nowMs() - 3_600_000;
  const now = () => {
    at += 60_000;
    return new Date(at).toISOString();
  };
  const shooter = createShooter({ conditions: { windSpeedKmh: 0 }, now });
  const group = (distanceM: number, impactVertical: string, impactHorizontal: string): StoredRecord =>
    shooter.enterResult(shooter.fire(distanceM), { impactVertical, impactHorizontal }).dopeRecord!;
  const dopeRecords = [group(100, '0', '0'), group(300, '-6', '0'), group(100, '+2.5', '+7.5')];
  return documentOf(shooter, dopeRecords.reverse());
}

const zeroed = (document: LocalData): LocalData => withWordOnZero(document, solve(document, 900), true);

const copyOf = (sent: LocalData): LocalData =>
  personalProfileCopy(
    JSON.stringify(personalProfileExport(sent, { calibratedBcG7, zeroToSend, countingDope })),
  ).addTo(createDefaultData());

function solve(
  document: LocalData,
  targetDistanceM: number,
  { azimuthDeg = 0, latitudeDeg = 0, coriolisEnabled = false }: Partial<Environment> = {},
) {
  const { calibratedRifle, calibratedLoad } = firingContext(document);
  const environment = {
    ...document.environment,
    windSpeedKmh: 0,
    targetDistanceM,
    azimuthDeg,
    latitudeDeg,
    coriolisEnabled,
  };
  return calculateBallistics(calibratedRifle!, calibratedLoad!, environment);
}

/** What to dial, and whose results ask for it. */
function dialled(document: LocalData, distanceM: number, conditions?: Partial<Environment>) {
  const solution = solve(document, distanceM, conditions);
  const misses = learnedMisses(document, solution);
  const byResults = dialByResults('elevation', misses);
  return {
    clicks: byResults
      ? signed(byResults)
      : dialsBeside(solution, correctionsOf(document, solution)).at(-1)!.elevationClicks,
    by: byResults && (misses[0]!.resultsOf ?? 'shooter'),
  };
}

const EAST = { coriolisEnabled: true, azimuthDeg: 90, latitudeDeg: 50 };

test.each<[string, Sender]>([
  ['level', {}],
  ['uphill in warm air', { conditions: { temperatureC: 30, shotAngleDeg: 25 } }],
  ['on a turning earth', { conditions: EAST }],
  ['with a miss at the zero', { lowMoa: 1.5 }],
  ['from a former zero', { hasZeroedSince: true }],
])('whoever gets a rifle in a file dials by what its sender’s results show of the flight: %s', (_, shot) => {
  const own = sender(shot);
  const copy = copyOf(own);
  const bySender = (document: LocalData, distanceM: number) => {
    const sent = dialled(document, distanceM, shot.conditions);
    expect(sent.by).toBe('shooter');
    return { ...sent, by: 'sender' };
  };
  for (const distanceM of [500, 600, 800, 900, 1000]) {
    expect(dialled(copy, distanceM, shot.conditions)).toEqual(bySender(own, distanceM));
    expect(dialled(zeroed(copy), distanceM, shot.conditions)).toEqual(bySender(zeroed(own), distanceM));
  }
  // Who got it may send it on, also once the scope is zeroed.
  for (const sent of [copy, zeroed(copy)]) expect(dialled(copyOf(sent), 900)).toEqual(dialled(sent, 900));
});

test('the little that groups show of a flight outlasts the zero that they were shot with, also in the copy', () => {
  const own = sender({ trueBcG7: 0.291 });
  for (const [document, by] of [
    [own, 'shooter'],
    [copyOf(own), 'sender'],
    [copyOf(zeroed(own)), 'sender'],
  ] as const)
    expect([document, zeroed(document)].map((each) => dialled(each, 900))).toEqual([
      { clicks: 116, by },
      { clicks: 116, by },
    ]);
});

test('beside another scope, its sender’s results count once that is zeroed', () => {
  const at = '2099-01-01T08:00:00.000Z';
  const click = { clickUnit: 'mil', clickValue: 0.1, manualClickUnit: 'mil', manualClickValue: 0.1 } as const;
  const withScope = (document: LocalData): LocalData => ({
    ...document,
    rifles: document.rifles.map((rifle) => ({ ...rifle, ...click, scope: 'Longview', remountedAt: at })),
  });
  const [own, copy] = [withScope(sender()), withScope(copyOf(sender()))];
  expect(dialled(copy, 900)).toEqual(dialled(own, 900));
  expect(dialled(copy, 900).by).toBeUndefined();
  expect(dialled(zeroed(copy), 900)).toEqual({ ...dialled(zeroed(own), 900), by: 'sender' });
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
  const own = sender({ trueBcG7: 0.291, isUnseen: true });
  const copy = copyOf(own);
  const quietAt = (document: LocalData) => {
    const solution = solve(document, 900);
    const quiet = quietMiss(document, solution);
    return { by: dialled(document, 900).by, told: quiet && `${missText(quiet, true)} ${quiet.why}` };
  };
  const missed = /On 1 May( 2026)?, \d+ UP hit [\d.]+ cm low at 900 m\. /.source;
  expect(quietAt(own)).toEqual({ by: 'shooter', told: null });
  expect(quietAt(copy)).toEqual({ by: 'sender', told: null });
  // So small a miss may have been that of a zero at which nobody had seen the load.
  for (const [document, by] of [
    [own, ''],
    [copy, 'By its sender: '],
  ] as const) {
    const { told } = quietAt(zeroed(document));
    expect(told).toMatch(
      new RegExp(`^${by}${missed}\\d+ UP would have centred it. That counted from the 100 m zero of then`),
    );
  }
  const uncounted = copy.dopeRecords.map((record) => ({ ...record, firedFor: undefined }));
  expect(quietAt({ ...copy, dopeRecords: uncounted.slice(-1) })).toEqual({
    told: expect.stringMatching(new RegExp(`^By its sender: ${missed}Of how many shots, nobody has said`)),
  });
});

test('what was shot before the scope was knocked says as little of it in the copy', () => {
  const own = knockedSender();
  const copy = copyOf(own);
  for (const distanceM of [200, 300]) {
    for (const sent of [copy, copyOf(copy)])
      expect(dialled(sent, distanceM).clicks).toBe(dialled(own, distanceM).clicks);
  }
});

/** Somebody with one group, from a zero that nobody has spoken of. */
function newSender(): LocalData {
  const shooter = createShooter({ conditions: { windSpeedKmh: 0 } });
  const low = { impactVertical: '-10', shotCount: '4' };
  return documentOf(shooter, [shooter.enterResult(shooter.fire(400), low).dopeRecord!]);
}

test.each([
  ['nobody has spoken of', newSender],
  ['the load had missed', () => sender({ lowMoa: 1.5, hasZeroedSince: true })],
])('results from a zero that %s ask for the same clicks in the copy', (_, sent) => {
  const own = sent();
  const clicksOf = (document: LocalData) =>
    [300, 400, 500, 600, 800].map((distanceM) => dialled(document, distanceM).clicks);
  const copy = copyOf(own);
  expect(clicksOf(copy)).toEqual(clicksOf(own));
  expect(clicksOf(copyOf(copy))).toEqual(clicksOf(own));
});

test('a miss of its sender is told with both turrets, and with no wind of elsewhere', () => {
  const own = zeroed(knockedSender());
  const toldAt = (document: LocalData, distanceM: number) => {
    const quiet = quietMiss(document, solve(document, distanceM));
    return quiet && `${missText(quiet, true)} ${quiet.why}`;
  };
  const told = toldAt(own, 100);
  expect(told).toMatch(/2.5 cm high and 7.5 cm right .* DOWN \/ \d+ LEFT would have centred it/);
  expect(toldAt(copyOf(own), 100)).toBe(`By its sender: ${told}`);
  expect(toldAt(copyOf(knockedSender()), 300) ?? '').not.toMatch(/Sideways/);
});

test('whoever gets a calibrated load hears that two phones differ in a result behind it', () => {
  const shooter = createShooter();
  shooter.calibrate();
  const { rifle, load, ledger } = shooter;
  const result = ledger.dopeObservations[1]!;
  const corrected = (typed: Partial<ResultEntries>) => {
    const entries = { ...entriesOf(result), ...typed };
    return taken(saveShotResult(ledger, result.shotEventId, entries, shooter.now(), result.id)).ledger;
  };
  const first = corrected({ notes: 'Wind from the dam' });
  const second = corrected({ impactVertical: '-14.5' });
  const doubtOf = (calibration: LocalData['calibration']) =>
    calibrationDoubt({ ...createDefaultData(), rifles: [rifle], loads: [load], calibration }, load);
  expect(doubtOf(first)).toBe('');
  expect(doubtOf(joinCalibrationLedgers(second, first))).toMatch(
    /^Two phones entered different results of the shot at 400 m .* The calibration rests on one of them\.$/,
  );
});
