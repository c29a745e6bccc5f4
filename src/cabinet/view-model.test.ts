/*
 * Builds small workspaces in memory, runs them through buildPersonalItemCabinet and checks what
 * comes out: labels, the line of facts, further details, order and what a search finds. Most tests
 * override a few collections of the default workspace and read the sections back, often through a
 * small helper called `told` or `found`. A kind without a hit has no section, so a search over one
 * kind gives a length of 1 or 0, not a count of records. Renames and edits go through the real
 * editing functions where the test depends on what these leave behind, such as former names or a
 * changed batch number.
 */
import { expect, test } from 'vitest';
import { createShooter } from '../calibration/testing/outing';
import { COLLECTION_OF_KIND } from '../document/items/kinds';
import type { LocalData } from '../document/local-data';
import { loads } from '../records/document-parts';
import { withPartFollowed } from '../records/parts/renamed-part';
import { type ReloadBatchRow, storedBatchFromRecord } from '../reloading/batch/batch-row';
import { editReloadBatchRow } from '../reloading/batch/edit-flat-values';
import { setManualReloadBatchValue, setManualReloadRoundValue } from '../reloading/batch/manual-entry';
import { batchCardTexts } from '../reloading/book/card-texts';
import { reloadBatches } from '../reloading/document-parts';
import { newBatch } from '../reloading/testing/batches';
import { recordFingerprint } from '../shared/record-integrity';
import { paperTime } from '../shared/times';
import { fieldsIn } from '../ui/form/fields';
import { CABINET_KINDS } from './cabinet-kinds';
import { editForm } from './edit/edit-form';
import type { EditField } from './edit/fields';
import { EDIT_KINDS } from './edit/form-table';
import { foundInBoxes } from './other-boxes';
import { LATER, own, TIME, trashed, workspace } from './testing/workspace';
import { buildPersonalItemCabinet, type CabinetOptions } from './view-model';

// Sections keep the order of CABINET_KINDS, because the builder filters and maps that table
// without sorting it. The expected list therefore fixes the order of the kinds as well as their
// texts. Numbers and units are joined by a no-break space, so an ordinary space in an expectation
// wouldn't match.
test('lists each kind with its facts, links and selection', () => {
  const sections = buildPersonalItemCabinet(workspace());
  expect(
    sections.map(({ title, items }) => [title, ...items.map(({ label, detail }) => `${label}: ${detail}`)]),
  ).toEqual([
    ['Rifles', 'Match rifle: Tikka · 6.5 Creedmoor'],
    ['Loads', 'Match load: Match rifle · 6.5 Creedmoor · 2600\u00a0fps'],
    ['Parts and components', 'H4350: powder'],
    ['Reloading equipment', 'Press: Press'],
    ['Equipment settings', 'Die position: Match load · Press · 3.5'],
    ['Reload batches', 'Lot 1: Match load for Match rifle'],
    ['DOPE records', '600 m DOPE: Match rifle · Match load'],
    ['Chronograph sessions', `May.csv: saved ${paperTime(TIME)} · Match load`],
  ]);
  // The count goes to any depth, so a record that reaches the rifle through its load is counted
  // too. Both counts are 6 here because nothing has been put away.
  expect(sections[0]?.items[0]).toMatchObject({
    ref: own('rifle'),
    label: 'Match rifle',
    detail: 'Tikka · 6.5 Creedmoor',
    state: 'active',
    createdAt: TIME,
    updatedAt: TIME,
    dependencyCount: 6,
    activeDependencyCount: 6,
    isSelected: true,
  });
  // The two are the active rifle and the active load. isSelected compares object identity, so a
  // listing that handed out copies of the records would leave nothing selected.
  expect(sections.flatMap(({ items }) => items).filter(({ isSelected }) => isSelected)).toHaveLength(2);
});

