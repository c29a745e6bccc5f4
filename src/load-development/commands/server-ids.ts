import { textOf } from '../../shared/stored-values';
import { isServerUuid } from '../../shared/uuid';

/** The id as it is sent; fails when no server could have given it. */
export function requireServerUuid(value: unknown, label: string): string {
  const id = textOf(value).trim().toLowerCase();
  if (isServerUuid(id)) return id;
  throw new Error(`${label} must be a server UUID before load-development sync.`);
}
