import type { StoreApi } from 'zustand/vanilla';
import type { SecureStore } from '../../../platform/secure-store';
import { errorText } from '../../../shared/error-text';
import { whenDoneAfterAll, withLoadDevelopmentTimeout } from '../writes/time-limit';
import { type LoadDevelopmentRoute, SCOPE_ROUTE } from './route';
import {
  createLoadDevelopmentRouteSaveQueue,
  loadLoadDevelopmentRouteState,
  saveLoadDevelopmentRouteState,
} from './route-storage';

export interface RouteState {
  route: LoadDevelopmentRoute;
  /** The place couldn't be read at the start, or not be stored since. */
  routeProblem: { message: string; isUnsaved: boolean } | null;
}

export const AT_THE_BEGINNING: RouteState = { route: SCOPE_ROUTE, routeProblem: null };

interface RoutePorts {
  ownerUserId: string;
  secureStore: SecureStore;
  state: Pick<StoreApi<RouteState>, 'getState' | 'setState'>;
}

/** Stores every place that the owner goes to: the app's next start opens it again. */
export function createKeptRoute({ ownerUserId, secureStore, state }: RoutePorts) {
  const saves = createLoadDevelopmentRouteSaveQueue((route) =>
    saveLoadDevelopmentRouteState(ownerUserId, route, secureStore),
  );

  async function keep(): Promise<void> {
    try {
      await withLoadDevelopmentTimeout(saves.save(state.getState().route), {
        operationName: 'Saving the current Load Development screen',
      });
      state.setState({ routeProblem: null });
    } catch (error) {
      const message = errorText(error, 'The current Load Development screen could not be saved.');
      const routeProblem = { message, isUnsaved: true };
      state.setState({ routeProblem });
      whenDoneAfterAll(
        error,
        () => state.getState().routeProblem === routeProblem && state.setState({ routeProblem: null }),
      );
    }
  }

  async function restore(): Promise<void> {
    try {
      const route = await withLoadDevelopmentTimeout(
        loadLoadDevelopmentRouteState(ownerUserId, secureStore),
        { operationName: 'Restoring the previous Load Development screen' },
      );
      state.setState({ route: route ?? SCOPE_ROUTE, routeProblem: null });
    } catch (error) {
      const message = errorText(error, 'The previous Load Development screen could not be restored.');
      state.setState({ route: SCOPE_ROUTE, routeProblem: { message, isUnsaved: false } });
    }
  }

  return {
    restore,

    /** It shows at once; a place that can't be stored is still a place to be. */
    goTo(route: LoadDevelopmentRoute): void {
      state.setState({ route });
      void keep();
    },

    /** After a problem: stores the place again, or reads the one that couldn't be read. */
    retry: (): Promise<void> => (state.getState().routeProblem?.isUnsaved ? keep() : restore()),
  };
}
