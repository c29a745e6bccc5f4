/*
 * Two phones of one owner bring in the same rounds, share them out differently, move them or take
 * them back, and must agree once they have settled. Rounds go from sessionOf through addRounds
 * into the open run, and velocitiesOn reads them back by point. The velocities count up from 2701
 * in the order of firing, so within one day a velocity tells which round it is.
 */
import { expect, test } from 'vitest';
import { parseLabradarEntries } from '../../chronograph/labradar/parse-labradar';
import { reportFile } from '../../chronograph/testing/labradar-exports';
import { createBuiltInDevelopmentIntakeProposal } from '../intake/range-file';
import { reviewDevelopmentIntakeRow } from '../intake/review';
import { runWithout, takenBackShots } from '../model/evidence/taken-back';
import { reviewedSession, shareOut } from '../run-editor/chronograph-rounds';
import type { RoundChoices } from '../run-editor/known-rounds';
import { type OwnerPhone, openOwnerPair, UNNOTICED } from './testing/owner-pair';

/** The chronograph calls the first round of every day "0001:0001". */
function sessionOf(rounds: number, day = '01-05-2026') {
  // The file name stays the same for every day: only the date in the text tells two sessions
  // apart.
  const { fileName, text } = reportFile(Array.from({ length: rounds }, (_, i) => [2701 + i]));
  return parseLabradarEntries([{ fileName, text: text.replaceAll('01-05-2026', day) }]);
}

/** Adds the rounds as the app shares them out, but for what the owner says of some: the place of a point, or null for none. */
async function addRounds(
  phone: OwnerPhone,
  said: Readonly<Record<number, number | null>> = {},
  importData = sessionOf(16),
) {
  const place = phone.openRun();
  const { run } = place;
  // The keys of said are places in the session, counted from 0. So { 2: 1 } puts the third round,
  // 2703, on the second point, and { 0: null } leaves out 2701.
  const choices: RoundChoices = Object.fromEntries(
    Object.entries(said).map(([round, point]) => [
      importData.shots[Number(round)]!.physicalRoundId,
      point === null ? null : run.results[point]!.testPointId,
    ]),
  );
  const { session, rounds } = shareOut(place, importData, { choices, order: 'ascending' });
  await phone.does.addRounds(reviewedSession(run, session, rounds));
}

/**
 * Without a comparer sort goes by text, which is the order of the numbers, too, as long as all
 * have four digits.
 */
const velocitiesOn = (phone: OwnerPhone) =>
  phone.openRun().run.results.map(({ shots }) => shots.map(({ velocityFps }) => velocityFps).sort());

// Where the phones differ, the expected lists follow the second phone's sharing. In the second
// case the first phone has 2702 to 2716 and the other 2701 to 2715: only 2716 is new to the
// latter's lists, and it joins the last point as a sixth round.
test.each<[string, Readonly<Record<number, number | null>>, number[][]]>([
  [
    'alike',
    {},
    [
      [2701, 2702, 2703, 2704, 2705],
      [2706, 2707, 2708, 2709, 2710],
      [2711, 2712, 2713, 2714, 2715],
    ],
  ],
  [
    'one phone leaves the first round out',
    { 0: null },
    [
      [2701, 2702, 2703, 2704, 2705],
      [2706, 2707, 2708, 2709, 2710],
      [2711, 2712, 2713, 2714, 2715, 2716],
    ],
  ],
  [
    'one phone moves a round to the next point',
    { 2: 1 },
    [
      [2701, 2702, 2703, 2704, 2705],
      [2706, 2707, 2708, 2709, 2710],
      [2711, 2712, 2713, 2714, 2715],
    ],
  ],
])(
  'each round of a session counts once, though both phones have shared them out: %s',
  async (_, said, expected) => {
    const { here, there, settle } = await openOwnerPair();
    await addRounds(here, said);
    await addRounds(there);
    const { run } = there.openRun();
    // A decision is tied to the id of this shot. Were the shot replaced by the other phone's copy
    // under another id, the decision would point at nothing.
    const excluded = run.results[1]!.shots[0]!;
    const choice = { targetType: 'shot_velocity', targetId: excluded.id, decision: 'exclude' } as const;
    await there.does.recordDisposition({ ...choice, reason: 'other', note: '' });
    expect(await settle()).toEqual(UNNOTICED);
    const left = there.openRun().run.results.flatMap(({ shots }) => shots);
    expect(left.find(({ id }) => id === excluded.id)?.velocityFps).toBe(excluded.velocityFps);
    for (const phone of [here, there]) {
      // The next save must find nothing that speaks against it, and bring nothing back.
      await phone.type({ notes: 'Calm' });
      expect(velocitiesOn(phone)).toEqual(expected);
    }
  },
);

