import type { DatabaseConnection, LaterStatements } from '../../platform/database-connection';

/** One account's tables, through the open connection or inside one transaction. */
export interface StoreHandle extends LaterStatements {
  readonly accountId: string;
}

export interface StoreConnection extends StoreHandle {
  /** Everything that the work writes is stored, or nothing. */
  exclusive<Result>(work: (transaction: StoreHandle) => Promise<Result>): Promise<Result>;
}

export const storeConnection = ({ later }: DatabaseConnection, accountId: string): StoreConnection => ({
  ...later,
  accountId,
  exclusive: (work) => later.exclusive((transaction) => work({ ...transaction, accountId })),
});

export interface WriteOptions {
  /** False for what came from the server: it isn't sent back, and an older version of it replaces nothing. */
  enqueueOutbox?: boolean;
}

export function enqueue(options?: WriteOptions): boolean {
  return options?.enqueueOutbox !== false;
}
