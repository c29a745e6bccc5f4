import { expect, test } from 'vitest';
import { parseGarminShotViewCsv } from '../../chronograph/shotview/parse-shotview';
import type { ChronographSession } from '../../records/chronograph-session';
import { createReadyPlan, createRun, ladder } from '../model/testing/plan-fixture';
import { applyDevelopmentChronographImport, sessionMark } from './chronograph-import';
import { reviewedSession, shareOut } from './chronograph-rounds';
import { measuredSession } from './measured-sessions';

const SESSION = { id: 'session-1', loadId: 'load-1', source: 'garmin' } as ChronographSession;

test('a Garmin session is shared out like any other, and known again by its times or its file', () => {
  const csv = (time: string) =>
    ['#,Speed (FPS),Time', ...[2701, 2702, 2741, 2742].map((fps, i) => `${i + 1},${fps},${time}`)].join('\n');
  const plan = createReadyPlan([ladder(['41', '42'], { firingOrder: 'ascending' })]);
  const run = createRun(plan);
  const snapshot = { evidence: [], runs: [run], dispositions: [], developmentBatches: [] };
  const sessionOf = (time: string, firedOn = '') =>
    measuredSession({
      ...SESSION,
      facts: { firedOn, bulletWeightGrains: null },
      garminShotViewImport: parseGarminShotViewCsv({ fileName: 'a.csv', text: csv(time) }),
    })!;
  const garmin = sessionOf('10:02:11', 'May 01, 2026');
  const [low, high] = run.results.map(({ testPointId }) => testPointId);
  const { session, rounds } = shareOut({ run, step: null, snapshot }, garmin, {
    choices: { 'round-1': low!, 'round-2': low!, 'round-3': high!, 'round-4': high! },
  });
  expect(session.source).toBe('garmin');
  const applied = applyDevelopmentChronographImport(run, reviewedSession(run, session, rounds));
  expect(applied.results.map(({ shots }) => shots.map(({ velocityFps }) => velocityFps))).toEqual([
    [2701, 2702],
    [2741, 2742],
  ]);
  expect(sessionMark(sessionOf('10:02:11', 'May 01, 2026'))).toBe(sessionMark(garmin));
  expect(sessionMark(sessionOf('', ''))).not.toBe(sessionMark(sessionOf(' ', '')));
  expect(measuredSession(SESSION)).toBeNull();
});
