/*
 * Holds the owner id and the session check to fixed results. One reply that is valid but untidy
 * serves throughout: it must come out in plain form, and with a single member changed it must be
 * refused with that member's own message.
 */
import { expect, test } from 'vitest';
import { RETIRED_BETA_API_HOST } from '../../shared/build-settings';
import { validateCanonicalLegalAccessSession } from './canonical-session';
import { deriveLoadDevelopmentOwnerId } from './owner-id';

/**
 * Written out rather than derived, so that a change in the derivation fails here.
 */
const OWNER = 'bfc91708-6f9f-5468-87ef-fbac43c771b5';
const inSeconds = (seconds: number) => new Date(Date.now() + seconds * 1000).toISOString();
/**
 * Made anew for each test, so that its hour counts from then. Spaces, capitals, the final slash
 * and the missing name are there to be tidied.
 */
const reply = () => ({
  accessToken: ' token ',
  expiresAt: inSeconds(3600),
  apiBaseUrl: 'HTTPS://Range.example/api/',
  ownerUserId: OWNER.toUpperCase(),
  displayName: null,
  locale: '',
});

// Spaces around an account id don't count, but its capitals do.
test('an account has the same owner id everywhere', () => {
  expect(deriveLoadDevelopmentOwnerId(' abc ')).toBe(OWNER);
  expect(deriveLoadDevelopmentOwnerId('Abc')).not.toBe(OWNER);
});

test('takes a session in its plain form', () => {
  const given = reply();
  // The same moment in another notation; the result must give it with a Z again.
  const expiresAt = given.expiresAt.replace('Z', '+00:00');
  expect(validateCanonicalLegalAccessSession({ ...given, expiresAt }, OWNER)).toEqual({
    accessToken: 'token',
    expiresAt: given.expiresAt,
    apiBaseUrl: 'https://range.example/api',
    ownerUserId: OWNER,
    displayName: '',
    locale: 'en-ZA',
  });
});

// The limit is 30 seconds, so 29 are too few. The other account's owner is a well-formed id and
// fails only by comparison.
test.each([
  ['an unknown member', { role: 'owner' }, 'Canonical session returned an unexpected contract.'],
  ['no token', { accessToken: ' ' }, 'Canonical session token is required.'],
  ['a time without a zone', { expiresAt: '2999-01-01T00:00:00' }, 'Canonical session expiry is invalid.'],
  [
    'an end too near',
    { expiresAt: inSeconds(29) },
    'The canonical session is expired or too close to expiry.',
  ],
  ['no address', { apiBaseUrl: 'range' }, 'The canonical API base URL is invalid.'],
  [
    'an address with a query',
    { apiBaseUrl: 'https://range.example/?a' },
    'The canonical API base URL is unsafe.',
  ],
  [
    'the retired host',
    { apiBaseUrl: `https://${RETIRED_BETA_API_HOST}` },
    'Canonical session API base URL targets the retired beta host and is blocked.',
  ],
  [
    "another account's owner",
    { ownerUserId: deriveLoadDevelopmentOwnerId('other') },
    'The canonical session crossed its authenticated owner boundary.',
  ],
])('refuses a session with %s', (_, change, message) => {
  expect(() => validateCanonicalLegalAccessSession({ ...reply(), ...change }, OWNER)).toThrow(message);
});
