import { sha256Text } from '../../shared/sha256';
import type { Files } from '../files';
import { placeWhole } from '../place-whole';
import type { RangeCaptureJob } from '../range-media-control';
import type { Sha256 } from '../sha256';

export interface RecordingsPorts {
  files: Pick<Files, 'documents' | 'makeFolder' | 'list' | 'writeBytes' | 'move' | 'delete'>;
  sha256: Sha256;
  randomId(): string;
}

/** All that is known of a recording stands in its name: a file that is there waits, and no list can say otherwise. */
const NAME = /^(\d+)\.([\da-f]+)\.([\da-f-]{36})\.(\d+)\.(\d+)\.([\da-f]{64})\.wav$/;

const orderOf = (name: string) => Number(NAME.exec(name)?.[1] ?? 0);

/** The recordings that wait until the app has sent them, also after a restart. */
export function createWaitingRecordings({ files, sha256, randomId }: RecordingsPorts, found: () => void) {
  const folder = `${files.documents}range-captures/`;
  let jobs: RangeCaptureJob[] = [];
  let latest = 0;

  function jobOf(name: string): RangeCaptureJob | null {
    const [, , accountScopeHash, jobId, durationMs, byteLength, audioSha256] = NAME.exec(name) ?? [];
    if (!accountScopeHash || !jobId || !audioSha256) return null;
    return {
      jobId,
      status: 'PENDING_JS_UPLOAD',
      accountScopeHash,
      idempotencyKey: `range-voice-${sha256Text(jobId)}`,
      mimeType: 'audio/wav',
      durationMs: Number(durationMs),
      byteLength: Number(byteLength),
      audioSha256,
      audioUri: `${folder}${name}`,
    };
  }

  async function open(): Promise<void> {
    await files.makeFolder(folder);
    const names = (await files.list(folder)).sort((a, b) => orderOf(a) - orderOf(b));
    latest = Math.max(0, ...names.map(orderOf));
    jobs = names.map(jobOf).filter((job) => job !== null);
    if (jobs.length > 0) found();
    const halves = names.filter((name) => !NAME.test(name));
    await Promise.allSettled(halves.map((name) => files.delete(`${folder}${name}`)));
  }
  let opening: Promise<void> | undefined;
  /** What failed is tried again for the next recording, which hears of it. */
  function opened(): Promise<void> {
    opening ??= open().catch((error) => {
      opening = undefined;
      throw error;
    });
    return opening;
  }
  opened().catch(() => {});

  return {
    waiting: () => jobs,

    async add(recording: Uint8Array, durationMs: number, accountScopeHash: string): Promise<void> {
      await opened();
      latest += 1;
      const facts = [latest, accountScopeHash, randomId(), durationMs, recording.length];
      const name = `${facts.join('.')}.${await sha256(recording)}.wav`;
      // Half a recording never bears a name that counts.
      await placeWhole(files, `${folder}${name}`, (beside) => files.writeBytes(beside, recording));
      jobs = [...jobs, jobOf(name)!];
    },

    remove(jobId: string): boolean {
      const done = jobs.find((job) => job.jobId === jobId);
      if (!done) return false;
      jobs = jobs.filter((job) => job !== done);
      // One that can't be deleted is listed again after a restart; the app knows that it was carried out.
      files.delete(done.audioUri).catch(() => {});
      return true;
    },
  };
}
