/*
 * Follows the question from which box the measured rounds came, and what the answer does to the
 * load's velocity. Each test imports the same session for a load with 42.3 gr, varies the
 * reloading boxes beside it, and then goes through the review, the save and later corrections. The
 * rule under test is that a velocity counts for the load only where its rounds match what the load
 * has now. The question itself is put only where a box could have held the rounds.
 */
import { expect, test } from 'vitest';
import { exampleLoad } from '../../ballistics/testing/firing-solution-examples';
import type { LocalData } from '../../document/local-data';
import { normalizeData } from '../../document/normalize';
import { withConfirmed } from '../../records/called-right';
import { loadFormOf } from '../../records/forms/load-form';
import { LOAD_VALUES } from '../../records/forms/load-lines';
import { loadSaving } from '../../records/forms/load-saving';
import type { LoadProfile } from '../../records/record-types';
import type { Box } from '../../records/rounds/boxes';
import { velocityGap } from '../../records/velocity/measured-velocity';
import { openVelocity } from '../../records/velocity/open-velocity';
import { editReloadBatchRow } from '../../reloading/batch/edit-flat-values';
import type { Stored } from '../../shared/stored-values';
import { nowIso } from '../../shared/times';
import { judgeField } from '../../ui/form/fields';
import { importReview } from '../import/import-review';
import { importTab } from '../testing/import-tab';
import { sessionCard } from './session-card';

/**
 * The load's 42.3 gr and its 2700 fps are the figures that the tests below compare with.
 */
const LOAD: LoadProfile = { ...exampleLoad, powder: 'Harrier', powderChargeGrains: 42.3 };
/**
 * Loaded in February, before the rounds were fired, and with 0.8 gr less than the load has now.
 * That makes it a box that has to be asked about.
 */
const OLD_BOX = {
  ...{ id: 'old', loadId: LOAD.id, loadedAt: '2026-02-14', lot: 'Old box', updatedAt: LOAD.updatedAt },
  ...{ powder: 'Harrier', powderChargeGrains: 41.5 },
};

/** Eight rounds of the 1st of May, read for a load of which there are boxes. */
async function imported(...reloadBatches: object[]) {
  // Stops before the save, because some tests are about what the review allows while the box is
  // still unnamed.
  const tab = importTab({ loads: [LOAD], reloadBatches: reloadBatches as LocalData['reloadBatches'] });
  await tab.choose('shotview-session.csv');
  await tab.importChronograph('garmin');
  // These read the newest document at each call, so the same function can be asked before and
  // after an answer.
  const review = () => importReview(tab.documents.latest(), tab.draft()!);
  const gap = () => velocityGap(tab.load(), tab.documents.latest(), undefined);
  const card = () => sessionCard(tab.sessions()[0]!, tab.documents.latest());
  // The review has null for its boxes when there is nothing to ask, which becomes an empty list
  // here.
  return { ...tab, review, gap, card, boxes: () => review().boxes?.boxes ?? [] };
}

test('rounds from an old box stay with it, and their velocity goes into no load that has others now', async () => {
  const tab = await imported(OLD_BOX);
  expect(tab.review()).toMatchObject({ canSave: false });
  expect(tab.review().boxes?.choices.map(({ label }) => label)).toEqual([
    'Old box: 41.5 gr Harrier',
    'As Match load has now: 42.3 gr Harrier',
    'I don’t know',
  ]);
  // Saving without an answer puts the question and stores no session.
  tab.saveChronographImport();
  expect([tab.lastTitle(), tab.sessions()]).toEqual(['Which rounds were these?', []]);

  tab.sayBox(tab.boxes()[0]!);
  // Naming the box is enough to save, but 41.5 gr isn't 42.3 gr, so the mean isn't offered to the
  // load.
  expect(tab.review()).toMatchObject({ canSave: true, offersMean: false });
  tab.saveChronographImport();
  const told =
    'These rounds came from “Old box” and had 41.5 gr Harrier. Match load has 42.3 gr Harrier now, so their velocity isn’t used for it.';
  expect(tab.shown.at(-1)).toEqual({ title: 'Session saved', message: told });
  expect(tab.card()).toMatchObject({
    setup: expect.stringContaining('Match load / Old box'),
    status: expect.arrayContaining([{ tone: 'body', text: told }]),
  });
  // The second way to the load's velocity, from a session already saved, has to be shut as well.
  tab.confirmApplySavedChronographCalibration(tab.sessions()[0]!.id, 'mean_v0');
  expect(tab.lastTitle()).toBe('These are other rounds');
  // Clearly another velocity than the load's, and yet no word against it.
  expect([tab.load().muzzleVelocityFps, tab.gap()]).toEqual([2700, 'never measured']);
});

