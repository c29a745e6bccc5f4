import type { SecureStore } from '../../platform/secure-store';
import { isRecord, numberOrNull, textOf } from '../../shared/stored-values';

/** How far this phone has read the server's changes of an account. */
export interface OwnerDeviceCursor {
  ownerUserId: string;
  deviceId: string;
  cursor: number;
}

type TextStore = Pick<SecureStore, 'get' | 'set' | 'delete'>;

const KEY = 'tallowvane.sync.cursor.v1.';

function stableIdentifier(value: unknown, label: string): string {
  const id = textOf(value).trim().toLowerCase();
  if (/^[a-z0-9._-]{1,160}$/.test(id)) return id;
  throw new Error(`${label} must be a non-empty stable identifier.`);
}

function cursorNumber(value: unknown): number {
  const cursor = numberOrNull(value);
  if (cursor !== null && Number.isSafeInteger(cursor) && cursor >= 0) return cursor;
  throw new Error('A sync cursor must be a non-negative safe integer.');
}

/**
 * The cursor that a stored text holds for this account and phone; 0 when it holds none. What can't be read and what another
 * phone has read, before its backup was put on this one, doesn't count: reading everything again does no harm.
 */
function storedCursor(text: string | null, ownerUserId: string, deviceId: string): number {
  try {
    const stored: unknown = JSON.parse(text || 'null');
    const isOwn = isRecord(stored) && stored.ownerUserId === ownerUserId && stored.deviceId === deviceId;
    return isOwn ? cursorNumber(stored.cursor) : 0;
  } catch {
    return 0;
  }
}

export function createOwnerDeviceCursorStore(storage: TextStore) {
  async function load(owner: string, device: string): Promise<OwnerDeviceCursor> {
    const ownerUserId = stableIdentifier(owner, 'Owner account');
    const deviceId = stableIdentifier(device, 'Device');
    const text = await storage.get(KEY + ownerUserId);
    return Object.freeze({ ownerUserId, deviceId, cursor: storedCursor(text, ownerUserId, deviceId) });
  }

  async function write(position: OwnerDeviceCursor): Promise<OwnerDeviceCursor> {
    await storage.set(KEY + position.ownerUserId, JSON.stringify(position));
    return Object.freeze(position);
  }

  return Object.freeze({
    load,

    async save(ownerUserId: string, deviceId: string, next: number): Promise<OwnerDeviceCursor> {
      const stored = await load(ownerUserId, deviceId);
      const cursor = cursorNumber(next);
      if (cursor >= stored.cursor) return write({ ...stored, cursor });
      throw new Error(`The sync cursor cannot move backwards from ${stored.cursor} to ${cursor}.`);
    },

    /** Keeps the further one of the two. */
    async advance(ownerUserId: string, deviceId: string, next: number): Promise<OwnerDeviceCursor> {
      const stored = await load(ownerUserId, deviceId);
      const cursor = cursorNumber(next);
      return cursor > stored.cursor ? write({ ...stored, cursor }) : stored;
    },

    /** Everything is to be read again. */
    async clear(ownerUserId: string, deviceId: string): Promise<void> {
      const stored = await load(ownerUserId, deviceId);
      await storage.delete(KEY + stored.ownerUserId);
    },
  });
}