test('a part or tool that came with somebody else’s rifle says so until something of one’s own has it', () => {
  const [rifle] = workspace().rifles;
  const [setting] = workspace().equipmentSettings;
  // Gives each name a rifle of its own, all with the same part mounted, and a setting of the same
  // press for each rifle. What comes back is the line of the part, then that of the press.
  const detailsWith = (...names: string[]) => {
    const rifles = names.map((name) => ({
      ...rifle!,
      ...{
        id: name,
        name,
        componentAttachments: [{ componentId: 'component', role: 'mount', attachedAt: TIME }],
      },
    }));
    const equipmentSettings = names.map((id) => ({ ...setting!, id, rifleId: id, loadId: null }));
    // Without loads, and with loadId set to null above, the press is tied to a rifle by the
    // rifleId of its setting alone.
    const document = workspace({ rifles, equipmentSettings, loads: [] });
    const kinds = ['component', 'equipment'] as const;
    return buildPersonalItemCabinet(document, { kinds }).map(({ items }) => items[0]?.detail);
  };
  const imported = 'Rolf (imported)';
  // With one rifle, whose name is marked as imported, both lines end in whose rifle it is. Adding
  // "Fox", which has the same part and press, takes that ending away from both.
  expect(detailsWith(imported)).toEqual([`powder · for ${imported}`, `Press · for ${imported}`]);
  expect(detailsWith(imported, 'Fox')).toEqual(['powder', 'Press']);
});

test('the results of one distance are told apart and listed by the day of the shots, whenever they were entered', () => {
  const [result] = workspace().dopeRecords;
  // Each row is id, day of the shots, time of entry. Row a was shot first and entered last, so
  // sorting by entry would put it on top instead of at the end.
  const entered = [
    ['a', '2026-05-03', '2026-05-20T08:00:00'],
    ['b', '2026-05-10', '2026-05-10T09:30:00'],
    ['c', '2026-05-10', '2026-05-10T11:00:00'],
  ] as const;
  const dopeRecords = entered.map(([id, observedAt, createdAt]) => ({
    ...result!,
    ...{ id, observedAt, createdAt, updatedAt: createdAt },
  }));
  const [section] = buildPersonalItemCabinet(workspace({ dopeRecords }), { kinds: ['dopeRecord'] });
  // A date is enough for the one result of 3 May. The two of 10 May share theirs, so the time of
  // entry is added, and the later entry comes first.
  expect(section!.items.map(({ label }) => label)).toEqual([
    '600 m DOPE (2026-05-10 · added 2026-05-10 11:00)',
    '600 m DOPE (2026-05-10 · added 2026-05-10 09:30)',
    '600 m DOPE (2026-05-03)',
  ]);
});

test('the details of a rifle tell what its line doesn’t, and nothing that nobody has entered', () => {
  const [rifle] = workspace().rifles;
  // A sight height of 0 counts as not entered, so it must not turn up as a detail.
  const document = workspace({
    rifles: [{ ...rifle!, twistInches: 8, zeroDistanceM: 100, sightHeightMm: 0 }],
  });
  const [section] = buildPersonalItemCabinet(document, { kinds: ['rifle'] });
  const more = section!.items[0]!.more();
  expect(more).toEqual(expect.arrayContaining(['Twist: 8\u00a0in', 'Zero: 100\u00a0m']));
  // Make and caliber are already in the line of facts, "Tikka · 6.5 Creedmoor", and would be told
  // twice.
  expect(more.join()).not.toMatch(/Make|Caliber|Sight height|nothing/);
});

/**
 * Takes the first record of the kind. The assertions hold as long as the document has an active
 * one; otherwise the test stops with a TypeError instead of a failed comparison.
 */
const moreOf = (document: LocalData, kind: 'load' | 'equipment' | 'reloadBatch') =>
  buildPersonalItemCabinet(document, { kinds: [kind] })[0]!.items[0]!.more();

test('the details of a load leave out what its line says, and no other part of that name', () => {
  const [load] = workspace().loads;
  // The values overlap on purpose: "Lapua" is also in the bullet's name and "Match" in the name of
  // the load. Leaving out every text that occurs somewhere in the line would wrongly drop the
  // brass and the primer.
  const parts = { bullet: 'Lapua Scenar', brass: 'Lapua', powder: 'N140', primer: 'Match' };
  const told = (changes: object) =>
    moreOf(workspace({ loads: [{ ...load!, ...parts, ...changes }] }), 'load');
  const more = told({ powderChargeGrains: 42 });
  expect(more).toEqual(expect.arrayContaining(['Primer: Match', 'Brass: Lapua']));
  expect(more.join()).not.toMatch(/Bullet|Powder|Charge|Cartridge/);
  // Its line names no powder without a charge.
  expect(told({ powderChargeGrains: 0 })).toContain('Powder: N140');
});

