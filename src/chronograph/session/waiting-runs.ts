import { createStore } from 'zustand/vanilla';
import type { ChronographSession } from '../../records/velocity/chronograph-session';

/** A run of load development that a session's rounds can belong to. */
export interface WaitingRun {
  id: string;
  name: string;
  /** No mean of its rounds is the velocity of any load. */
  hasSeveralCharges: boolean;
  /** Leads to where the rounds of this session are shared out. */
  open(sessionId: string): void;
}

/** Load development tells them, the latest first. */
export const createWaitingRuns = () =>
  createStore<{ runsFor(session: ChronographSession): readonly WaitingRun[] }>(() => ({ runsFor: () => [] }));
