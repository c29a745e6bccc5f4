/*
 * Checks what a recording must satisfy before it is made into an upload. One job that passes is
 * the base; the refusals change a single field of it, or the account state or the text, and expect
 * the message of the check concerned.
 */
import { createHash } from 'node:crypto';
import { expect, test } from 'vitest';
import { type RangeCaptureJob, type RangeMediaState, SAFE_STATE } from '../../platform/range-media-control';
import { systemTimers } from '../../shared/timers';
import { verifyRangeCaptureUpload } from './capture-check';

/** Half a minute of speech. */
const audio = Buffer.alloc(960_044, 'range');
/**
 * About 1.28 million characters, so the digest is built from 79 pieces and must still equal the
 * one that node:crypto makes in one go.
 */
const base64 = audio.toString('base64');
const accountScopeHash = 'a'.repeat(64);
const state: RangeMediaState = { ...SAFE_STATE, captureConfigured: true, accountScopeHash };
/**
 * The duration is exactly the least that is accepted; a row below refuses 499.
 */
const job: RangeCaptureJob = {
  jobId: '0f3c1a52-77aa-4e7b-9d11-5b2f6c0d9e8a',
  status: 'PENDING_JS_UPLOAD',
  accountScopeHash,
  idempotencyKey: `range-voice-${'0'.repeat(64)}`,
  mimeType: 'audio/wav',
  durationMs: 500,
  byteLength: audio.length,
  audioSha256: createHash('sha256').update(audio).digest('hex'),
  audioUri: 'file:///documents/range.wav',
};

test('a whole recording of this account may be sent', async () => {
  const { idempotencyKey, body } = await verifyRangeCaptureUpload(job, base64, state, systemTimers);
  expect(idempotencyKey).toBe(job.idempotencyKey);
  expect(body).toEqual({
    base64,
    audioBase64: base64,
    mimeType: 'audio/wav',
    fileName: `${job.jobId}.wav`,
    durationMs: 500,
    byteLength: audio.length,
    silenceSeconds: 0,
  });
});

// As the rest of the job stays valid, the message shows which check refused it. The keys fail for
// a capital letter and for one digit too few; the job id matters because it becomes the file name.
test.each<[Partial<RangeCaptureJob>, string]>([
  [{ status: 'SENT' }, 'Range capture is not pending upload.'],
  [{ accountScopeHash: 'b' }, 'Range capture belongs to a different authenticated account.'],
  [{ idempotencyKey: `range-voice-${'A'.repeat(64)}` }, 'Range capture has an invalid idempotency key.'],
  [{ idempotencyKey: `range-voice-${'0'.repeat(63)}` }, 'Range capture has an invalid idempotency key.'],
  [{ jobId: '../../../../etc/passwd-000000000000' }, 'Range capture has an invalid job id.'],
  [{ mimeType: 'audio/mp4' }, 'Range capture is not a WAV recording.'],
  [{ durationMs: 499 }, 'Range capture is too short to send.'],
  [{ byteLength: audio.length + 1 }, 'Range capture byte length changed before upload.'],
  [{ audioSha256: '0'.repeat(64) }, 'Range capture hash verification failed.'],
])('refuses %j', async (change, message) => {
  const check = verifyRangeCaptureUpload({ ...job, ...change }, base64, state, systemTimers);
  await expect(check).rejects.toThrow(message);
});

test('refuses a recording while no account is known, and text that is no recording', async () => {
  // The account check comes before the comparison of hashes, so this message appears and not the
  // one about a different account.
  await expect(verifyRangeCaptureUpload(job, base64, SAFE_STATE, systemTimers)).rejects.toThrow(
    'Range capture has no verified account configuration.',
  );
  // Four characters count as 3 bytes, so the length check passes. The asterisk then sends the text
  // to the shared Base64 digest, whose own message is expected.
  const broken = { ...job, byteLength: 3 };
  await expect(verifyRangeCaptureUpload(broken, 'AB*D', state, systemTimers)).rejects.toThrow(
    'Photo data is not valid base64.',
  );
});
