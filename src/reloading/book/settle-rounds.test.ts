/*
 * Checks what is asked about recorded batches when a changed load is saved, and what the answer
 * writes into them. Most cases go through one helper: it hands the stored document and the changed
 * load to settleRounds, presses the button with the given label on the first dialog, then reads
 * the box back from the document that the save made. A dialog without that button leaves the
 * document as it was. The other cases call settleRounds themselves, as they start from a load that
 * differs from LOAD. Published maximums are put into the document by hand where a warning is
 * wanted.
 */
import { expect, test } from 'vitest';
import type { LocalData } from '../../document/local-data';
import type { DialogRequest } from '../../platform/dialogs';
import type { LoadProfile } from '../../records/record-types';
import { withRoundsAsLoaded } from '../../records/rounds/rounds-as-loaded';
import { memoryDocuments } from '../../records/testing/memory-documents';
import { createReloadRecordBatch } from '../batch/create-batch';
import { type LoadedWith, toldParts } from '../batch/loaded-with';
import { findBatchRow, recordBatchOf, withRecordBatch } from '../batch/stored-batches';
import { chargeNotice } from '../editor/batch-notices';
import { settleRounds } from './settle-rounds';

const LOAD = {
  id: 'hunting',
  rifleId: 'ridge',
  name: 'Hunting',
  cartridge: '.308 Win',
  bullet: 'Grouse Partition',
  bulletWeightGrains: 165,
  powder: 'Kestrel N 150',
  powderChargeGrains: 44,
  primer: 'BR2',
  brass: 'Norvik',
} as LoadProfile;

/**
 * The lot doubles as the id, so a box is looked up by the same name that the dialogs show. A
 * charge of null makes a batch of which no charge is recorded.
 */
const boxOf = (lot: string, powderChargeGrains: number | null) =>
  createReloadRecordBatch({
    id: lot,
    loadId: LOAD.id,
    loadedAt: '2026-01-10',
    lot,
    intendedRoundCount: 60,
    powderChargeGrains,
    notes: '',
  });

/**
 * Without rounds, the box takes its parts from the stored load, here LOAD. As 44 is also that
 * load’s charge, another number makes a charge that was said of this box alone.
 */
const recordWith = (rounds?: LoadedWith, grains = 44): LocalData =>
  withRecordBatch(memoryDocuments({ loads: [LOAD] }).latest(), boxOf('Box 7', grains), rounds);

/** Saves the changed load, and answers as the owner does. Gives what was asked, and what the box says by then. */
function saved(changes: Partial<LoadProfile>, answer: string, document = recordWith()) {
  const now = { ...LOAD, ...changes };
  const asked: DialogRequest[] = [];
  // Stays the unchanged document if the answer doesn’t lead to a save.
  let after = document;
  // The request is only collected here, so a button is pressed after settleRounds has returned.
  // Where nothing is asked, save has run by then.
  settleRounds({ show: (request) => void asked.push(request) }, document, now, (settled) => {
    // The settled document still holds the former load, so the changed one is put in here. LOAD
    // goes along as what was said before the change.
    after = withRoundsAsLoaded({ ...settled(document), loads: [now] }, LOAD);
  });
  asked[0]?.buttons?.find(({ label }) => label === answer)?.onPress?.();
  const row = findBatchRow(after, 'Box 7')!;
  const { bulletWeightGrains, powder, powderChargeGrains } = row;
  // The charge stands twice, in the row and in the record kept with it, and both must agree after
  // whatever answer. A missing charge is null in the record and 0 in the row.
  expect(recordBatchOf(row)?.powderChargeGrains ?? 0).toBe(powderChargeGrains);
  return {
    asked: asked.map(({ message = '' }) => message),
    box: [bulletWeightGrains, powder, powderChargeGrains],
    row,
    after,
  };
}

const WRONG = 'ONLY THE RECORD WAS WRONG';
/**
 * Weight and charge both differ from LOAD, 180 for 165 and 42 for 44, so that one answer shows
 * which of them a box takes over.
 */
const HEAVIER = { bulletWeightGrains: 180, powderChargeGrains: 42 };
const UNSAID = { powder: '', bullet: '', bulletWeightGrains: 0 };

