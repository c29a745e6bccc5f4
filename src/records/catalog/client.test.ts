/*
 * Runs the catalogue client against canned replies to pin down the paths it asks for, how it reads
 * a page, which replies it refuses and in what words, and how a read ends that gets no answer.
 * Most tests go through clientWith, whose fake request records its calls and whose timers never
 * fire, so the reply alone decides the outcome. The last test brings its own timers and fires them
 * by hand.
 */
import { describe, expect, test, vi } from 'vitest';
import type { Timers } from '../../shared/timers';
import { CATALOG_READ_TIMEOUT_MS, createRemoteCatalogClient } from './client';

const answer = { catalogRevision: 'r1', sourceSha256: 'abc' };
const neverTimers: Timers = { after: () => () => {} };

function clientWith(reply: unknown) {
  const request = vi.fn(async (_path: string, _options?: { method?: string }) => reply);
  return { request, client: createRemoteCatalogClient(request, neverTimers) };
}

// The third search names its cursor first and its category last, yet the path runs category,
// query, limit, cursor: the client's order counts, not the caller's. A manufacturer of blanks
// trims to nothing and is left out, as null and undefined are.
test.each([
  [{}, '/catalog/items'],
  [{ manufacturer: '  ', cursor: null, limit: undefined }, '/catalog/items'],
  [
    { cursor: 'a b', limit: 30, query: ' 6.5 Creedmoor ', category: 'projectile' },
    '/catalog/items?category=projectile&query=6.5%20Creedmoor&limit=30&cursor=a%20b',
  ],
])('the search %j asks for %s', async (search, path) => {
  const { client, request } = clientWith({ ...answer, items: [] });
  await client.searchCatalogItems(search);
  expect(request).toHaveBeenCalledWith(path, { method: 'GET' });
});

// The page size falls back step by step: 0 is unusable, so the 12 items are counted; an empty list
// takes the limit of 10 that was asked for; with no limit either it is 30. An empty cursor is read
// as null, the mark of the last page.
test.each([
  [
    { pageSize: 0, items: Array(12).fill({}), nextCursor: '' },
    {},
    { pageSize: 12, nextCursor: null, totalCount: null },
  ],
  [
    { pageSize: '25', items: [], nextCursor: 'n', totalCount: 0 },
    {},
    { pageSize: 25, nextCursor: 'n', totalCount: 0 },
  ],
  [{ items: [] }, { limit: 10 }, { pageSize: 10 }],
  [{ items: [] }, {}, { pageSize: 30 }],
])('the page %j is read as %j', async (page, search, expected) => {
  const { client } = clientWith({ ...answer, ...page });
  expect(await client.searchCatalogItems(search)).toMatchObject(expected);
});

// A reply may lack more than the sentence names, because the first failed check ends the reading.
// The incomplete detail below has no revision either, but the detail is checked before it.
describe('a reply that lacks something is refused with a sentence that names it', () => {
  const detail = { item: {}, facts: [], relatedItems: [] };
  const facets = { ...answer, totalCount: 1 };
  test.each([
    ['searchCatalogItems', null, 'an invalid item list'],
    ['searchCatalogItems', { items: [], catalogRevision: ' ' }, 'an invalid catalog revision'],
    ['searchCatalogItems', { items: [], catalogRevision: 'r' }, 'an invalid catalog source hash'],
    ['searchCatalogItems', { ...answer, items: [], totalCount: 2.5 }, 'an invalid total count'],
    ['searchCatalogItems', { ...answer, items: [], nextCursor: 5 }, 'an invalid page cursor'],
    ['listCatalogManufacturers', { ...answer, manufacturerFacets: [] }, 'an invalid total count'],
    ['listCatalogManufacturers', { ...facets, modelFacets: [] }, 'invalid manufacturer facets'],
    ['listCatalogModels', { ...facets, modelFacets: [[]] }, 'invalid model facets'],
    ['listCatalogModels', { ...facets, modelFacets: [{ value: ' ' }] }, 'an invalid model facets value'],
    [
      'listCatalogModels',
      { ...facets, modelFacets: [{ value: 'A', count: '3' }] },
      'an invalid model facets count',
    ],
    ['getCatalogItemDetail', { ...answer, detail: [] }, 'an invalid item detail'],
    ['getCatalogItemDetail', { detail: { ...detail, relatedItems: undefined } }, 'an incomplete item detail'],
    ['getCatalogItemDetail', { detail }, 'an invalid catalog revision'],
  ] as const)('%s of %j', async (operation, reply, fault) => {
    const { client } = clientWith(reply);
    // One argument has to suit three operations. The two that expect an object find none of their
    // search members on a string, so they ask without a query.
    const read: Promise<unknown> = client[operation]('key' as never);
    await expect(read).rejects.toThrow(`The catalog server returned ${fault}.`);
  });
});

test('an item is asked for by its encoded key, and a blank key isn’t asked for at all', async () => {
  const reply = { ...answer, detail: { item: {}, facts: [], relatedItems: [] } };
  const { client, request } = clientWith(reply);
  expect(await client.getCatalogItemDetail('a/b c')).toEqual(reply);
  expect(request).toHaveBeenCalledWith('/catalog/items/a%2Fb%20c', { method: 'GET' });
  await expect(client.getCatalogItemDetail(' ')).rejects.toThrow('invalid item key');
  // Still the one call from before: the blank key was refused before any request went out.
  expect(request).toHaveBeenCalledTimes(1);
});

test('a facet keeps its value and count and nothing else', async () => {
  const modelFacets = [{ value: 'Ridge', count: 3, id: 7 }];
  const { client } = clientWith({ ...answer, totalCount: 3, modelFacets });
  expect(await client.listCatalogModels({})).toEqual({
    ...answer,
    totalCount: 3,
    values: [{ value: 'Ridge', count: 3 }],
  });
});

test('a silent server fails the read with a way out, and an answered read leaves no timer behind', async () => {
  const running = new Set<() => void>();
  const timers: Timers = {
    after(ms, run) {
      expect(ms).toBe(CATALOG_READ_TIMEOUT_MS);
      running.add(run);
      return () => running.delete(run);
    },
  };
  const silent = createRemoteCatalogClient(() => new Promise(() => {}), timers).searchCatalogItems({});
  // The client sets its timer before its first await, so the deadline is already in the set when
  // the search call returns.
  for (const run of running) run();
  await expect(silent).rejects.toThrow(/took too long/);

  // The silent request never settles and so never takes its timer out. Without this the count
  // below would include it.
  running.clear();
  await createRemoteCatalogClient(async () => ({ ...answer, items: [] }), timers).searchCatalogItems({});
  expect(running.size).toBe(0);
});
