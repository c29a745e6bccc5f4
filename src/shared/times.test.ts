import { afterEach, expect, test, vi } from 'vitest';
import { localDateOnly } from './times';

afterEach(() => vi.unstubAllEnvs());

test('gives the date where the phone is, not in Greenwich', () => {
  vi.stubEnv('TZ', 'Africa/Johannesburg');
  expect(localDateOnly(new Date('2025-12-31T21:59:00Z'))).toBe('2025-12-31');
  expect(localDateOnly(new Date('2025-12-31T22:01:00Z'))).toBe('2026-01-01');
});
