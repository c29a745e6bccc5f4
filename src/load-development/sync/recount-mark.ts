/*
 * Keeps a stored mark for each owner that a recount is due, until a comparison has ended without a
 * new reason.
 */
import type { SecureStore } from '../../platform/secure-store';
import type { RecountMark } from './pass/options';

const KEY = 'tallowvane.sync.recount.v1.';

export function createRecountMark(storage: SecureStore, ownerUserId: string): RecountMark {
  const key = KEY + ownerUserId;
  let reasons = 0;
  return {
    isSet: async () => (await storage.get(key)) !== null,
    async set() {
      reasons += 1;
      await storage.set(key, 'due');
    },
    async settle(compare) {
      // If set is called while compare runs, reasons goes from 1 to 2, say, and the mark stays. It
      // also stays when compare fails.
      const known = reasons;
      await compare();
      if (reasons === known) await storage.delete(key);
    },
  };
}
