import type { Core } from '../core/core';
import { onOtherPage } from '../core/navigation';
import type { Platform } from '../platform/platform';
import { LOOK_EVERY_MS, RECENT_MS, untilNextLook } from './record-sync/last-heard';

const KNOCKS = 5;
const KNOCK_EVERY_MS = 4000;

type KnockingPorts = Pick<Platform, 'appState' | 'network' | 'timers'> &
  Pick<Core, 'navigation' | 'request' | 'session'> & { monotonicMs(): number };

/**
 * Finds a lost server once it can be reached again: whatever waits goes on then, and its own tries grow rare without reception.
 * Gives the function that stops it.
 */
export function startKnocking(ports: KnockingPorts): () => void {
  const { appState, network, timers, navigation, request, session, monotonicMs } = ports;
  let isStopped = false;
  let cancelNext: (() => void) | null = null;
  const isLost = () => !isStopped && session.token() !== null && !session.getState().transportOnline;

  /** A phone often has a network a moment before anybody is heard over it. */
  function knock(tries = KNOCKS): void {
    if (!isLost() || tries === 0) return;
    request('/me').catch(() => timers.after(KNOCK_EVERY_MS, () => knock(tries - 1)));
  }

  /** A weak signal carries again without any word from the phone. Who has it in front waits no longer than for other news. */
  function knockAtNextLook(): void {
    if (!isLost() || appState.current() !== 'active') {
      cancelNext?.();
      cancelNext = null;
    } else if (!cancelNext) {
      const waitMs = untilNextLook(monotonicMs());
      // Whoever was lost a moment ago isn't back yet.
      cancelNext = timers.after(waitMs < RECENT_MS ? waitMs + LOOK_EVERY_MS : waitMs, () => {
        cancelNext = null;
        knock(1);
        knockAtNextLook();
      });
    }
  }

  const stops = [
    network.onReturn(() => knock()),
    // The network may have been there all the time, without the server. Whoever uses the phone doesn't wait for the next try.
    onOtherPage(navigation, () => knock(1)),
    session.subscribe(knockAtNextLook),
    appState.add((state) => {
      if (state === 'active') knock(1);
      knockAtNextLook();
    }),
  ];
  return () => {
    isStopped = true;
    knockAtNextLook();
    for (const stop of stops) stop();
  };
}
