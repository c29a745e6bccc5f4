/*
 * Follows printed targets from the retained pack to the measured result. A pack and its reprint
 * are wrapped as artifacts of one run, and the bindings found in them are the base of the later
 * tests. One binding is checked against results and scanned codes, then joined with a photo to
 * make evidence, which is applied to the run. Most cases change a single detail of something
 * valid, so each refusal can be put down to that detail.
 */
import { expect, test } from 'vitest';
import { createDevelopmentTargetPack } from '../documents/targets/pack';
import type { DevelopmentArtifact } from '../model/records/evidence-types';
import { scopeOfRun } from '../model/records/run-scope';
import { updateDevelopmentPointResult } from '../model/runs/runs';
import { createReadyPlan, createRun } from '../model/testing/plan-fixture';
import { fingerprinted } from '../model/values/fingerprint';
import {
  linkedTargetBindingsForRun,
  resultsTargetPhotoBindingsForRun,
  validateResultsTargetPhotoBinding,
  validateResultsTargetPhotoQr,
} from './linked-targets';
import { applyDevelopmentTargetPhotoEvidence, createDevelopmentTargetPhotoEvidence } from './target-photos';

const plan = createReadyPlan();
const run = createRun(plan);
const first = createDevelopmentTargetPack({ ...plan, run, density: 4 });
const reprint = createDevelopmentTargetPack({ ...plan, run, density: 4, reprintOf: first });

/**
 * The scope comes from the run, and a case can override a part of it. The cast is needed because
 * the object leaves out fields of an artifact.
 */
const printed = (manifest: object, createdAt: string, change: Partial<DevelopmentArtifact> = {}) =>
  ({
    ...scopeOfRun(run),
    kind: 'target_pdf',
    uri: 'file:///t.pdf',
    createdAt,
    manifest,
    ...change,
  }) as DevelopmentArtifact;
/**
 * The older pack stands first on purpose: the newest first in the result must come from sorting by
 * createdAt.
 */
const kept = [printed(first, '2026-03-01'), printed(reprint, '2026-03-02')];
const idsOf = (artifacts: DevelopmentArtifact[]) =>
  linkedTargetBindingsForRun(artifacts, run).map(({ printInstance }) => printInstance.id);

test('every sheet that was printed for a run counts, the newest first, and none that was changed', () => {
  const [one, ...others] = first.printInstances;
  const all = [...reprint.printInstances, ...first.printInstances].map(({ id }) => id);
  expect(idsOf(kept)).toEqual(all);
  // Three test points, printed twice: a reprint adds its targets and doesn't replace the earlier
  // ones.
  expect(resultsTargetPhotoBindingsForRun(kept, run)).toHaveLength(6);

  const { fingerprint: _, ...content } = first;
  // The pack gets a new fingerprint that fits its content, while the changed instance keeps its
  // old one. The pack therefore passes as a whole, and the check of the single instance has to
  // drop that target, which leaves two of three.
  const moved = fingerprinted({ ...content, printInstances: [{ ...one!, pageIndex: 7 }, ...others] });
  // Changing the density without a new fingerprint spoils the whole pack, so it counts for 0. The
  // last three cases leave the pack intact and change the artifact around it: a blank uri, no run,
  // another account.
  const cases: [DevelopmentArtifact, number][] = [
    [printed({ ...first, density: 6 }, '2026-03-01'), 0],
    [printed({ ...first, printInstances: [null] }, '2026-03-01'), 0],
    [printed(moved, '2026-03-01'), 2],
    [printed(first, '2026-03-01', { uri: ' ' }), 0],
    [printed(first, '2026-03-01', { runId: null }), 0],
    [printed(first, '2026-03-01', { accountId: 'friend' }), 0],
  ];
  for (const [artifact, count] of cases) expect(idsOf([artifact])).toHaveLength(count);
  // The newer copy of a sheet was damaged, the older one is whole.
  expect(idsOf([printed(moved, '2026-03-09'), kept[0]!])).toContain(one!.id);
});

/**
 * The first binding belongs to the reprint, the newer pack, and to the first test point.
 */
const [binding] = linkedTargetBindingsForRun(kept, run);
const code = binding!.printInstance.qrPayload;

