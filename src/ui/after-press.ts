/** Nothing to follow: on the phone a press leaves the focus where it is. */
export function followPresses(): void {}

export const afterPress = (run: () => void): void => run();
