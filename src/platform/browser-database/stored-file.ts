import {
  type Commit,
  changes,
  fileBytesAfter,
  isNewsFor,
  mergeCommits,
  seal,
  sealedCommit,
  versionOf,
} from './commit';

/** A file that a worker has opened for itself alone in the browser's private file system. */
export interface OpenFile {
  getSize(): number;
  read(to: Uint8Array, from: { at: number }): number;
  write(from: ArrayBufferView, to: { at: number }): number;
  truncate(size: number): void;
  flush(): void;
}

function contentOf(file: OpenFile, spareBytes = 0): Uint8Array<ArrayBuffer> {
  const size = file.getSize();
  const content = new Uint8Array(size + spareBytes).subarray(0, size);
  file.read(content, { at: 0 });
  return content;
}

/** A browser may take a long content in several parts. */
function write(file: OpenFile, { buffer, byteOffset, byteLength }: Uint8Array | Commit, at: number) {
  for (let written = 0; written < byteLength; ) {
    const rest = new Uint8Array(buffer, byteOffset + written, byteLength - written);
    const taken = file.write(rest, { at: at + written });
    if (taken === 0) throw new Error('There is no room left.');
    written += taken;
  }
}

/**
 * A database file on the disk. What is to change goes to a journal first: after a crash, the next start finds all
 * of it there and finishes it, or finds the file as it was.
 */
export class StoredFile {
  /** Stands whole in the journal, and perhaps in part in the file: nothing else may take its place there before. */
  private unfinished: Commit | null = null;

  constructor(
    private readonly file: OpenFile,
    private readonly journal: OpenFile,
  ) {
    const unfinished = sealedCommit(contentOf(journal));
    if (unfinished) this.apply(unfinished);
  }

  /** Behind it, its memory may have room to grow. */
  content(spareBytes?: number): Uint8Array<ArrayBuffer> {
    return contentOf(this.file, spareBytes);
  }

  store(commits: Commit[]) {
    if (this.unfinished) this.apply(this.unfinished);
    const commit = mergeCommits(commits);
    seal(commit);
    write(this.journal, commit, 0);
    this.journal.flush();
    this.apply(commit);
  }

  /**
   * Stores what an earlier page could not wait for, unless its writer got to it after all. Where the browser has lost the file
   * meanwhile, a few changed pages would make none of it.
   */
  storeLeftOver(commit: Commit) {
    if (isNewsFor(versionOf(this.content()), commit)) this.store([commit]);
  }

  private apply(commit: Commit) {
    this.unfinished = commit;
    for (const [at, bytes] of changes(commit)) write(this.file, bytes, at);
    this.file.truncate(fileBytesAfter(commit));
    this.file.flush();
    this.journal.truncate(0);
    this.unfinished = null;
  }
}
