import { createStore } from 'zustand/vanilla';

/** Longer than between the two taps of a double one, shorter than anybody needs to read what is new. */
const MOMENT_MS = 400;

let end: ReturnType<typeof setTimeout> | undefined;

/** Whether taps are ignored just now. */
export const secondTap = createStore(() => ({ isIgnored: false }));

/** For all that puts something else beneath the finger: the second tap of a double one isn't meant for that. */
export function ignoreSecondTap(): void {
  clearTimeout(end);
  secondTap.setState({ isIgnored: true });
  end = setTimeout(() => secondTap.setState({ isIgnored: false }), MOMENT_MS);
}
