import type { RangeCaptureJob, RangeMediaState } from '../../platform/range-media-control';
import { Sha256Digest, sha256Base64 } from '../../shared/sha256';
import { nextTurn, type Timers } from '../../shared/timers';
import { base64ByteLength, type RecordingUpload } from '../recording-file';

export interface RangeCaptureUpload {
  idempotencyKey: string;
  body: RecordingUpload;
}

const LEAST_DURATION_MS = 500;

type Check = [isRight: (job: RangeCaptureJob, state: RangeMediaState) => boolean, otherwise: string];

const CHECKS: Check[] = [
  [({ status }) => status === 'PENDING_JS_UPLOAD', 'Range capture is not pending upload.'],
  [
    (_, { captureConfigured, accountScopeHash }) => captureConfigured && Boolean(accountScopeHash),
    'Range capture has no verified account configuration.',
  ],
  [
    ({ accountScopeHash }, state) => accountScopeHash === state.accountScopeHash,
    'Range capture belongs to a different authenticated account.',
  ],
  [
    ({ idempotencyKey }) => /^range-voice-[\da-f]{64}$/.test(idempotencyKey),
    'Range capture has an invalid idempotency key.',
  ],
  [({ jobId }) => /^[\da-f-]{36}$/.test(jobId), 'Range capture has an invalid job id.'],
  [({ mimeType }) => mimeType === 'audio/wav', 'Range capture is not a WAV recording.'],
  [
    ({ durationMs }) => Number.isFinite(durationMs) && durationMs >= LEAST_DURATION_MS,
    'Range capture is too short to send.',
  ],
];

/** Makes sure that a recording is whole and this account's own before it leaves the phone. */
export async function verifyRangeCaptureUpload(
  job: RangeCaptureJob,
  base64: string,
  state: RangeMediaState,
  timers: Timers,
): Promise<RangeCaptureUpload> {
  const failed = CHECKS.find(([isRight]) => !isRight(job, state));
  if (failed) throw new Error(failed[1]);
  const byteLength = base64ByteLength(base64);
  if (byteLength === 0 || byteLength !== job.byteLength) {
    throw new Error('Range capture byte length changed before upload.');
  }
  if ((await unhurriedDigest(base64, timers)) !== job.audioSha256) {
    throw new Error('Range capture hash verification failed.');
  }
  const { idempotencyKey, jobId, durationMs } = job;
  return {
    idempotencyKey,
    body: {
      base64,
      audioBase64: base64,
      mimeType: 'audio/wav',
      fileName: `${jobId}.wav`,
      durationMs,
      byteLength,
      silenceSeconds: 0,
    },
  };
}

/** Whole groups of four characters; the phone's engine takes a few milliseconds for so many. */
const PIECE_CHARACTERS = 16_384;

/** The SHA-256 of a long Base64 text, with pauses in which the screen is drawn. */
async function unhurriedDigest(base64: string, timers: Timers): Promise<string> {
  const text = base64.replace(/\s/g, '');
  const digest = new Sha256Digest();
  for (let at = 0; at < text.length; at += PIECE_CHARACTERS) {
    const piece = text.slice(at, at + PIECE_CHARACTERS);
    // Text that isn't strict Base64 is left to the digest that says what is wrong with it.
    if (piece.length % 4 !== 0 || !/^[A-Za-z\d+/]+={0,2}$/.test(piece)) return sha256Base64(text);
    const characters = atob(piece);
    const bytes = new Uint8Array(characters.length);
    for (let i = 0; i < bytes.length; i += 1) bytes[i] = characters.charCodeAt(i);
    digest.update(bytes);
    await nextTurn(timers);
  }
  return digest.hex();
}
