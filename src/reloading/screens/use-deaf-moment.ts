import { useEffect, useState } from 'react';
import { useCore } from '../../core/core-context';

const DEAF_MS = 400;

/** For a press after which something else lies beneath the finger: the second tap of a double one must not hit that. */
export function useDeafMoment(): [isDeaf: boolean, begin: () => void] {
  const { timers } = useCore().platform;
  const [isDeaf, setDeaf] = useState(false);
  useEffect(() => (isDeaf ? timers.after(DEAF_MS, () => setDeaf(false)) : undefined), [isDeaf, timers]);
  return [isDeaf, () => setDeaf(true)];
}
