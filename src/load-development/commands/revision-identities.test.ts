/*
 * Checks how parts copied from one plan revision to the next get ids of their own, and how a phone
 * gets its former ids back. Each resolver is built from a whole history before it is asked
 * anything, and a plan's fault is thrown only when one of its revisions is asked about. The last
 * test goes the other way, with a store whose answers depend on what it has met so far.
 */
import { expect, test } from 'vitest';
import type { DevelopmentRevision, DevelopmentStep } from '../model/records/plan-types';
import { ladder } from '../model/testing/plan-fixture';
import {
  createCanonicalRevisionIdentityResolver,
  createLocalIds,
  derivedIdentity,
  type RevisionPart,
} from './revision-identities';

const plans = [
  { id: 'plan', createdAt: '2' },
  { id: 'earlier', createdAt: '1' },
  { id: 'later', createdAt: '3' },
];

const step = (id = 'step-1', points: string[] = ['a', 'b']): DevelopmentStep => {
  const own = ladder(points, {
    id,
    testDefinitionVersionId: `${id} test`,
    factorDefinitionId: `${id} factor`,
  });
  return { ...own, testPoints: own.testPoints.map((point, i) => ({ ...point, id: points[i]! })) };
};

/**
 * The id doubles as creation time and is compared as text, so '1' is older than '2' unless a test
 * sets another time.
 */
const revision = (id: string, parentRevisionId: string | null, members: Partial<DevelopmentRevision> = {}) =>
  ({
    id,
    parentRevisionId,
    planId: 'plan',
    revisionNumber: 1,
    createdAt: id,
    steps: [step()],
    ...members,
  }) as DevelopmentRevision;

const resolverOf = (...revisions: DevelopmentRevision[]) =>
  createCanonicalRevisionIdentityResolver({ plans, revisions });

test('the first revision keeps the ids of its parts, and those that took them over get others', () => {
  const added = [step('step-1', ['a', 'b', 'new'])];
  // The first revision stands last in the list: who owns a part depends on ancestry and age, not
  // on the order of the input.
  const history = [revision('2', '1', { steps: added }), revision('3', '1'), revision('1', null)];
  const { resolve } = resolverOf(...history);
  const parts: [RevisionPart, string][] = [
    ['workflow-node', 'step-1'],
    ['definition', 'step-1 test'],
    ['factor', 'step-1 factor'],
    ['point', 'b'],
  ];
  for (const [part, id] of parts) {
    const identities = ['1', '2', '3'].map((revisionId) => resolve(part, revisionId, id));
    expect(identities).toEqual([id, derivedIdentity(part, '2', id), derivedIdentity(part, '3', id)]);
    expect(new Set(identities).size).toBe(3);
    // A fresh resolver has nothing cached, so the id must follow from part, revision and local id
    // alone.
    expect(resolverOf(...history).resolve(part, '2', id)).toBe(identities[1]);
  }
  expect(resolve('point', '2', 'new')).toBe('new');
  expect(resolve('point', '2', 'nobody’s')).toBe('nobody’s');
});

test('a revision follows the one that it was made of, whatever the clocks said', () => {
  const other = revision('0', null, { planId: 'earlier', steps: [] });
  const history = [revision('5', null), revision('4', '5'), revision('3', '4'), revision('6', '5'), other];
  const { compareRevisionIds, resolve } = resolverOf(...history);
  const ids = history.map(({ id }) => id).sort(compareRevisionIds);
  expect(ids).toEqual(['0', '5', '4', '3', '6']);
  expect(resolve('point', '5', 'a')).toBe('a');
  expect(() => compareRevisionIds('5', '7')).toThrow('referenced history outside the complete snapshot.');
});

test('a long line of revisions, read from its end, is no trouble', () => {
  // Six-digit times sort as text just as they do as numbers, so '0' is the oldest and its walk
  // covers the whole line of parents at once. A recursive walk could run out of stack here.
  const history = Array.from({ length: 20_000 }, (_, i) =>
    revision(String(i), i === 19_999 ? null : String(i + 1), { createdAt: String(i + 100_000), steps: [] }),
  );
  expect(resolverOf(...history).compareRevisionIds('0', '19999')).toBe(19_999);
});

test.each([
  [[revision('1', null), revision('1', null)], 'Canonical revision history repeats revision 1.'],
  [[revision('1', null, { planId: 'gone' })], 'Canonical revision 1 belongs to a missing plan.'],
  [[revision('1', '2'), revision('2', '1')], 'Canonical revision ancestry contains a cycle at 1.'],
  [[revision('1', 'unread'), revision('2', null)], 'Canonical revision 1 is missing parent unread.'],
  [
    [revision('1', null, { planId: 'earlier', steps: [] }), revision('2', '1')],
    'Canonical revision 2 crosses plan ancestry.',
  ],
  [
    [revision('1', null, { steps: [step('step-1', ['a', 'a'])] })],
    'Canonical revision 1 repeats point identity a.',
  ],
  [
    [revision('1', null), revision('2', '1', { steps: [step('step-1', ['a', 'a'])] })],
    'Canonical revision 2 repeats point identity a.',
  ],
])('a plan that lacks a revision or contradicts itself holds up no other: %#', (history, message) => {
  const { resolve } = resolverOf(...history, revision('0', null, { planId: 'later' }));
  expect(() => resolve('point', history.at(-1)!.id, 'a')).toThrow(message);
  // A failed plan registers no owners, so its 'a' doesn't count against this one. The valid plan
  // in the row that crosses ancestry has no steps for the same reason: otherwise it would own 'a'.
  expect(resolve('point', '0', 'a')).toBe('a');
});

test('no part gets an id that another one has', () => {
  const taken = derivedIdentity('point', '2', 'a');
  const { resolve } = resolverOf(
    revision('1', null),
    revision('2', '1'),
    revision('3', '2', { steps: [step('step-2', [taken])] }),
  );
  expect(() => resolve('point', '2', 'a')).toThrow(
    `Canonical revision identity alias collision for point ${taken}.`,
  );
});

test('a phone gets the ids back that its plans had', () => {
  const { meet, of } = createLocalIds();
  const sent = (revisionId: string, id: string) => derivedIdentity('point', revisionId, id);
  expect(meet('point', '1', 'a', 'step')).toBe('a');
  expect(meet('point', '2', 'new', 'step')).toBe('new');
  expect(meet('point', '2', sent('2', 'a'), 'step')).toBe('a');
  expect(meet('point', '3', sent('3', 'new'), 'step')).toBe('new');
  // The id was worked out for revision 3 when the family 'step' was met there, and the lookup is
  // shared by the families.
  expect(meet('point', '3', sent('3', 'a'), 'another step')).toBe('a');
  expect([sent('2', 'a'), sent('3', 'new'), 'a', 'unmet'].map(of)).toEqual(['a', 'new', 'a', 'unmet']);
});
