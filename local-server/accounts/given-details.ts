import type { Context } from 'hono';
import type { ApiEnv } from '../api';
import { givenText, Refusal, readRecord } from '../requests';

/** Whoever can set a password must be able to sign in with it, so both forms have the same limit. */
const LARGEST_FORM_BYTES = 10_000;
const SHORTEST_PASSWORD = 12;
const LONGEST_EMAIL = 320;
/** Two addresses that look alike, or that the database takes for the same one, must not be two. */
const UNSEEN = /[\p{C}\p{Z}\p{Default_Ignorable_Code_Point}]/u;

export const readForm = (context: Context<ApiEnv>) => readRecord(context, LARGEST_FORM_BYTES);

export function requireEmail(value: unknown): string {
  const email = givenText(value).trim().toLowerCase();
  const isComplete = email.length <= LONGEST_EMAIL && /^[^@]+@[^@]+\.[^@]+$/.test(email);
  if (isComplete && !UNSEEN.test(email)) return email;
  throw new Refusal(422, 'Enter a complete email address.');
}

export function requirePassword(value: unknown): string {
  const password = givenText(value);
  if (password.length >= SHORTEST_PASSWORD) return password;
  throw new Refusal(422, `Use a password of at least ${SHORTEST_PASSWORD} characters.`);
}