test('whoever has opened the next tin of a powder needn’t remember how fast it was', async () => {
  // The charge is the load's own 42.3 gr here, so the lot of the powder is the only difference.
  const tab = await imported({
    ...OLD_BOX,
    powder: 'Harrier lot 7',
    powderChargeGrains: LOAD.powderChargeGrains,
  });
  const load = { ...LOAD, powder: 'Harrier lot 6' };
  // The load must name a lot of its own for the two to contradict each other. A plain "Harrier"
  // against "Harrier lot 7" passes as the same powder, as a later test shows.
  tab.documents.update((document) => ({ ...document, loads: [load] }));
  tab.sayBox(tab.boxes()[0]!);
  tab.saveChronographImport();
  tab.press('ENTER THESE ROUNDS');
  // A text, because it goes into a form field; it is the mean of the imported session.
  const velocity = '2720.7';
  const entries = { powder: 'Harrier lot 7', velocity };
  // The button opens the load's form with the new lot and its velocity filled in together, and the
  // session's card offers the same entries later.
  expect(tab.formRequests.getState().request).toMatchObject({ kind: 'load', id: LOAD.id, entries });
  expect(tab.card().goOn?.entries).toMatchObject(entries);

  // Also where they only write the next lot into their load.
  const field = LOAD_VALUES.flat().find(({ key }) => key === 'velocity')!;
  // Judges the velocity field as the form would with lot 7 entered. The entries come last in the
  // spread, so they win over what the load has.
  const asked = (entered: object) => {
    const form = { ...loadFormOf(tab.load()), powder: 'Harrier lot 7', ...entered };
    const beside = loadSaving.judgedBeside?.({ form, recordId: LOAD.id }, tab.documents.latest());
    return judgeField(field, form.velocity, beside, false);
  };
  // With only the lot changed, the old velocity stands beside the new powder and the measured one
  // is proposed. With the card's entries the field already holds it, and nothing is proposed.
  expect(asked({})?.instead).toBe(velocity);
  expect(asked(tab.card().goOn!.entries!)).toBeUndefined();
});

test('whoever names a box that holds too much reads there that the rest of it isn’t to be fired', async () => {
  // The published maximum is set to 43 gr below. The hot box exceeds it by 1 gr, while the old box
  // and the load's 42.3 gr stay under it.
  const hot = { ...OLD_BOX, id: 'hot', lot: 'Hot box', powderChargeGrains: 44 };
  const tab = await imported(OLD_BOX, hot);
  // The published charge repeats the load's rifle, cartridge, bullet, bullet weight and powder, so
  // that it applies to these rounds.
  const { rifleId, cartridge, bullet, bulletWeightGrains, powder } = LOAD;
  const said = { planId: 'p', plan: 'Ladder', rifleId, cartridge, bullet, bulletWeightGrains, powder };
  tab.documents.update((now) => ({ ...now, publishedCharges: [{ ...said, mostGrains: 43 }] }));
  const labels = tab.review().boxes?.choices.map(({ label }) => label);
  expect(labels?.filter((label) => label.endsWith('ABOVE THE MAXIMUM'))).toEqual([
    'Hot box: 44 gr Harrier · ABOVE THE MAXIMUM',
  ]);
  // The caution belongs to the box that was named last, so the box has to be said before the
  // review is read.
  const cautionOf = (id: string) => {
    tab.sayBox(tab.boxes().find((box) => box.id === id)!);
    return tab.review().boxes?.caution;
  };
  expect(cautionOf('old')).toBe('');
  expect(cautionOf('hot')).toMatch(/^44 gr exceeds the published maximum of 43 gr/);
});

