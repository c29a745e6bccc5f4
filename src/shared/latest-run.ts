export interface Run {
  /** False once a newer run has begun or the runs were cancelled: then its result must be dropped. */
  isLatest(): boolean;
}

/** For work that waits: only the latest run's result counts, however late an older one arrives. */
export function latestRun(): { begin(): Run; cancel(): void } {
  let latest = 0;
  return {
    begin() {
      latest += 1;
      const own = latest;
      return { isLatest: () => own === latest };
    },
    cancel() {
      latest += 1;
    },
  };
}
