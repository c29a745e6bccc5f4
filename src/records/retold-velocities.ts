import { createStore } from 'zustand/vanilla';
import { roundTo } from '../shared/numbers';

/** What the shots behind a load's velocity say by now; null where none of them counts any more. */
export type RetoldFps = number | null;

/**
 * The loads whose velocity came out of load development, where its shots have moved to another charge or were left out since. Load
 * development tells them; by the load's id.
 */
export const createRetoldVelocities = () =>
  createStore<{ byLoad: ReadonlyMap<string, RetoldFps> }>(() => ({ byLoad: new Map() }));

export const retoldText = (loadFps: number, retold: RetoldFps): string =>
  `The shots behind this load’s ${roundTo(loadFps, 1)} fps were moved or left out since. ${
    retold === null ? 'None of them counts any more.' : `They say ${roundTo(retold, 1)} fps by now.`
  }`;
