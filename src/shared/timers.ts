/** Timers as the stores ask for them: one call to start, and what it returns calls it off. */
export interface Timers {
  after(ms: number, run: () => void): () => void;
}

/** Until the screen has drawn what was set, before work that keeps the phone busy. */
export const nextTurn = (timers: Timers): Promise<void> =>
  new Promise((resolve) => {
    timers.after(0, resolve);
  });

export const systemTimers: Timers = {
  after(ms, run) {
    const timer = setTimeout(run, ms);
    return () => clearTimeout(timer);
  },
};