test('a photo is taken in only for its own target', () => {
  const [own, other] = run.results;
  expect(validateResultsTargetPhotoBinding(run, own!, binding).ready).toBe(true);
  expect(validateResultsTargetPhotoBinding(run, other!, binding).ready).toBe(false);
  // Same plan and same test point, but another run: the scope alone refuses it.
  expect(validateResultsTargetPhotoBinding(createRun(plan), own!, binding).ready).toBe(false);
  expect(validateResultsTargetPhotoQr(binding, ` ${code}\n`).ready).toBe(true);
  // An empty text, the right code in the wrong case, and the code of another target in the same
  // pack: the comparison is exact apart from blanks around the text.
  for (const wrong of ['', code.toLowerCase(), reprint.printInstances[1]!.qrPayload]) {
    expect(validateResultsTargetPhotoQr(binding, wrong).ready).toBe(false);
  }
  // The target's own short code is among these and is refused as well, with a message that says
  // what to scan instead.
  for (const { backupCode } of reprint.printInstances) {
    expect(validateResultsTargetPhotoQr(binding, backupCode).message).toMatch(
      /is the short code beside the QR\..* Scan the QR itself.* OPTIONAL MANUAL PHOTO/,
    );
  }
});

/**
 * Valid in every part, with all confirmations given; the tests below take away or replace one at a
 * time.
 */
const photo = {
  ...binding!,
  run,
  scannedQrPayload: code,
  sourceUri: 'file:///picked.jpg',
  durableOriginalUri: 'file:///kept.jpg',
  sourceSha256: 'ab'.repeat(32),
  capturedAt: '2026-03-05T10:00:00Z',
  orientationConfirmed: true,
  printScaleConfirmed: true,
  aimPointConfirmed: true,
  confirmForAnalysis: true,
  confirmedImpacts: [
    { id: 'a', xMm: 0, yMm: 0 },
    { id: 'b', xMm: 6, yMm: 8 },
  ],
};

test('a confirmed photo adds its shots once; any other one adds nothing', () => {
  const evidence = createDevelopmentTargetPhotoEvidence(photo);
  const measured = applyDevelopmentTargetPhotoEvidence(run, evidence);
  // The impacts at (0, 0) and (6, 8) lie √(36 + 64) = 10 mm apart. Their centre is (3, 4), and
  // each is 5 mm from it, which gives the mean radius.
  expect(measured.results[0]).toMatchObject({
    actualShotsFired: 2,
    groupSizeMm: 10,
    meanRadiusMm: 5,
    centroidXmm: 3,
    centroidYmm: 4,
  });
  // Applying the same evidence to the result that already holds it leaves two shots and one
  // capture, not four and two.
  const [again] = applyDevelopmentTargetPhotoEvidence(measured, evidence).results;
  expect([again!.shots.length, again!.captures.length]).toEqual([2, 1]);

  // A photo may be recorded without being confirmed for analysis; the refusal comes when it is
  // applied to the run.
  const recorded = createDevelopmentTargetPhotoEvidence({ ...photo, confirmForAnalysis: false });
  expect(() => applyDevelopmentTargetPhotoEvidence(run, recorded)).toThrow('Only confirmed');
  expect(() => applyDevelopmentTargetPhotoEvidence(createRun(plan), evidence)).toThrow('Only confirmed');
  // With analysis asked for, a missing confirmation stops the evidence from being created at all.
  expect(() => createDevelopmentTargetPhotoEvidence({ ...photo, aimPointConfirmed: false })).toThrow(
    'must be user-confirmed',
  );
  expect(() => createDevelopmentTargetPhotoEvidence({ ...photo, scannedQrPayload: 'LD1|0|0' })).toThrow(
    'cannot cross its verified physical print instance',
  );
});

test('a confirmed photo without impacts leaves the group as it was written down', () => {
  // Values entered by hand, before there is a photo.
  const written = updateDevelopmentPointResult(run, binding!.assignment.testPointId, {
    groupSizeMm: 14,
    meanRadiusMm: 4,
  });
  const empty = createDevelopmentTargetPhotoEvidence({ ...photo, confirmedImpacts: [] });
  const [result] = applyDevelopmentTargetPhotoEvidence(written, empty).results;
  // No impacts means nothing was measured, so the 14 and 4 mm stay and aren't overwritten with
  // zero or null.
  expect(result).toMatchObject({ groupSizeMm: 14, meanRadiusMm: 4 });
});
