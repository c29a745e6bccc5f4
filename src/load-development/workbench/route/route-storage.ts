import type { SecureStore } from '../../../platform/secure-store';
import { type LoadDevelopmentRoute, parseLoadDevelopmentRouteState } from './route';

const KEY_PREFIX = 'tallowvane.ld.route.';
const ACCOUNT_ID = /^[\w.-]{1,160}$/;

function keyOf(accountId: string): string {
  const id = accountId.trim();
  if (ACCOUNT_ID.test(id)) return KEY_PREFIX + id;
  throw new Error('A verified account identifier is required for Load Development route state.');
}

export const loadLoadDevelopmentRouteState = async (
  accountId: string,
  store: Pick<SecureStore, 'get'>,
): Promise<LoadDevelopmentRoute | null> => parseLoadDevelopmentRouteState(await store.get(keyOf(accountId)));

export async function saveLoadDevelopmentRouteState(
  accountId: string,
  route: LoadDevelopmentRoute,
  store: Pick<SecureStore, 'set'>,
): Promise<void> {
  const sound = parseLoadDevelopmentRouteState(JSON.stringify(route));
  if (!sound) throw new Error('Load Development route state is invalid and was not saved.');
  await store.set(keyOf(accountId), JSON.stringify(sound));
}

export const clearLoadDevelopmentRouteState = async (
  accountId: string,
  store: Pick<SecureStore, 'delete'>,
): Promise<void> => store.delete(keyOf(accountId));

/** Writes one route after the other: the last one stays, and one that fails holds up none. */
export function createLoadDevelopmentRouteSaveQueue(write: (route: LoadDevelopmentRoute) => Promise<void>) {
  let last: Promise<void> = Promise.resolve();
  return {
    save(route: LoadDevelopmentRoute): Promise<void> {
      last = last.catch(() => {}).then(() => write(route));
      return last;
    },
  };
}
