/*
 * Two phones each take back, move or judge shots before they hear of each other, and the outcome
 * must be the same on both. The danger is a shot that stands twice: if each phone removes the copy
 * that the other one keeps, adding up both edits would leave none. `standing` gives the first test
 * point as it counts, while `shotsWith` looks into the run as stored, where shots that were taken
 * back can still be found. The last test needs one phone only.
 */
import { expect, test } from 'vitest';
import { parseLabradarEntries } from '../../chronograph/labradar/parse-labradar';
import { reportFile } from '../../chronograph/testing/labradar-exports';
import { mistakenShots, runWithout } from '../model/evidence/taken-back';
import { reviewedSession, shareOut } from '../run-editor/chronograph-rounds';
import { typedTwice } from '../run-editor/typed-twice';
import { type OwnerPhone, openOwnerPair, UNNOTICED } from './testing/owner-pair';

/** The first test point as it counts. */
function firstPoint(phone: OwnerPhone) {
  const { run, snapshot } = phone.openRun();
  return runWithout(run, mistakenShots(snapshot.dispositions)).results[0]!;
}

/** The number of shots fired there, and each velocity. */
function standing(phone: OwnerPhone): number[] {
  const { actualShotsFired, shots } = firstPoint(phone);
  // The velocities are sorted because the phones may list the same shots in a different order.
  // `sort` compares them as text, which is the order of the numbers as long as all have four
  // digits. `map` has made a new list, so the run stays as it is.
  return [actualShotsFired, ...shots.map(({ velocityFps }) => velocityFps!).sort()];
}

/** The shots with this velocity, also those that were taken back. */
const shotsWith = (phone: OwnerPhone, fps: number) =>
  phone.openRun().run.results[0]!.shots.filter(({ velocityFps }) => velocityFps === fps);

/**
 * `which` counts among all shots of 2701, also those that were taken back. So index 1 still means
 * the second copy after the first is gone.
 */
const takeBack = (phone: OwnerPhone, which: number) =>
  phone.does.moveShots([shotsWith(phone, 2701)[which]!.id], null);

/**
 * This leaves the shot where it is and excludes its velocity as an entry error. For a doubled shot
 * that has to work out like taking it back.
 */
const callMistyped = (phone: OwnerPhone, which: number) =>
  phone.does.recordDisposition({
    targetType: 'shot_velocity',
    targetId: shotsWith(phone, 2701)[which]!.id,
    decision: 'exclude',
    reason: 'data_entry_error',
    note: '',
  });

test.each<[string, typeof takeBack, typeof takeBack]>([
  ['both take it back', takeBack, takeBack],
  ['one calls its velocity mistyped', takeBack, callMistyped],
])(
  'a shot that stands twice stays once where each of two phones keeps the other one of it: %s',
  async (_, byHere, byThere) => {
    const { here, there, settle, freshPhone } = await openOwnerPair();
    // Both phones type 2701 before they have met. After `settle` there are two shots with this
    // velocity, each under an id of its own.
    await here.type({}, { 0: '2701 2702' });
    await there.type({}, { 0: '2701' });
    await settle();
    // `here` removes the first copy and `there` the second, with no exchange between them. Both
    // edits simply added up would leave `[1, 2702]`, without any 2701.
    await byHere(here, 0);
    await byThere(there, 1);
    expect(await settle()).toEqual(UNNOTICED);
    const once = [2, 2701, 2702];
    // A phone that joins only now has to come to the same result from what is stored on the
    // server.
    expect([here, there, await freshPhone()].map(standing)).toEqual([once, once, once]);

    // Whoever knows that it stands there once takes it back for good.
    await there.does.moveShots(
      [firstPoint(there).shots.find(({ velocityFps }) => velocityFps === 2701)!.id],
      null,
    );
    // The single 2701 was taken back by someone who saw it standing alone. This time no copy may
    // return, so two shots fired become one.
    await settle();
    expect([here, there].map(standing)).toEqual([
      [1, 2702],
      [1, 2702],
    ]);
  },
);

