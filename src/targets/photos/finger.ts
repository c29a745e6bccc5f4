/** Where a finger touches the screen, and when. */
export interface Finger {
  readonly x: number;
  readonly y: number;
  readonly atMs: number;
}

/** In units of the screen a millisecond. */
const SLOW = 0.1;
const QUICK = 0.4;
const FINEST_SHARE = 0.2;

/** How far a mark goes along with the finger: a slow one moves it finely, a quick one takes it along. */
export function shareOfMovement(before: Finger, now: Finger): number {
  const speed = Math.hypot(now.x - before.x, now.y - before.y) / Math.max(now.atMs - before.atMs, 1);
  const quickness = Math.min(1, Math.max(0, (speed - SLOW) / (QUICK - SLOW)));
  return FINEST_SHARE + (1 - FINEST_SHARE) * quickness;
}

const REST_MS = 200;
const LEAST_SWIPE = 12;

/** A finger that goes up or down at once wants to scroll the page; one that marks rests first. */
export function isSwipe(began: Finger, now: Finger): boolean {
  const [across, along] = [Math.abs(now.x - began.x), Math.abs(now.y - began.y)];
  return now.atMs - began.atMs < REST_MS && along > LEAST_SWIPE && along > 2 * across;
}

const TAP_MS = 300;
const TAP_REACH = 8;

/** A short touch, which takes nothing along. */
export const isTap = (began: Finger, released: Finger): boolean =>
  released.atMs - began.atMs < TAP_MS && Math.hypot(released.x - began.x, released.y - began.y) < TAP_REACH;

const HELD_REACH = 60;

/** A finger that rests means the place beneath it. One that goes on from there may have meant to scroll. */
export const isHeld = (began: Finger, released: Finger): boolean =>
  released.atMs - began.atMs >= TAP_MS && Math.hypot(released.x - began.x, released.y - began.y) < HELD_REACH;

const BOUNCE_MS = 200;
const BOUNCE_REACH = 3;

/** A glove that touches twice marks one hole, not two. */
export const isBounce = (released: Finger, touched: Finger): boolean =>
  touched.atMs - released.atMs < BOUNCE_MS &&
  Math.hypot(touched.x - released.x, touched.y - released.y) < BOUNCE_REACH;
