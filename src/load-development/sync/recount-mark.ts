import type { SecureStore } from '../../platform/secure-store';
import type { RecountMark } from './pass/options';

const KEY = 'tallowvane.sync.recount.v1.';

export const createRecountMark = (storage: SecureStore, ownerUserId: string): RecountMark => ({
  isSet: async () => (await storage.get(KEY + ownerUserId)) !== null,
  set: () => storage.set(KEY + ownerUserId, 'due'),
  clear: () => storage.delete(KEY + ownerUserId),
});
