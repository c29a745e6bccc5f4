interface Turn {
  begin(): void;
}

/**
 * Runs works of one name one after the other. Who waits longer than the limit gets the error instead, so that
 * a work which waits for itself ends. Where only so many may run at once, the names take turns: whoever asks without
 * pause keeps only himself waiting.
 */
export function createTurns(
  longestWaitMs: number,
  tooLong: () => unknown,
  mostAtOnce = Number.POSITIVE_INFINITY,
) {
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
