/*
 * Receives commits as messages, gathers them in `waiting` and writes them through one StoredFile
 * per database. Opening finishes journals, adds left over commits and hands every file's content
 * to the page. Storing runs from a timer, one run at a time, and answers with the number of the
 * last commit, or with a reason and another try 3 seconds later.
 */
import { errorText } from '../../shared/error-text';
import type { Commit } from './commit';
import { type OpenFile, StoredFile } from './stored-file';

// This worker keeps the database files on the disk. The page sends it every commit.

export type ToWriter =
  | { task: 'open'; leftOvers: Map<string, Commit> }
  | { task: 'store'; number: number; fileName: string; commit: Commit };

export type FromWriter =
  | { news: 'opened'; files: Map<string, Uint8Array<ArrayBuffer>> }
  | { news: 'not opened'; reason: string }
  /** Every commit up to this number is on the disk. */
  | { news: 'stored'; number: number }
  /** What could not be stored is tried again. */
  | { news: 'not stored'; reason: string };

/**
 * Buffers in `moved` change hands without being copied and can't be used here afterwards.
 */
const tell = (news: FromWriter, moved: Transferable[] = []) => self.postMessage(news, { transfer: moved });
const wait = (ms: number) => new Promise((resolve) => setTimeout(resolve, ms));

const JOURNAL = '.journal';
const PREVIOUS_PAGE_GONE_MS = 3000;
/** Otherwise the page would copy the whole file before the first save. */
const SPARE_BYTES = 32 * 1024 ** 2;
const files = new Map<string, StoredFile>();

async function databaseFolder(): Promise<FileSystemDirectoryHandle> {
  const root = await navigator.storage.getDirectory();
  return root.getDirectoryHandle('databases', { create: true });
}

/** After a reload, the page before may hold its files for a moment. */
async function openAlone(name: string): Promise<OpenFile> {
  const handle = await (await databaseFolder()).getFileHandle(name, { create: true });
  const limit = performance.now() + PREVIOUS_PAGE_GONE_MS;
  for (;;) {
    try {
      return await (
        handle as unknown as { createSyncAccessHandle(): Promise<OpenFile> }
      ).createSyncAccessHandle();
    } catch (error) {
      // Whatever the error, it is passed on only after 3 seconds of tries, 50 ms apart.
      if (performance.now() > limit) throw error;
      await wait(50);
    }
  }
}

async function fileNamed(name: string): Promise<StoredFile> {
  // Needs both handles, since the constructor finishes what the journal holds. Only a file that
  // opened is remembered, so a later call tries a failed one anew.
  const file = files.get(name) ?? new StoredFile(await openAlone(name), await openAlone(name + JOURNAL));
  files.set(name, file);
  return file;
}

async function open(leftOvers: Map<string, Commit>) {
  for await (const name of (await databaseFolder()).keys()) {
    // A journal is no database: `fileNamed` opens it along with its file.
    if (!name.endsWith(JOURNAL)) await fileNamed(name);
  }
  for (const [name, commit] of leftOvers) (await fileNamed(name)).storeLeftOver(commit);
  const contents = new Map([...files].map(([name, file]) => [name, file.content(SPARE_BYTES)]));
  tell(
    { news: 'opened', files: contents },
    [...contents.values()].map(({ buffer }) => buffer),
  );
}

type StoreTask = Extract<ToWriter, { task: 'store' }>;

const waiting: StoreTask[] = [];
let isScheduled = false;

/** Commits that come in quick succession are stored together. */
function schedule(afterMs = 0) {
  if (isScheduled) return;
  isScheduled = true;
  setTimeout(storeWaiting, afterMs);
}

const RETRY_MS = 3000;

async function storeWaiting() {
  const tasks = waiting.splice(0);
  let nextMs = 0;
  try {
    // Tasks for A, B, A become two stores: A with both its commits in order, then B.
    for (const name of new Set(tasks.map(({ fileName }) => fileName))) {
      const commits = tasks.filter(({ fileName }) => fileName === name).map(({ commit }) => commit);
      (await fileNamed(name)).store(commits);
    }
    tell({ news: 'stored', number: tasks.at(-1)!.number });
  } catch (error) {
    // All go back in front of newer ones, even those of files already stored, so the commits of a
    // file keep their order.
    waiting.unshift(...tasks);
    nextMs = RETRY_MS;
    tell({ news: 'not stored', reason: errorText(error, 'The browser gave no reason.') });
  }
  // Until here `schedule` did nothing, so runs never overlap. What came in meanwhile is still in
  // `waiting` for the next line.
  isScheduled = false;
  if (waiting.length > 0) schedule(nextMs);
}

self.addEventListener('message', ({ data }: MessageEvent<ToWriter>) => {
  if (data.task === 'open') {
    open(data.leftOvers).catch((error) =>
      tell({ news: 'not opened', reason: errorText(error, 'The browser gave no reason.') }),
    );
  } else {
    waiting.push(data);
    schedule();
  }
});
