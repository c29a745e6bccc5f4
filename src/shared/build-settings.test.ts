import { afterEach, beforeEach, expect, test, vi } from 'vitest';

beforeEach(() => vi.resetModules());
afterEach(() => {
  vi.resetModules();
  vi.unstubAllEnvs();
  vi.unstubAllGlobals();
});

test('the page served by a local server decides over the build', async () => {
  vi.stubEnv('EXPO_PUBLIC_API_URL', 'https://club.example/api/v1/');
  expect((await import('./build-settings')).DEFAULT_SERVER).toBe('https://club.example/api/v1');
  vi.resetModules();
  vi.stubGlobal('__TALLOWVANE_API_URL__', 'http://127.0.0.1:8080/api/v1');
  expect((await import('./build-settings')).DEFAULT_SERVER).toBe('http://127.0.0.1:8080/api/v1');
});

test('a misspelled legal-access setting is no silent "off"', async () => {
  vi.stubEnv('TALLOWVANE_BETA_LEGAL_ACCESS_ENABLED', ' TRUE ');
  expect((await import('./build-settings')).LEGAL_ACCESS_ENABLED).toBe(true);
  vi.resetModules();
  vi.stubEnv('TALLOWVANE_BETA_LEGAL_ACCESS_ENABLED', 'yes');
  await expect(import('./build-settings')).rejects.toThrow(
    'TALLOWVANE_BETA_LEGAL_ACCESS_ENABLED must be exactly true or false.',
  );
});
