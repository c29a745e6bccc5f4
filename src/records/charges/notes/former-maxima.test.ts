/*
 * Follows a maximum noted at a load or a rifle after its note, powder, bullet or cartridge is
 * changed. A changed account goes through normalizeData together with what the former one held,
 * which is how a maximum that is no longer written becomes a former one. askedOf and askedOfNotes
 * then give the questions, and toldOf the line below the charge. Answers go back in through
 * withConfirmed, and the same load is tried again to see what yes and no leave of the maximum.
 */
import { expect, test } from 'vitest';
import { normalizeData } from '../../../document/normalize';
import { answerTo, withConfirmed } from '../../called-right';
import { LOAD_NOTES, loadFormOf, type SeenLoad } from '../../forms/load-form';
import { loadSaving } from '../../forms/load-saving';
import { firingCautions } from '../../load-cautions';
import type { LoadProfile } from '../../record-types';
import { saidOfMaximum } from '../charge-doubts';
import { askedAtLoad, besideNoted } from '../load-notices';
import { notedWithTyped } from './noted-maxima';

const TIMES = { createdAt: '2026-05-01T06:07:08.000Z', updatedAt: '2026-05-01T06:07:08.000Z' };
const LOAD = {
  id: 'load-1',
  rifleId: 'rifle-1',
  name: 'Winter',
  cartridge: '.308 Winchester',
  bullet: 'Fielding Match',
  bulletWeightGrains: 155,
  powder: 'Kestrel N 150',
  powderChargeGrains: 42.4,
  notes: 'Book max 43.0 gr. Cheap brass',
  ...TIMES,
};

const account = normalizeData({
  rifles: [{ id: 'rifle-1', name: 'Longbow', caliber: '.308 Winchester', ...TIMES }],
  components: [{ id: 'part-1', categoryCode: 'powder', name: 'Kestrel N 150', values: [], ...TIMES }],
  loads: [LOAD],
});

type Document = typeof account;

/** As each save does, whichever page it comes from. */
const changed = (document: Document, change: Partial<LoadProfile>): Document =>
  normalizeData({ ...document, loads: document.loads.map((load) => ({ ...load, ...change })) });

/** What is asked of another load, or of this one. */
const askedOf = (document: Document, load: Partial<LoadProfile>) =>
  askedAtLoad({ ...document.loads[0]!, notes: '', ...load }, document);

test('a maximum outlives its note until its owner says that it holds no more', () => {
  const after = changed(account, { notes: 'For the club match' });
  // 43 gr equals the maximum and doesn't go above it, so the open question isn't raised yet. 43.4
  // gr raises it.
  expect(askedOf(after, { powderChargeGrains: 43 })).toEqual([]);
  for (const id of ['load-1', 'load-2']) {
    const [asked] = askedOf(after, { id, powderChargeGrains: 43.4 });
    expect(asked?.message).toMatch(
      /^“Book max 43.0 gr. Cheap brass” was noted at the load “Winter” until .* 20\d\d for Kestrel N 150 behind 155 gr Fielding Match in .308 Winchester\. Does it still hold\?$/,
    );
    // Each button keeps its own list of questions. Both are applied to the same `after`, so yes
    // and no become two separate accounts and neither sees the other's answer.
    const [yes, no] = asked!.answers!.map(({ keeps }) =>
      normalizeData(withConfirmed(keeps.map((each) => answerTo(each, asked!.words)))(after)),
    );
    expect(askedOf(yes!, { id, powderChargeGrains: 43.4 })).toMatchObject([
      { kept: '43.4 GR IS RIGHT, NOT 43 GR' },
    ]);
    expect(askedOf(no!, { id, powderChargeGrains: 43.4 })).toEqual([]);
  }
  // Whoever only looks for clicks reads it, too.
  const [load] = changed(after, { powderChargeGrains: 43.4 }).loads;
  // `after` holds no answer, and the caution comes all the same: a former maximum counts here
  // while its question is open.
  expect(firingCautions(load!, after).map(({ line }) => line)).toEqual([
    'You have noted a lower maximum for this powder.',
  ]);
});

