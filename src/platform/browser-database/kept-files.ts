/*
 * Holds the database files in memory and hands each finished transaction to a worker as a numbered
 * commit. `open` has to resolve before connections use the files, because `named` gives an empty
 * file for a name it doesn't know yet. A commit waits in `unstored` until the worker confirms its
 * number. What still waits when the page is left goes to `leftOvers`, and the next `open` passes
 * it to the worker.
 */
import { dialogs } from '../dialogs';
import { packCommit, versionOf } from './commit';
import { leftOvers } from './left-over';
import { MemoryFile } from './memory-file';
import type { FromWriter, ToWriter } from './writer';

/** The database files in the page's memory, which a worker keeps on the disk. */
export class KeptFiles {
  private readonly files = new Map<string, MemoryFile>();
  /** What the writer has not confirmed yet, by the number of the commit. */
  private readonly unstored = new Map<number, { fileName: string; pages: Set<number>; version: number }>();
  private lastNumber = 0;
  private isPageLeft = false;

  /** False while the browser refuses to store earlier commits: then there must be no further ones. */
  canStore = true;

  constructor(private readonly writer: Worker) {
    addEventListener('pagehide', () => {
      this.isPageLeft = true;
      this.saveLeftOvers();
    });
    addEventListener('pageshow', () => {
      this.isPageLeft = false;
    });
  }

  /** Resolves when every file is in memory. */
  open(): Promise<void> {
    const fromBefore = leftOvers.all();
    return new Promise((resolve, reject) => {
      const fail = (reason: string) =>
        reject(new Error(`The records in this browser can't be opened. ${reason}`));
      this.writer.onerror = ({ message }) => fail(message);
      this.writer.onmessage = ({ data }: MessageEvent<FromWriter>) => {
        if (data.news === 'not opened') fail(data.reason);
        if (data.news === 'stored') this.confirm(data.number);
        if (data.news === 'not stored') this.refuse(data.reason);
        if (data.news !== 'opened') return;
        for (const [name, content] of data.files) this.add(name, content);
        // Removed only after the writer has opened the files, so a failed opening leaves them for
        // the next try.
        for (const name of fromBefore.keys()) leftOvers.remove(name);
        resolve();
      };
      this.send({ task: 'open', leftOvers: fromBefore });
    });
  }

  named(fileName: string): MemoryFile {
    return this.files.get(fileName) ?? this.add(fileName, new Uint8Array());
  }

  private add(fileName: string, content: Uint8Array<ArrayBuffer>): MemoryFile {
    const file = new MemoryFile(content, (pages) => this.store(fileName, pages));
    this.files.set(fileName, file);
    return file;
  }

  private send(message: ToWriter, moved: Transferable[] = []) {
    this.writer.postMessage(message, moved);
  }

  private store(fileName: string, pages: Set<number>) {
    this.lastNumber += 1;
    const { content } = this.named(fileName);
    this.unstored.set(this.lastNumber, { fileName, pages, version: versionOf(content) });
    const commit = packCommit(content, pages);
    // The buffer moves to the worker and is empty here afterwards. So `unstored` keeps page
    // numbers only, and `saveLeftOvers` packs their content from memory again.
    this.send({ task: 'store', number: this.lastNumber, fileName, commit }, [commit.buffer]);
    if (this.isPageLeft) this.saveLeftOvers();
  }

  private confirm(lastStored: number) {
    this.canStore = true;
    for (const number of this.unstored.keys()) {
      // One confirmation covers the earlier numbers too: with 3, 4 and 5 waiting, 4 leaves just 5.
      if (number <= lastStored) this.unstored.delete(number);
    }
  }

  private refuse(reason: string) {
    // One dialog for a run of refusals; `confirm` ends the run.
    if (!this.canStore) return;
    this.canStore = false;
    dialogs.show({
      title: 'Records not stored',
      message: `The browser has not stored the last changes, and none are accepted until it does. Free some space on this device and keep the page open meanwhile. (${reason})`,
    });
  }

  private saveLeftOvers() {
    const left = [...this.unstored.values()];
    for (const name of new Set(left.map(({ fileName }) => fileName))) {
      const ofFile = left.filter(({ fileName }) => fileName === name);
      const pages = new Set(ofFile.flatMap((commit) => [...commit.pages]));
      // The map keeps the order of insertion, so the first entry is the oldest, and one less is
      // the version before it. With 7 and 8 unconfirmed, this gives 6: the merged commit suits a
      // file at version 6 or 7, and one at 8 has it already.
      leftOvers.save(name, packCommit(this.named(name).content, pages, ofFile[0]!.version - 1));
    }
  }
}
