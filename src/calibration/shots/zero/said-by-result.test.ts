/*
 * Tests what becomes of a zero that rests on one result once that result changes. The word that
 * the scope was zeroed is kept in the document and the result in the shooter's ledger, and each
 * check joins the two as they stand by then. Correcting what was hit, or giving the shot to
 * another load, makes the text ask for 100 m to be shot again. A changed note alone leaves the
 * zero standing, and a later hit at 100 m brings it back.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { createDefaultData } from '../../../document/defaults';
import type { LocalData } from '../../../document/local-data';
import type { LoadProfile } from '../../../records/record-types';
import { MEASURED } from '../../testing/measured-entries';
import { createShooter } from '../../testing/outing';
import { asFiredWithNamed } from '../entry/fired-with';
import { noteWithResult } from '../entry/noted-anew';
import { OF_ITS_LOAD } from '../entry/other-rounds';
import type { ResultEntries } from '../entry/result-entries';
import { saveShotResult } from '../entry/save-result';
import { withWordOnZero } from './word-on-zero';
import { zeroOfLoad } from './zero-of-load';
import { isZeroLost, zeroText } from './zero-texts';

// Before the shooter's own clock begins.
beforeEach(() => void vi.useFakeTimers({ toFake: ['Date'], now: Date.parse('2026-05-01T07:00:00.000Z') }));
// Gives the real clock back, so that the fixed date of one test doesn't reach into others.
afterEach(() => void vi.useRealTimers());

/** Somebody who has shot 2.2 cm high at 100 m by what was entered, and has turned the scope accordingly. */
function zeroedByResult() {
  const shooter = createShooter();
  const shot = shooter.fire(100);
  shooter.enterResult(shot, { impactVertical: '+2.2' });
  const { calculation } = shot.snapshot;
  let document: LocalData = {
    ...createDefaultData(),
    rifles: [shooter.rifle],
    loads: [shooter.load],
    calibration: shooter.ledger,
  };
  document = withWordOnZero(document, calculation, true);
  // The calibration inside document is still that of the first result: without the shooter's
  // ledger in its place, no correction would show in the state or the text.
  const now = () => ({ ...document, calibration: shooter.ledger });
  return {
    shooter,
    state: () => zeroOfLoad(now(), calculation)?.state,
    text: () => zeroText(now(), calculation),
    isLost: () => isZeroLost(now(), calculation),
    giveTo(load: LoadProfile) {
      const rifles = [shooter.rifle, { ...shooter.rifle, id: 'blue', name: 'Blue' }];
      document = { ...document, rifles, loads: [shooter.load, load] };
      const fired = asFiredWithNamed(now(), shot.id, {
        ...OF_ITS_LOAD,
        areOthers: 'yes',
        otherRounds: load.rifleId === 'blue' ? `${load.name}, shot with Blue` : load.name,
      })!;
      // A refused entry would leave the ledger as it was, and the test would go on without the
      // change that it is about.
      if (fired.refusal) expect.unreachable();
      else shooter.take(noteWithResult(shooter.ledger, shot.id, fired.shot, shooter.now()));
    },
    correct(entries: Partial<ResultEntries>): string {
      // A shot may have several results once it was corrected; the latest is the one to replace.
      const wrongId = shooter.ledger.dopeObservations.findLast(
        ({ shotEventId }) => shotEventId === shot.id,
      )!.id;
      const read = { ...MEASURED, ...entries };
      const { zeroings } = document;
      const saved = saveShotResult(shooter.ledger, shot.id, read, shooter.now(), wrongId, { zeroings });
      return shooter.take(saved).notice!.message;
    },
  };
}

const AGAIN = 'The result that you zeroed by was corrected: shoot 100 m again.';

// Corrected to -2.2, the group was low and the scope was turned down all the same, which leaves it
// about 4.4 cm low. A miss to the side that nobody turned for, or a target that wasn't inspected,
// takes the ground from the zero as well. Where +2.2 stays and only a note is added, the clicks
// remain right.
test.each<[entries: Partial<ResultEntries>, isZeroed: boolean]>([
  [{ impactVertical: '-2.2' }, false],
  [{ impactVertical: '+2.2', impactHorizontal: '-5' }, false],
  [{ inspectionState: 'not_inspected' }, false],
  [{ impactVertical: '+2.2', notes: 'Cold barrel' }, true],
])('a zero that was set by a result ends once that is corrected to %j: %s', (entries, isZeroed) => {
  const { state, text, correct, isLost } = zeroedByResult();
  expect(state()).toBe('hits');
  const told = correct(entries);
  expect([text(), isLost()]).toEqual([isZeroed ? '' : AGAIN, !isZeroed]);
  // The scope shows other clicks by now than those of that shot.
  expect(told).not.toContain('To zero the scope');
  expect(told.includes(AGAIN)).toBe(!isZeroed);
});

test.each(['rifle-1', 'blue'])(
  'a zero that was set by a result ends once that was of another load, for the rifle %s',
  (rifleId) => {
    const { shooter, text, giveTo } = zeroedByResult();
    giveTo({ ...shooter.load, rifleId, id: 'load-2', name: 'Other load' });
    expect(text()).toBe(AGAIN);
    // What can't be read of a result is put aside by itself.
    const { ledger } = shooter;
    // Without the last stored observation the zero must still count as lost, rather than come back
    // because nothing speaks against it.
    shooter.take({ ledger: { ...ledger, dopeObservations: ledger.dopeObservations.slice(0, -1) } });
    expect(text()).toBe(AGAIN);
  },
);

test('a later shot at the zero tells where the load hits, whatever the scope was turned by', () => {
  const { shooter, state, correct } = zeroedByResult();
  correct({ impactVertical: '-2.2' });
  // The correction left open where the rifle hits by now; this group at 0 answers that by itself.
  shooter.enterResult(shooter.fire(100), { impactVertical: '0' });
  expect(state()).toBe('hits');
});