test('the details of a tool tell its serial number, those of a batch what is in its rounds', () => {
  const [tool] = workspace().reloadingEquipment;
  expect(moreOf(workspace({ reloadingEquipment: [{ ...tool!, serialNumber: 'A-7' }] }), 'equipment')).toEqual(
    ['Serial number: A-7'],
  );
  const [load] = workspace().loads;
  const first = { pageIndex: 1, rowIndex: 0, fieldKey: 'coal' };
  const batch = setManualReloadRoundValue(newBatch({ id: 'reloadBatch', loadId: load!.id }), first, '71.2');
  // The row has a powder and a brass of its own, while bullet and primer are known from the load
  // alone.
  const row = { ...storedBatchFromRecord(batch), powder: 'N140', brass: 'Norma' };
  const loads = [{ ...load!, bullet: 'Match', bulletWeightGrains: 175, brass: 'Lapua', primer: 'BR2' }];
  // The batch's own "Norma" wins over the load's "Lapua". What is taken from the load says "by its
  // load now", since a load can change after the rounds were made. The comparison is exact, so the
  // N140 of the row must not appear among these details.
  expect(moreOf(workspace({ loads, reloadBatches: [row] }), 'reloadBatch')).toEqual([
    ...[
      'Cartridge: 6.5 Creedmoor',
      'Bullet: Match, by its load now',
      'Bullet weight: 175\u00a0gr',
      'Primer: BR2, by its load now',
      'Brass: Norma',
    ],
    'COAL: 71.2\u00a0mm',
  ]);
});

test('the details of a batch tell how fast its rounds were and what they hit', () => {
  const fromBox = { id: 'reloadBatch', name: 'Lot 1' };
  const [session] = workspace().chronographSessions;
  // fromBox ties a session to the batch by its id. The second session below has the same two
  // velocities but no box; if it were counted as well, the line would not say 2 rounds.
  const measured = {
    ...session!,
    fromBox,
    rawVelocitiesFps: [2600, 2610],
    acceptedVelocitiesFps: [2600, 2610],
  };
  const shooter = createShooter();
  const other = shooter.fire(300);
  const shot = shooter.fire(300);
  const snapshot = { ...shot.snapshot, fromBox };
  // Adding the box changes the snapshot, so its fingerprint is worked out again from the new
  // content.
  const ofBox = { ...shot, snapshot, snapshotFingerprint: recordFingerprint(snapshot) };
  shooter.ledger = { ...shooter.ledger, shotEvents: [other, ofBox] };
  // The first shot gets an impact of -5 and the second, the one from the box, -4. "4 cm LOW" in
  // the expectation thus shows that the result of the right shot was used.
  const dopeRecords = [other, ofBox].map(
    (fired, i) =>
      shooter.enterResult(fired, { impactVertical: `-${5 - i}`, impactHorizontal: '0' }).dopeRecord!,
  );
  // The ledger is read here, after both results were entered, so the document holds it in the
  // state in which that left it.
  const document = workspace({
    chronographSessions: [measured, { ...measured, id: 'other', fromBox: undefined }],
    calibration: shooter.ledger,
    dopeRecords,
  });
  expect(moreOf(document, 'reloadBatch').slice(-2)).toEqual([
    expect.stringMatching(/^Velocity, .*: 2 rounds/),
    expect.stringMatching(/^300.m on 1 May.*: 3 shots, 4.cm LOW/),
  ]);
});

