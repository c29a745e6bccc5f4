import { expect, test } from 'vitest';
import { parseLabradarEntries } from '../../chronograph/labradar/parse-labradar';
import { reportFile } from '../../chronograph/testing/labradar-exports';
import { updateDevelopmentPointResult } from '../model/runs/runs';
import { createReadyPlan, createRun } from '../model/testing/plan-fixture';
import { typedShot } from '../model/testing/shot-fixture';
import {
  applyDevelopmentChronographImport,
  createDevelopmentChronographImport,
  type DevelopmentChronographImport,
  reviewDevelopmentChronographMapping,
} from './chronograph-import';

const run = createRun(createReadyPlan());
const importData = parseLabradarEntries([reportFile([[2700], [null], [2710], [2720]])]);
const session = createDevelopmentChronographImport({ run, importData });
const rounds = session.mappings.map(({ physicalRoundId }) => physicalRoundId);
const pointIds = run.results.map(({ testPointId }) => testPointId);

const assign = (to: DevelopmentChronographImport, round: number, point: number | null) =>
  reviewDevelopmentChronographMapping(
    to,
    rounds[round]!,
    point === null ? null : pointIds[point]!,
    'confirmed',
    pointIds,
    ' Clean ',
  );

const shotsIn = ({ results }: typeof run) =>
  results.map(({ shots }) => shots.map(({ shotNumber, velocityFps }) => [shotNumber, velocityFps]));

test('confirmed rounds become shots of their point, each once in the whole run', () => {
  const reviewed = [0, 1, 2].reduce((now, round) => assign(now, round, 0), assign(session, 3, null));
  const applied = applyDevelopmentChronographImport(run, reviewed);
  // The second round had no velocity, and keeps its place.
  expect(shotsIn(applied)).toEqual([
    [
      [1, 2700],
      [3, 2710],
    ],
    [],
    [],
  ]);
  expect(applied.results[0]).toMatchObject({
    actualShotsFired: 3,
    shots: [{ notes: 'Clean', firedAt: null }, {}],
  });
  expect(applyDevelopmentChronographImport(applied, reviewed)).toBe(applied);

  const moved = assign(reviewed, 0, 1);
  expect(shotsIn(applyDevelopmentChronographImport(applied, moved))).toEqual(shotsIn(applied));
});

test('rounds count beside the shots that were typed, though both are numbered from 1', () => {
  const typed = updateDevelopmentPointResult(run, pointIds[0]!, {
    shots: [typedShot(1, 2690), typedShot(2, 2695)],
    actualShotsFired: 2,
  });
  const reviewed = assign(assign(session, 0, 0), 2, 0);
  const applied = applyDevelopmentChronographImport(typed, reviewed);
  expect(shotsIn(applied)[0]).toEqual([
    [1, 2690],
    [2, 2695],
    [1, 2700],
    [2, 2710],
  ]);
  expect(applied.results[0]?.actualShotsFired).toBe(4);
  expect(applyDevelopmentChronographImport(applied, reviewed)).toBe(applied);
});

test('a session belongs to one run, and is read once', () => {
  const other = createRun(createReadyPlan());
  expect(() => applyDevelopmentChronographImport(other, session)).toThrow('scope integrity');
  const priorSourceSetHashes = [session.sourceSetSha256];
  expect(() => createDevelopmentChronographImport({ run, importData, priorSourceSetHashes })).toThrow(
    'already imported',
  );
  expect(() =>
    reviewDevelopmentChronographMapping(session, rounds[0]!, 'elsewhere', 'confirmed', pointIds),
  ).toThrow('outside the frozen run');
  expect(() => reviewDevelopmentChronographMapping(session, 'no round', null, 'rejected', [])).toThrow(
    'not found',
  );
});
