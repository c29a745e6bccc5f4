import { type LongFile, readAndroidApp } from '../shared/android-app';
import { inTurns, type Steps } from '../shared/in-turns';
import { Sha256Digest } from '../shared/sha256';
import { nextTurn, type Timers } from '../shared/timers';
import type { Sha256 } from './sha256';
import type { ApkInspection } from './updater';

interface ApkInspectorPorts {
  open(fileUri: string): LongFile;
  /** The phone's own engine is fast, but wants all that it digests in the memory at once. */
  sha256: Sha256;
  timers: Timers;
}

/** What fits into any phone's memory. */
const PIECE_BYTES = 1 << 20;
const STEP_BYTES = 1 << 15;

function* digesting(digest: Sha256Digest, piece: Uint8Array): Steps<void> {
  for (let at = 0; at < piece.length; at += STEP_BYTES) {
    digest.update(piece.subarray(at, at + STEP_BYTES));
    yield;
  }
}

/**
 * Looks into an app of a hundred megabytes, piece by piece. That takes a phone up to a minute; the same file is known
 * again within seconds, by the digests of its pieces.
 */
export function createApkInspector({ open, sha256, timers }: ApkInspectorPorts) {
  let last: { pieces: string; inspection: ApkInspection } | null = null;

  async function eachPiece(file: LongFile, take: (piece: Uint8Array) => Promise<void>): Promise<void> {
    for (let at = 0; at < file.byteLength; at += PIECE_BYTES) {
      await take(await file.read(at, PIECE_BYTES));
      await nextTurn(timers);
    }
  }

  return async (fileUri: string, tellShare: (share: number) => void = () => {}): Promise<ApkInspection> => {
    const file = open(fileUri);
    const facts = await readAndroidApp(file);
    const digests: string[] = [];
    await eachPiece(file, async (piece) => void digests.push(await sha256(piece)));
    const pieces = digests.join();
    if (last?.inspection.fileUri === fileUri && last.pieces === pieces) return last.inspection;

    const digest = new Sha256Digest();
    let read = 0;
    await eachPiece(file, async (piece) => {
      await inTurns(digesting(digest, piece), timers);
      read += piece.length;
      tellShare(read / file.byteLength);
    });
    const inspection = { fileUri, ...facts, sizeBytes: file.byteLength, sha256: digest.hex() };
    last = { pieces, inspection };
    return inspection;
  };
}