test('a batch tells its number on paper, and only those rounds that somebody has counted', () => {
  const first = { pageIndex: 1, rowIndex: 0, fieldKey: 'coal' };
  const measured = setManualReloadRoundValue(newBatch({ id: 'reloadBatch', lot: 'Winter' }), first, '71');
  const row = storedBatchFromRecord({ ...measured, handwrittenBatchNumber: '7' });
  // Collects the four places where a batch speaks of its number or rounds: the line in the
  // cabinet, the card of the reload book, the hint at the lot field, and what the rounds field
  // starts with when the form opens.
  const told = (batch: ReloadBatchRow) => {
    const document = workspace({ reloadBatches: [batch] });
    const [section] = buildPersonalItemCabinet(document, { kinds: ['reloadBatch'] });
    const lines = editForm(document, own('reloadBatch'), {})!.lines;
    const [lot, rounds] = ['lot', 'rounds'].map((key) => fieldsIn(lines).find((field) => field.key === key)!);
    return [
      section!.items[0]!.detail,
      batchCardTexts(batch).lines.join(),
      lot!.hint,
      (rounds as EditField).load({ ...batch }),
    ];
  };
  // The lookbehind keeps a figure such as "11 measured" from passing for 1.
  const [onPaper, few] = [expect.stringContaining('Batch no. 7'), expect.stringMatching(/(?<!\d)1 measured/)];
  // One round has a measurement, but nobody has said how many there are. The rounds field must
  // stay empty, or saving the form would turn a measurement into a count.
  expect(told(row)).toEqual([onPaper, onPaper, 'Batch no. 7', '']);
  expect(told(row).slice(0, 2)).toEqual([few, few]);
  const found = (query: string) =>
    buildPersonalItemCabinet(workspace({ reloadBatches: [row] }), { query }).length;
  // No kinds are given, so the length counts sections of every kind. A 1 means that the batches
  // matched and nothing else did.
  expect(['batch no. 7', 'Batch 7', 'no 7', 'batch 8'].map(found)).toEqual([1, 1, 1, 0]);
  // Somebody has counted them, and there are no others.
  const counted = editReloadBatchRow(row, { rounds: 1 }, LATER) as ReloadBatchRow;
  const one = expect.stringContaining('1 round');
  // Once 1 is entered as the count, the texts say "1 round" and the field shows it. The number on
  // paper stays as the hint.
  expect(told(counted)).toEqual([one, one, 'Batch no. 7', '1']);
});

// Options are spread after the default kinds, so the last case replaces them and asks for rifles,
// of which there are none: no section comes back, and the list is empty. In the second case c and
// d have the same time, and their labels decide the order.
test.each<[string, CabinetOptions, string[]]>([
  ['only what is active', {}, ['b', 'a']],
  ['what was put away, when asked', { states: ['trashed', 'archived'] }, ['c', 'd']],
  ['what the search text is in, across name and facts', { query: ' A POW' }, ['a']],
  ['what the notes say', { query: 'humid' }, ['b']],
  ['the kinds asked for', { kinds: ['rifle'] }, []],
])('lists %s, the latest change first', (_, options, labels) => {
  const part = { categoryCode: 'powder', createdAt: TIME, updatedAt: TIME };
  // Record b has no updatedAt, so its createdAt, LATER, takes that place and puts it before a. The
  // query " A POW" finds a by two words from different places: "a" is its name and "pow" the start
  // of "powder" in its facts.
  const document = workspace({
    rifles: [],
    components: [
      { ...part, id: '1', name: 'a' },
      { ...part, id: '2', name: 'b', notes: 'Humid box', updatedAt: undefined, createdAt: LATER },
      { ...part, id: '3', name: 'd', archivedAt: TIME },
      { ...part, id: '4', name: 'c', deletedAt: TIME },
    ],
  });
  const kinds = ['component', 'rifle'] as const;
  const [section] = buildPersonalItemCabinet(document, { kinds, ...options });
  expect((section?.items ?? []).map(({ label }) => label)).toEqual(labels);
});

// April was changed last, but an active batch is listed by its loading day, so May comes first.
// The time of the last change decides for records that have been put away or have no such day.
test('lists batches by the day on which they were loaded, whichever was changed last', () => {
  const batchOf = (lot: string, loadedAt: string, updatedAt: string) => ({
    id: lot,
    lot,
    loadId: 'load',
    loadedAt,
    createdAt: TIME,
    updatedAt,
  });
  const document = workspace({
    reloadBatches: [batchOf('April', '2026-04-01', LATER), batchOf('May', '2026-05-01', TIME)],
  });
  const [section] = buildPersonalItemCabinet(document, { kinds: ['reloadBatch'] });
  expect(section?.items.map(({ label }) => label)).toEqual(['May', 'April']);
});

/** What somebody can write into a record by hand, numbers aside. */
const writtenTexts = CABINET_KINDS.flatMap(({ kind }) => {
  const { lines } = EDIT_KINDS[kind];
  // Some kinds build their lines from a record; an empty one is enough to learn the keys. Plain
  // strings, fields with options and fields with a keyboard setting are left out, and so are the
  // lists of velocities.
  return (typeof lines === 'function' ? lines({}) : lines)
    .flat()
    .flatMap((line) =>
      typeof line === 'string' || line.options || line.optionsFrom || line.keyboard ? [] : line,
    )
    .filter(({ key }) => !key.endsWith('VelocitiesFps'))
    .map(({ key }) => [kind, key] as const);
});

