import type { DatabaseConnection, LaterStatements } from '../../../platform/database-connection';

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
  /** False for what the server sent. */
  enqueueOutbox?: boolean;
}

export const PULLED: WriteOptions = { enqueueOutbox: false };

/**
 * Whether the server sent the record. Then it isn't sent back, nor is its file, and it joins what this phone holds instead
 * of taking its place.
 */
export const isPulled = (options?: WriteOptions): boolean => options?.enqueueOutbox === false;
