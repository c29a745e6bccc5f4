/*
 * Keeps one landmark for each owner as JSON text in the secure store, under a key that ends in the
 * owner's user id, so owners who share a phone keep separate ones.
 */
import type { SecureStore } from '../../platform/secure-store';
import { membersOf, textOf } from '../../shared/stored-values';
import type { Landmark, LandmarkStore } from './pass/options';

/** What can't be read is none: the phone learns a new one with its next commit. */
function storedLandmark(text: string | null): Landmark | null {
  try {
    const { place, command } = membersOf(JSON.parse(text || 'null'));
    // A place of 0 is kept: what counts as none is a missing or empty command.
    return command ? { place: Number(place), command: textOf(command) } : null;
  } catch {
    return null;
  }
}

const KEY = 'tallowvane.sync.landmark.v1.';

export const createLandmarkStore = (
  storage: Pick<SecureStore, 'get' | 'set' | 'delete'>,
  ownerUserId: string,
): LandmarkStore => ({
  load: async () => storedLandmark(await storage.get(KEY + ownerUserId)),
  keep: (landmark) => storage.set(KEY + ownerUserId, JSON.stringify(landmark)),
  forget: () => storage.delete(KEY + ownerUserId),
});
