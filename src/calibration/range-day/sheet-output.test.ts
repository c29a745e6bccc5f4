/*
 * Checks which sheet goes to the printer, what stands on it and what is remembered of it
 * afterwards. The tests share a fake printer whose jobs stay open until the test ends them, a
 * document held in memory, and dialogs that answer themselves. A typical run starts a print
 * without awaiting it, lets a turn pass so that the job reaches the printer, ends the job and only
 * then awaits the action. In between, the document or the sheet in use is changed, as it may be
 * while the app is in someone's hands.
 */
import { expect, test } from 'vitest';
import { createStore } from 'zustand/vanilla';
import { applyManualEnvironmentEdit } from '../../ballistics/environment/provenance';
import { exampleLoad, exampleRifle } from '../../ballistics/testing/firing-solution-examples';
import { createDefaultData } from '../../document/defaults';
import type { DocumentChange } from '../../document/document-store';
import { nextTurn, systemTimers } from '../../shared/timers';
import { createPrintableTarget, type PrintableTarget } from '../../targets/calibration/printable-target';
import type { PrintableTargetOutput } from '../../targets/calibration/target-output';
import { createTargetPhotoTargetLink } from '../../targets/photos/target-link';
import { normalizeTargetPhotoWorkspaceState } from '../../targets/photos/workspace/restore';
import type { DopeObservation } from '../ledger/ledger-types';
import { storedLedger } from '../testing/ledger-fixture';
import { createSheetOutput } from './sheet-output';

/** A printer that finishes, or fails, when the test says so. */
function openOutput() {
  // Made without labels, so whatever a test later finds in its context was put there by the output
  // or by a plan.
  const first = createPrintableTarget({ mode: 'zero-group', paperSize: 'a4' });
  const inUse = createStore<PrintableTarget>(() => first);
  const asked: { targetId: string; end: (failure?: string) => void }[] = [];
  const printPrintableTarget = (target: PrintableTarget) =>
    new Promise<void>((resolve, reject) => {
      // Called without a reason the job succeeds, with one it is rejected. Until then the action
      // stays busy.
      const end = (failure?: string) => (failure ? reject(new Error(failure)) : resolve());
      asked.push({ targetId: target.targetId, end });
    });
  const shown: string[] = [];
  // An object and not a string, so that a test can change which button is pressed next.
  const answer = { label: '100 m' };
  let document = createDefaultData();
  const change = (next: DocumentChange) => {
    document = next(document);
  };
  // Only printing is provided, hence the cast: sharing and exporting can't be run through this
  // fake.
  const sheet = createSheetOutput({
    targets: { inUse, sheets: { printPrintableTarget } as unknown as PrintableTargetOutput },
    documents: {
      latest: () => document,
      update: change,
    },
    timers: systemTimers,
    dialogs: {
      show({ title, message, buttons }) {
        shown.push(`${title}: ${message}`);
        // Presses the button of that label at once. A notice without such a button is just
        // recorded, but a question without it would never be answered, and the print would hang.
        buttons?.find(({ label }) => label === answer.label)?.onPress?.();
      },
    },
  });
  // Functions, because each change puts another document in place.
  const printedTargets = () => document.targetPhotoWorkspace.printedTargets;
  const printedIds = () => printedTargets().map(({ targetId }) => targetId);
  return { sheet, inUse, asked, shown, answer, change, printedIds, printedTargets, first };
}

