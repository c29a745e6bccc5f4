import { errorText } from './error-text';

const STORAGE_FULL = 'This phone’s storage is full. Free some space, then try again.';

/** As the database says it, a browser, and the phone's own files. */
const isStorageFull = (error: unknown): boolean =>
  (error as { code?: unknown } | null)?.code === 'SQLITE_FULL' || /QuotaExceeded|ENOSPC/.test(String(error));

/** Why something was not stored, in words for whoever holds the phone. */
export const storageReason = (error: unknown, otherwise: string): string =>
  isStorageFull(error) ? STORAGE_FULL : errorText(error, otherwise);