// The last two rows hold what doesn’t follow the load. A box with 43 gr differs from the load’s 44
// and keeps its 43, though its bullet becomes 180. A box with Harrier keeps 44 even though that
// equals the load’s former charge, as it was a charge of another powder.
test.each([
  ['says the corrected bullet with its charge', WRONG, undefined, 44, [180, 'Kestrel N 150', 42]],
  ['keeps both once the load is changed', 'IT WAS CHANGED', undefined, 44, [165, 'Kestrel N 150', 44]],
  ['without a bullet of its own gets the corrected one', WRONG, UNSAID, 44, [180, '', 42]],
  ['without a bullet of its own goes on to have the former', 'IT WAS CHANGED', UNSAID, 44, [165, '', 44]],
  ['keeps the charge that was said of it alone', WRONG, undefined, 43, [180, 'Kestrel N 150', 43]],
  ['keeps a charge of another powder', WRONG, { powder: 'Harrier' }, 44, [180, 'Harrier', 44]],
])('a box that was loaded before %s', (_, answer, rounds, grains, box) => {
  const result = saved(HEAVIER, answer, recordWith(rounds, grains));
  expect(result.asked).toHaveLength(1);
  expect(result.asked[0]).toContain('“Box 7”');
  expect(result.box).toEqual(box);
});

// None of these puts the rounds in doubt, not even a letter lost from the powder’s name or a
// weight that is taken away. Save then gets a change that leaves the document alone, and no dialog
// is shown.
test.each<[string, Partial<LoadProfile>]>([
  ['its name in full', { bullet: 'Fielding Grouse Partition' }],
  ['a slip', { powder: 'Kestrl N 150' }],
  ['other cases', { brass: 'Lapton' }],
  ['cases that were fired once more', { brass: 'Norvik, 2x fired' }],
  ['what wasn’t known', { bulletWeightGrains: 0 }],
])('nobody is asked about %s', (_, changes) => {
  const { asked, box } = saved(changes, '');
  expect(asked).toEqual([]);
  expect(box).toEqual([165, 'Kestrel N 150', 44]);
});

test('a batch with a charge of its own is asked about with that, and not with its load’s', () => {
  const changes = { powder: 'Harrier', powderChargeGrains: 42 };
  // 44.6 isn’t the load’s 44, so the charge belongs to the box. The sentence names the powder
  // alone, and the correction to 42 gr leaves 44.6 in place.
  const alone = saved(changes, WRONG, recordWith({}, 44.6));
  expect(alone.asked[0]).toMatch(
    /^You loaded “Box 7” with Kestrel N 150\. .* theirs becomes Harrier, too\.$/,
  );
  expect(alone.box).toEqual([165, 'Harrier', 44.6]);
  const both = saved(changes, WRONG, withRecordBatch(recordWith({}, 44.6), boxOf('Box 8', 44)));
  // Box 8 has the load’s 44 gr and gets both corrections, Box 7 only the powder. Their doubts read
  // differently and make two groups, so the second half of the sentence has to say which text is
  // for which box.
  expect(both.asked[0]).toContain('“Box 8” with 44\u00a0gr Kestrel N 150 and “Box 7” with Kestrel N 150.');
  expect(both.asked[0]).toContain(
    'theirs becomes 42\u00a0gr Harrier for “Box 8” and Harrier for “Box 7”, too.',
  );
});

// Two swapped digits in a lot can’t be told from another lot, so they are asked about, unlike the
// misspelt powder above. Both answers start from the same document.
test.each([
  ['powder', 'Kestrel N 150 lot 1187', 'Kestrel N 150 lot 1178'],
  ['powder', 'Kestrel N 150', 'Kestrel N 150 lot 1178'],
  ['primer', 'BR2 lot K17', 'BR2 lot K71'],
  ['bullet', 'Grouse Partition lot 5', 'Grouse Partition lot 6'],
  ['brass', 'Norvik, lot 1, 3x fired', 'Norvik, lot 2, 3x fired'],
])('a lot that was mistyped is put right in the rounds: %s %s', (part, typed, meant) => {
  const load = { ...LOAD, [part]: typed };
  const document = withRecordBatch(memoryDocuments({ loads: [load] }).latest(), boxOf('Box 7', 44));
  const after = (answer: string) => {
    let row = findBatchRow(document, 'Box 7');
    const show = ({ message, buttons }: DialogRequest) => {
      expect(message).toContain(typed);
      buttons?.find(({ label }) => label === answer)?.onPress?.();
    };
    // The answer is given inside show, so save runs before settleRounds returns.
    settleRounds({ show }, document, { ...load, [part]: meant }, (settled) => {
      row = findBatchRow(settled(document), 'Box 7');
    });
    return row;
  };
  expect(after(WRONG)).toMatchObject({ [part]: meant });
  expect(after('IT WAS CHANGED')).toMatchObject({ [part]: typed });
});

