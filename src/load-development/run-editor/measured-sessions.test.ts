/*
 * Checks the way from a chronograph's file to the shots of a run. Text in the form of an export is
 * parsed, `measuredSession` turns it into rounds with marks for misread and left out ones, and
 * `shareOut` gives them test points. `reviewedSession` makes of that the payload which
 * `applyDevelopmentChronographImport` writes into the run. Some tests stop halfway and look at the
 * rounds themselves. The Garmin tests build on one bare session and add just the fields that
 * matter to them, while the LabRadar one needs no run.
 */
import { expect, test } from 'vitest';
import { parseLabradarEntries } from '../../chronograph/labradar/parse-labradar';
import { labradarAnalysis } from '../../chronograph/session-analysis';
import { parseGarminShotViewCsv } from '../../chronograph/shotview/parse-shotview';
import { reportFile } from '../../chronograph/testing/labradar-exports';
import type { ChronographSession } from '../../records/velocity/chronograph-session';
import type { EvidenceEnvelope } from '../model/records/evidence-types';
import type { DevelopmentRun } from '../model/records/run-types';
import { createReadyPlan, createRun, ladder } from '../model/testing/plan-fixture';
import { applyDevelopmentChronographImport } from './chronograph-import';
import { reviewedSession, shareOut } from './chronograph-rounds';
import { measuredSession } from './measured-sessions';
import { shownShotTime } from './run-times';
import { leftOutInSession } from './said-of-shots';

const SESSION = { id: 'session-1', loadId: 'load-1', source: 'garmin' } as ChronographSession;
/**
 * Two rounds for each charge, with a gap of some 39 fps between the pairs, so that a velocity
 * alone tells which charge a round had.
 */
const SPEEDS = [2701.2, 2702.4, 2741.6, 2742.8];

interface Exported {
  unit?: 'FPS' | 'MPS';
  /** The place of the first round in the file. */
  from?: number;
  isTimed?: boolean;
  note?: string;
}

/**
 * Rows are numbered from 1 wherever the part begins, but a round keeps its own time: with `from`
 * at 2, the first row is `1,2741.6,10:02:12`. Thus the number can't tell that two files hold the
 * same round, and the time can.
 */
function exported({ unit = 'FPS', from = 0, isTimed = true, note = '' }: Exported = {}) {
  const rows = SPEEDS.slice(from).map((fps, i) => {
    // Rounding to a tenth loses a little, as in a real conversion: 2701.2 fps becomes 823.3 m/s,
    // which is about 2701.1 fps. A round that comes again therefore doesn't have quite the same
    // velocity.
    const speed = unit === 'FPS' ? fps : (fps * 0.3048).toFixed(1);
    return `${i + 1},${speed},${isTimed ? `10:02:1${from + i}` : ''}`;
  });
  const text = [`#,Speed (${unit}),Time`, ...rows, `SESSION NOTE,${note}`].join('\n');
  // Without a day and a time, `measuredSession` puts the beginning of the file's hash before each
  // round's id. The untimed case thus has other ids in its second file, and its rounds must be
  // known again by something else.
  return measuredSession({
    ...SESSION,
    facts: { firedOn: isTimed ? 'May 01, 2026' : '', bulletWeightGrains: null },
    garminShotViewImport: parseGarminShotViewCsv({ fileName: 'a.csv', text }),
  })!;
}

const plan = createReadyPlan([ladder(['41', '42'], { firingOrder: 'ascending' })]);
const velocitiesIn = ({ results }: DevelopmentRun) =>
  results.map(({ shots }) => shots.map(({ velocityFps }) => velocityFps));

interface Known {
  run?: DevelopmentRun;
  evidence: readonly EvidenceEnvelope[];
}

/** Adds to a run what is no shot yet, and gives it with the evidence of all files. */
function added(run: DevelopmentRun, file: ReturnType<typeof exported>, known: Known = { evidence: [] }) {
  // The run itself may be the known one, as when a second file is added to it. It must not stand
  // in the snapshot twice, so the other is added only where its id differs.
  const snapshot = {
    evidence: known.evidence,
    runs: [run, ...(known.run && known.run.id !== run.id ? [known.run] : [])],
    dispositions: [],
    developmentBatches: [],
  };
  const [low, high] = run.results.map(({ testPointId }) => testPointId);
  // Shared out twice: the ids of the rounds are needed before anything can be said of them, so the
  // first pass only yields those, and the second one is given the choices.
  const open = shareOut({ run, step: null, snapshot }, file);
  // 2720 lies between the pairs, at 2702.4 and 2741.6, and rounding in m/s moves no round across
  // it.
  const choices = Object.fromEntries(
    open.rounds.map(({ id, velocityFps }) => [id, velocityFps! < 2720 ? low! : high!]),
  );
  const { session, rounds } = shareOut({ run, step: null, snapshot }, file, { choices });
  const payload = reviewedSession(run, session, rounds);
  // The count of earlier envelopes serves as the time: the first gets `0`, the next `1`, so that
  // later evidence also sorts later.
  const evidence = {
    runId: run.id,
    kind: 'chronograph_import',
    createdAt: `${known.evidence.length}`,
    payload,
  };
  return {
    run: applyDevelopmentChronographImport(run, payload),
    evidence: [...known.evidence, evidence as unknown as EvidenceEnvelope],
  };
}

