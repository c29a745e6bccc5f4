/*
 * Two phones of one owner edit the same run without hearing from each other, then settle, and both
 * must show the same result. Each test opens a fresh pair, makes its edits through `does`, `type`
 * or the helpers, and lets `settle` exchange them. Where the order of edits matters, no `settle`
 * stands between them. `counts` and `asked` then open the run again on each phone, so they compare
 * what is stored and not what an edit returned.
 */
import { expect, test } from 'vitest';
import { parseLabradarEntries } from '../../chronograph/labradar/parse-labradar';
import { reportFile } from '../../chronograph/testing/labradar-exports';
import { runWithout, takenBackShots } from '../model/evidence/taken-back';
import { reviewedSession, shareOut } from '../run-editor/chronograph-rounds';
import { placedApart } from '../run-editor/placed-apart';
import { type OwnerPhone, openOwnerPair, UNNOTICED } from './testing/owner-pair';

/** Puts all rounds of a file at one test point. */
async function addRounds(phone: OwnerPhone, point: number, count = 5): Promise<void> {
  // One series for each shot, with velocities from 2701 up: a count of 5 gives 2701 to 2705. Two
  // phones that call this with the same count read equal files, and the tests expect 5 shots from
  // that, not 10.
  const importData = parseLabradarEntries([reportFile(Array.from({ length: count }, (_, i) => [2701 + i]))]);
  const place = phone.openRun();
  const { testPointId } = place.run.results[point]!;
  // Every round gets the same test point, so `shareOut` has no round left without a choice.
  const choices = Object.fromEntries(
    importData.shots.map(({ physicalRoundId }) => [physicalRoundId, testPointId]),
  );
  const { session, rounds } = shareOut(place, importData, { choices });
  await phone.does.addRounds(reviewedSession(place.run, session, rounds));
}

/** Of each test point the number of shots fired, and those that stand there one by one. */
function counts(phone: OwnerPhone): number[][] {
  const { run, snapshot } = phone.openRun();
  // The opened run still lists shots that were taken back. They have to be removed by the
  // dispositions first, or both numbers would be too high.
  const { results } = runWithout(run, takenBackShots(snapshot.dispositions));
  return results.map(({ actualShotsFired, shots }) => [actualShotsFired, shots.length]);
}

/**
 * Each open question as three numbers: how many shots, the index of the test point where they
 * stand, and the index of the other one. So `[5, 2, 0]` means five shots that stand at the third
 * test point and were put at the first by the other phone. An id that the run doesn't have would
 * show as -1.
 */
const asked = (phone: OwnerPhone) => {
  const { run, snapshot } = phone.openRun();
  const placeOf = (id: string) => run.results.findIndex(({ testPointId }) => testPointId === id);
  return placedApart(run, snapshot).map(({ shotIds, here, there }) => [
    shotIds.length,
    placeOf(here),
    placeOf(there),
  ]);
};

/**
 * One row for each test point, in the form that `counts` gives: shots fired, then shots listed.
 */
const IN_THE_LAST = [
  [0, 0],
  [0, 0],
  [5, 5],
];
const IN_THE_FIRST = [
  [5, 5],
  [0, 0],
  [0, 0],
];

// Each row has a title, what `here` does before the first `settle`, and how a phone then puts the
// shots at a test point. A file needs no preparation, as each phone reads it for itself. Typed
// shots must exist on both phones first, so that both move the same ids.
test.each<[string, (phone: OwnerPhone) => Promise<void>, (phone: OwnerPhone, to: number) => Promise<void>]>([
  ['rounds of one file', async () => {}, addRounds],
  [
    'typed shots, which stood at the wrong one,',
    (phone) => phone.type({}, { 1: '2701 2702 2703 2704 2705' }),
    async (phone, to) => {
      // The shots are looked up at the second test point, where they were typed. That works on
      // both phones because neither has heard of the other's move yet.
      const { results } = phone.openRun().run;
      const ids = results[1]!.shots.map(({ id }) => id);
      await phone.does.moveShots(ids, results[to]!.testPointId);
    },
  ],
])(
  '%s that two phones have put at different test points stand where they were put last, and their owner is asked',
  async (_, prepare, put) => {
    const { here, there, settle } = await openOwnerPair();
    await prepare(here);
    await settle();
    // With no `settle` between these two, each phone decides without knowing of the other. `here`
    // comes second, so index 2 has to win on both.
    await put(there, 0);
    await put(here, 2);
    expect(await settle()).toEqual(UNNOTICED);
    expect([counts(here), counts(there)]).toEqual([IN_THE_LAST, IN_THE_LAST]);
    expect([asked(here), asked(there)]).toEqual([[[5, 2, 0]], [[5, 2, 0]]]);

    const { run, snapshot } = there.openRun();
    const [apart] = placedApart(run, snapshot);
    // The answer is given on the phone whose choice had lost. Moving the shots to the place that
    // the question names must close it on both phones, not just on this one.
    await there.does.moveShots(apart!.shotIds, apart!.there);
    expect(await settle()).toEqual(UNNOTICED);
    expect([counts(here), counts(there)]).toEqual([IN_THE_FIRST, IN_THE_FIRST]);
    expect([asked(here), asked(there)]).toEqual([[], []]);
  },
);