test.each(writtenTexts)('finds a %s by its %s, whatever the order of words', (kind, key) => {
  const collection = COLLECTION_OF_KIND[kind];
  // A report is stored as a list of lines, the other fields as one text.
  const written = key === 'report' ? ['Anschutz', 'QX-4471'] : 'Anschutz QX-4471';
  const document = workspace({ [collection]: [{ ...workspace()[collection][0], [key]: written }] });
  const found = (query: string) => buildPersonalItemCabinet(document, { kinds: [kind], query }).length;
  // The query turns the words round, adds an umlaut and drops the hyphen, and must still match.
  // "qx4472" differs in one digit and must not.
  expect([found('qx4471 anschütz'), found('qx4472')]).toEqual([1, 0]);
});

test('finds a batch by the lots on its sheets and by its printed number, not by its measurements', () => {
  const empty = newBatch({ intendedRoundCount: 12 });
  // One remark belongs to the whole batch and the other to a single round; both have to be
  // searchable.
  const named = setManualReloadBatchValue(empty, 'remark', 'Powder RL16 2231');
  const batch = setManualReloadRoundValue(
    named,
    { pageIndex: 1, rowIndex: 0, fieldKey: 'remark' },
    'HDY 2203981',
  );
  const measured = setManualReloadBatchValue(batch, 'coal', '71.25');
  const document = workspace({ reloadBatches: [storedBatchFromRecord(measured)] });
  const found = (query: string) => buildPersonalItemCabinet(document, { query }).length;
  // The last piece of the batch number, after its final hyphen, is enough to find the batch.
  const printed = batch.displayNumber.split('-').at(-1)!;
  // The length of 71.25 stands on the same sheets but is a measurement, so it finds nothing. "rl16
  // 2232" fails although its first word matches: every word has to be found.
  expect(['rl-16 2231', 'hdy2203981', printed, '71.25', 'rl16 2232'].map(found)).toEqual([1, 1, 1, 0, 0]);
});

test('finds a batch by what its owner knows of it, also by the number that stood on its boxes before its date was corrected', () => {
  const document = workspace();
  const loadId = document.loads[0]!.id;
  const stored = { ...storedBatchFromRecord(newBatch({ loadId, powderChargeGrains: 43.5 })), powder: 'N140' };
  // Kept from before the correction, since boxes that were already labelled still show this
  // number.
  const former = stored.recordV2!.displayNumber;
  const corrected = editReloadBatchRow(stored, { loadedAt: '2026-12-26' }, LATER) as ReloadBatchRow;
  // Makes sure that the new date did change the number. If it hadn't, finding the former one would
  // prove nothing.
  expect(corrected.recordV2!.displayNumber).not.toBe(former);
  const data = { ...document, reloadBatches: [corrected] };
  const kinds = ['reloadBatch'] as const;
  const found = (query: string) => buildPersonalItemCabinet(data, { kinds, query }).length === 1;
  // Dates are turned into the stored form before the search, trying the longest run of words
  // first. "26 Desember 2026 match" is no date as a whole, but its first three words are, so the
  // search becomes "2026-12-26 match".
  const known = [
    ...['match rifle', '43.5', '43,5 N140', former],
    ...['26.12.2026', '2026-12-26', '12/26/2026', '26 Desember 2026 match', 'N140 Dec 26, 2026'],
    ...['December', 'Dec 2026 N140', 'dezember 2026'],
  ];
  // Filtering down to the queries that went wrong makes a failure name them, where a list of
  // booleans would not.
  expect(known.filter((query) => !found(query))).toEqual([]);
  expect(['43.6', '27.12.2026', 'November', 'December 2025'].filter(found)).toEqual([]);
  const [section] = buildPersonalItemCabinet(data, { kinds });
  expect(section!.items[0]!.detail).toMatch(/^43\.5 gr N140 · 2026-12-26 · Match load for Match rifle/);
});