test.each<[string, Exported, Exported]>([
  ['in another unit', {}, { unit: 'MPS' }],
  ['with a note', {}, { note: 'Cold' }],
  ['in another unit, and without their times', { isTimed: false }, { unit: 'MPS', isTimed: false }],
  ['in part and numbered anew', {}, { from: 2 }],
  ['whole, after a part that was numbered anew', { from: 2 }, {}],
])('the rounds of a Garmin session count once, though they come again %s', (_, first, second) => {
  const run = createRun(plan);
  const once = added(run, exported(first));
  expect(velocitiesIn(once.run).flat()).toEqual(SPEEDS.slice(first.from));
  const twice = added(once.run, exported(second), once);
  expect(velocitiesIn(twice.run)).toEqual([SPEEDS.slice(0, 2), SPEEDS.slice(2)]);
  // Another run gets only what the first one hasn't taken. Where the first file began at its third
  // round, the whole one still has two to give; in the other cases nothing is left.
  const inOther = added(createRun(plan), exported(second), once);
  expect(velocitiesIn(inOther.run).flat()).toEqual(SPEEDS.slice(0, first.from ?? 0));
});

// `01-05-2026` may be 1 May or 5 January, both past when the session was saved, so no day is
// shown. `01-12-2026` was saved in June 2026, when 1 December was still to come: that leaves 12
// January.
test.each([
  ['May 01, 2026 10:12', '10:12:30 AM', '2026-05-01'],
  ['30.12.2026', '', '2026-12-30'],
  ['01-05-2026', '10:12:30', ''],
  // Nobody had saved a day that was still to come.
  ['01-12-2026', '10:12:30', '2026-01-12'],
  ['', '10:12:30', ''],
])('shots of a file with the date %j and the time %j were fired on %j', (firedOn, time, day) => {
  const text = ['#,Speed (FPS),Time', `1,2701.2,${time}`, `2,2702.4,${time}`].join('\n');
  const file = measuredSession({
    ...{
      ...SESSION,
      createdAt: firedOn === '01-12-2026' ? '2026-06-01T12:00:00.000Z' : '2027-01-03T12:00:00.000Z',
    },
    facts: { firedOn, bulletWeightGrains: null },
    garminShotViewImport: parseGarminShotViewCsv({ fileName: 'a.csv', text }),
  })!;
  expect(shownShotTime(added(createRun(plan), file).run)).toBe(day);
});

test('a session without its rounds can’t be shared out', () => {
  expect(measuredSession(SESSION)).toBeNull();
});

test('who shares rounds out sees which ones were misread, and what is written of them', () => {
  const speeds = [2701, 2704, 1402, 2703, 9000, 2706];
  const text = [
    '#,Speed (FPS),Shot Notes',
    ...speeds.map((fps, i) => `${i + 1},${fps},${i === 3 ? 'Double feed' : ''}`),
  ];
  const garminShotViewImport = parseGarminShotViewCsv({ fileName: 'a.csv', text: text.join('\n') });
  const file = measuredSession({ ...SESSION, garminShotViewImport })!;
  const run = createRun(plan);
  const snapshot = { evidence: [], runs: [run], dispositions: [], developmentBatches: [] };
  const shared = (leftOut?: Record<string, boolean>) =>
    shareOut({ run, step: null, snapshot }, file, { order: 'ascending', leftOut });
  const { rounds } = shared();
  expect(rounds.map(({ isMisread, remark }) => remark || isMisread)).toEqual([
    ...[false, false, true],
    ...['Double feed', true, false],
  ]);
  // No bullet flies at 9000 fps, so that velocity is dropped, though the round stays.
  expect(rounds.map(({ velocityFps }) => velocityFps)[4]).toBeNull();

  const reviewed = shared({ [rounds[2]!.id]: true });
  const payload = reviewedSession(run, reviewed.session, reviewed.rounds);
  const applied = applyDevelopmentChronographImport(run, payload);
  // All six rounds were fired, whatever their velocities are worth: five fill the first charge and
  // one begins the second. Only the 1402 needs a decision, since the 9000 has left no velocity to
  // exclude.
  expect(applied.results.map(({ actualShotsFired }) => actualShotsFired)).toEqual([5, 1]);
  expect(leftOutInSession(run, applied, payload, run.createdAt)).toMatchObject([
    { decision: 'exclude', reason: 'chronograph_error' },
  ]);
});

