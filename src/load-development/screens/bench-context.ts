import { createContext, use } from 'react';
import { useShown } from '../../core/core-context';
import type { OwnersBench } from '../load-development';
import type { Place } from '../workbench/place';
import type { WorkbenchState } from '../workbench/workbench';

export const BenchContext = createContext<OwnersBench | null>(null);

export function useBench(): OwnersBench {
  const bench = use(BenchContext);
  if (!bench) throw new Error('This screen stands outside the workbench.');
  return bench;
}

/** The workbench with what it can do: `useWorkbench().do.createPlan(title)`. */
export const useWorkbench = () => useBench().workbench;

/** What a screen shows of its state. */
export const useWorkbenchState = <Value>(select: (state: WorkbenchState) => Value): Value =>
  useShown(useWorkbench(), select);

/** All that lies open. A page is given it with what it needs: see `PAGES`. */
export function usePlace(): Place {
  const { place } = useWorkbench();
  return useWorkbenchState(place);
}

/** Nothing can be started while something is being saved or just was, or while the screen may not show what is stored. */
export const useIsLocked = (): boolean =>
  useWorkbenchState(({ busy, isResting, readback }) => busy !== '' || isResting || readback !== null);
