/*
 * Checks what happens when a DOPE record is restored from Trash after its shot was called a
 * mistake. Both tests build the same history: a shot at 300 m, a saved result, then a mistake
 * saved on the ledger which that result left behind. The first follows the data through
 * normalizing and restoring; the second looks at the dialogs that the cabinet's actions show.
 */
import { expect, test } from 'vitest';
import { effectiveObservationForShot } from '../calibration/ledger/shot-results';
import { dopeRecordCard } from '../calibration/shots/dope-record-texts';
import { saveMistake } from '../calibration/shots/entry/mistake';
import { saveShotResult, withSavedResult } from '../calibration/shots/entry/save-result';
import { MEASURED } from '../calibration/testing/measured-entries';
import { createShooter, taken } from '../calibration/testing/outing';
import { createDefaultData } from '../document/defaults';
import { normalizeData } from '../document/normalize';
import type { DialogRequest } from '../platform/dialogs';
import { type CabinetPorts, createCabinetActions } from './actions';
import { restorePersonalItem } from './lifecycle-plans';

// The second row replaces only the method and the two changes of the measured entries, so both
// ways of entering a result go through the same steps.
test.each([
  ['measured', MEASURED],
  [
    'dialled to the centre',
    { ...MEASURED, method: 'dialled' as const, elevationChange: '2 up', windChange: '0' },
  ],
])(
  'a result that was %s counts again once its record is taken out of Trash, where its shot was called a mistake',
  (_, entries) => {
    const shooter = createShooter();
    const { id } = shooter.fire(300);
    const first = taken(saveShotResult(shooter.ledger, id, entries, shooter.now()));
    // Starts from `first.ledger`, because the shooter's own ledger is the one from before the
    // result was saved.
    const wrong = taken(saveMistake(first.ledger, id, shooter.now()));
    // Applied from the inside out, in the order of saving: the result has to be among the records
    // before the mistake can act on it.
    const dopeRecords = withSavedResult(withSavedResult([], first), wrong);
    const document = normalizeData({ ...createDefaultData(), calibration: wrong.ledger, dopeRecords });
    // Without this check the test could pass although the mistake had never taken the correction
    // away.
    expect(effectiveObservationForShot(document.calibration, id)?.observedCorrection).toBeNull();

    const { data } = restorePersonalItem(document, { kind: 'dopeRecord', id: first.dopeRecord!.id });
    // Normalized once more, so that the restored result must also survive what `normalizeData`
    // does to a document.
    const again = normalizeData(data);
    expect(effectiveObservationForShot(again.calibration, id)?.observedCorrection).toEqual(
      first.saved.observation.observedCorrection,
    );
    expect(dopeRecordCard(again.dopeRecords[0]!, again, shooter.rifle).title).toBe('300 m confirmed');
  },
);

// Goes through both ways to restore, one record by itself and a selection, and expects the same
// notice from each.
test('whoever restores a result that was called a mistake is told so, and asked, alone and among others', async () => {
  const shooter = createShooter();
  const { id } = shooter.fire(300);
  const first = taken(saveShotResult(shooter.ledger, id, MEASURED, shooter.now()));
  const wrong = taken(saveMistake(first.ledger, id, shooter.now()));
  const dopeRecords = withSavedResult(withSavedResult([], first), wrong);
  const document = normalizeData({ ...createDefaultData(), calibration: wrong.ledger, dopeRecords });
  const shown: DialogRequest[] = [];
  // Only some ports are given, hence the cast below. `commit` fails the test if it is reached,
  // since nothing may be saved without an answer.
  const ports: Partial<CabinetPorts> = {
    documents: { latest: () => document, commit: () => expect.unreachable(), recordKey: () => null },
    verifiedAccountId: () => 'anna',
    signInEmail: () => '',
    serverRevision: () => 0,
    dialogs: {
      show(request) {
        shown.push(request);
        // Dismisses each dialog at once, as a user would who declines to answer.
        request.onDismiss?.();
      },
    },
  };
  const actions = createCabinetActions(ports as CabinetPorts);
  const target = { kind: 'dopeRecord', id: first.dopeRecord!.id } as const;
  actions.applyLifecycleChange(target, 'restore');
  await actions.confirmBulkLifecycle([target], 'restore');
  // Comparing the whole list also fixes the number of dialogs: one for each way, and a further one
  // would fail.
  expect(shown.map(({ message }) => message?.includes('was recorded by mistake'))).toEqual([true, true]);
});
