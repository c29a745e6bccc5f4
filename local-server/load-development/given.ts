import { requireServerUuid } from '../../src/load-development/commands/server-ids';
import { errorText } from '../../src/shared/error-text';
import { Refusal } from '../requests';

/** What a check finds wrong with a request is said to whoever sent it. */
export function given<Value>(check: () => Value, members: Record<string, unknown> = {}): Value {
  try {
    return check();
  } catch (error) {
    throw new Refusal(400, errorText(error, 'The request can’t be read.'), members);
  }
}

export const givenId = (value: unknown, label: string): string =>
  given(() => requireServerUuid(value, label));
