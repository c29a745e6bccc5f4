/*
 * Checks that a word on the zero survives later changes to the records it rests on: an edited
 * charge, a result saved anew, a shot assigned to another rifle. A word is kept first, then the
 * load or ledger is changed, and zeroOfLoad judges the old word against the new records. Order
 * matters, since a word points to the result that it was said of.
 */
import { expect, test } from 'vitest';
import { createDefaultData } from '../../../document/defaults';
import type { LocalData } from '../../../document/local-data';
import { loads } from '../../../records/document-parts';
import type { LoadProfile } from '../../../records/record-types';
import { nowIso } from '../../../shared/times';
import { MEASURED } from '../../testing/measured-entries';
import { createShooter } from '../../testing/outing';
import { asFiredWithNamed } from '../entry/fired-with';
import { noteWithResult } from '../entry/noted-anew';
import { OF_ITS_LOAD } from '../entry/other-rounds';
import type { ResultEntries } from '../entry/result-entries';
import { saveShotResult } from '../entry/save-result';
import { withMissStanding, withWordOnZero } from './word-on-zero';
import { zeroOfLoad } from './zero-of-load';

test('a word on the zero holds for a charge that was once recorded by mistake, and is loaded by now', () => {
  const { rifle, calculate, ...shooter } = createShooter();
  const { solution } = calculate(300);
  const edited = (load: LoadProfile, powderChargeGrains: number, isCorrected: boolean): LoadProfile => {
    const updatedAt = nowIso();
    const next = {
      ...load,
      powderChargeGrains,
      updatedAt,
      ...(isCorrected && { recipeCorrectedAt: updatedAt }),
    };
    return loads.edited!([load], [next])[0]!;
  };
  const corrected = edited(shooter.load, 43, true);
  // Back to the charge that the solution was calculated with, this time as a real change: the load
  // was corrected to 43 in between, and that must not cut the word off from its round.
  const load = edited(corrected, shooter.load.powderChargeGrains, false);
  const document = withWordOnZero({ ...createDefaultData(), rifles: [rifle], loads: [load] }, solution, true);
  expect(zeroOfLoad(document, solution)?.state).toBe('hits');
});

const LOW = { ...MEASURED, impactVertical: '-4', shotCount: '5' } as const;
type Shooter = ReturnType<typeof createShooter>;

const corrected =
  (entries: Partial<ResultEntries>) =>
  ({ ledger, now, take }: Shooter, shotId: string) =>
    take(saveShotResult(ledger, shotId, { ...LOW, ...entries }, now(), ledger.dopeObservations.at(-1)!.id));

const notedWith =
  (change: Parameters<typeof noteWithResult>[2]) =>
  ({ ledger, now, take }: Shooter, shotId: string) =>
    take(noteWithResult(ledger, shotId, change, now()));

test.each<[what: string, putRight: (shooter: Shooter, shotId: string) => void, isZeroed: boolean]>([
  ['its result has another shot count', corrected({ shotCount: '6' }), true],
  // By those clicks, the scope was turned the wrong way.
  ['its result tells of quite another miss', corrected({ impactVertical: '+4' }), false],
  ['it is noted with the sheet that it was fired at', notedWith({ targetId: 'QNT-000000000001' }), true],
])('what was said of the scope since a shot holds once %s', (_, putRight, isZeroed) => {
  const shooter = createShooter();
  const shot = shooter.fire(100);
  shooter.enterResult(shot, LOW);
  const { solution } = shooter.calculate(200);
  // Built anew at each call, so that the words kept below are judged later with the ledger as it
  // is after the correction.
  const record = () => ({
    ...createDefaultData(),
    ...{ rifles: [shooter.rifle], loads: [shooter.load], calibration: shooter.ledger },
  });
  const notZeroed = withMissStanding(record(), solution);
  // Both words start from the same record and don't know of each other. This one counts from a
  // time after the shot, and notes the miss whose clicks were turned.
  const zeroed = withWordOnZero(record(), solution, true, { since: shooter.now() });
  const told = ({ zeroings }: LocalData) => zeroOfLoad({ ...record(), zeroings }, solution);
  putRight(shooter, shot.id);
  // That the scope wasn't zeroed holds in all three cases, even with the miss on the other side:
  // no clicks were turned that could be wrong.
  expect(told(notZeroed)).toMatchObject({ state: 'misses', word: { isNew: false } });
  expect(told(zeroed)?.state).toBe(isZeroed ? 'hits' : 'unknown');
});

test('that a scope wasn’t zeroed is said of its own rifle, also once the group went to another one', () => {
  const shooter = createShooter();
  const shot = shooter.fire(100);
  shooter.enterResult(shot, LOW);
  const other = { ...shooter.rifle, id: 'blue', name: 'Blue' };
  const ofOther = { ...shooter.load, rifleId: other.id, id: 'load-2', name: 'Blue load' };
  const record = (): LocalData => ({
    ...createDefaultData(),
    ...{ rifles: [shooter.rifle, other], loads: [shooter.load, ofOther], calibration: shooter.ledger },
  });
  // Kept while the group still belongs to the first rifle, whose id goes into the word.
  const { zeroings } = withMissStanding(record(), shooter.calculate(200).solution);
  const typed = { ...OF_ITS_LOAD, areOthers: 'yes', otherRounds: 'Blue load, shot with Blue' } as const;
  const fired = asFiredWithNamed(record(), shot.id, typed);
  if (!fired || fired.refusal) expect.unreachable();
  shooter.take(noteWithResult(shooter.ledger, shot.id, fired.shot, shooter.now()));
  const zero = zeroOfLoad(
    { ...record(), zeroings },
    { rifleId: other.id, loadId: ofOther.id, inputs: other },
  );
  // The miss has moved to the other rifle along with its shot, but the word stays with the rifle
  // that it was said of.
  expect(zero).toMatchObject({ state: 'misses', word: undefined });
});