test('the sheet that was printed is known to photos, though another one is in use by then', async () => {
  const { sheet, inUse, asked, printedIds, first } = openOutput();
  // Not awaited, since it ends only with the job. The call after it finds the output busy and
  // returns, which leaves one job at the printer.
  const printing = sheet.runTargetAction('print');
  await sheet.runTargetAction('print');
  sheet.newPrintableTarget({ paperSize: 'a3' });
  // The job reaches the printer in a later turn, so `asked` would be read too early without this.
  await nextTurn(systemTimers);
  expect(asked).toHaveLength(1);
  asked[0]?.end();
  await printing;
  // The link was made when printing began, so the sheet taken into use meanwhile is not recorded
  // in its place.
  expect(printedIds()).toEqual([first.targetId]);
  expect(inUse.getState()).toMatchObject({ mode: 'zero-group', paperSize: 'a3' });
  expect(sheet.getState()).toMatchObject({ targetActionBusy: false });
  // It stands behind the name of the sheet in use.
  expect(sheet.getState().targetStatusText).toContain(`Of the sheet before it, ${first.targetId} · A4: `);

  const printingSecond = sheet.runTargetAction('print');
  await nextTurn(systemTimers);
  asked[1]?.end();
  await printingSecond;
  // This sheet is still the one in use, so its text stands alone, without the words about a sheet
  // before it.
  expect(sheet.getState().targetStatusText).not.toMatch(/^Ready/);
  // The first one is shot at.
  inUse.setState(first, true);
  // Taking a sheet with another ID into use puts back the first text.
  expect(sheet.getState().targetStatusText).toMatch(/^Ready\. Print/);
});

test('a sheet names no distance that nobody has entered', async () => {
  const { sheet, inUse, asked, change } = openOutput();
  const printed = async () => {
    const printing = sheet.runTargetAction('print');
    await nextTurn(systemTimers);
    asked.at(-1)?.end();
    await printing;
    // The labels are written into the sheet in use before it is sent, so they can be read here.
    return inUse.getState().context?.distanceLabel;
  };
  expect(await printed()).toBeUndefined();
  expect(sheet.distances()).toEqual([]);
  change((document) => {
    const { environment: before, environmentProvenance: from } = document;
    // Distance and provenance are stored together, as for a distance that was typed in.
    const { environment, provenance } = applyManualEnvironmentEdit(before, from, { targetDistanceM: 600 });
    return { ...document, environment, environmentProvenance: provenance };
  });
  // With a single distance to choose from, there is nothing to ask.
  expect(await printed()).toBe('600 m');
});

test('beside the rifle’s zero, another distance is asked about before it stands on paper, and not for each sheet', async () => {
  const { sheet, inUse, asked, shown, answer, change } = openOutput();
  const print = async () => {
    const printing = sheet.runTargetAction('print');
    // The first one begins with the answer.
    await nextTurn(systemTimers);
    await nextTurn(systemTimers);
    // After a cancelled question there is no job, and the optional call does nothing.
    asked.at(-1)?.end();
    await printing;
    return inUse.getState().context?.distanceLabel;
  };
  const setSolutionTo = (targetDistanceM: number) =>
    change((document) => ({
      ...document,
      rifles: [exampleRifle],
      activeRifleId: exampleRifle.id,
      environment: { ...document.environment, targetDistanceM },
    }));
  // Differs from the rifle's zero of 100 m, which makes the question necessary.
  setSolutionTo(200);
  answer.label = 'CANCEL';
  await print();
  // Cancelling prints nothing and keeps no answer, so the next attempt asks again.
  expect(asked).toHaveLength(0);
  answer.label = '200 m';
  expect(await print()).toBe('200 m');
  sheet.newPrintableTarget();
  expect(await print()).toBe('200 m');
  // One question was cancelled and one answered. The new sheet caused none, because the answer
  // holds as long as SOLUTION stays at 200 m.
  expect(shown).toHaveLength(2);
  answer.label = '100 m';
  // The answer was given at 200 m, so at 300 m it no longer counts and the third question comes.
  setSolutionTo(300);
  sheet.newPrintableTarget();
  expect(await print()).toBe('100 m');
  expect(shown).toHaveLength(3);
});

