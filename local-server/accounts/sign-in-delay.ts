import { Refusal } from '../requests';

const FREE_TRIES = 5;
const LONGEST_WAIT_MS = 60_000;
const FORGOTTEN_AFTER_MS = 15 * 60_000;

/**
 * Slows down guessing. Tries count for one account from one address, and a wait never grows past a minute:
 * a stranger can't lock the owner out. The clock must be a steady one: a wait ends also when the time is set back.
 */
export function createSignInDelay(now: () => number) {
  const tries = new Map<string, { count: number; nextAtMs: number }>();

  function forgetOldTries() {
    for (const [who, { nextAtMs }] of tries) {
      if (now() - nextAtMs > FORGOTTEN_AFTER_MS) tries.delete(who);
    }
  }

  return {
    /** Counts before the password is checked: many tries at once gain nothing. */
    countTry(who: string) {
      forgetOldTries();
      const { count, nextAtMs } = tries.get(who) ?? { count: 0, nextAtMs: 0 };
      const waitMs = nextAtMs - now();
      if (waitMs > 0) {
        const seconds = Math.ceil(waitMs / 1000);
        throw new Refusal(429, `Too many failed sign-ins. Try again in ${seconds} s.`);
      }
      const triesTooMany = count + 1 - FREE_TRIES;
      const delayMs = triesTooMany < 0 ? 0 : Math.min(1000 * 2 ** triesTooMany, LONGEST_WAIT_MS);
      tries.set(who, { count: count + 1, nextAtMs: now() + delayMs });
    },
    succeeded(who: string) {
      tries.delete(who);
    },
  };
}
