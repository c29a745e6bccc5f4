import { textOf } from '../../shared/stored-values';

const SERVER_UUID = /^[0-9a-f]{8}-[0-9a-f]{4}-[1-8][0-9a-f]{3}-[89ab][0-9a-f]{3}-[0-9a-f]{12}$/;

/** The id as it is sent; fails when no server could have given it. */
export function requireServerUuid(value: unknown, label: string): string {
  const id = textOf(value).trim().toLowerCase();
  if (SERVER_UUID.test(id)) return id;
  throw new Error(`${label} must be a server UUID before load-development sync.`);
}
