/*
 * Listens for the browser's online event, which comes with a change only.
 */
import type { Network } from './network';

export const network: Network = {
  onReturn(listener) {
    addEventListener('online', listener);
    return () => removeEventListener('online', listener);
  },
};