test('rounds of an earlier lot are told of with that, and keep it', () => {
  const rounds = { powder: 'Kestrel N 150 lot 1' };
  const load = { ...LOAD, powder: 'Kestrel N 150 lot 2' };
  // The box was loaded from lot 1, its load went on to lot 2 and now goes to lot 3. Only the
  // charge still agrees with the load, so a correction turns 44 into 43 gr and lot 1 stays.
  const document = withRecordBatch(memoryDocuments({ loads: [load] }).latest(), boxOf('Box 7', 44), rounds);
  const asked: DialogRequest[] = [];
  const now = { ...load, powder: 'Kestrel N 150 lot 3', powderChargeGrains: 43 };
  settleRounds({ show: (request) => void asked.push(request) }, document, now, () => {});
  expect(asked[0]?.message).toMatch(
    /44.gr Kestrel N 150 lot 1\. .* theirs becomes 43.gr Kestrel N 150 lot 1, too/,
  );
});

test.each([
  [{ powder: 'Kestrel N 155' }, { powder: 'Kestrel N 150, lot 87' }, { powder: 'Kestrel N 155, lot 87' }],
  [{ primer: 'BR4' }, { primer: 'BR2 (lot K-4401)' }, { primer: 'BR4 (lot K-4401)' }],
])('whoever corrects the name of a part keeps the lot of each box: %j', (corrected, rounds, meant) => {
  // Name and lot are told apart: the load’s N 150 becomes N 155, and the box’s own “lot 87” stays
  // behind the new name.
  expect(saved(corrected, WRONG, recordWith(rounds)).row).toMatchObject(meant);
});

test('what nobody has said of rounds is no word of their owner’s, whatever their load names since', () => {
  // The load names neither primer nor powder while the box is recorded, and gets both only
  // afterwards. The row therefore has nothing of its own to say about them.
  const unsaid = withRecordBatch(
    memoryDocuments({ loads: [{ ...LOAD, primer: '', powder: '' }] }).latest(),
    boxOf('Box 7', 44),
  );
  const document = { ...unsaid, loads: [LOAD] };
  // Most never know, and nothing hangs on it.
  const other = saved({ primer: 'CCI 450' }, '', document);
  // The row keeps its empty primer. Only the text told of it borrows the load’s name, marked as
  // what the load says now.
  expect([other.asked, other.row.primer]).toEqual([[], '']);
  expect(toldParts(other.row, other.after.loads[0]).primer).toBe('CCI 450, by its load now');
  // How much is safe depends on the powder.
  const both = saved({ primer: 'CCI 450', powder: 'Harrier' }, 'IT WAS CHANGED', document);
  // One change of both parts raises a question about the powder alone. The answer writes Kestrel N
  // 150 into the row, while the primer stays empty.
  expect(both.asked).toEqual([
    expect.stringMatching(/^By what the load said until now, you loaded “Box 7” with Kestrel N 150\. /),
  ]);
  expect([both.row.powder, both.row.primer]).toEqual(['Kestrel N 150', '']);
  // A second change must not write a primer into the row either, neither the CCI 450 in between
  // nor the new one.
  const next = saved({ powder: 'Harrier', primer: 'Fed 210' }, 'IT WAS CHANGED', both.after);
  expect(next.row.primer).toBe('');
});

test('a primer with one letter more is another one', () => {
  const load = { ...LOAD, primer: 'WLR' };
  const asked: DialogRequest[] = [];
  const document = withRecordBatch(memoryDocuments({ loads: [load] }).latest(), boxOf('Box 7', 44));
  // The letter lost from Kestrel passed as a slip, but WLR and WLRM are two primers, and the
  // dialog names both.
  settleRounds(
    { show: (request) => void asked.push(request) },
    document,
    { ...load, primer: 'WLRM' },
    () => {},
  );
  expect(asked[0]?.message).toMatch(/with WLR\. .* theirs becomes WLRM, too/);
});

