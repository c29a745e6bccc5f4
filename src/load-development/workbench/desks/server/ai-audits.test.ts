/*
 * Checks the desk that has the server report on an analysis, with a real app core and its database
 * behind it. The helper writes the plan, run and analysis straight into the repository, refreshes
 * the workbench and opens the analysis, so that each test starts where an owner could ask. One
 * test then blocks the database and the other changes the results, and both count the requests
 * that left the phone.
 */
import { expect, onTestFinished, test, vi } from 'vitest';
import { connectedApp } from '../../../../account/testing/connected-app';
import { runDevelopmentAnalysis } from '../../../model/analysis/run-analysis';
import { createDevelopmentSafetyAcknowledgement } from '../../../model/plans/safety-notice';
import { createRun, projectile, rifle } from '../../../model/testing/plan-fixture';
import { group } from '../../../model/testing/shot-step';
import { createReadyBundle } from '../../../store/testing/ready-plan';
import { type Places, requirePlace } from '../../place';
import { analysisRoute } from '../../route/route';
import { openedBench } from '../../testing/opened-bench';

/** The app of an owner who has shot a ladder once, with its analysis open. */
async function analysed() {
  const app = await connectedApp();
  vi.spyOn(console, 'warn').mockImplementation(() => {});
  const bench = await openedBench(app.core);
  const { workbench, sync } = bench;
  onTestFinished(async () => {
    // With the connection gone a running synchronisation can end, and waiting for that keeps its
    // work from reaching past the test.
    app.connection.isLost = true;
    await vi.waitUntil(() => !sync.getState().isBusy);
  });
  await workbench.do.openWorkspace(rifle, projectile);
  // Waits for the scope because the desk refuses a profile without one. The callback returns the
  // profile itself, which `waitUntil` hands on as its result.
  const profile = await vi.waitUntil(() => {
    const [only] = workbench.getState().snapshot.profiles;
    return only?.canonicalScope && only;
  });
  const repository = workbench.repository();
  const acknowledgement = createDevelopmentSafetyAcknowledgement({ profile });
  await repository.saveSafetyAcknowledgement(acknowledgement);
  const bundle = createReadyBundle(profile, acknowledgement);
  await repository.savePlanBundle(bundle);
  const { revision } = bundle;
  const planned = createRun({ revision, acknowledgement });
  const run = { ...planned, results: planned.results.map((result) => ({ ...result, ...group(8) })) };
  await repository.saveRun(run);
  await repository.saveAnalysis(runDevelopmentAnalysis({ revision, stepId: run.stepId, runs: [run] }));
  // The repository was written to directly, so the workbench shows none of it until it is
  // refreshed.
  await workbench.refresh();
  workbench.goTo({ ...analysisRoute(revision, run.stepId), view: 'audit' });
  // A function rather than a value: after a refresh the place must be built from the new snapshot.
  const place = (): Places['analysis'] => requirePlace('analysis', workbench.place());
  const asked = () => app.connection.requests.filter(({ address }) => address.endsWith('/ai-audits')).length;
  return { ...app, ...bench, run, place, asked };
}

test('a report that could not be saved isn’t asked for twice, and stays once it is', async () => {
  const { core, workbench, aiAudits, place, asked, restart } = await analysed();
  const database = core.storage.database();
  // Makes each insert of an audit fail, so the server has answered but its report can't be kept.
  database.exec(`CREATE TRIGGER full BEFORE INSERT ON ld_ai_audits
    BEGIN SELECT RAISE(ABORT, 'database or disk is full'); END`);
  // Doesn't reject: `generate` catches the error and puts it into `failure`.
  await aiAudits.generate(place());
  expect(aiAudits.getState()).toMatchObject({
    doing: null,
    failure: expect.stringContaining('storage is full'),
  });
  database.exec('DROP TRIGGER full');
  await aiAudits.generate(place());
  expect(aiAudits.getState().failure).toBe('');
  // Still 1 after two tries: the desk noted the audit's id before saving, and the second try went
  // on from that.
  expect(asked()).toBe(1);
  const { audits } = workbench.getState().snapshot;
  expect(audits).toMatchObject([{ analysisRunId: place().analysis.id, status: 'complete' }]);

  const next = await openedBench(await restart());
  expect(next.workbench.getState().snapshot.audits).toEqual(audits);
});

test('an analysis that results have overtaken isn’t asked about', async () => {
  const { workbench, aiAudits, place, asked, run } = await analysed();
  // The same results by id, but with another group than the 8 that was analysed.
  const results = run.results.map((result) => ({ ...result, ...group(9) }));
  await workbench.repository().saveRun({ ...run, results });
  await workbench.refresh();
  await aiAudits.generate(place());
  expect(aiAudits.getState().failure).toContain('Regenerate deterministic analysis');
  // The desk checks the analysis before it synchronises, so a stale one fails before a request is
  // made.
  expect(asked()).toBe(0);
});
