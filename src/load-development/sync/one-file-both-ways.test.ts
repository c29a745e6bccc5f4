/*
 * Checks that a chronograph file counts each round once, whether it comes in as a range record by
 * `bringIn`, as a session by `shareSession`, or both. Each test opens its runs with `openRuns`,
 * brings a file in both ways and compares what `shotsOn` finds. Where a second phone takes part,
 * `settle` has to run before that phone can know what the first one did.
 */
import { expect, test } from 'vitest';
import { parseLabradarEntries } from '../../chronograph/labradar/parse-labradar';
import { sessionFacts } from '../../chronograph/session-facts';
import { parseGarminShotViewCsv } from '../../chronograph/shotview/parse-shotview';
import { reportFile } from '../../chronograph/testing/labradar-exports';
import type { ChronographSession } from '../../records/velocity/chronograph-session';
import { sha256Text, utf8Bytes } from '../../shared/sha256';
import { createBuiltInDevelopmentIntakeProposal } from '../intake/range-file';
import { reviewDevelopmentIntakeRow } from '../intake/review';
import { runWithout, takenBackShots } from '../model/evidence/taken-back';
import type { ControlledIntake } from '../model/records/intake-types';
import { ladder } from '../model/testing/plan-fixture';
import { roundIdOf } from '../run-editor/chronograph-import';
import { reviewedSession, shareOut } from '../run-editor/chronograph-rounds';
import { countedTwice } from '../run-editor/counted-twice';
import { measuredSession } from '../run-editor/measured-sessions';
import { type OwnerPhone, openOwnerPair, UNNOTICED } from './testing/owner-pair';

interface Exported {
  velocities?: readonly number[];
  hour?: string;
  day?: string;
}

/**
 * The index is the last digit of the minute, so the third round is fired at 10:12:08 and at most
 * ten velocities make valid times. Another hour or day gives equally fast rounds that are not the
 * same ones.
 */
const fileOf = ({
  velocities = [2666.5, 2669.1, 2663.8, 2671.2, 2664.9],
  hour = '10',
  day = '01',
}: Exported = {}) =>
  [
    '#,Speed (FPS),Time,Clean Bore,Cold Bore',
    ...velocities.map((fps, i) => `${i + 1},${fps},${hour}:1${i}:08`),
    `DATE,"Jan ${day}, 2027 10:12"`,
  ].join('\n');

/** A ladder and a confirmation of one test point, each with a run. */
async function openRuns() {
  const confirmation = { ...ladder(['41.5']), id: 'step-2', order: 1, name: 'Confirmation' };
  const pair = await openOwnerPair({ moreSteps: [confirmation] });
  await pair.here.does.createRun(pair.here.openPlan().revision.steps[1]!.id);
  expect(await pair.settle()).toEqual(UNNOTICED);
  return pair;
}

/**
 * Tells the runs apart by their number of test points: 1 finds the confirmation, 3 the ladder. It
 * reads the records anew on each call, so call it again after a change.
 */
const openRun = (phone: OwnerPhone, points: number) =>
  phone.openRun(phone.records().runs.find(({ results }) => results.length === points));

/** As a range record of the confirmation. */
async function bringIn(phone: OwnerPhone, text = fileOf(), kept: Partial<ControlledIntake> = {}) {
  const { run } = openRun(phone, 1);
  const bytes = utf8Bytes(text);
  // Size, hash and bytes all come from the one text, so they agree with each other.
  const source = {
    ...{ uri: 'file:///picked', fileName: 'a.csv', mimeType: 'text/csv' },
    ...{ byteLength: bytes.length, sha256: sha256Text(text), bytes },
  };
  const read = createBuiltInDevelopmentIntakeProposal({ run, source });
  // `kept` is spread last, so a test can override a field of the reviewed intake, such as
  // `measured`.
  await phone.does.applyIntake({
    ...reviewDevelopmentIntakeRow(read, read.rows[0]!.id, 'approved'),
    ...kept,
  });
}

/** As a session of the chronograph, to the run with so many test points. */
async function shareSession(phone: OwnerPhone, text = fileOf(), points = 1, sighters = 0) {
  const file = { fileName: 'a.csv', text };
  const place = openRun(phone, points);
  // A LabRadar report contains "Shot ID" and the text from `fileOf` doesn't, which picks the
  // parser.
  const parsed = text.includes('Shot ID')
    ? { labradarImport: parseLabradarEntries([file]) }
    : { garminShotViewImport: parseGarminShotViewCsv(file) };
  const session = { facts: sessionFacts([file]), ...parsed };
  const data = measuredSession(session as unknown as ChronographSession)!;
  const [only, ...others] = place.run.results;
  // With a single test point each round is assigned to it by choice, except the first `sighters`,
  // which get null and stay out: 1 of 5 leaves 4. With several test points no choice is made, and
  // `shareOut` spreads the rounds in ascending order.
  const choices =
    others.length > 0
      ? {}
      : Object.fromEntries(
          data.shots.map((shot, i) => [roundIdOf(shot), i < sighters ? null : only!.testPointId]),
        );
  const shared = shareOut(place, data, { order: 'ascending', choices });
  await phone.does.addRounds(reviewedSession(place.run, shared.session, shared.rounds));
  return shared;
}

/**
 * Gathers the velocities from all runs, without the shots that were taken back. A round that
 * stands in two runs shows up twice, which is how the counts below reveal a duplicate.
 */