test('a failure is told and leaves nothing, and one of an account that was left is nobody’s', async () => {
  const { sheet, asked, shown, printedIds } = openOutput();
  // The first round fails while the account is open, the second after it was left.
  for (const isLeft of [false, true]) {
    const printing = sheet.runTargetAction('print');
    await nextTurn(systemTimers);
    // Drops the running action, whose failure then arrives with nobody to tell.
    if (isLeft) sheet.reset();
    asked.at(-1)?.end('No paper.');
    await printing;
  }
  expect(shown).toEqual(['Printable target failed: No paper.']);
  expect(sheet.getState()).toMatchObject({
    targetActionBusy: false,
    targetStatusText: expect.stringMatching(/^Ready\./),
  });
  // A sheet is recorded only after it was sent, so a failed one leaves no trace.
  expect(printedIds()).toEqual([]);
});

test('a sheet names what it is meant for when it is printed; one that was shot at, that shot', async () => {
  const { sheet, inUse, asked, change, printedTargets, first } = openOutput();
  const printed = async () => {
    const printing = sheet.runTargetAction('print');
    // The first one begins with the answer.
    await nextTurn(systemTimers);
    await nextTurn(systemTimers);
    asked.at(-1)?.end();
    await printing;
    return inUse.getState().context;
  };
  change((document) => ({
    ...document,
    rifles: [exampleRifle],
    loads: [exampleLoad, { ...exampleLoad, id: 'other', name: 'Other' }],
    activeRifleId: exampleRifle.id,
    activeLoadId: exampleLoad.id,
    environment: { ...document.environment, targetDistanceM: 100 },
  }));
  sheet.newPrintableTarget();
  // Changed after the sheet was made: the labels have to follow the load that is active when it is
  // printed.
  change((document) => ({
    ...document,
    activeLoadId: 'other',
    environment: { ...document.environment, targetDistanceM: 300 },
  }));
  // SOLUTION may still show yesterday's distance: it says nothing of a zero.
  expect(await printed()).toMatchObject({ loadLabel: 'Other', distanceLabel: '100 m' });
  // The sheet has just been printed for 100 m, so meaning 300 m also gives the next paper another
  // ID.
  sheet.meanDistance('solution');
  expect(await printed()).toMatchObject({ distanceLabel: '300 m' });
  // Both papers may hang at the range by now.
  expect(printedTargets()).toMatchObject([
    { printedForM: 100 },
    { targetId: inUse.getState().targetId, printedForM: 300, printedForLoadId: 'other' },
  ]);
  // Another kind of sheet drops what was said of the distance. Without an answer, this kind goes
  // by the zero and the next by SOLUTION.
  sheet.newPrintableTarget({ mode: 'scope-tracking' });
  expect(await printed()).toMatchObject({ distanceLabel: '100 m', distanceM: 100 });
  sheet.newPrintableTarget({ mode: 'trajectory-validation' });
  expect(await printed()).toMatchObject({ distanceLabel: '300 m' });

  const { shotEvents } = storedLedger();
  // The snapshot is taken out so that the shot can carry a load of the same ID under another name.
  // That tells the label of the shot from that of the active load.
  const { snapshot, ...fired } = shotEvents[0]!;
  const shot = {
    ...fired,
    targetId: first.targetId,
    snapshot: { ...snapshot, load: { ...exampleLoad, name: 'As shot' } },
    // 328 yards, of which the sheet said 300 m before.
    target: { ...fired.target, distanceM: 299.9 },
  };
  inUse.setState(first, true);
  change((document) => ({
    ...document,
    activeLoadId: exampleLoad.id,
    calibration: { ...document.calibration, shotEvents: [shot] },
  }));
  // 299.9 m is rounded to the 300 m on the label, and the load is named as it was when fired.
  expect(await printed()).toMatchObject({ loadLabel: 'As shot', distanceLabel: '300 m' });
  expect(sheet.usedUpText()).toBe('');
  // The shot belongs to the other load, so this sheet can't serve the one that is active now.
  change((document) => ({ ...document, activeLoadId: 'other' }));
  expect(sheet.usedUpText()).toContain('It belongs to other shots.');
  expect(await printed()).toMatchObject({ loadLabel: 'Other' });
  const ofOther = inUse.getState().targetId;
  expect(inUse.getState().targetId).not.toBe(first.targetId);

  const powder = 'N 150';
  const { cartridge, bullet, bulletWeightGrains } = exampleLoad;
  const published = { planId: 'plan', plan: 'Winter', rifleId: exampleRifle.id, cartridge, bullet, powder };
  // The load has 42 grains where at most 41 are published for the same rifle, cartridge, bullet
  // and powder, so a warning comes before its name.
  change((document) => ({
    ...document,
    loads: document.loads.map((load) => ({ ...load, powder, powderChargeGrains: 42 })),
    publishedCharges: [{ ...published, bulletWeightGrains, mostGrains: 41 }],
  }));
  expect(await printed()).toMatchObject({ loadLabel: 'ABOVE PUBLISHED MAXIMUM: Other' });
  // Printed again with another word on it, it would share its photos with the first.
  expect(inUse.getState().targetId).not.toBe(ofOther);
  // The load and its name stay the same, but the warning on the paper no longer applies. That gets
  // a text of its own, apart from the one for another load.
  change((document) => ({ ...document, publishedCharges: [] }));
  expect(sheet.usedUpText()).toMatch(/^What stands on it of its load/);
  // The same charge now stands against a maximum published for another rifle and cartridge, so the
  // label asks for a comparison instead of calling it too high.
  change((document) => ({
    ...document,
    publishedCharges: [
      { ...published, bulletWeightGrains, mostGrains: 41, rifleId: 'another', cartridge: '6.5 Ridge' },
    ],
  }));
  expect(await printed()).toMatchObject({ loadLabel: 'COMPARE ITS CHARGE FIRST: Other' });
});

