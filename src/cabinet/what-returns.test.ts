import { expect, test } from 'vitest';
import { exampleLoad } from '../ballistics/testing/firing-solution-examples';
import { effectiveObservationForShot } from '../calibration/ledger/shot-results';
import { dopeRecordCard } from '../calibration/shots/dope-record-texts';
import { saveMistake } from '../calibration/shots/entry/mistake';
import { saveShotResult, withSavedResult } from '../calibration/shots/entry/save-result';
import { MEASURED } from '../calibration/testing/measured-entries';
import { createShooter, taken } from '../calibration/testing/outing';
import type { EvidenceSession } from '../chronograph/session/evidence-session';
import { importTab } from '../chronograph/testing/import-tab';
import { createDefaultData } from '../document/defaults';
import type { PersonalItemRef } from '../document/items/kinds';
import type { LocalData } from '../document/local-data';
import { normalizeData } from '../document/normalize';
import type { DialogRequest } from '../platform/dialogs';
import { type CabinetPorts, createCabinetActions } from './actions';
import { planLifecycleAction, restorePersonalItem, trashPersonalItem } from './lifecycle-plans';
import { whatReturns } from './what-returns';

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
    const wrong = taken(saveMistake(first.ledger, id, shooter.now()));
    const dopeRecords = withSavedResult(withSavedResult([], first), wrong);
    const document = normalizeData({ ...createDefaultData(), calibration: wrong.ledger, dopeRecords });
    expect(effectiveObservationForShot(document.calibration, id)?.observedCorrection).toBeNull();

    const { data } = restorePersonalItem(document, { kind: 'dopeRecord', id: first.dopeRecord!.id });
    const again = normalizeData(data);
    expect(effectiveObservationForShot(again.calibration, id)?.observedCorrection).toEqual(
      first.saved.observation.observedCorrection,
    );
    expect(dopeRecordCard(again.dopeRecords[0]!, again, shooter.rifle).title).toBe('300 m confirmed');
  },
);

/** What is asked of whoever restores these, the first one alone and then all together; nobody agrees. */
async function askedOnRestoring(document: LocalData, ...targets: [PersonalItemRef, ...PersonalItemRef[]]) {
  const shown: DialogRequest[] = [];
  const ports: Partial<CabinetPorts> = {
    documents: { latest: () => document, commit: () => expect.unreachable(), recordKey: () => null },
    verifiedAccountId: () => 'anna',
    signInEmail: () => '',
    serverRevision: () => 0,
    dialogs: {
      show(request) {
        shown.push(request);
        request.onDismiss?.();
      },
    },
  };
  const actions = createCabinetActions(ports as CabinetPorts);
  actions.applyLifecycleChange(targets[0], 'restore');
  await actions.confirmBulkLifecycle(targets, 'restore');
  return shown.map(({ message }) => message);
}

test('whoever restores a result that was called a mistake is told so, and asked, alone and among others', async () => {
  const shooter = createShooter();
  const { id } = shooter.fire(300);
  const first = taken(saveShotResult(shooter.ledger, id, MEASURED, shooter.now()));
  const wrong = taken(saveMistake(first.ledger, id, shooter.now()));
  const dopeRecords = withSavedResult(withSavedResult([], first), wrong);
  const document = normalizeData({ ...createDefaultData(), calibration: wrong.ledger, dopeRecords });
  const told = expect.stringContaining('was recorded by mistake');
  const target = { kind: 'dopeRecord', id: first.dopeRecord!.id } as const;
  expect(await askedOnRestoring(document, target)).toEqual([told, told]);
});

test('whoever restores rounds that were moved to another load is told that they stand there, and asked', async () => {
  const tab = importTab({ loads: [exampleLoad, { ...exampleLoad, id: 'load-2', name: 'Other load' }] });
  tab.enterWritten({ velocities: '2600 2590 2610', firedOn: '2026-05-01' });
  tab.reviewWritten();
  tab.chooseLoad('load-1');
  tab.saveChronographImport();
  const [{ id }] = tab.sessions() as [EvidenceSession];
  tab.moveRounds(id, 'load-2');
  tab.press('MOVE THEM');
  const former = { kind: 'chronographSession', id } as const;
  const told = expect.stringMatching(/already: Range rifle \/ Other load · .* they stand there twice\./);
  expect(await askedOnRestoring(tab.documents.latest(), former)).toEqual([told, told]);

  const moved = { ...former, id: tab.sessions()[0]!.id };
  const options = { confirmedPlanToken: planLifecycleAction(tab.documents.latest(), moved, 'trash').token };
  const { data } = trashPersonalItem(tab.documents.latest(), moved, options);
  expect(whatReturns(data, [{ target: former, nextState: 'active' }])).toEqual([]);
  const both = [moved, former].map((target) => ({ target, nextState: 'active' as const }));
  expect(whatReturns(data, both)).toEqual([told]);
});