const shotsOn = (phone: OwnerPhone) => {
  const { runs, dispositions } = phone.records();
  return runs
    .flatMap((run) => runWithout(run, takenBackShots(dispositions)).results)
    .flatMap(({ shots }) => shots.map(({ velocityFps }) => velocityFps));
};

const WAYS = { bringIn, shareSession };

test.each([
  ['bringIn', 'shareSession'],
  ['shareSession', 'bringIn'],
] as const)('a round that came in by %s is known to %s, on each phone', async (first, second) => {
  const { here, there, settle, freshPhone } = await openRuns();
  await WAYS[first](here);
  await WAYS[second](here);
  expect(shotsOn(here)).toHaveLength(5);
  // Has to come before the loop: the other phones need these rounds in their records to recognise
  // the file.
  expect(await settle()).toEqual(UNNOTICED);
  for (const phone of [there, await freshPhone()]) {
    await WAYS[second](phone);
    expect(shotsOn(phone)).toHaveLength(5);
  }
  // The chronograph was read once more after two other shots.
  const velocities = [2666.5, 2669.1, 2663.8, 2671.2, 2664.9, 2668, 2670];
  // The first five rounds have the same speeds and times as before, so only the last two are new.
  await WAYS[second](there, fileOf({ velocities }));
  expect(shotsOn(there).sort()).toEqual([...velocities].sort());
  // Just as fast, and fired an hour later.
  await WAYS[second](there, fileOf({ hour: '11' }));
  // The 7 from before and 5 new ones: equal speeds at another hour are other rounds.
  expect(shotsOn(there)).toHaveLength(12);
});

test('an earlier release has kept only the day of a range record’s rounds', async () => {
  const { here } = await openRuns();
  // Without `measured` the times of the rounds are gone, and the day has to do for recognising
  // them.
  await bringIn(here, fileOf(), { measured: undefined });
  await shareSession(here);
  expect(shotsOn(here)).toHaveLength(5);
  // The same speeds on the next day are other rounds, so 5 more come in.
  await shareSession(here, fileOf({ day: '02' }));
  expect(shotsOn(here)).toHaveLength(10);
});

test('where two phones have brought a file in by different ways, the owner is asked, and each round counts once', async () => {
  const { here, there, settle } = await openRuns();
  await bringIn(here);
  // Nothing was settled in between, so this phone can't know the file yet and takes all five
  // rounds again.
  await shareSession(there);
  expect(await settle()).toEqual(UNNOTICED);
  for (const phone of [here, there]) {
    const { run, snapshot } = openRun(phone, 1);
    expect(countedTwice(run, snapshot).map(({ again }) => again.length)).toEqual([5]);
  }
  const { run, snapshot } = openRun(here, 1);
  // Done on one phone only; the other learns of it through the next `settle`.
  await here.does.moveShots(
    countedTwice(run, snapshot).flatMap(({ again }) => again.map(({ id }) => id)),
    null,
  );
  expect(await settle()).toEqual(UNNOTICED);
  for (const phone of [here, there]) {
    expect(shotsOn(phone)).toHaveLength(5);
    // The number of shots fired has to drop too, not just the list of shots.
    expect(openRun(phone, 1).run.results[0]!.actualShotsFired).toBe(5);
  }
});

test('what was moved or left out in one run comes into no other one as a range record', async () => {
  const { here } = await openRuns();
  // The run is read after the session was shared, so it already holds the new shots.
  const { rounds, run } = { ...(await shareSession(here, fileOf(), 3)), run: openRun(here, 3).run };
  expect(shotsOn(here)).toHaveLength(5);
  const [, second, third] = run.results[0]!.shots;
  await here.does.moveShots([second!.id], run.results[2]!.testPointId);
  const leftOut = { targetType: 'shot_velocity', targetId: third!.id, decision: 'exclude' } as const;
  await here.does.recordDisposition({ ...leftOut, reason: 'other', note: '' });
  await bringIn(here);
  // Neither the moved round nor the excluded one has left the ladder's run, so none of the five
  // comes into the confirmation.
  expect(shotsOn(here)).toHaveLength(5);
  expect(rounds).toHaveLength(5);

  // `bringIn` opened the confirmation's run, and `moveShots` isn't told which run it works on, so
  // the ladder's is opened again first.
  openRun(here, 3);
  await here.does.moveShots([third!.id], null);
  await bringIn(here);
  // Once taken out of the ladder's run, the round may come into the confirmation: 4 and 1 make
  // five again.
  expect(shotsOn(here)).toHaveLength(5);
});

test('a round that was left out of a run, such as a sighter, isn’t brought into it by the other way', async () => {
  const { here } = await openRuns();
  await shareSession(here, fileOf(), 1, 1);
  expect(shotsOn(here)).toHaveLength(4);
  // The file offers all five rounds, but the sighter was left out of this very run and stays out.
  await bringIn(here);
  expect(shotsOn(here)).toHaveLength(4);
});

test.each([
  ['bringIn', 'shareSession'],
  ['shareSession', 'bringIn'],
] as const)('the same goes for a LabRadar: first %s, then %s', async (first, second) => {
  const { here } = await openRuns();
  const { text } = reportFile([[2701], [2704], [2699]]);
  await WAYS[first](here, text);
  expect(shotsOn(here)).toHaveLength(3);
  await WAYS[second](here, text);
  expect(shotsOn(here)).toHaveLength(3);
});
