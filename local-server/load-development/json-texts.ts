import type { Context } from 'hono';
import type { ApiEnv } from '../api';

// What was stored as JSON goes out as it is: it isn't parsed only to be written again.

/** A JSON object up to the value of its last member. */
export const jsonUpTo = (members: object, name: string): string =>
  `${JSON.stringify(members).slice(0, -1)},"${name}":`;

/** A JSON object whose last member is JSON already. */
export const jsonWith = (members: object, name: string, json: string): string =>
  `${jsonUpTo(members, name)}${json}}`;

/** Sends JSON that may be long. */
export function sendJson(context: Context<ApiEnv>, json: string): Response {
  context.get('makeRoom')?.(json.length);
  return context.body(json, 200, { 'Content-Type': 'application/json' });
}
