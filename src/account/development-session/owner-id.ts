import { sha256Text } from '../../shared/sha256';
import { uuidFrom } from '../../shared/uuid';

/** Under which id load development keeps an account's records: the same on every phone and on the server. */
export function deriveLoadDevelopmentOwnerId(accountId: string): string {
  const name = accountId.trim();
  if (!name) throw new Error('A verified QUENLARK account id is required.');
  return uuidFrom(sha256Text(`quenlark:load-development-owner:v1\0${name}`), 5);
}

/** Null while nobody is signed in. */
export const resolveLoadDevelopmentOwnerId = (accountId: string | null) =>
  accountId ? deriveLoadDevelopmentOwnerId(accountId) : null;
