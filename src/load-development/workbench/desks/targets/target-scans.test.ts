/*
 * Tests the way from a wish for a scan to the opened plan, with scans on a real workbench and with
 * the lookup called directly. openScans records one pack of targets and returns the code of its
 * second target. Tests change `at` to play pending edits or a lost connection, and take each alert
 * out of `said` as they expect it, so an empty list at the end means that nothing else was said.
 */
import { expect, test, vi } from 'vitest';
import { memorySecureStore } from '../../../../testing/test-platform';
import { createDevelopmentTargetPack } from '../../../documents/targets/pack';
import type { LoadDevelopmentSnapshot } from '../../../model/records/snapshot';
import { createRun } from '../../../model/testing/plan-fixture';
import { ACCOUNT } from '../../../store/testing/account';
import { openPlannedStore } from '../../../store/testing/open-store';
import { planRoute, SCOPE_ROUTE } from '../../route/route';
import { createWorkbench } from '../../workbench';
import { lookupLinkedTargetQr, resolveLinkedTargetQrNavigation } from './linked-target-lookup';
import { nextLinkedTargetQrScanRequest, shouldConsumeLinkedTargetQrScanRequest } from './scan-requests';
import { createTargetScans } from './target-scans';

/** A phone that printed the targets of a run, while the owner is elsewhere. */
async function openScans(fetchServerSnapshot?: () => Promise<LoadDevelopmentSnapshot>) {
  const { database, repository, ...plan } = await openPlannedStore();
  const run = createRun(plan);
  await repository.saveRun(run);
  const workbench = createWorkbench({ ownerUserId: ACCOUNT, database, secureStore: memorySecureStore() });
  const said: string[] = [];
  // The scans read this object through functions at each call, so a test can change it after they
  // were created.
  const at = { isPending: false, isOnline: false };
  const scans = createTargetScans({
    workbench,
    isPending: () => at.isPending,
    isOnline: () => at.isOnline,
    fetchServerSnapshot,
    alert: (...texts) => said.push(texts.join(': ')),
  });
  // Subscribed before the workbench opens, because its opening is what lets the waiting wish be
  // met.
  workbench.subscribe(scans.follow);
  scans.ask();
  // The wish has been made, but there are no records yet to look a code up in.
  expect(scans.getState().isScanning).toBe(false);
  await workbench.open();
  const pack = createDevelopmentTargetPack({ ...plan, run, density: 4 });
  const file = { uri: 'file:///targets.pdf', fileName: 'targets.pdf', sha256: 'ab'.repeat(32) };
  const metadata = { printBatchId: pack.printBatchId };
  await workbench.do.recordArtifact({
    ...file,
    ...plan,
    run,
    kind: 'target_pdf',
    metadata,
    manifest: { ...pack },
  });
  const { snapshot } = workbench.getState();
  // The second target is taken, so a lookup that only knew the first of a pack would fail.
  return { workbench, scans, said, at, plan, run, snapshot, code: pack.printInstances[1]!.qrPayload };
}

test('a scanned target opens its plan, and a wish from the menu waits for the records', async () => {
  const { workbench, scans, said, at, plan, code } = await openScans();
  expect(scans.getState().isScanning).toBe(true);
  // With changes pending, the scan must leave the route as it is.
  at.isPending = true;
  await scans.openLinkedTargetQr(code);
  expect(said.pop()).toContain('Keep your changes');
  expect(workbench.getState().route).toEqual(SCOPE_ROUTE);

  at.isPending = false;
  scans.ask();
  expect(scans.getState().isScanning).toBe(true);
  // The space and the line break are trimmed before the code is compared.
  await scans.openLinkedTargetQr(` ${code}\n`);
  expect(said.pop()).toContain('Linked target opened');
  expect(workbench.getState().route).toEqual(planRoute(plan.revision));
  expect(scans.getState().isScanning).toBe(false);

  // Codes are compared with their case, so the lower-case one is unknown and, offline, ends there.
  // The two codes of other sheets are refused before the connection matters. The last is unknown
  // too, but online, and fails because openScans was given no way to fetch from the server.
  for (const [payload, isOnline, message] of [
    [' ', true, 'Scan a non-empty linked target QR.'],
    [code.toLowerCase(), false, 'not available locally while offline'],
    ['QNT1|0A1B2C3|4D5', true, 'This is a calibration sheet.'],
    ['QNR1|0A1B2C3|1', true, 'This is a reloading worksheet.'],
    ['https://example.com', true, 'Authenticated server lookup is unavailable.'],
  ] as const) {
    at.isOnline = isOnline;
    await scans.openLinkedTargetQr(payload);
    expect(said.pop()).toContain(message);
  }
});

