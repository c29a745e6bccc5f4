/*
 * Compares a command that the phone holds with the one that the server has committed under its id,
 * and gives a sentence for the first difference that counts. Identity is settled before content:
 * id, type and place first, then the payload by the rule for the command's type. `selectCommands`
 * passes the sentence on as a refusal and holds that command back.
 */
import type { Stored } from '../../../shared/stored-values';
import { commandsByType } from '../../commands/commands';
import type { SyncCommand } from '../../commands/envelope';
import { PROJECTION } from '../../commands/projections';
import { canonicalDevelopmentJson } from '../../model/values/fingerprint';

function without(payload: Stored, names: readonly string[]): Stored {
  return Object.fromEntries(Object.entries(payload).filter(([name]) => !names.includes(name)));
}

const isSame = (a: unknown, b: unknown): boolean =>
  canonicalDevelopmentJson(a) === canonicalDevelopmentJson(b);

/** Another phone that this one's backup was put on sends the same change under its own name. */
const withoutDevice = ({ deviceId, ...command }: SyncCommand) => command;

/** What the server has otherwise under a command's id, in a sentence; null when it is the same. */
export function historyDifference(command: SyncCommand, committed: SyncCommand | undefined): string | null {
  const { type, commandId, scope, payload } = command;
  const description = commandsByType.get(type);
  const isShared = description !== undefined && 'isShared' in description;
  // A shared type may have been committed from another workspace of the same owner, so the owner
  // alone is compared; for the others the whole scope has to agree.
  const isInPlace = isShared
    ? committed?.scope.ownerUserId === scope.ownerUserId
    : isSame(committed?.scope, scope);
  // Nothing committed ends here too, as `undefined` equals no id.
  if (committed?.commandId !== commandId || committed.type !== type || !isInPlace) {
    return 'A committed command identity belongs to a different owner, workspace or record type.';
  }
  if (type === PROJECTION) {
    if (isSame(withoutDevice(command), withoutDevice(committed))) return null;
    return 'A previously committed outbox command has different content; its original identity is retained for reconciliation.';
  }
  // The empty list leaves nothing out: a type without `mayDiffer`, or one that isn't known, must
  // agree in its whole payload.
  const mayDiffer = description && 'mayDiffer' in description ? description.mayDiffer : [];
  if (mayDiffer === 'all' || isSame(without(payload, mayDiffer), without(committed.payload, mayDiffer))) {
    return null;
  }
  return `Committed ${type} content differs from the retained immutable record; no history is overwritten.`;
}
