import { createStore } from 'zustand/vanilla';
import type { ChronographSession } from '../../records/chronograph-session';

/** A run of load development that a session's rounds can belong to. */
export interface WaitingRun {
  id: string;
  name: string;
  /** Leads to where they are shared out. */
  open(): void;
}

/** Load development tells them, the latest first. */
export const createWaitingRuns = () =>
  createStore<{ runsFor(session: ChronographSession): readonly WaitingRun[] }>(() => ({ runsFor: () => [] }));