// `leftOut` is the place of the round that the session does without; `choices` leads from a place
// to the index of a charge, or to null for none. In `places`, each round is the number of its
// charge, `-` if rejected, or `?` if it has no place. Each charge has five rounds: of 11 shots,
// the ten others are just what was loaded, so the one left out is a sighter. Of 10 shots, nine
// others are not, and it stays.
test.each<[string, shots: number, leftOut: number, choices: Record<number, number | null>, places: string]>([
  ['a sighter that was left out is of no charge', 11, 0, {}, '-1111122222'],
  ['a misread round keeps its place', 10, 2, {}, '1111122222'],
  ['one that was left out between the charges is the one too many', 11, 5, {}, '11111-22222'],
  ['of a single charge, too', 6, 0, { 1: 0 }, '-11111'],
  ['its owner can put it at a charge all the same', 11, 0, { 0: 0 }, '1111122222?'],
  ['once another one is named as too many, it was fired', 11, 2, { 0: null }, '-1111122222'],
])('%s', (_, shots, leftOut, choices, places) => {
  const speeds = Array.from({ length: shots }, (_, i) => 2700 + i);
  const text = ['#,Speed (FPS)', ...speeds.map((fps, i) => `${i + 1},${fps}`)].join('\n');
  const garminShotViewImport = parseGarminShotViewCsv({ fileName: 'a.csv', text });
  // The velocities all differ, so the missing one points to a single place.
  const acceptedVelocitiesFps = speeds.toSpliced(leftOut, 1);
  const file = measuredSession({ ...SESSION, acceptedVelocitiesFps, garminShotViewImport })!;
  const run = createRun(plan);
  const idOf = (place: number) => file.shots[place]!.physicalRoundId!;
  const said = Object.entries(choices).map(([place, at]) => [
    idOf(Number(place)),
    at === null ? null : run.results[at]!.testPointId,
  ]);
  const known = { evidence: [], runs: [run], dispositions: [], developmentBatches: [] };
  const { rounds } = shareOut({ run, step: { firingOrder: 'ascending' }, snapshot: known }, file, {
    choices: Object.fromEntries(said),
  });
  // A point that isn't found gives 0, which the caller shows as `?`.
  const placeOf = (testPointId: string | null) =>
    run.results.findIndex((result) => result.testPointId === testPointId) + 1;
  expect(
    rounds
      .map(({ testPointId, review }) => (review === 'rejected' ? '-' : placeOf(testPointId) || '?'))
      .join(''),
  ).toBe(places);
});

test('a round that was left out of its session is no velocity of a run either', () => {
  const text = ['#,Speed (FPS)', ...SPEEDS.map((fps, i) => `${i + 1},${fps}`)].join('\n');
  const garminShotViewImport = parseGarminShotViewCsv({ fileName: 'a.csv', text });
  const leftOut = (acceptedVelocitiesFps?: number[]) => {
    const file = measuredSession({ ...SESSION, acceptedVelocitiesFps, garminShotViewImport })!;
    const run = createRun(plan);
    const snapshot = { evidence: [], runs: [run], dispositions: [], developmentBatches: [] };
    const { session, rounds } = shareOut({ run, step: null, snapshot }, file, { order: 'ascending' });
    const reviewed = reviewedSession(run, session, rounds);
    const applied = applyDevelopmentChronographImport(run, reviewed);
    const said = leftOutInSession(run, applied, reviewed, run.createdAt);
    const shots = applied.results.flatMap((result) => result.shots);
    // The round is still among the shots of the run; a decision beside it excludes it, and its
    // target leads back to the velocity.
    return said.map(({ targetId }) => shots.find(({ id }) => id === targetId)?.velocityFps);
  };
  expect(leftOut(SPEEDS.filter((fps) => fps !== 2702.4))).toEqual([2702.4]);
  // Older sessions don't say which rounds count.
  expect(leftOut()).toEqual([]);
});

test('what only the figures of a LabRadar do without counts as a shot, and is shown as perhaps misread', () => {
  const speeds = [2671, 2668, 2677, 2674, 2667, 2681, 2769, 2673, 2676, 2670];
  const labradarImport = parseLabradarEntries([reportFile(speeds.map((fps) => [fps]))]);
  const { acceptedVelocitiesFps } = labradarAnalysis(labradarImport);
  expect(acceptedVelocitiesFps).not.toContain(2769);
  const shotsWith = (counting: number[]) => {
    const session = { ...SESSION, source: 'labradar', labradarImport, acceptedVelocitiesFps: counting };
    return measuredSession(session as unknown as ChronographSession)!.shots;
  };
  // The LabRadar's own figures drop 2769, but nobody left it out: it is marked as misread only.
  expect(shotsWith(acceptedVelocitiesFps)[6]).toMatchObject({ v0Fps: 2769, isMisread: true });
  // Here the owner has left out the first round too. That one alone is marked, and 2769 still
  // isn't.
  const leftOut = shotsWith(acceptedVelocitiesFps.slice(1)).map(({ isLeftOut = false }) => isLeftOut);
  expect(leftOut).toEqual(speeds.map((_, place) => place === 0));
});
