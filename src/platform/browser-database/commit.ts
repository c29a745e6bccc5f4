/** The size of SQLite's pages in the browser's databases. */
export const PAGE_BYTES = 16_384;

/** Changes of a database file that belong together, as one run of words: header, numbers of the pages, pages. */
export type Commit = Uint32Array<ArrayBuffer>;

const CHECK = 0;
/** Until a commit is sealed, the check's place tells which version of the file it changes. */
const FOLLOWED = CHECK;
const VERSION = 1;
const FILE_PAGES = 2;
const CHANGED_PAGES = 3;
const HEADER_WORDS = 4;

/** Where SQLite counts a file's transactions, in its first page. */
const COUNTER_BYTE = 24;

/** How many transactions the file has seen. */
export const versionOf = (file: Uint8Array): number =>
  file.length === 0 ? 0 : new DataView(file.buffer, file.byteOffset).getUint32(COUNTER_BYTE);

function pack(version: number, filePages: number, pages: Map<number, Uint8Array>): Commit {
  const numbers = [...pages.keys()].filter((page) => page < filePages).sort((a, b) => a - b);
  const contentAt = 4 * (HEADER_WORDS + numbers.length);
  const bytes = new Uint8Array(contentAt + numbers.length * PAGE_BYTES);
  for (const [index, page] of numbers.entries()) bytes.set(pages.get(page)!, contentAt + index * PAGE_BYTES);
  const commit = new Uint32Array(bytes.buffer);
  commit.set([0, version, filePages, numbers.length, ...numbers]);
  return commit;
}

const pageOf = (bytes: Uint8Array, index: number) =>
  bytes.subarray(index * PAGE_BYTES, (index + 1) * PAGE_BYTES);

/** The change of these pages to what the file holds now; `followed` is the version that had all others already. */
export function packCommit(file: Uint8Array, changed: Set<number>, followed = 0): Commit {
  const pages = new Map([...changed].map((page) => [page, pageOf(file, page)]));
  const commit = pack(versionOf(file), file.length / PAGE_BYTES, pages);
  commit[FOLLOWED] = followed;
  return commit;
}

function partsOf(commit: Commit) {
  const count = commit[CHANGED_PAGES]!;
  const numbers = commit.subarray(HEADER_WORDS, HEADER_WORDS + count);
  const content = new Uint8Array(commit.buffer, 4 * (HEADER_WORDS + count), count * PAGE_BYTES);
  return { numbers, content };
}

/** One commit in place of several that follow each other. */
export function mergeCommits(commits: Commit[]): Commit {
  const last = commits.at(-1)!;
  if (commits.length === 1) return last;
  const pages = new Map<number, Uint8Array>();
  for (const { numbers, content } of commits.map(partsOf)) {
    for (const [index, page] of numbers.entries()) pages.set(page, pageOf(content, index));
  }
  return pack(last[VERSION]!, last[FILE_PAGES]!, pages);
}

/** Whether an unsealed commit brings a file of this version up to date. */
export const isNewsFor = (version: number, commit: Commit): boolean =>
  commit[FOLLOWED]! <= version && version < commit[VERSION]!;

export const fileBytesAfter = (commit: Commit) => commit[FILE_PAGES]! * PAGE_BYTES;

/** What changed, with its place in the file. Neighbouring pages come as one, because every write takes long. */
export function* changes(commit: Commit): Generator<[at: number, bytes: Uint8Array]> {
  const { numbers, content } = partsOf(commit);
  let start = 0;
  for (let end = 1; end <= numbers.length; end += 1) {
    if (numbers[end] === numbers[end - 1]! + 1) continue;
    yield [numbers[start]! * PAGE_BYTES, content.subarray(start * PAGE_BYTES, end * PAGE_BYTES)];
    start = end;
  }
}

function checkOf(commit: Commit): number {
  let check = 0x811c9dc5;
  for (let word = CHECK + 1; word < commit.length; word += 1) {
    check = Math.imul(check ^ commit[word]!, 0x01000193);
  }
  return check >>> 0;
}

/** Lets `sealedCommit` tell, after a crash, whether all of the commit was written. */
export function seal(commit: Commit) {
  commit[CHECK] = checkOf(commit);
}

/** The commit that the bytes begin with; null unless it is whole. */
export function sealedCommit(bytes: Uint8Array<ArrayBuffer>): Commit | null {
  const words = new Uint32Array(bytes.buffer, 0, Math.floor(bytes.length / 4));
  const count = words[CHANGED_PAGES] ?? 0;
  const commit = words.subarray(0, HEADER_WORDS + count * (1 + PAGE_BYTES / 4));
  return count > 0 && commit[CHECK] === checkOf(commit) ? commit : null;
}