// The note stays while the load moves away from it, hence “is noted” and not “was noted”. In the
// last row 41 gr is below 43 gr and is still asked about, because 43 gr was written for 155 gr and
// the bullet now weighs 175 gr.
test.each<[change: Partial<LoadProfile>, beside: Partial<LoadProfile>, told: string]>([
  [{ powder: 'Harrier 7' }, {}, 'is noted at the load “Winter” (for Kestrel N 150 behind'],
  [{ bulletWeightGrains: 175 }, {}, 'is noted at the load “Winter” (for Kestrel N 150 behind 155 gr'],
  [
    { bulletWeightGrains: 175 },
    { bulletWeightGrains: 175, powderChargeGrains: 41 },
    '43 gr is the most behind 155 gr. A heavier bullet takes less powder. Is 41 gr right',
  ],
])('with %j, a noted maximum stays with what it was written for', (change, beside, told) => {
  const after = changed(account, change);
  // LOAD puts back the powder and bullet weight that the change took from the stored load, so the
  // first two rows ask about the very rounds for which the maximum was written.
  const load = { ...LOAD, id: 'load-2', powderChargeGrains: 43.4, ...beside } as Partial<LoadProfile>;
  expect(askedOf(after, { ...load, notes: '' })[0]?.message).toContain(told);
});

test('whoever loads more of another powder says once whether a maximum holds for that, too', () => {
  const after = changed(account, { powder: 'Harrier 7' });
  const load = { id: 'load-2', powderChargeGrains: 43.4 };
  const [asked] = askedOf(after, load);
  expect(asked?.message).toMatch(
    / was noted at the load “Winter” for Kestrel N 150 behind .*\. Does it hold for Harrier 7, too\?$/,
  );
  const [yes, no] = asked!.answers!.map(({ keeps }) =>
    normalizeData(withConfirmed(keeps.map((each) => answerTo(each, asked!.words)))(after)),
  );
  expect(askedOf(yes!, load)).toMatchObject([{ kept: '43.4 GR IS RIGHT, NOT 43 GR' }]);
  expect(askedOf(no!, load)).toEqual([]);
  // No was said of Harrier 7 alone. For Kestrel N 150 the maximum stands, and 43.4 gr is above it.
  expect(askedOf(no!, { ...load, powder: 'Kestrel N 150' })).toHaveLength(1);
});

/** What the load's form asks of its notes, typed over the stored one. */
function askedOfNotes(document: Document, typed: Partial<LoadProfile>) {
  const form = { ...loadFormOf({ ...document.loads[0]!, ...typed }) };
  // The document still holds the stored load, and recordId tells which one the form belongs to, so
  // the typed powder or cartridge can be judged against the stored one before anything is saved.
  const beside = loadSaving.judgedBeside!({ form, recordId: 'load-1' }, document) as SeenLoad;
  return LOAD_NOTES.doubt(form.notes, beside);
}

/** What stands below its charge. */
const toldOf = (document: Document, load: Partial<LoadProfile>) => {
  const typed = { ...document.loads[0]!, ...load };
  return saidOfMaximum(
    typed.powderChargeGrains,
    besideNoted(typed, { ...document, notedMaxima: notedWithTyped(typed, document) }),
  );
};

test.each<[Partial<LoadProfile>]>([
  [{}],
  [{ name: 'Summer', notes: 'Book max 43.0 gr. Dear brass' }],
  [{ notes: 'Lot 7\nBook max 43.0 gr' }],
])('a maximum that stays when the powder is changed counts once its owner has said so, with %j', (also) => {
  const now = { powder: 'Harrier 7', ...also };
  const asked = askedOfNotes(account, now);
  // The charge of 42.4 gr is below 43 gr: what raises this question is the new powder, not the
  // charge.
  expect(asked?.message).toMatch(
    /^“Book max 43\.0 gr” was noted at .* for Kestrel N 150 behind .*\. Does it hold for Harrier 7, too\?$/,
  );
  const [yes, no] = asked!.answers!.map(({ keeps }) =>
    withConfirmed(keeps.map((each) => answerTo(each, LOAD.notes)))(account),
  );
  // An account without an answer is told the same as one with a no: the maximum counts for the new
  // powder after a yes, not by default.
  for (const [document, isKnown] of [
    [account, false],
    [yes!, true],
    [no!, false],
  ] as const) {
    const after = changed(document, now);
    const known = isKnown ? /^“Book max 43\.0 gr” is noted/ : /^No published maximum is known/;
    expect(toldOf(document, now)).toMatch(known);
    expect(toldOf(after, {})).toMatch(known);
    // Nor is another load of the new powder told so.
    expect(toldOf(after, { id: 'load-2', name: 'Next', notes: '' })).toMatch(known);
    expect(toldOf(after, { id: 'load-2', notes: '', powder: LOAD.powder })).toMatch(/^“Book max 43.0 gr” is/);
  }
  expect(askedOfNotes(yes!, now)?.message).toBeUndefined();
  expect(askedOfNotes(no!, now)?.message).toBeUndefined();
});

