/*
 * Types values into the first test point, brings in records that touch the same point, and takes
 * them back in various orders. What was typed must come out again as it was, also when another
 * phone does the taking back and the result returns through synchronising. The helpers turn
 * photos, sheets and chronograph rounds into intakes and give the id by which each is taken back.
 */
import { expect, test } from 'vitest';
import { parseLabradarEntries } from '../../chronograph/labradar/parse-labradar';
import { reportFile } from '../../chronograph/testing/labradar-exports';
import { createDevelopmentControlledIntake } from '../intake/controlled-intake';
import { reviewDevelopmentIntakeRow } from '../intake/review';
import { reviewedSession, shareOut } from '../run-editor/chronograph-rounds';
import { type OwnerPhone, openOwnerPair, UNNOTICED } from './testing/owner-pair';

/**
 * The order matters: the expected lists below name their values by position, with the group in mm
 * at index 1.
 */
const MEMBERS = ['actualShotsFired', 'groupSizeMm', 'groupSizeMoa', 'meanRadiusMm', 'notes'] as const;

const firstPoint = (phone: OwnerPhone) => {
  const [result] = phone.openRun().run.results;
  return MEMBERS.map((member) => result![member]);
};

/** Brings in a range record that tells of the first test point, and gives its id. */
async function bringIn(phone: OwnerPhone, name: string, row: object): Promise<string> {
  // The run is read at the time of the call, so each intake is built on what earlier ones have
  // left.
  const { run } = phone.openRun();
  const { testPointId } = run.results[0]!;
  const intake = createDevelopmentControlledIntake({
    run,
    source: 'target_photo',
    sourceUri: `file:///${name}`,
    sourceFileName: name,
    sourceSha256: name.padEnd(64, '0'),
    proposedRows: [{ testPointId, ...row }],
  });
  await phone.does.applyIntake(reviewDevelopmentIntakeRow(intake, intake.rows[0]!.id, 'approved'));
  return intake.id;
}

/** The same with three rounds of a chronograph. */
async function measure(phone: OwnerPhone): Promise<string> {
  const { fileName, text } = reportFile([[2701], [2702], [2703]]);
  const place = phone.openRun();
  const data = parseLabradarEntries([{ fileName, text }]);
  const { session, rounds } = shareOut(place, data, { order: 'ascending' });
  await phone.does.addRounds(reviewedSession(place.run, session, rounds));
  return session.id;
}

/**
 * Photo, sheet and group each bring their own group size (12.4, 13 and 25), so they compete for
 * one field; photo, sheet and rounds also bring shots.
 */
const SOURCES = {
  photo: (phone: OwnerPhone) =>
    bringIn(phone, 'a', { velocitiesFps: '2710 2704 2707', groupSizeMm: '12.4', notes: 'Sheet 1' }),
  sheet: (phone: OwnerPhone) =>
    bringIn(phone, 'b', { velocitiesFps: '2690 2695', groupSizeMm: '13', groupSizeMoa: '0.4' }),
  group: (phone: OwnerPhone) => bringIn(phone, 'c', { groupSizeMm: '25', notes: 'Sheet 2' }),
  rounds: measure,
};

const TYPED = {
  '0.actualShotsFired': '3',
  '0.groupSizeMm': '14',
  '0.meanRadiusMm': '6',
  '0.notes': 'Gusts',
};

// The first list is the order of bringing in, the second that of taking back. They cover the same
// order, the reverse and a mixed one, since a record may go while later ones still stand on it.
test.each<[(keyof typeof SOURCES)[], (keyof typeof SOURCES)[]]>([
  [['photo'], ['photo']],
  [['rounds'], ['rounds']],
  [['group'], ['group']],
  [
    ['photo', 'group', 'rounds'],
    ['photo', 'group', 'rounds'],
  ],
  [
    ['group', 'photo'],
    ['photo', 'group'],
  ],
  [
    ['photo', 'sheet'],
    ['photo', 'sheet'],
  ],
  [
    ['photo', 'sheet', 'rounds'],
    ['sheet', 'rounds', 'photo'],
  ],
  [
    ['sheet', 'photo'],
    ['photo', 'sheet'],
  ],
])(
  'what was typed stands again once %j were brought in, and %j taken back elsewhere',
  async (names, back) => {
    const { here, freshPhone, settle } = await openOwnerPair();
    await here.type(TYPED);
    const typed = firstPoint(here);
    expect(typed).toEqual([3, 14, null, 6, 'Gusts']);
    const ids = new Map<string, string>();
    const before = new Map<string, unknown>();
    for (const name of names) {
      // What the point held just before this record, for the check in between.
      before.set(name, firstPoint(here));
      ids.set(name, await SOURCES[name](here));
    }
    expect(await settle()).toEqual(UNNOTICED);
    const there = await freshPhone();
    for (const name of back) {
      there.openRun();
      await there.does.takeBackImport(ids.get(name)!);
      // Only the first one taken back is checked here, and only if it was also the last one
      // brought in: then the point must be as it was before it. For group and photo, taking back
      // the photo leaves the state after the group. In other orders, later records are still
      // there.
      if (names.at(-1) === name && back[0] === name) expect(firstPoint(there)).toEqual(before.get(name));
    }
    expect(firstPoint(there)).toEqual(typed);
    // The phone that took the records back sends this first; settling then brings it to the one
    // that typed.
    await there.synchronise('keep_local');
    expect(await settle()).toEqual(UNNOTICED);
    expect(firstPoint(here)).toEqual(typed);
  },
);

test('what was typed after an intake stays, too, and the intake can come again', async () => {
  const { here } = await openOwnerPair();
  const id = await SOURCES.photo(here);
  await here.type({ '0.meanRadiusMm': '5', '0.notes': 'Calm' });
  await here.does.takeBackImport(id);
  // The photo's three shots, its group and its note are gone, while the radius and the note typed
  // afterwards stay.
  expect(firstPoint(here)).toEqual([0, null, null, 5, 'Calm']);
  await SOURCES.photo(here);
  // Three velocities count as 3 shots again, and the note of the sheet goes beneath the typed one.
  // The first id also serves to take back this second intake.
  expect(firstPoint(here)).toEqual([3, 12.4, null, 5, 'Calm\nSheet 1']);
  await here.does.takeBackImport(id);
  expect(firstPoint(here)).toEqual([0, null, null, 5, 'Calm']);
  // A number brings the group in and null takes the latest record back, twice over, so a second
  // round must work like the first.
  for (const group of [25, null, 25, null]) {
    if (group) await SOURCES.group(here);
    else await here.does.takeBackImport(here.records().evidence.at(-1)!.payload.id as string);
    expect(firstPoint(here)[1]).toBe(group);
  }
});