test('rounds are what their box says by now: a slip in that is corrected of them, too', async () => {
  const tab = await imported(OLD_BOX);
  tab.sayBox(tab.boxes()[0]!);
  tab.saveChronographImport();
  // Edits the boxes in a copy and normalizes that, without storing it. Each call therefore starts
  // from the saved document and not from the change before.
  const fromBox = (change: Stored) => {
    const document = tab.documents.latest();
    const reloadBatches = document.reloadBatches.map(
      (batch) => editReloadBatchRow(batch, change, nowIso()) as typeof batch,
    );
    return normalizeData({ ...document, reloadBatches }).chronographSessions[0]?.fromBox;
  };
  expect(fromBox({})).toMatchObject({ id: 'old', powderChargeGrains: 41.5 });
  // A corrected charge with the same loading date is a slip in the record, so the session takes it
  // over.
  expect(fromBox({ powderChargeGrains: 42.3 })).toMatchObject({ id: 'old', powderChargeGrains: 42.3 });
  // Filled again, it says nothing of them.
  const refilled = { powderChargeGrains: 42.3, loadedAt: '2026-05-20' };
  // Loaded on the 20th of May, the box can't have held rounds fired on the 1st. The session keeps
  // the 41.5 gr that it knew.
  expect(fromBox(refilled)).toMatchObject({ id: 'old', powderChargeGrains: 41.5 });
});

// The second value is the load that the box belongs to at the time of the move, the third the box
// that the moved session should still name.
test.each([
  ['with their box', 'other', 'old'],
  ['from a box of the load that they leave', LOAD.id, undefined],
])('rounds that go to another load %s', async (_, loadId, id) => {
  const tab = await imported(OLD_BOX);
  tab.sayBox(tab.boxes()[0]!);
  tab.saveChronographImport();
  // Both loads have the same contents, so the box's owner alone decides. A box of the other load
  // goes along; one that stays with the first load is dropped from the session.
  tab.documents.update((document) => ({
    ...document,
    loads: [LOAD, { ...LOAD, id: 'other', name: 'The same' }],
    reloadBatches: [{ ...OLD_BOX, loadId }] as unknown as LocalData['reloadBatches'],
  }));
  tab.moveRounds(tab.sessions()[0]!.id, 'other');
  tab.press('MOVE THEM');
  const [moved] = tab.sessions();
  expect([moved?.loadId, (moved?.fromBox as Box | undefined)?.id]).toEqual(['other', id]);
});

test('a velocity that was taken for the load’s leaves it once its rounds turn out to be others', async () => {
  const tab = await imported(OLD_BOX);
  const [old] = tab.boxes();
  // Says that the rounds are as the load has them now, which is what lets their mean be applied.
  tab.sayBox('load');
  tab.confirmApply('apply_mean_velocity');
  tab.press('APPLY');
  // Once 2720.7 fps is applied, the load counts as measured and the gap is gone.
  expect([tab.load().muzzleVelocityFps, tab.gap()]).toEqual([2720.7, undefined]);

  tab.correctBox(tab.sessions()[0]!.id, old!);
  // The message tells the consequence before anything is changed; the load gets its 2700 fps back
  // only after the confirmation.
  expect(tab.shown.at(-1)?.message).toContain('gets back its 2700 fps');
  tab.press('THAT IS RIGHT');
  expect([tab.load().muzzleVelocityFps, tab.gap()]).toEqual([2700, 'never measured']);
  expect(tab.sessions()[0]).toMatchObject({ fromBox: { id: 'old', powderChargeGrains: 41.5 } });
});