test('so does one that stays when a load is made for another cartridge', () => {
  const rebarrelled = {
    ...account,
    rifles: account.rifles.map((rifle) => ({ ...rifle, caliber: '.300 Savage' })),
  };
  const now = { cartridge: '.300 Savage', powderChargeGrains: 36 };
  expect(askedOfNotes(rebarrelled, now)?.message).toMatch(
    / in \.308 Winchester\. Does it hold in \.300 Savage, too\?$/,
  );
  expect(toldOf(rebarrelled, now)).toMatch(/^No published maximum is known/);
  expect(toldOf(changed(rebarrelled, now), {})).toMatch(/^No published maximum is known/);
});

// Each row lacks a reason to ask: the powder is the same but for a lot number or a slip of
// spelling, the bullet has another name but the same weight, the notes give a new maximum or none,
// or just the charge moves, to 42.6 gr, which is still below 43 gr.
test.each<Partial<LoadProfile>>([
  { powder: 'N150 lot 7' },
  { powder: 'Kestral N 150' },
  { bullet: 'Magpie LR' },
  { powder: 'Harrier 7', notes: 'Book max 43.5 gr' },
  { powder: 'Harrier 7', notes: 'Cheap brass' },
  { powderChargeGrains: 42.6 },
])('nobody is asked about a former maximum with %j', (now) => {
  expect(askedOfNotes(account, now)).toBeUndefined();
});

test('notes that name each powder tell the maximum of the next one, too', () => {
  const both = changed(account, { notes: 'N 150 max 43.0 gr, Harrier 7 max 44 gr' });
  const now = { powder: 'Harrier 7' };
  expect(askedOfNotes(both, now)).toBeUndefined();
  expect(toldOf(changed(both, now), {})).toMatch(/ is noted at /);
});

test('what was said of another powder takes a maximum from none for which it was written', () => {
  const other = changed(account, { powder: 'Harrier 7' });
  const [asked] = askedOf(other, { id: 'load-2', powderChargeGrains: 43.4 });
  const [yes] = asked!.answers!.map(({ keeps }) =>
    normalizeData(withConfirmed(keeps.map((each) => answerTo(each, asked!.words)))(other)),
  );
  // The load goes back to Kestrel N 150 and on to Zephyr 3, so neither powder checked below is the
  // one it now holds. Both must still raise a question at 43.4 gr.
  const after = changed(changed(yes!, { powder: LOAD.powder }), { powder: 'Zephyr 3' });
  for (const powder of [LOAD.powder, 'Harrier 7']) {
    expect(askedOf(after, { id: 'load-2', powder, powderChargeGrains: 43.4 })).toHaveLength(1);
  }
});

test('a load that gets its powder back tells its maximum as before', () => {
  const after = changed(changed(account, { powder: 'Harrier 7' }), { powder: LOAD.powder });
  expect(after.formerMaxima).toEqual([]);
  expect(askedOf(after, { id: 'load-2', powderChargeGrains: 43.4 })).toEqual(
    askedOf(account, { id: 'load-2', powderChargeGrains: 43.4 }),
  );
});

test('what was noted at a rifle is told as for rounds in its cartridge', () => {
  const [rifle] = account.rifles;
  const loads = account.loads.map((load) => ({ ...load, notes: '' }));
  // The list is emptied along with the load's notes. Otherwise the load's own 43.0 gr would be
  // left as a former maximum and could be told in place of the rifle's.
  const noted = normalizeData({
    ...{ ...account, loads, notedMaxima: [] },
    rifles: [{ ...rifle, notes: 'N 150 max 43 gr' }],
  });
  const after = normalizeData({ ...noted, rifles: [rifle] });
  expect(askedOf(after, { powderChargeGrains: 43.4 })[0]?.message).toContain(
    ' for rounds in .308 Winchester.',
  );
});