test('whoever says that they stand right is asked no more', async () => {
  const { here, there, settle } = await openOwnerPair();
  await addRounds(there, 0);
  await addRounds(here, 2);
  await settle();
  const { run, snapshot } = here.openRun();
  // This answers the question without moving anything: the shots stay at the last test point, and
  // the other phone must drop its question too.
  await here.does.keepShots(placedApart(run, snapshot)[0]!.shotIds);
  await settle();
  expect([asked(here), asked(there)]).toEqual([[], []]);
  expect(counts(there)).toEqual(IN_THE_LAST);
});

const takeBackFile = async (phone: OwnerPhone) => {
  const shots = phone.openRun().run.results.flatMap((result) => result.shots);
  // Any one shot of the file will do, since its `sourceReference` names the whole import. There
  // must be such a shot in the run.
  const { sourceReference } = shots.find(({ source }) => source === 'chronograph_file')!;
  await phone.does.takeBackImport(sourceReference!);
};
const takeBackTyped = async (phone: OwnerPhone, which: number) => {
  const [first] = phone.openRun().run.results;
  // A move to `null` takes the shot back. Only typed shots are counted for `which`, so a round
  // from a file can't shift the index.
  await phone.does.moveShots([first!.shots.filter(({ source }) => source === 'manual')[which]!.id], null);
};

// The last column is shots fired and shots listed at the first test point, where one round of a
// file joins the typed shots. Five typed and one from the file are 6: minus the file and plus 2720
// leaves 6, while two different shots taken back leave 4. In the last row 7 was entered by hand,
// and stays 7 although only 2710, 2711 and 2720 are listed.
test.each<
  [
    string,
    Parameters<OwnerPhone['type']>,
    (phone: OwnerPhone) => unknown,
    (phone: OwnerPhone) => unknown,
    number[],
  ]
>([
  [
    'a file goes, and a velocity comes',
    [{}, { 0: '2710 2711 2712 2713 2714' }],
    takeBackFile,
    (phone) => phone.type({}, { 0: '2720' }),
    [6, 6],
  ],
  [
    'each takes back another one',
    [{}, { 0: '2710 2711 2712 2713 2714' }],
    (phone) => takeBackTyped(phone, 0),
    (phone) => takeBackTyped(phone, 1),
    [4, 4],
  ],
  [
    'a file goes where somebody has counted',
    [{ '0.actualShotsFired': '7' }, { 0: '2710 2711' }],
    takeBackFile,
    (phone) => phone.type({}, { 0: '2720' }),
    [7, 3],
  ],
])('shots fired are as many as both phones have left: %s', async (_, typed, onOne, onOther, expected) => {
  const { here, there, settle } = await openOwnerPair();
  await here.type(...typed);
  await addRounds(here, 0, 1);
  await settle();
  there.openRun();
  // Both edits are made before the phones meet again, so neither can take the other's change into
  // account.
  await onOther(there);
  await onOne(here);
  expect(await settle()).toEqual(UNNOTICED);
  expect([counts(here)[0], counts(there)[0]]).toEqual([expected, expected]);
});

test.each(['accept_remote', 'keep_local'] as const)(
  'what was taken back counts nowhere, also where phones contradict each other: %s',
  async (choice) => {
    // Each phone goes first once, so that the question comes up on either side.
    for (const isFirstHere of [true, false]) {
      const { here, there, settle } = await openOwnerPair();
      await addRounds(here, 0);
      await takeBackFile(here);
      // The same file comes in again after it was taken back. Its five rounds must count once,
      // neither as ten nor as none.
      await addRounds(here, 0);
      // Two different group sizes at one test point make the contradiction that has to be asked
      // about.
      await here.type({ '0.groupSizeMm': '9.1' });
      await there.type({ '0.groupSizeMm': '9' });
      await (isFirstHere ? here : there).synchronise(choice);
      const { asked, differences } = await settle(choice);
      expect(differences).toEqual([]);
      // The question comes up at the phone that synchronises second, and "here" in its text is
      // that phone. If `here` went first, `there` is asked, which has no shots of its own: "no
      // shots more here | 5 shots more there".
      expect(asked.filter((line) => /shot/i.test(line))).toEqual([
        `At 41 gr, kept either way: ${isFirstHere ? 'no shots more here | 5 shots more there' : '5 shots more here | no shots more there'}`,
      ]);
      expect([counts(here)[0], counts(there)[0]]).toEqual([
        [5, 5],
        [5, 5],
      ]);
    }
  },
);