test('from before a load was changed, a session names it by its charge of then, and a batch the load that there is', () => {
  const [load] = workspace().loads;
  const createdAt = '2026-05-01T10:00:00.000Z';
  const until = '2026-06-01T10:00:00.000Z';
  const made = { ...load!, powder: 'N140', bullet: '', bulletWeightGrains: 0, primer: '' };
  // The recipe with 43.5 gr held until 1 June. The session dates from 1 May and so belongs to it,
  // while the load itself now has 43.8 gr.
  const formerRecipes = [{ ...made, powderChargeGrains: 43.5, until }];
  const changed = { ...made, powderChargeGrains: 43.8, formerRecipes, recipeSince: createdAt };
  // The twin has the same name with 44 gr, so the name alone wouldn't tell which load is meant.
  const document = workspace({
    loads: [changed, { ...made, id: 'twin', powderChargeGrains: 44 }],
    reloadBatches: [{ id: 'reloadBatch', loadId: 'load', powder: 'N140', powderChargeGrains: 43.5 }],
    chronographSessions: [{ id: 'session', loadId: 'load', createdAt }],
  });
  const told = buildPersonalItemCabinet(document, { kinds: ['reloadBatch', 'chronographSession'] });
  // The session names the load with its charge of that time. The batch has 43.5 gr itself, which
  // no longer agrees with the load, so the load is given as "Load now" with 43.8 gr.
  expect(told.map(({ items }) => items[0]!.detail)).toEqual([
    expect.stringContaining(`Load now: ${load!.name} (43.8\u00a0gr)`),
    expect.stringContaining(`${load!.name} (43.5\u00a0gr)`),
  ]);
});

test('a load that was changed and renamed since isn’t taken for what is in its rounds', () => {
  // Load and batch have the same charge, 42.4 gr, so the powder alone decides whether the load
  // still describes the rounds.
  const told = (powder: string, lot = '') => {
    const row = {
      id: 'reloadBatch',
      loadId: 'load',
      powder: `Kestrel N 140${lot}`,
      powderChargeGrains: 42.4,
    };
    const { loads } = workspace();
    const document = workspace({
      loads: [{ ...loads[0]!, name: `Match ${powder}`, powder, powderChargeGrains: 42.4 }],
      reloadBatches: [row],
    });
    return buildPersonalItemCabinet(document, { kinds: ['reloadBatch'] })[0]!.items[0]!.detail;
  };
  expect(told('Kestrel N 140')).toMatch(/Kestrel N 140 · Match Kestrel N 140 for/);
  // A lot that the batch gives and the load doesn't is no contradiction. In the next case both
  // give one, 8 against 7, and the load is marked as what it is now.
  expect(told('Kestrel N 140', ', lot 7')).toMatch(/, lot 7 · Match Kestrel N 140 for/);
  expect(told('Kestrel N 140 lot 8', ', lot 7')).toMatch(/, lot 7 · Load now: /);
  expect(told('Harrier')).toMatch(/Kestrel N 140 · Load now: Match Harrier for/);
});

test('what a batch’s load is now is told with the charge that it has now', () => {
  const { loads } = workspace();
  // The name says 44 gr, but the load now has 43. The charge has to come from the record, or the
  // outdated name would mislead.
  const document = workspace({
    loads: [{ ...loads[0]!, name: 'Match 44 gr', powderChargeGrains: 43 }],
    reloadBatches: [{ id: 'reloadBatch', loadId: 'load', powderChargeGrains: 41 }],
  });
  const [batches] = buildPersonalItemCabinet(document, { kinds: ['reloadBatch'] });
  expect(batches!.items[0]!.detail).toContain('Load now: Match 44 gr (43\u00a0gr)');
});

test.each([
  ['m', 'fps'],
  ['yd', 'mps'],
] as const)(
  'finds what was typed or shown in either unit, whoever reads it in %s and %s',
  (distanceUnit, velocityUnit) => {
    const document = workspace();
    const [load, record] = [document.loads[0]!, document.dopeRecords[0]!];
    // 2640 fps is 804.672 m/s, so both "805" and "804.7 m/s" have to find the load; 365.76 m is
    // exactly 400 yd. The settings vary between the two runs while the expected hits stay the
    // same.
    const data = {
      ...document,
      settings: { ...document.settings, distanceUnit, velocityUnit },
      loads: [{ ...load, muzzleVelocityFps: 2640 }],
      dopeRecords: [{ ...record, distanceM: 365.76 }],
    };
    const found = (query: string) =>
      buildPersonalItemCabinet(data, { kinds: ['load', 'dopeRecord'], query }).flatMap(({ items }) =>
        items.map(({ ref }) => ref.kind),
      );
    expect(['805', '804.7 m/s', '2640 fps', '400 yd', '365.8 m'].map(found)).toEqual([
      ...[['load'], ['load'], ['load']],
      ...[['dopeRecord'], ['dopeRecord']],
    ]);
  },
);

