import type { LocalData } from '../document/local-data';
import { normalizePersonalItemData } from '../document/normalize';
import { textOf } from '../shared/stored-values';

export interface AccountOptions {
  accountId: string;
  /** Other names under which the document may know the account, such as its e-mail address. */
  accountAliases?: readonly string[];
}

const nameOf = (value: unknown): string => textOf(value).trim().toLowerCase();

/** Whether a record's owner is the account; one that names nobody is everybody's. */
export function isOwnedBy(owner: unknown, { accountId, accountAliases = [] }: AccountOptions): boolean {
  return !nameOf(owner) || [accountId, ...accountAliases].map(nameOf).includes(nameOf(owner));
}

export function assertAccountOwnsData(document: LocalData, account: AccountOptions, purpose: string): void {
  if (!nameOf(account.accountId)) throw new Error(`A verified account id is required for ${purpose}.`);
  if (!isOwnedBy(document.settings.ownerUserId, account)) {
    throw new Error('The personal-item state belongs to another account.');
  }
}

/** The account's document in its normal form; fails for another's, or with another's deletions in it. */
export function documentOfAccount(document: LocalData, account: AccountOptions, purpose: string): LocalData {
  assertAccountOwnsData(document, account, purpose);
  return normalizePersonalItemData(document, { accountId: account.accountId });
}
