import type { Workbench } from '../workbench';

/** The owner was asked, and said no. An answer before that may be kept: only what they wanted to save is still open. */
export class SaidNo extends Error {
  override readonly message: string = 'What is typed here isn’t saved yet.';
}

/** The same of their words, which they change. */
export class WordsToChange extends SaidNo {
  override readonly message = 'Not saved. Change the words that tell of another charge or powder first.';

  constructor(readonly words: readonly string[] = []) {
    super();
  }
}

/** The workbench says itself why something wasn't saved; for who waits for it, that is a failure with that reason. */
export async function requireDone(workbench: Workbench, isDone: Promise<boolean>): Promise<void> {
  if (await isDone) return;
  const { problem, readback, wordsToChange } = workbench.getState();
  const toChange = new WordsToChange(wordsToChange);
  if (problem === toChange.message) throw toChange;
  if (!problem && !readback) throw new SaidNo();
  throw new Error(problem || readback?.message);
}
