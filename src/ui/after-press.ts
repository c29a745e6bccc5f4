/** Nothing to follow: on the phone a press leaves the focus where it is. */
export function followPresses(): void {}

/** The phone tells that a field was left before it tells which one is touched now, and that has to keep its place. */
export const afterPress = (run: () => void): void => void setTimeout(run);