test('a printed sheet that nobody has shot at stays the same one when the app is opened again', async () => {
  const { sheet, inUse, asked, change, first, printedTargets } = openOutput();
  const print = async () => {
    const printing = sheet.runTargetAction('print');
    await nextTurn(systemTimers);
    asked.at(-1)?.end();
    await printing;
  };
  const openAgain = () => {
    // Goes through JSON as stored data does, so anything that doesn't survive it is lost here,
    // too.
    const kept = JSON.parse(JSON.stringify({ schemaVersion: 1, printedTargets: printedTargets() }));
    change((document) => ({ ...document, targetPhotoWorkspace: normalizeTargetPhotoWorkspaceState(kept) }));
    // Forgets the distance that was said. Only the 300 m kept with the printed sheet can now
    // prevent another question.
    sheet.reset();
    inUse.setState(createPrintableTarget(printedTargets().at(-1)!), true);
  };
  change((document) => ({
    ...document,
    rifles: [exampleRifle],
    loads: [exampleLoad],
    activeRifleId: exampleRifle.id,
    activeLoadId: exampleLoad.id,
    environment: { ...document.environment, targetDistanceM: 300 },
  }));
  // Said before printing, so no dialog comes up in between.
  sheet.meanDistance('solution');
  await print();
  openAgain();
  expect(sheet.usedUpText()).toBe('');
  await print();
  expect(asked.map(({ targetId }) => targetId)).toEqual([first.targetId, first.targetId]);
  // The second print updates the one entry and adds none, since both papers share an ID.
  expect(printedTargets()).toMatchObject([{ printedForM: 300, context: { distanceLabel: '300 m' } }]);
  // The rifle keeps its ID. Its name alone makes the labels differ from those on the paper.
  change((document) => ({ ...document, rifles: [{ ...exampleRifle, name: 'Another' }] }));
  expect(sheet.usedUpText()).toMatch(/^You printed it for another rifle, load or distance: keep it for that/);
});

