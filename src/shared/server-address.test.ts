import { expect, test } from 'vitest';
import { PRODUCTION_API_URL } from './build-settings';
import {
  addressForOthers,
  migrateKnownLegacyApiUrl,
  normalizeConfiguredApiUrl,
  rejectRetiredBetaApiHost,
} from './server-address';

test.each([
  ['h.example', 'https://h.example/api/v1'],
  [' HTTPS://H.Example:8443/ ', 'https://h.example:8443/api/v1'],
  ['localhost:8080', 'https://localhost:8080/api/v1'],
  ['http://192.0.2.7:8080/range//', 'http://192.0.2.7:8080/range/api/v1'],
  ['https://h.example/API/V1/', 'https://h.example/API/V1'],
  ['https://beta.tallowvane.example:99/old', PRODUCTION_API_URL],
  ['https://user:secret@h.example', ''],
  ['https://h.example?x=1', ''],
  ['https://h.example/?', ''],
  ['h.example#', ''],
  ['ftp://h.example', ''],
  ['http:/h.example', ''],
  ['not an address', ''],
  [undefined, ''],
])('makes of the address %j: %j', (typed, address) => {
  expect(normalizeConfiguredApiUrl(typed)).toBe(address);
});

test.each([
  ['http://records.tallowvane.example:8000', PRODUCTION_API_URL],
  [' HTTPS://Range.TallowVane.example/API// ', PRODUCTION_API_URL],
  ['beta.tallowvane.example', PRODUCTION_API_URL],
  [' https://Range.TallowVane.example/apj/ ', 'https://Range.TallowVane.example/apj/'],
])('moves the stored address %j to %s', (stored, address) => {
  expect(migrateKnownLegacyApiUrl(stored)).toBe(address);
});

test.each([
  ['https://range.example', 'https://range.example/api/v1'],
  ['http://192.168.1.5:8080/api/v1', 'http://192.168.1.5:8080/api/v1'],
  ['http://localhost:8080', null],
  ['http://127.0.0.1:8080', null],
  ['http://[::1]:8080', null],
  [null, null],
])('hands on the address %j as %j', (address, told) => {
  expect(addressForOthers(address)).toBe(told);
});

test('blocks the retired host and passes any other address on as it is', () => {
  expect(() => rejectRetiredBetaApiHost('BETA.tallowvane.example/x', 'Session URL')).toThrow(
    'Session URL targets the retired beta host and is blocked.',
  );
  expect(rejectRetiredBetaApiHost(' h.example ')).toBe(' h.example ');
});
