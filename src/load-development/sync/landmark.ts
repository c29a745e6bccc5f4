import type { SecureStore } from '../../platform/secure-store';
import { membersOf, textOf } from '../../shared/stored-values';
import type { LandmarkStore } from './pass/options';

const KEY = 'tallowvane.sync.landmark.v1.';

export const createLandmarkStore = (
  storage: Pick<SecureStore, 'get' | 'set' | 'delete'>,
  ownerUserId: string,
): LandmarkStore => ({
  async load() {
    const { place, command } = membersOf(JSON.parse((await storage.get(KEY + ownerUserId)) ?? 'null'));
    return command ? { place: Number(place), command: textOf(command) } : null;
  },
  keep: (landmark) => storage.set(KEY + ownerUserId, JSON.stringify(landmark)),
  forget: () => storage.delete(KEY + ownerUserId),
});