test('a target counts only with all that it belongs to, and only once', async () => {
  const { snapshot, code, run } = await openScans();
  const statusOf = (change: Partial<LoadDevelopmentSnapshot>, account = ACCOUNT) =>
    resolveLinkedTargetQrNavigation({ ...snapshot, ...change }, account, code).status;
  expect(statusOf({})).toBe('resolved');
  expect(statusOf({}, 'friend')).toBe('unmatched');
  expect(statusOf({ revisions: [] })).toBe('unmatched');
  // The revision is still there, but without the run's step there is no plan to open.
  expect(statusOf({ revisions: snapshot.revisions.map((each) => ({ ...each, steps: [] })) })).toBe(
    'unmatched',
  );
  const [artifact] = snapshot.artifacts;
  // The code itself is untouched, so the artifact is still found by it; its changed manifest no
  // longer gives a binding.
  const changed = { ...artifact!, manifest: { ...artifact!.manifest, planLabel: 'Another plan' } };
  expect(statusOf({ artifacts: [changed] })).toBe('unmatched');

  // The same run twice gives two bindings for one code. That is ambiguous and ends the lookup
  // before the server is asked, although the phone is online.
  const twice = { ...snapshot, runs: [run, run] };
  const fetched = vi.fn();
  expect(await lookupLinkedTargetQr(twice, ACCOUNT, code, true, fetched)).toMatchObject({
    status: 'ambiguous',
  });
  expect(fetched).not.toHaveBeenCalled();
});

test('what only the server knows is shown and stored nowhere; a late answer is nobody’s', async () => {
  // A second store with a run of its own plays the server: the first phone has no target with its
  // code.
  const other = await openScans();
  const answer = vi.fn(async () => other.snapshot);
  const { scans, said, at, workbench } = await openScans(answer);
  at.isOnline = true;
  await scans.openLinkedTargetQr(other.code);
  expect(scans.getState().serverRecord?.resolution.binding.printInstance.qrPayload).toBe(other.code);
  // The server's record is only shown, so the route stays where it was.
  expect(workbench.getState().route).toEqual(SCOPE_ROUTE);
  scans.closeServerRecord();

  await scans.openLinkedTargetQr('LD1|0|0');
  expect(said.pop()).toContain('somebody else has printed it');
  // Only the next call fails; the one after it gets the snapshot again.
  answer.mockRejectedValueOnce(new Error('The server is being repaired.'));
  await scans.openLinkedTargetQr(other.code);
  expect(said.pop()).toBe('Server target lookup failed: The server is being repaired.');

  // Not awaited yet, so that close comes while the answer is still on its way. The late answer
  // must then neither show a record nor alert.
  const late = scans.openLinkedTargetQr(other.code);
  scans.close();
  await late;
  expect([scans.getState().serverRecord, said]).toEqual([null, []]);
});

test('each wish for a scan is met once', () => {
  // 2.7 is cut to 2 and gives 3; -5 is raised to 0 and gives 1.
  expect([0, 2.7, -5].map(nextLinkedTargetQrScanRequest)).toEqual([1, 3, 1]);
  expect(shouldConsumeLinkedTargetQrScanRequest(2, 1, true)).toBe(true);
  // Each row breaks one condition: no wish yet, a wish already met, records not ready.
  for (const [request, last, ready] of [
    [0, 1, true],
    [2, 2, true],
    [2, 1, false],
  ] as const) {
    expect(shouldConsumeLinkedTargetQrScanRequest(request, last, ready)).toBe(false);
  }
});
