import { errorText } from '../../../shared/error-text';
import type { ReplayedCabinet } from '../../commands/replayed-cabinet';

/** The server sent data of another account. This alone ends a restore: nothing of such an answer may be stored. */
export class ForeignDataError extends Error {}

const UNREADABLE = 'it could not be read.';

/** Makes one record. One that can't be made is left out with a sentence: it must not cost the owner all the others. */
export function orLeaveOut({ warnings }: Pick<ReplayedCabinet, 'warnings'>, what: string, make: () => void) {
  try {
    make();
  } catch (error) {
    if (error instanceof ForeignDataError) throw error;
    // What no check expected has no words for the owner.
    const reason = error instanceof TypeError ? UNREADABLE : errorText(error, UNREADABLE);
    warnings.push(`${what} stays on the server: ${reason}`);
  }
}