test('no button names a number that was only reckoned', () => {
  const load = { id: 'load-2', bulletWeightGrains: 175, powderChargeGrains: 42 };
  // 43 gr was written for 155 gr, and what holds behind 175 gr is only derived from it, so the
  // button confirms 42 gr without setting a number against it.
  expect(askedOf(account, load)[0]?.kept).toBe('42 GR IS RIGHT ALL THE SAME');
  // Nor is it reckoned where somebody has written one for these very rounds.
  const other = { ...LOAD, id: 'load-3', bulletWeightGrains: 175, notes: 'max 41.8 gr' };
  const both = normalizeData({ ...account, loads: [...account.loads, other] });
  expect(askedOf(both, load).map(({ kept }) => kept)).toEqual(['42 GR IS RIGHT, NOT 41.8 GR']);
  // 41.6 gr is below the 41.8 gr noted for 175 gr, and that settles it: the number for the lighter
  // bullet raises no question of its own.
  expect(askedOf(both, { ...load, powderChargeGrains: 41.6 })).toEqual([]);
});

test.each<Partial<LoadProfile>>([
  { notes: 'Book max 43.0 gr. Expensive brass' },
  { notes: 'For the club match\nBook max 43.0 gr' },
  { powder: 'Kestrel N150 lot 7', powderChargeGrains: 42, name: 'Summer' },
  { bullet: 'Fielding Match 155 gr' },
])('%j takes no maximum away', (change) => {
  expect(changed(account, change).formerMaxima).toEqual([]);
});

test('a number that may be anything takes the place of no maximum', () => {
  // “Harding 42.5” has neither a unit nor a word such as “max”. Were it taken for a new maximum,
  // the 43.0 gr would be gone without its owner being asked.
  const after = changed(account, { notes: 'Harding 42.5' });
  expect(askedOf(after, { id: 'load-2', powderChargeGrains: 43.4 })[0]?.message).toMatch(
    /Does it still hold\?$/,
  );
});

// One value is below the old 43 gr and one above it, and 43.4 gr exceeds both. toMatchObject also
// compares the length of the list, so a second question about the old maximum would fail the test.
test.each(['42.5', '43.2'])('another maximum in its place, %s gr, leaves nothing to ask of it', (most) => {
  const after = changed(account, { notes: `New book: max ${most} gr` });
  const asked = askedOf(after, { id: 'load-2', powderChargeGrains: 43.4 });
  expect(asked).toMatchObject([{ kept: `43.4 GR IS RIGHT, NOT ${most} GR` }]);
  const settled = withConfirmed([answerTo(asked[0]!.message, 'load-2')])(after);
  expect(askedOf(settled, { id: 'load-2', powderChargeGrains: 43.4 })).toEqual([]);
});

test('what was written over comes back with its note, and goes with its record', () => {
  const after = changed(account, { notes: '' });
  expect(after.formerMaxima).toHaveLength(1);
  // toBe asks for the same object: normalizing an account that is already in order changes nothing
  // and doesn't add the former maximum a second time.
  expect(normalizeData(after)).toBe(after);
  expect(changed(after, { notes: LOAD.notes }).formerMaxima).toEqual([]);
  expect(normalizeData({ ...after, loads: [] }).notedMaxima).toEqual([]);
});

// Powder, cartridge and bullet weight may be missing or of the wrong type, and the entry stays. An
// unknown list or a date that can't be read drops it.
test.each([
  [{}, 1],
  [{ powder: null, cartridge: 308, bulletWeightGrains: 'heavy' }, 1],
  [{ list: 'scopes' }, 0],
  [{ updatedAt: 'May' }, 0],
])('a former maximum that is stored with %j keeps no account from opening', (odd, count) => {
  const { id, updatedAt } = LOAD;
  const former = {
    id: 'former',
    updatedAt,
    words: 'max 43 gr',
    recordId: id,
    list: 'loads',
    place: 'the load',
  };
  // The null beside it is dropped in each row, which is why the count doesn't go above 1.
  const opened = normalizeData({ ...account, formerMaxima: [null, { ...former, ...odd }] });
  expect(opened.formerMaxima).toHaveLength(count);
  expect(() => askedOf(opened, { powderChargeGrains: 43.4 })).not.toThrow();
});
