/**
 * Runs works of one name one after the other. Who waits longer than the limit gets the error instead, so that
 * a work which waits for itself ends.
 */
export function createTurns(longestWaitMs: number, tooLong: () => unknown) {
  /** When all turns taken so far have ended, for each name with turns under way. */
  const lastEnds = new Map<string, Promise<unknown>>();

  function waitFor(end: Promise<unknown>): Promise<unknown> {
    let timer: ReturnType<typeof setTimeout>;
    const limit = new Promise((_, reject) => {
      timer = setTimeout(() => reject(tooLong()), longestWaitMs);
    });
    return Promise.race([end, limit]).finally(() => clearTimeout(timer));
  }

  return async function takeTurn<Result>(name: string, work: () => Promise<Result>): Promise<Result> {
    const before = lastEnds.get(name);
    let endOwn = () => {};
    const own = new Promise<void>((resolve) => {
      endOwn = resolve;
    });
    const end = Promise.all([before, own]).then(() => {
      if (lastEnds.get(name) === end) lastEnds.delete(name);
    });
    lastEnds.set(name, end);
    try {
      if (before) await waitFor(before);
      return await work();
    } finally {
      endOwn();
    }
  };
}