test('once what hit a sheet is known, the next paper is another one, for the rifle’s zero of now', async () => {
  const { sheet, inUse, asked, change, first } = openOutput();
  const { shotEvents, dopeObservations } = storedLedger();
  const [shot] = shotEvents;
  // The rifle is now zeroed at 200 m, while the shot's snapshot keeps it as it was. The two must
  // be told apart for the last check.
  const withResults = (results: typeof dopeObservations) =>
    change((document) => ({
      ...document,
      rifles: [{ ...exampleRifle, zeroDistanceM: 200 }],
      loads: [exampleLoad],
      activeRifleId: exampleRifle.id,
      activeLoadId: exampleLoad.id,
      calibration: {
        ...document.calibration,
        shotEvents: [
          {
            ...shot!,
            targetId: first.targetId,
            snapshot: { ...shot!.snapshot, rifle: exampleRifle, load: exampleLoad },
          },
        ],
        dopeObservations: results,
      },
    }));
  // Nobody has looked at it yet.
  withResults(dopeObservations);
  expect(sheet.usedUpText()).toBe('');
  const rawEvidence = { method: 'measured_impact' } as DopeObservation['rawEvidence'];
  // A result that was looked at finishes the sheet, even though rifle and load are still those of
  // the shot.
  withResults(dopeObservations.map((result) => ({ ...result, rawEvidence })));
  expect(sheet.usedUpText()).toMatch(/^It belongs to other shots/);
  const printing = sheet.runTargetAction('print');
  await nextTurn(systemTimers);
  asked[0]?.end();
  await printing;
  expect(inUse.getState().targetId).not.toBe(first.targetId);
  // The new paper goes by the rifle as it is now, not by the snapshot of the shot.
  expect(inUse.getState().context).toMatchObject({ distanceLabel: '200 m' });
});

test('a planned sheet stays the same one when the app was opened again before it is printed once more', async () => {
  const { sheet, inUse, asked, change, first } = openOutput();
  const { rangeDays } = storedLedger();
  const { targetId } = first;
  const context = { profileLabel: 'Ridge', loadLabel: 'Match', distanceLabel: '400 m' };
  // The row keeps the sheet with its labels, which name neither the rifle nor the load of the
  // document.
  const row = {
    ...rangeDays[0]!.rows[0]!,
    targetId,
    printableTarget: { ...createTargetPhotoTargetLink(first), context },
  };
  const day = { ...rangeDays[0]!, rows: [row] };
  change((document) => ({ ...document, calibration: { ...document.calibration, rangeDays: [day] } }));
  for (const _ of ['at home', 'at the range']) {
    // Replaces the whole state: a merge would keep the labels of the round before, and the test
    // wouldn't show that they come from the plan.
    inUse.setState(first, true);
    const printing = sheet.runTargetAction('print');
    await nextTurn(systemTimers);
    asked.at(-1)?.end();
    await printing;
  }
  expect(asked.map((print) => print.targetId)).toEqual([targetId, targetId]);
  expect(inUse.getState()).toMatchObject({ targetId, context });
});

test('a planned sheet whose shot was fired isn’t printed again: its photo would find no other shot', async () => {
  const { sheet, inUse, asked, change, first } = openOutput();
  const { shotEvents, rangeDays } = storedLedger();
  const { targetId } = first;
  const day = { ...rangeDays[0]!, rows: [{ ...rangeDays[0]!.rows[0]!, targetId }] };
  const print = async () => {
    const printing = sheet.runTargetAction('print');
    await nextTurn(systemTimers);
    asked.at(-1)?.end();
    await printing;
  };
  change((document) => ({ ...document, calibration: { ...document.calibration, rangeDays: [day] } }));
  // Before the shot is fired, the planned sheet is printed under its own ID.
  await print();
  const shot = { ...shotEvents[0]!, targetId };
  change((document) => ({
    ...document,
    environment: { ...document.environment, targetDistanceM: 300 },
    calibration: { ...document.calibration, shotEvents: [shot] },
  }));
  // The sheet is used up, so the distances on offer are those for a new one, and SOLUTION is among
  // them.
  expect(sheet.distances().map(({ value }) => value)).toContain('solution');
  await print();
  expect(asked[0]!.targetId).toBe(targetId);
  // The sheet sent is the one in use, so a photo of it will lead to the new ID and not to the shot
  // already fired.
  expect(asked[1]!.targetId).toBe(inUse.getState().targetId);
  expect(asked[1]!.targetId).not.toBe(targetId);
});
