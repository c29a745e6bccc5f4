/** Prints a line at once: the runner would keep it until the end. */
export const say = (text: string): void => void process.stdout.write(`${text}\n`);