test('what one phone takes back, moves and adds anew stands so on both, whatever the other one did meanwhile', async () => {
  const { here, there, settle } = await openOwnerPair();
  await addRounds(here);
  expect(await settle()).toEqual(UNNOTICED);
  // Shots that were taken back are removed by the dispositions first, so this gives what still
  // counts: the number fired, then the velocities.
  const standing = (phone: OwnerPhone) => {
    const { run, snapshot } = phone.openRun();
    const { results } = runWithout(run, takenBackShots(snapshot.dispositions));
    return results.map(({ shots, actualShotsFired }) => [
      actualShotsFired,
      ...shots.map(({ velocityFps }) => velocityFps).sort(),
    ]);
  };
  const { run } = here.openRun();
  const [first, second] = run.results;
  // Both phones change the run before they meet again, so the move has to be merged with an edit
  // that knows nothing of it.
  await there.type({ notes: 'Calm' });
  await here.does.moveShots([first!.shots[4]!.id], second!.testPointId);
  expect(await settle()).toEqual(UNNOTICED);
  // The fifth round, 2705, has gone over, and the number fired with it: 5 and 5 have become 4 and
  // 6.
  const moved = [
    [4, 2701, 2702, 2703, 2704],
    [6, 2705, 2706, 2707, 2708, 2709, 2710],
    [5, 2711, 2712, 2713, 2714, 2715],
  ];
  expect([standing(here), standing(there)]).toEqual([moved, moved]);

  there.openRun();
  // The reference comes from a shot on the first phone, yet it has to name the same import on this
  // one.
  await there.does.takeBackImport(first!.shots[0]!.sourceReference!);
  await addRounds(there, { 0: null });
  expect(await settle()).toEqual(UNNOTICED);
  // The move of 2705 went with the import. Without 2701 the rounds 2702 to 2716 are left, which
  // fill three points with five each.
  const anew = [
    [5, 2702, 2703, 2704, 2705, 2706],
    [5, 2707, 2708, 2709, 2710, 2711],
    [5, 2712, 2713, 2714, 2715, 2716],
  ];
  expect([standing(here), standing(there)]).toEqual([anew, anew]);
});

/**
 * Three velocities at a charge of 41 and one at 42.
 */
const bytes = new TextEncoder().encode('Charge,Velocity\n41,2700\n41,2710\n41,2720\n42,2750\n');
const source = {
  uri: 'file:///picked',
  fileName: 'session.csv',
  mimeType: 'text/csv',
  byteLength: bytes.length,
  sha256: 'ab'.repeat(32),
  bytes,
};

test('a session goes on where it was read last, and another day’s rounds are others', async () => {
  const { here, there, settle } = await openOwnerPair();
  // Of eight rounds seven are added: 2702 to 2706 fill the first point, 2707 and 2708 begin the
  // second.
  await addRounds(here, { 0: null }, sessionOf(8));
  // The longer reading holds the same eight and three more. Only 2709 to 2711 are added: 2701
  // stays out, though nothing is said of it this time.
  await addRounds(here, {}, sessionOf(11));
  await addRounds(there, { 0: null }, sessionOf(11));
  expect(await settle()).toEqual(UNNOTICED);
  await addRounds(here, {}, sessionOf(2, '02-05-2026'));
  // The last point holds the second day's rounds. Their velocities 2701 and 2702 are those of the
  // first day's rounds, but neither the omission of the one nor the presence of the other touches
  // them.
  expect(velocitiesOn(here)).toEqual([
    [2702, 2703, 2704, 2705, 2706],
    [2707, 2708, 2709, 2710, 2711],
    [2701, 2702],
  ]);
});

test('what is said of a round that came ahead of its run holds for it', async () => {
  const { here, there, settle } = await openOwnerPair();
  await addRounds(here);
  await here.type({ wind: 'Gusts' });
  await here.synchronise('keep_local');
  await there.type({ wind: 'Calm' });
  // The question about the wind is left open.
  await expect(there.sync()).rejects.toThrow('Reconnect conflict');
  await there.workbench.refresh();
  // The pass failed over the wind, but the rounds must have come in before that, or there would be
  // no shot to take here.
  const { id, velocityFps } = there.openRun().run.results[0]!.shots[2]!;
  const choice = { targetType: 'shot_velocity', targetId: id, decision: 'exclude' } as const;
  await there.does.recordDisposition({ ...choice, reason: 'other', note: '' });
  await settle();
  for (const phone of [here, there]) {
    expect(phone.openRun().run.results[0]!.shots.find((shot) => shot.id === id)).toMatchObject({
      velocityFps,
    });
  }
});

test.each([
  ['as it stands', undefined],
  ['corrected on one', { velocitiesFps: [2700, 2710, 2725] }],
])(
  'the velocities of one file count once, though both phones have brought it in: %s',
  async (_, correction) => {
    const { here, there, settle } = await openOwnerPair();
    for (const phone of [here, there]) {
      const read = createBuiltInDevelopmentIntakeProposal({ run: phone.openRun().run, source });
      // The first row holds all three velocities of charge 41, which is why one correction lists
      // three.
      const [first, ...rows] = read.rows;
      const reviewed = rows.reduce(
        (intake, { id }) => reviewDevelopmentIntakeRow(intake, id, 'approved'),
        read,
      );
      const said = phone === here ? correction : undefined;
      await phone.does.applyIntake(
        reviewDevelopmentIntakeRow(reviewed, first!.id, said ? 'corrected' : 'approved', said),
      );
    }
    expect(await settle()).toEqual(UNNOTICED);
    for (const phone of [here, there]) {
      await phone.type({ notes: 'Calm' });
      // Only the numbers are compared, as 2720 may have become 2725. Counted as a further shot,
      // the correction would make four on the first point.
      expect(velocitiesOn(phone).map(({ length }) => length)).toEqual([3, 0, 1]);
    }
  },
);
