import { PAGE_BYTES } from './commit';

/** SQLite's lock levels, in its own numbers. */
const SHARED = 1;
export const RESERVED = 2;
const PENDING = 3;
const EXCLUSIVE = 4;

/** The lowest level of another connection that keeps one from taking each level. */
const BLOCKED_BY: Record<number, number> = {
  [SHARED]: PENDING,
  [RESERVED]: RESERVED,
  [EXCLUSIVE]: SHARED,
};

/** A database file in the page's memory, shared by its connections. */
export class MemoryFile {
  private bytes: Uint8Array<ArrayBuffer>;
  private size: number;
  private written = new Set<number>();
  private readonly locks = new Map<number, number>();

  /** `onCommit` is told which pages a transaction has changed, as soon as it is complete. */
  constructor(
    content: Uint8Array<ArrayBuffer>,
    private readonly onCommit: (pages: Set<number>) => void,
  ) {
    this.bytes = new Uint8Array(content.buffer);
    this.size = content.length;
  }

  /** What was last committed: SQLite is set to write nothing before. */
  get content(): Uint8Array<ArrayBuffer> {
    return this.bytes.subarray(0, this.size);
  }

  /** Fills `to` with what the file holds from there on; gives the number of bytes there were. */
  read(to: Uint8Array, at: number): number {
    const found = this.content.subarray(at, at + to.length);
    to.set(found);
    to.fill(0, found.length);
    return found.length;
  }

  write(from: Uint8Array, at: number) {
    const end = at + from.length;
    if (end > this.bytes.length) {
      const larger = new Uint8Array(Math.max(end, 2 * this.bytes.length));
      larger.set(this.content);
      this.bytes = larger;
    }
    this.bytes.set(from, at);
    this.size = Math.max(this.size, end);
    this.written.add(Math.floor(at / PAGE_BYTES));
  }

  truncate(size: number) {
    this.size = size;
  }

  /** False while another connection's lock stands in the way. */
  lock(connection: number, level: number): boolean {
    for (const [other, held] of this.locks) {
      if (other !== connection && held >= BLOCKED_BY[level]!) return false;
    }
    this.locks.set(connection, level);
    return true;
  }

  unlock(connection: number, level: number) {
    this.locks.set(connection, level);
    if (this.written.size === 0) return;
    const pages = this.written;
    this.written = new Set();
    this.onCommit(pages);
  }

  leave(connection: number) {
    this.locks.delete(connection);
  }
}
