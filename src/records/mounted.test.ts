/*
 * Checks that a scope put on a second rifle two days later is listed for that rifle alone, whether
 * the first one's record still holds it or was emptied.
 */
import { expect, test } from 'vitest';
import { exampleRifle } from '../ballistics/testing/firing-solution-examples';
import { rifles } from './document-parts';
import { scopesPutOn } from './mounted';

const on = (attachedAt: string) => [{ componentId: 'scope', role: 'scope', attachedAt }];

test.each([
  ['still has it by its record', {}],
  ['gave it away', { componentAttachments: [], updatedAt: '2026-05-02T08:00:00.000Z' }],
])('a scope comes without a zero from a rifle that %s', (_, change) => {
  const first = { ...exampleRifle, componentAttachments: on('2026-05-01T08:00:00.000Z') };
  const [former] = rifles.edited!([first], [{ ...first, ...change }]);
  const second = { ...exampleRifle, id: 'second', componentAttachments: on('2026-05-03T08:00:00.000Z') };
  // The array must match in length too, so an extra entry for the first rifle fails.
  expect(scopesPutOn([former!, second])).toMatchObject([{ rifle: { id: 'second' }, scopePart: 'scope' }]);
});
