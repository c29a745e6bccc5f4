/*
 * Tests how the best of several facts for one field is picked, and how its value is then read as a
 * number, as text or for display. The ranking cases each change a few members of one shared fact,
 * so that the member which decides stands out.
 */
import { expect, test } from 'vitest';
import type { CatalogFact } from './catalog-types';
import { catalogFactNumber, catalogFactText, findCatalogFact, formatCatalogValue } from './facts';

/**
 * First in every preference but the role: null isn't in that list and ranks behind "working". That
 * is why a case can improve on this fact by giving it that role.
 */
const plain = {
  fieldKey: 'barrel.length_mm',
  value: 0,
  contextKey: 'default',
  velocityBandKey: 'all',
  selectionRole: null,
  valueKind: 'published',
  verificationStatus: 'verified',
};

// Where a case is about the order of preferences, the winner is worse in a later one. In the
// first, "working" loses to "published_default" by role, but the context is compared earlier and
// has already decided.
test.each<[string, Partial<CatalogFact>, Partial<CatalogFact>]>([
  [
    'the default context, even with a lesser role',
    { selectionRole: 'working' },
    { contextKey: 'cold', selectionRole: 'published_default' },
  ],
  ['the default context before none at all', {}, { contextKey: undefined }],
  [
    'all velocities before the better role',
    { selectionRole: 'working' },
    { velocityBandKey: 'high', selectionRole: 'published_default' },
  ],
  ['the better role before the better kind', { selectionRole: 'working', valueKind: 'estimated' }, {}],
  [
    'a published value before a verified one',
    { verificationStatus: 'unverified' },
    { valueKind: 'measured' },
  ],
  [
    'an unverified value before a disputed one',
    { verificationStatus: 'unverified' },
    { verificationStatus: 'disputed' },
  ],
])('the best fact is %s', (_, better, worse) => {
  const best = { ...plain, ...better, value: 'best' };
  const other = { ...plain, ...worse, value: 'other' };
  expect(findCatalogFact([best, other], plain.fieldKey)).toBe(best);
  // Tried in both orders, because a tie goes to the first fact and would pass one of the two by
  // luck.
  expect(findCatalogFact([other, best], plain.fieldKey)).toBe(best);
});

test('of equally good facts the first counts, and another field never does', () => {
  const twins = [
    { ...plain, fieldKey: 'rifle.barrel_length_mm' },
    { ...plain, value: 1 },
    { ...plain, value: 2 },
  ];
  expect(findCatalogFact(twins, plain.fieldKey)).toBe(twins[1]);
  expect(findCatalogFact(twins, 'barrel.twist_rate_in')).toBeNull();
});

test('the first field with a usable value is read', () => {
  const facts = [
    { fieldKey: 'rifle.twist_rate_in', value: '1:8' },
    { fieldKey: 'barrel.twist_rate_in', value: ' 9.5 ' },
    { fieldKey: 'rifle.twist_direction', value: { side: 'left' } },
    { fieldKey: 'barrel.twist_direction', value: ' Left ' },
  ];
  // "1:8" is no number, so the barrel's value is read instead. Likewise a record gives no text,
  // and the next field answers.
  expect(catalogFactNumber({ facts }, 'rifle.twist_rate_in', 'barrel.twist_rate_in')).toBe(9.5);
  expect(catalogFactText({ facts }, 'rifle.twist_direction', 'barrel.twist_direction')).toBe('Left');
  expect(catalogFactText({ facts }, 'rifle.chambering')).toBeUndefined();
});

test('published values of every kind can be shown', () => {
  expect([{ low: 1 }, [1, 2], null, true, 0.25].map(formatCatalogValue)).toEqual([
    '{"low":1}',
    '[1,2]',
    'null',
    'true',
    '0.25',
  ]);
});