// The second value picks the answer given later, either the box itself or "unknown", and the third
// is the doubt that it should raise.
test.each([
  ['from an old box', (old: Box | undefined) => old!, /was measured with 41\.5 gr Harrier: none of its own/],
  ['from any of them', () => 'unknown' as const, /, from an unknown box: none of its own shots say so/],
])(
  'a velocity that was typed from rounds which turn out to be %s is doubted until its owner keeps it',
  async (...told) => {
    const [, fromBox, doubt] = told;
    const tab = await imported(OLD_BOX);
    const [old] = tab.boxes();
    tab.sayBox('load');
    tab.saveChronographImport();
    const open = () => openVelocity(tab.load(), tab.documents.latest());
    // The velocity is typed into the load, not applied from the session. No apply is there to be
    // taken back, so the correction can only cast doubt on it.
    const typed = { ...LOAD, muzzleVelocityFps: 2720.7 };
    tab.documents.update((document) => ({ ...document, loads: [typed] }));
    // Nothing is open yet: the session still counts as the load's own rounds, and they say the
    // same 2720.7 fps.
    expect(open()).toBeNull();
    tab.correctBox(tab.sessions()[0]!.id, fromBox(old));
    tab.press('THAT IS RIGHT');
    expect(open()?.text).toMatch(doubt);
    // Confirming the answers settles the doubt while the velocity stays as typed.
    tab.documents.update(withConfirmed(open()!.answers));
    expect(open()).toBeNull();
  },
);

test('of rounds that nobody can tell any more, the velocity is kept for the record only', async () => {
  const tab = await imported(OLD_BOX);
  // "unknown" is an answer like the others and lets the session be saved, but it keeps the mean
  // out of the load.
  tab.sayBox('unknown');
  tab.saveChronographImport();
  tab.confirmApplySavedChronographCalibration(tab.sessions()[0]!.id, 'mean_v0');
  expect(tab.shown.at(-1)?.message).toBe(
    'Nobody knows from which box these rounds came, so their velocity isn’t used for Match load.',
  );
  expect(tab.gap()).toBe('never measured');
});

// 42.2 gr against 42.3 gr counts as the same charge, and a lot that the load doesn't mention is no
// contradiction. The box can be chosen, but the save doesn't wait for it.
test.each<[string, object]>([
  ['has the same', { powderChargeGrains: 42.2 }],
  ['tells the lot as well', { powderChargeGrains: 42.3, powder: 'Harrier lot 7' }],
])('a box that %s can be named, and nobody has to', async (_, change) => {
  const { review, boxes } = await imported({ ...OLD_BOX, ...change });
  expect(boxes()).toMatchObject([{ id: 'old' }]);
  expect(review()).toMatchObject({ boxes: { mustBeSaid: false }, canSave: true, offersMean: true });
});

// Here boxes is null, so there isn't even a choice to make. The first row loads the box one day
// after the rounds were fired.
test.each<[string, object]>([
  ['was loaded later', { loadedAt: '2026-05-02' }],
  ['was put away', { lifecycle: { state: 'archived' } }],
  ['is of another load', { loadId: 'other' }],
])('nobody is asked about a box that %s', async (_, change) => {
  const { review } = await imported({ ...OLD_BOX, ...change });
  expect(review()).toMatchObject({ boxes: null, canSave: true, offersMean: true });
});

test('whoever compares boxes with the same rounds names the one that was measured, and nobody has to', async () => {
  // Two boxes with the load's own charge differ in nothing that bears on its velocity, so the mean
  // is offered whichever is named.
  const same = { ...OLD_BOX, powderChargeGrains: LOAD.powderChargeGrains };
  const tab = await imported(same, { ...same, id: 'new', lot: 'New cases' });
  expect(tab.review()).toMatchObject({ canSave: true, offersMean: true });
  // The first choice speaks of any box, as the load's contents fit them all.
  expect(tab.review().boxes?.choices.map(({ label }) => label)).toEqual([
    'Any of Match load: 42.3 gr Harrier',
    'Old box: 42.3 gr Harrier',
    'New cases: 42.3 gr Harrier',
  ]);
  // Naming one is for the record: the review stays as it was, and the session keeps the box's ID.
  tab.sayBox(tab.boxes()[1]!);
  expect(tab.review()).toMatchObject({ canSave: true, offersMean: true });
  tab.saveChronographImport();
  expect(tab.sessions()).toMatchObject([{ fromBox: { id: 'new' } }]);
});
