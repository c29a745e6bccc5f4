interface Turn {
  begin(): void;
}

/**
 * Runs a few works at once, and of one name only one at a time. The names take turns, so whoever asks without pause
 * keeps only himself waiting. Who waits longer than the limit gets the error instead.
 */
export function createFairTurns(mostAtOnce: number, longestWaitMs: number, tooLong: () => unknown) {
  const underWay = new Set<string>();
  /** Who was served last stands last. */
  const lines = new Map<string, Turn[]>();

  function beginNext() {
    for (const [name, line] of lines) {
      if (underWay.size >= mostAtOnce) return;
      if (underWay.has(name)) continue;
      const turn = line.shift();
      lines.delete(name);
      if (line.length > 0) lines.set(name, line);
      if (!turn) continue;
      underWay.add(name);
      turn.begin();
    }
  }

  const waitInLine = (name: string) =>
    new Promise<void>((resolve, reject) => {
      const line = lines.get(name) ?? [];
      const limit = setTimeout(() => {
        line.splice(line.indexOf(turn), 1);
        reject(tooLong());
      }, longestWaitMs);
      const turn = {
        begin() {
          clearTimeout(limit);
          resolve();
        },
      };
      line.push(turn);
      lines.set(name, line);
      beginNext();
    });

  return async function takeTurn<Result>(name: string, work: () => Promise<Result>): Promise<Result> {
    await waitInLine(name);
    try {
      return await work();
    } finally {
      underWay.delete(name);
      beginNext();
    }
  };
}
