/*
 * Checks both ways out of a failed request: a new error with the sentence for users, or the very
 * same error once the signal is aborted.
 */
import { expect, test } from 'vitest';
import { namingLostConnection } from './lost-connection';

test('a lost connection is told in words that a shooter understands, and a request that was called off isn’t', async () => {
  const lost = new TypeError('Failed to fetch');
  await expect(namingLostConnection(Promise.reject(lost))).rejects.toThrow(
    /^The server could not be reached\./,
  );
  await expect(namingLostConnection(Promise.reject(lost), AbortSignal.abort())).rejects.toBe(lost);
});
