import { errorText } from '../../shared/error-text';
import { isRecord } from '../../shared/stored-values';
import type { LocalData } from '../local-data';
import { normalizePersonalItemData } from '../normalize';
import { refuseNewerDocument } from '../schema';

export type ProtectedLocalState<Data> =
  | { status: 'missing'; data: null; rawValue: null; error: null }
  | { status: 'ok'; data: Data; rawValue: string; error: null }
  | { status: 'recovery_required'; data: null; rawValue: string; error: string };

export function decodeProtectedLocalState<Data>(
  rawValue: string | null | undefined,
  decode: (parsed: unknown) => Data,
): ProtectedLocalState<Data> {
  if (rawValue === undefined || rawValue === null) {
    return { status: 'missing', data: null, rawValue: null, error: null };
  }
  try {
    return { status: 'ok', data: decode(JSON.parse(rawValue)), rawValue, error: null };
  } catch (failure) {
    const error = errorText(failure, 'The stored record could not be decoded safely.').trim();
    return { status: 'recovery_required', data: null, rawValue, error };
  }
}

export const decodeLocalData =
  (provenLater: boolean) =>
  (parsed: unknown): LocalData => {
    if (!isRecord(parsed)) {
      throw new Error('The local record is not a valid TallowVane-compatible data object.');
    }
    refuseNewerDocument(parsed);
    return normalizePersonalItemData(parsed, { provenLater });
  };

/** The document in a stored text; null when it can't be read. */
export function decodeRawLocalData(rawValue: string | null): LocalData | null {
  return decodeProtectedLocalState(rawValue, decodeLocalData(false)).data;
}

export function assertProtectedLocalStateWritable(key: string, register: ReadonlyMap<string, string>): void {
  const reason = register.get(key);
  if (reason !== undefined) {
    throw new Error(`Local record ${key} is protected because recovery is required: ${reason}`);
  }
}