test('so do shots that were typed, and came in a file, too', async () => {
  const { here, there, settle } = await openOwnerPair();
  await here.type({}, { 0: '2701 2702' });
  const importData = parseLabradarEntries([reportFile([[2701], [2702]])]);
  const place = here.openRun();
  const { testPointId } = place.run.results[0]!;
  const choices = Object.fromEntries(importData.shots.map((shot) => [shot.physicalRoundId, testPointId]));
  const { session, rounds } = shareOut(place, importData, { choices });
  await here.does.addRounds(reviewedSession(place.run, session, rounds));
  await settle();
  const shots = here.openRun().run.results[0]!.shots;
  const typed = shots.filter(({ source }) => source === 'manual').map(({ id }) => id);
  // The typed copies go here and the file's copies go there, before either phone hears of it. Each
  // velocity must be left once, whichever copy it is.
  await here.does.moveShots(typed, null);
  there.openRun();
  await there.does.takeBackImport(session.id);
  expect(await settle()).toEqual(UNNOTICED);
  const once = [2, 2701, 2702];
  expect([here, there].map(standing)).toEqual([once, once]);
});

test('two shots that were taken back at different test points, or moved away, are no doubles', async () => {
  const { here, there, settle } = await openOwnerPair();
  await here.type({}, { 0: '2701 2701 2702', 1: '2702' });
  await settle();
  // This is read before anything is moved, so `shots[0]` below is still the typed 2702 and not the
  // 2701 that joins it.
  const second = here.openRun().run.results[1]!;
  await here.does.moveShots([shotsWith(here, 2701)[0]!.id], second.testPointId);
  await takeBack(there, 1);
  await here.does.moveShots([second.shots[0]!.id], null);
  await there.does.moveShots([shotsWith(there, 2702)[0]!.id], null);
  expect(await settle()).toEqual(UNNOTICED);
  // Of the three shots at the first test point, one 2701 was moved away, and the other 2701 and
  // the 2702 were taken back. Equal velocities were also taken back or moved at the second test
  // point, but that is no reason to bring one back here.
  expect([here, there].map(standing)).toEqual([[0], [0]]);
});

test.each([
  ['fired twice', [2, 2701, 2701]],
  ['fired once', [1, 2701]],
])(
  'where phones answer differently whether a shot was fired once, the later answer counts: %s',
  async (last, counted) => {
    const { here, there, settle } = await openOwnerPair();
    await here.type({}, { 0: '2701' });
    await there.type({}, { 0: '2701' });
    await settle();
    // `again` holds the shots that seem to repeat others. Both answers below are about these same
    // ids: taking them back says fired once, keeping them says fired twice.
    const [double] = typedTwice(here.openRun().run, here.records().dispositions);
    const ids = double!.again.map(({ id }) => id);
    there.openRun();
    const answers = {
      'fired once': () => here.does.moveShots(ids, null),
      'fired twice': () => there.does.keepShots(ids),
    };
    // Sorting puts the answer named by `last` at the end. The comparison looks at one side only,
    // which is enough for two answers but would not order three.
    for (const answer of Object.keys(answers).sort((a) => (a === last ? 1 : -1))) {
      await answers[answer as keyof typeof answers]();
      // The pause keeps the two answers from falling into the same millisecond, so that one of
      // them is clearly the later.
      await new Promise((resolve) => setTimeout(resolve, 3));
    }
    expect(await settle()).toEqual(UNNOTICED);
    expect([here, there].map(standing)).toEqual([counted, counted]);
  },
);

test('a group that went with its shots is back once all of them are', async () => {
  const { here } = await openOwnerPair();
  await here.type({ '0.groupSizeMm': '14.2' }, { 0: '2701 2702' });
  const ids = here.openRun().run.results[0]!.shots.map(({ id }) => id);
  // With both shots gone, the group measured on them must no longer count either.
  await here.does.moveShots(ids, null);
  const groups = [firstPoint(here).groupSizeMm];
  for (const targetId of ids) {
    const back = { targetType: 'shot_all', decision: 'include', reason: 'other', note: '' } as const;
    // Including the whole shot again undoes its taking back. The group is noted after each one:
    // still `null` with one of the two shots back, and 14.2 only with both.
    await here.does.recordDisposition({ ...back, targetId });
    groups.push(firstPoint(here).groupSizeMm);
  }
  expect(groups).toEqual([null, null, 14.2]);
});
