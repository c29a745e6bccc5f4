import { expect, test } from 'vitest';
import { mountedOn } from '../../records/mounted';
import { isSameSighting } from './sighting';

const mounted = (scope: string, ...partNames: string[][]) =>
  mountedOn({
    scope,
    barrelLengthMm: 610,
    componentAttachments: [],
    ...(partNames.length > 0 && { partNames }),
  });

test('a scope that was only renamed keeps the zero, and another one in its place has its own', () => {
  const before = mounted('Longview');
  const names = ['Longview', 'Hawk'];
  expect(isSameSighting(before, mounted('Hawk', names))).toBe(true);
  expect(isSameSighting(before, mounted('Tor', names))).toBe(false);
});
