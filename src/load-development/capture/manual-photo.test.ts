/*
 * Checks how a photo without a code is tied to a test point, and how a run's photos are picked out
 * of mixed evidence. Two runs of one plan share their test point ids, so a mix-up between runs
 * shows even where the point ids agree. The photo helper feeds both the check of refusals and the
 * list of labels.
 */
import { expect, test } from 'vitest';
import type { DevelopmentPointResult } from '../model/records/run-types';
import { createReadyPlan, createRun } from '../model/testing/plan-fixture';
import { createSupportingAttachmentEnvelope } from './attachments';
import {
  createResultsManualTargetPhotoEnvelope,
  findManualTargetPhotoResult,
  savedTargetPhotos,
} from './manual-photo';
import { blankManualResultRecord, createManualResultEvidence } from './manual-record';

const plan = createReadyPlan();
const [run, other] = [createRun(plan), createRun(plan)];
const file = {
  sourceUri: 'file:///cache/1',
  durableOriginalUri: 'file:///documents/1',
  sourceSha256: 'ab'.repeat(32),
};
/**
 * The run is fixed while the result can be swapped, which lets a test pair this run with another
 * run's result. By default it is the second result, point-2.
 */
const photoOf = (result = run.results[1]!) =>
  createResultsManualTargetPhotoEnvelope({ run, result, ...file, capturedAt: '2026-08-21T12:00:00.000Z' });

test('a photo belongs where its owner says, and nowhere by itself', () => {
  const options = [{ run }, { run: other }];
  expect(findManualTargetPhotoResult(options, other.id, 'point-2')).toEqual({
    run: other,
    result: other.results[1],
  });
  expect(findManualTargetPhotoResult(options, other.id, '')).toBeNull();
  expect(findManualTargetPhotoResult(options, '', 'point-2')).toBeNull();
  // Both runs have a point-2, so the point id alone would let this through. The result's own id
  // gives it away.
  expect(() => photoOf(other.results[1]!)).toThrow('is not part of the selected exact run');
});

test('the run’s photos are told from its other papers', () => {
  const photo = photoOf();
  const log = createSupportingAttachmentEnvelope({
    run,
    ...file,
    sourceFileName: 'log.jpg',
    mimeType: 'image/jpeg',
    byteSize: 1,
    draft: { title: '', shootingDate: '', notes: '', testPointIds: ['point-1'] },
  });
  const linked = { ...photo, kind: 'target_photo' as const, payload: { testPointId: 'point-1' } };
  // No result of the run has point-9, so this photo has no position to be numbered by and is left
  // out.
  const lost = { ...photo, payload: { ...photo.payload, testPointId: 'point-9' } };
  const sheet = createManualResultEvidence(run, blankManualResultRecord(run));
  const evidence = [photo, log, sheet, lost, linked];
  const nameOf = ({ testPointId }: DevelopmentPointResult) => `${testPointId} · powder 41.5 gr`;
  expect(savedTargetPhotos(evidence, run, nameOf).map(({ label }) => label)).toEqual([
    'Point 2 · point-2 · powder 41.5 gr · unlinked · record only',
    'Point 1 · point-1 · powder 41.5 gr · QR linked · record only',
  ]);
  // The point ids would match here too; what keeps the photos out is that they belong to the first
  // run.
  expect(savedTargetPhotos(evidence, other, nameOf)).toEqual([]);
});
