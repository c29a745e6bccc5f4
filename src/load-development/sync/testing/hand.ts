import type { LoadDevelopmentSnapshot } from '../../model/records/snapshot';
import type { Doable } from '../../workbench/runner';
import { requireDone, SaidNo } from '../../workbench/writes/require-done';
import type { App, Surroundings } from './phone';

/** Who works at a phone's workbench. */
export interface Hand extends Pick<Surroundings, 'world' | 'chamberings' | 'drawer'> {
  app: App;
  /** Told apart from every other edit of the run. */
  name: string;
  records: LoadDevelopmentSnapshot;
  /** All that can be done at the workbench. Each fails with the reason why it isn't. */
  does: { readonly [Name in keyof Doable]: (...given: Parameters<Doable[Name]>) => Promise<void> };
}

/** One thing that the owner may do; nothing when there is nothing to do it to. */
export type Edit = (hand: Hand) => Promise<void>;

/** The owner was asked, and said no: nothing of it is saved, and none of that is a loss. */
export class Declined extends Error {}

export function handAt(given: Omit<Hand, 'records' | 'does'>): Hand {
  const { workbench, timesDeclined } = given.app;
  const does = Object.entries(workbench.do).map(([name, operation]) => [
    name,
    async (...all: never[]) => {
      const before = timesDeclined();
      const isDone = (operation as (...all: never[]) => Promise<boolean>)(...all);
      await requireDone(workbench, isDone).catch((error) => {
        // Who was asked nothing, or said yes, finds it saved.
        throw error instanceof SaidNo && timesDeclined() > before ? new Declined(error.message) : error;
      });
    },
  ]);
  return { ...given, records: workbench.getState().snapshot, does: Object.fromEntries(does) };
}
