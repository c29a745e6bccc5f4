import type { Workbench } from '../workbench';

/** The owner was asked, and said no: nothing is in doubt. */
export class SaidNo extends Error {
  override readonly message: string = 'Nothing was saved.';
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
