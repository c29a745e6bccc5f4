import { textOf } from '../../src/shared/stored-values';
import { Refusal } from '../requests';

const SHORTEST_PASSWORD = 12;
const LONGEST_EMAIL = 320;

export function requireEmail(value: unknown): string {
  const email = textOf(value).trim().toLowerCase();
  if (email.length <= LONGEST_EMAIL && /^[^\s@]+@[^\s@]+\.[^\s@]+$/.test(email)) return email;
  throw new Refusal(422, 'Enter a complete email address.');
}

export function requirePassword(value: unknown): string {
  const password = textOf(value);
  if (password.length >= SHORTEST_PASSWORD) return password;
  throw new Refusal(422, `Use a password of at least ${SHORTEST_PASSWORD} characters.`);
}
