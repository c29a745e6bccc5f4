/*
 * Runs StoredFile on two files in memory that fail on purpose: they stop after some steps, run out
 * of room or take only part of a write. After a stop or a full disk, the same contents are opened
 * again on files that work, as after a restart, and must equal an allowed state byte for byte.
 */
import { expect, test } from 'vitest';
import { PAGE_BYTES, packCommit } from './commit';
import { type OpenFile, StoredFile } from './stored-file';

/** Two files of a machine that stops after some steps, in the middle of the last one if that is a write. */
function machine(steps: number, contents = { file: new Uint8Array(), journal: new Uint8Array() }) {
  const step = () => {
    steps -= 1;
    if (steps < 0) throw new Error('The machine has stopped.');
  };
  const openFile = (name: keyof typeof contents): OpenFile => ({
    getSize: () => contents[name].length,
    read(to, { at }) {
      to.set(contents[name].subarray(at, at + to.length));
      return to.length;
    },
    write(from, { at }) {
      const bytes = new Uint8Array(from.buffer, from.byteOffset, from.byteLength);
      // At 0, the `step()` below throws, so only the first half of the bytes arrives. It is called
      // after the change so that this half stays in the file.
      const written = steps === 0 ? bytes.subarray(0, bytes.length / 2) : bytes;
      const grown = new Uint8Array(Math.max(contents[name].length, at + written.length));
      grown.set(contents[name]);
      grown.set(written, at);
      // A new array replaces the old one, so `before`, from which many machines start, stays
      // unchanged.
      contents[name] = grown;
      step();
      return bytes.length;
    },
    truncate(size) {
      // Comes before the cut: a stopped truncate changes nothing.
      step();
      contents[name] = contents[name].slice(0, size);
    },
    flush: step,
  });
  return { contents, openFile, open: () => new StoredFile(openFile('file'), openFile('journal')) };
}

/** A database file as SQLite writes it, as far as this matters: pages, and the count of transactions. */
function fileOf(version: number, ...pages: number[]) {
  const file = new Uint8Array(pages.length * PAGE_BYTES);
  for (const [index, content] of pages.entries())
    file.fill(content, index * PAGE_BYTES, (index + 1) * PAGE_BYTES);
  // Set after the fill, since it lies within the first page. DataView writes it big-endian, as
  // SQLite does.
  new DataView(file.buffer).setUint32(24, version);
  return file;
}

const before = fileOf(1, 1, 1, 1, 1);
const first = packCommit(fileOf(2, 2, 2, 1, 2), new Set([0, 1, 3]));
/**
 * One page shorter than `before`, though `second` still names page 3. Only both commits together
 * give 3, 2, 3: the 2 comes from `first`, each 3 from `second`.
 */
const after = fileOf(3, 3, 2, 3);
const second = packCommit(after, new Set([0, 2, 3]));

test('a stop at any step leaves the file as it was or with every commit', () => {
  const outcomes: string[] = [];
  for (let steps = 0; outcomes.at(-1) !== 'completed'; steps += 1) {
    const { contents, open } = machine(steps, { file: before, journal: new Uint8Array() });
    let completed = true;
    try {
      open().store([first, second]);
    } catch {
      completed = false;
    }
    // This is the restart: a new machine on the same contents, whose constructor finishes a commit
    // that stands whole in the journal. Infinity never counts down to a stop.
    const found = machine(Number.POSITIVE_INFINITY, contents).open().content();
    const isAfter = Buffer.compare(found, after) === 0;
    if (!isAfter) expect(Buffer.compare(found, before)).toBe(0);
    outcomes.push(completed ? 'completed' : isAfter ? 'after' : 'before');
  }
  // A Set keeps the order of first appearance. All three must occur, so the stops have fallen both
  // before and after the point from which a restart completes the commits.
  expect([...new Set(outcomes)]).toEqual(['before', 'after', 'completed']);
});

test('a disk that is full again and again leaves the file as it was or with every commit', () => {
  const found = new Set<string>();
  for (let firstShort = 0; firstShort < 4; firstShort += 1) {
    for (let secondShort = firstShort + 1; secondShort < 8; secondShort += 1) {
      const { contents, openFile } = machine(Number.POSITIVE_INFINITY, {
        file: before,
        journal: new Uint8Array(),
      });
      // Both files share this count and `isFull`, so number 0 is the first write to the journal
      // and later numbers run on across both.
      let writes = -1;
      let isFull = false;
      const filling = (name: keyof typeof contents): OpenFile => {
        const file = openFile(name);
        return {
          ...file,
          write(from, to) {
            // The write after a short one gets no room at all, which makes `store` throw. After
            // that there is room again, until the second short write.
            if (isFull) {
              isFull = false;
              return 0;
            }
            writes += 1;
            if (writes !== firstShort && writes !== secondShort) return file.write(from, to);
            isFull = true;
            return file.write(new Uint8Array(from.buffer, from.byteOffset, from.byteLength / 2), to);
          },
        };
      };
      const stored = new StoredFile(filling('file'), filling('journal'));
      // The writer tries again with the same commits, and the page is left after that.
      for (const commits of [[first], [first, second]]) {
        try {
          stored.store(commits);
        } catch {}
      }
      const content = machine(Number.POSITIVE_INFINITY, contents).open().content();
      // `between` is what remains when `first` got through but the second try failed before its
      // journal was whole.
      const states = { before, between: fileOf(2, 2, 2, 1, 2), after };
      const state = Object.entries(states).find(([, file]) => Buffer.compare(file, content) === 0)?.[0];
      found.add(state ?? `broken after short writes ${firstShort} and ${secondShort}`);
    }
  }
  expect([...found].sort()).toEqual(['after', 'before', 'between']);
});

test('a browser that takes a content in parts gets all of it', () => {
  const { contents, openFile } = machine(Number.POSITIVE_INFINITY);
  const inParts = (name: keyof typeof contents): OpenFile => {
    const file = openFile(name);
    // One byte more than a page, so that a part can end in the middle of a page.
    const most = PAGE_BYTES + 1;
    return {
      ...file,
      write: (from, to) =>
        file.write(new Uint8Array(from.buffer, from.byteOffset, Math.min(most, from.byteLength)), to),
    };
  };
  new StoredFile(inParts('file'), inParts('journal')).store([packCommit(after, new Set([0, 1, 2]))]);
  expect(Buffer.compare(contents.file, after)).toBe(0);
});

const LOST = new Uint8Array();

// The left over commit has count 3: newer than 1, older than 4. An empty file must stay empty.
test.each([
  ['one the file has not seen', before, after],
  ['none that is older than the file', fileOf(4, 4), fileOf(4, 4)],
  ['none for a file that the browser has lost', LOST, LOST],
])('takes a left over commit, but %s', (_which, file, expected) => {
  const stored = machine(Number.POSITIVE_INFINITY, { file, journal: new Uint8Array() }).open();
  stored.storeLeftOver(packCommit(after, new Set([0, 1, 2]), 1));
  expect(Buffer.compare(stored.content(), expected)).toBe(0);
});