test('finds a batch by the lots of its load, unless it has others', () => {
  const [load] = workspace().loads;
  const batch = { id: 'batch', loadId: load!.id, updatedAt: TIME };
  const found = (rounds: object) =>
    buildPersonalItemCabinet(
      workspace({
        loads: [{ ...load!, powder: 'Harrier lot V2305' }],
        reloadBatches: [{ ...batch, ...rounds }],
      }),
      { kinds: ['reloadBatch'], query: 'v2305' },
    ).length;
  // A batch without a powder of its own is found by the lot of its load. One that gives lot V2306
  // is not, since the load's lot isn't what is in those rounds.
  expect([{}, { powder: 'Harrier lot V2306' }].map(found)).toEqual([1, 0]);
});

test('finds a batch by a number that was misread on its box, and by a day that can be two', () => {
  const stored = storedBatchFromRecord(newBatch({ id: 'reload-x-0i1o2l', loadedAt: '1995-06-07' }));
  const data = workspace({ reloadBatches: [stored] });
  const found = (query: string) =>
    buildPersonalItemCabinet(data, { kinds: ['reloadBatch'], query }).length === 1;
  // "O1IO21" reads each such character as its double and still has to match. "7/6/1995" can be 7
  // June or 6 July, and it is enough that one of them is the stored day.
  expect(['19950607-O1IO21', 'oii02L', '0i1o2l', '7/6/1995', '7 Junie 1995'].map(found)).not.toContain(false);
  // One wrong final digit is no misreading. "8/6/1995" is 8 June or 6 August, neither of which is
  // the day of the batch.
  expect(['19950607-O1IO22', '8/6/1995', '7 Julie 1995'].map(found)).not.toContain(true);
});

test('batches of one name are told apart, and found by it alone', () => {
  const batches = ['H 12', 'H 12', 'H 15'].map((lot, i) =>
    newBatch({ id: `reload-x-${i}`, loadId: 'load', loadedAt: '2026-12-22', lot }),
  );
  const data = workspace({ reloadBatches: batches.map((batch) => storedBatchFromRecord(batch)) });
  const [section] = buildPersonalItemCabinet(data, { kinds: ['reloadBatch'], query: 'H 12' });
  const labels = section!.items.map(({ label }) => label);
  // Two batches are called "H 12", so each label also gets its batch number. Sorting takes the
  // order of the listing out of the comparison.
  expect(labels.sort()).toEqual(batches.slice(0, 2).map(({ displayNumber }) => `H 12 (${displayNumber})`));
});

test('counts what hangs on an item, and what of it is in use', () => {
  const [section] = buildPersonalItemCabinet(trashed(workspace(), 'load'), { kinds: ['rifle'] });
  // A load in the trash still counts among the 6 that hang on the rifle, but not among those in
  // use, which leaves 5.
  expect(section?.items[0]).toMatchObject({ dependencyCount: 6, activeDependencyCount: 5 });
});

test('loads of one name are told apart by their charge, and sessions of one file by what was measured', () => {
  const updatedAt = '2026-05-01T06:00:00.000Z';
  // The bullet has the same text as the name, so neither can tell the two loads apart; the charge
  // has to come first in the line.
  const load = { name: 'Match 175', rifleId: 'rifle-1', bullet: 'Match 175', powder: 'Varget', updatedAt };
  const document = workspace({
    loads: [43.5, 43.8].map((powderChargeGrains, i) => ({ ...load, id: `l${i}`, powderChargeGrains })),
    chronographSessions: [[2700, 2710], [2700]].map((acceptedVelocitiesFps, i) => ({
      id: `s${i}`,
      loadId: `l${i}`,
      fileName: 'May.csv',
      facts: { firedOn: 'May 01, 2026' },
      rawVelocitiesFps: [2700, 2710],
      acceptedVelocitiesFps,
      meanFps: i ? 2700 : 2705,
      updatedAt,
    })),
  });
  const details = buildPersonalItemCabinet(document, { kinds: ['load', 'chronographSession'] })
    .flatMap(({ items }) => items)
    .map(({ detail }) => detail.split(' · ').slice(0, 3));
  // Velocities that were not accepted still count as fired: one accepted of two gives "1 of 2
  // rounds", while two of two is simply "2 rounds".
  expect(details).toEqual([
    ['43.5\u00a0gr Varget', expect.any(String), expect.any(String)],
    ['43.8\u00a0gr Varget', expect.any(String), expect.any(String)],
    ['fired 2026-05-01', '2 rounds', 'mean 2705\u00a0fps'],
    ['fired 2026-05-01', '1 of 2 rounds', 'mean 2700\u00a0fps'],
  ]);
});

