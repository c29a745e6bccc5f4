import { afterEach, expect, test, vi } from 'vitest';
import { localDateOnly, paperTime } from './times';

afterEach(() => vi.unstubAllEnvs());

test('gives the date where the phone is, not in Greenwich', () => {
  vi.stubEnv('TZ', 'Africa/Johannesburg');
  expect(localDateOnly(new Date('2025-12-31T21:59:00Z'))).toBe('2025-12-31');
  expect(localDateOnly(new Date('2025-12-31T22:01:00Z'))).toBe('2026-01-01');
});

test.each([
  ['2026-12-25T20:30:30.123Z', '2026-12-25 22:30'],
  ['2026-12-25T23:10:00+01:00', '2026-12-26 00:10'],
  // A chronograph's own clock names no zone.
  ['2026-05-01 10:20:30', '2026-05-01 10:20'],
  ['2026-05-01', '2026-05-01'],
  ['yesterday', 'yesterday'],
  ['', '-'],
])('paper in Johannesburg tells %j as %j', (time, told) => {
  vi.stubEnv('TZ', 'Africa/Johannesburg');
  expect(paperTime(time)).toBe(told);
});
