import { createStore } from 'zustand/vanilla';

/** Longer than between two taps of a thick finger, shorter than anybody needs to read what is new. */
const MOMENT_MS = 600;

/** Before that nobody has read what can't be undone. */
export const UNREAD_MS = 1000;

let end: ReturnType<typeof setTimeout> | undefined;

/** Whether taps are ignored just now. */
export const secondTap = createStore(() => ({ isIgnored: false }));

/** For all that puts something else beneath the finger: the second tap of a double one isn't meant for that. */
export function ignoreSecondTap(forMs = MOMENT_MS): void {
  clearTimeout(end);
  secondTap.setState({ isIgnored: true });
  end = setTimeout(() => secondTap.setState({ isIgnored: false }), forMs);
}