test('a renamed load or rifle is found by the names that stand on its boxes, and so are its batches', () => {
  // `edited` gets the list before and after the change, and from the difference it keeps the old
  // name as a former one. Setting the name directly would leave nothing to find it by.
  const rename = (current: LocalData, name: string): LocalData => ({
    ...current,
    loads: loads.edited!(
      current.loads,
      current.loads.map((load) => ({ ...load, name })),
    ),
  });
  // Two renames in a row, so that "Winter", which is neither the first name nor the present one,
  // is tried as well.
  const data = rename(rename(workspace(), 'Winter'), 'Summer');
  const found = (query: string) =>
    buildPersonalItemCabinet(data, { kinds: ['load', 'reloadBatch'], query }).map(({ kind }) => kind);
  const both = ['load', 'reloadBatch'] as const;
  expect(['match load', 'winter', 'summer', 'spring'].map(found)).toEqual([both, both, both, []]);
  const [rifle] = data.rifles;
  const renamed = { ...data, rifles: [{ ...rifle!, name: 'Blue', formerNames: ['Steel Heron'] }] };
  const ofRifle = buildPersonalItemCabinet(renamed, { kinds: ['rifle', ...both], query: 'steel heron' });
  // The batch has no rifle of its own in this search; it is found because its load leads to the
  // rifle that was once "Steel Heron".
  expect(ofRifle.map(({ kind }) => kind)).toEqual(['rifle', ...both]);
  // Whoever gives it a former name back has the other one to look for.
  expect(rename(data, 'Winter').loads[0]!.formerNames).toEqual(['Match load', 'Summer']);
});

test('a renamed batch is found by each name that may stand on its box', () => {
  // The edit works on a copy of each row, so the list passed as the former state keeps the old lot
  // to compare with.
  const rename = (current: LocalData, lot: string): LocalData => ({
    ...current,
    reloadBatches: reloadBatches.edited!(
      current.reloadBatches,
      current.reloadBatches.map((batch) => editReloadBatchRow({ ...batch }, { lot }, LATER) as never),
    ),
  });
  const data = rename(rename(workspace(), 'Azure tin'), 'Tin four');
  const found = (query: string) => buildPersonalItemCabinet(data, { kinds: ['reloadBatch'], query }).length;
  expect(['lot 1', 'azure', 'tin four', 'spring'].map(found)).toEqual([1, 1, 1, 0]);
});

test('a renamed part, and all that was made with it, is found by both of its names', () => {
  const before = workspace();
  const [part] = before.components;
  const [load] = before.loads;
  // The load refers to its powder by name, not by id, which is why a renamed part has to be
  // followed into the records that mention it.
  const made = { ...before, loads: [{ ...load!, powder: part!.name }] };
  const components = [{ ...part!, name: 'Heron 5', names: [part!.name] }];
  const data = withPartFollowed({ ...made, components }, part);
  const found = (query: string) =>
    buildPersonalItemCabinet(data, { kinds: ['load', 'component', 'reloadBatch'], query }).map(
      ({ kind }) => kind,
    );
  const all = ['load', 'component', 'reloadBatch'];
  // Old and new name must lead to the same three kinds, the batch being found through its load.
  expect([part!.name, 'heron 5', 'osprey'].map(found)).toEqual([all, all, []]);
  const box = { code: 'Summer KXYZ-P2', runId: 'run', rounds: 5, above: () => [] };
  // The words of this box hold the old name alone. Finding it by "heron 5" shows that the search
  // in boxes also takes a part's other names from the data.
  const boxes = () => [{ ...box, words: () => [part!.name] }];
  expect(foundInBoxes(boxes, 'heron 5', data).runs).toMatchObject([{ id: 'run' }]);
});
