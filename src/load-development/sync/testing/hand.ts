import type { LoadDevelopmentSnapshot } from '../../model/records/snapshot';
import type { Doable } from '../../workbench/runner';
import { requireDone } from '../../workbench/writes/require-done';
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

export function handAt(given: Omit<Hand, 'records' | 'does'>): Hand {
  const { workbench } = given.app;
  const does = Object.entries(workbench.do).map(([name, operation]) => [
    name,
    (...all: never[]) => requireDone(workbench, (operation as (...all: never[]) => Promise<boolean>)(...all)),
  ]);
  return { ...given, records: workbench.getState().snapshot, does: Object.fromEntries(does) };
}
