import type { LoadDevelopmentRequest } from '../../account/development-session/request';
import { isRecord } from '../../shared/stored-values';

/** One line of the server's history. Only commands tell a phone something: the rest are the server's own records. */
export interface PulledChange {
  entity_type: string;
  payload: unknown;
}

/** Where a page ends. */
export interface PageEnd {
  nextCursor: number;
  hasMore: boolean;
}

export type ChangeHandler = (changes: readonly PulledChange[], end: PageEnd) => Promise<void>;

const MOST_CHANGES = 500;
const USUAL_CHANGES = 200;

const wholeFrom = (least: number, value: number | null | undefined): number =>
  Math.max(least, Math.trunc(value || 0));

/** Reads one page of what has changed on the server, and gives where the next one begins once this one was handled. */
export async function pullLoadDevelopmentChanges({
  api,
  cursor,
  limit,
  onChanges,
}: {
  api: LoadDevelopmentRequest;
  cursor: number;
  limit?: number;
  onChanges: ChangeHandler;
}): Promise<PageEnd & { changeCount: number }> {
  const from = wholeFrom(0, cursor);
  const most = Math.min(MOST_CHANGES, wholeFrom(1, limit || USUAL_CHANGES));
  const reply = await api(`/v1/load-development/sync/pull?cursor=${from}&limit=${most}`);
  if (!isRecord(reply)) throw new Error('Canonical sync pull returned an invalid response.');
  const { changes, nextCursor, hasMore } = reply;
  if (!Array.isArray(changes) || !Number.isInteger(nextCursor) || typeof hasMore !== 'boolean') {
    throw new Error('Canonical sync pull response is incomplete.');
  }
  const end = { nextCursor: nextCursor as number, hasMore };
  await onChanges(changes, end);
  return { ...end, changeCount: changes.length };
}
