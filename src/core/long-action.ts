import { nextTurn, type Timers } from '../shared/timers';
import { failureNotice, type Notice } from './asking';
import type { Busy } from './busy';

export interface LongAction {
  /** In the user's words. */
  doing: string;
  /** Said when the work fails without a sentence of its own. */
  failure: Notice;
}

export interface LongActionPorts {
  busy: Busy;
  timers: Timers;
  /** Where the user reads of a failure: usually a dialog. */
  tell(failure: Notice): void;
}

/** Has the screen say what is being done, does it, and tells when it fails. Undefined when nothing came of it. */
export async function perform<Result>(
  { busy, timers, tell }: LongActionPorts,
  { doing, failure }: LongAction,
  work: () => Promise<Result>,
): Promise<Result | undefined> {
  try {
    return await busy.run(doing, async () => {
      await nextTurn(timers);
      return work();
    });
  } catch (error) {
    tell(failureNotice(error, failure));
    return undefined;
  }
}