test('whoever corrects a bullet hears that its rounds have too much powder for that, before and after', () => {
  // The maximum of 42.5 gr is for a bullet of 180 gr, so it says nothing of a box with 165.
  // Correcting the weight brings the box under it, and its 44 gr is then too much.
  const plan = { planId: 'p', plan: 'Ladder', rifleId: 'ridge', cartridge: '.308 Win', powder: LOAD.powder };
  const published = { ...plan, bullet: LOAD.bullet, bulletWeightGrains: 180, mostGrains: 42.5 };
  const document = { ...recordWith(), publishedCharges: [published] };
  const { asked, row, after } = saved({ bulletWeightGrains: 180 }, WRONG, document as LocalData);
  expect(asked[0]).toContain(
    '“Box 7” may not be safe to fire. 44 gr exceeds the published maximum of 42.5 gr',
  );
  expect(chargeNotice(row, after)).toContain('44 gr exceeds the published maximum of 42.5 gr');
  const kept = saved({ bulletWeightGrains: 180 }, 'IT WAS CHANGED', document as LocalData);
  expect(chargeNotice(kept.row, kept.after)).toBe('');
});

// The box is warned of before anything is saved, with 44 gr against 43. Either change would end
// that: one by a charge of 42, the other by a powder without a known maximum.
test.each<[string, Partial<LoadProfile>, string]>([
  ['a lower charge', { powderChargeGrains: 42 }, '42\u00a0GR KESTREL N 150'],
  ['a powder of which no maximum is known', { powder: 'Harrier' }, 'HARRIER'],
])('a warning is taken from rounds only by a word on them: %s', (_, changes, latter) => {
  const { cartridge, powder, bullet } = LOAD;
  const said = { planId: 'p', plan: 'Ladder', rifleId: 'ridge', cartridge, powder, bullet };
  const published = { ...said, bulletWeightGrains: 165, mostGrains: 43 };
  const document = { ...recordWith(), publishedCharges: [published] } as LocalData;
  const noticeAfter = (answer: string) => {
    const { asked, row, after } = saved(changes, answer, document);
    expect(asked[0]).toMatch(
      /“Box 7” with .*Kestrel N 150\.\s+“Box 7” \(60 rounds\): 44 gr exceeds .* maximum of 43 gr/,
    );
    return chargeNotice(row, after);
  };
  const still = expect.stringContaining('44 gr exceeds the published maximum of 43 gr');
  // The dialog about warned rounds has no button with this label, so nothing is saved and the
  // warning stands. It goes only by the button that names what the rounds hold.
  expect(noticeAfter(WRONG)).toEqual(still);
  expect(noticeAfter(`THEY HOLD ${latter}`)).not.toEqual(still);
});

test('so it is of rounds that are warned of only by what their load had', () => {
  const { cartridge, powder, bullet } = LOAD;
  const said = { planId: 'p', plan: 'Ladder', rifleId: 'ridge', cartridge, powder, bullet };
  // Box 8 has no charge, and the flag that tells so is taken off its row. Row and record are then
  // both renamed to Box 7, since the helper looks for that id.
  const { isChargeUnknown: _, ...row } = findBatchRow(
    withRecordBatch(recordWith(), boxOf('Box 8', null)),
    'Box 8',
  )!;
  const document = {
    ...recordWith(),
    publishedCharges: [{ ...said, bulletWeightGrains: 165, mostGrains: 43 }],
    reloadBatches: [{ ...row, id: 'Box 7', recordV2: { ...row.recordV2!, id: 'Box 7' } }],
  } as unknown as LocalData;
  const { asked, row: after, after: known } = saved({ powder: 'Harrier' }, WRONG, document);
  expect(asked[0]).toMatch(/No charge was recorded, and their load had 44.gr/);
  expect(chargeNotice(after, known)).toContain('exceeds the published maximum of 43 gr');
});

test('a box that is archived still stands on the shelf, and keeps its warning until somebody speaks of it', () => {
  const { cartridge, powder, bullet } = LOAD;
  const said = { planId: 'p', plan: 'Ladder', rifleId: 'ridge', cartridge, powder, bullet };
  // Box 7 holds 42 gr and stays below the maximum of 43, so a warning can only be about Box 8 with
  // its 44.
  const both = withRecordBatch(recordWith({}, 42), boxOf('Box 8', 44));
  const document = {
    ...both,
    publishedCharges: [{ ...said, bulletWeightGrains: 165, mostGrains: 43 }],
    reloadBatches: both.reloadBatches.map((row) =>
      row.id === 'Box 8' ? { ...row, lifecycle: { state: 'archived' } } : row,
    ),
  } as unknown as LocalData;
  const { asked, after } = saved({ powder: 'Harrier' }, WRONG, document);
  expect(asked[0]).toMatch(/“Box 8”.* 44 gr exceeds the published maximum of 43 gr/);
  expect(chargeNotice(findBatchRow(after, 'Box 8')!, after)).toContain('exceeds the published maximum');
});
