import { deflateSync, inflateSync, strFromU8, strToU8 } from 'fflate';
import type { Commit } from './commit';

/**
 * The commits that the writer had not confirmed when the page was left. The browser's simple text storage is the
 * only one that still takes them then.
 */
const PREFIX = 'unstored-commit:';

const WRITER_NEEDS_MS = 300;

const toText = (commit: Commit) => strFromU8(deflateSync(new Uint8Array(commit.buffer), { level: 1 }), true);

const fromText = (text: string): Commit => new Uint32Array(inflateSync(strToU8(text, true)).slice().buffer);

export const leftOvers = {
  save(fileName: string, commit: Commit) {
    try {
      localStorage.setItem(PREFIX + fileName, toText(commit));
    } catch {
      // Too much for it. While the page stays, the writer goes on in its own thread.
      const end = performance.now() + WRITER_NEEDS_MS;
      while (performance.now() < end);
    }
  },
  all(): Map<string, Commit> {
    const found = Object.entries(localStorage).filter(([key]) => key.startsWith(PREFIX));
    return new Map(found.map(([key, text]) => [key.slice(PREFIX.length), fromText(text)]));
  },
  remove(fileName: string) {
    localStorage.removeItem(PREFIX + fileName);
  },
};
