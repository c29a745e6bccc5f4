import { createStore } from 'zustand/vanilla';

/** Longer than between two taps of a thick finger, shorter than anybody needs to read what is new. */
const MOMENT_MS = 600;

/** Before that nobody has read what can't be undone. */
export const UNREAD_MS = 1000;

/** What comes this soon after a press is its answer. */
const ANSWER_MS = 1000;

/** A place on the screen, in its own points. */
export interface Spot {
  x: number;
  y: number;
}

interface SecondTap {
  /** Whether taps are ignored just now. */
  isIgnored: boolean;
  /** Only here; null: everywhere. */
  spot: Spot | null;
}

let end: ReturnType<typeof setTimeout> | undefined;
let lastPress = { spot: { x: 0, y: 0 }, control: '', atMs: Number.NEGATIVE_INFINITY };

export const secondTap = createStore<SecondTap>(() => ({ isIgnored: false, spot: null }));

/** Every press tells where the finger came down, and on what. */
export function notePress(spot: Spot, control: string): void {
  lastPress = { spot, control, atMs: performance.now() };
}

/** What is gone by its own press, such as a record that was archived, leaves its place to the next one. */
export function leavePlace(control: string): void {
  if (control === lastPress.control && performance.now() - lastPress.atMs < ANSWER_MS) ignoreSecondTap();
}

/**
 * For all that puts something else beneath the finger while what was pressed stays: the second tap of a double one isn't meant for that.
 * Whoever presses elsewhere means it, unless the new thing came by itself.
 */
export function ignoreSecondTap(forMs = MOMENT_MS): void {
  clearTimeout(end);
  const isAnswer = performance.now() - lastPress.atMs < ANSWER_MS;
  secondTap.setState({ isIgnored: true, spot: isAnswer ? lastPress.spot : null });
  end = setTimeout(() => secondTap.setState({ isIgnored: false }), forMs);
}
