/*
 * Checks the catalog routes and the sample catalog behind them through the app's own client and
 * its functions for facts, scopes and G7 values. A reply in a form that the app can't read
 * therefore fails here as well. Searching, paging and counting come first, then the awkward items
 * that the sample must contain, and last the links within the sample itself, read without the
 * routes.
 */
import { describe, expect, test } from 'vitest';
import { createRemoteCatalogClient } from '../../src/records/catalog/client';
import { catalogFactText } from '../../src/records/catalog/facts';
import { listPublishedG7Options } from '../../src/records/catalog/g7-options';
import { catalogReferenceFromDetail } from '../../src/records/catalog/references';
import { explicitScopeRelatedItems } from '../../src/records/catalog/scope-relations';
import { catalogAdjustmentFromReference } from '../../src/records/rifle/scope-click';
import { catalogRoutes } from './catalog-routes';
import { SAMPLE_CATALOG } from './sample-catalog';

/**
 * The message becomes the body of the reply and the client below throws it again, so a test can
 * match the words of a refusal.
 */
const routes = catalogRoutes().onError((error, context) => context.text(error.message, 500));
/** The app's own client reads the replies: it refuses any that has another form. */
const client = createRemoteCatalogClient(async (path) => {
  const reply = await routes.request(path);
  if (!reply.ok) throw new Error(await reply.text());
  return reply.json();
});

const namesOf = (items: { canonicalName: string }[]) => items.map(({ canonicalName }) => canonicalName);

test('a search is paged to its end without losing or repeating an item', async () => {
  const keys: string[] = [];
  let cursor: string | null = null;
  do {
    const page = await client.searchCatalogItems({ category: 'projectile', limit: 30, cursor });
    keys.push(...page.items.map(({ key }) => key));
    cursor = page.nextCursor;
    // Only the last page has the whole list to compare with the total. A missing total becomes -1,
    // which no list is long, so it fails too.
    if (!cursor) expect(keys).toHaveLength(page.totalCount ?? -1);
  } while (cursor);
  expect(new Set(keys).size).toBe(keys.length);
  // At 30 items a page, more than 60 make at least three pages, so a cursor that came from a
  // cursor is followed as well.
  expect(keys.length).toBeGreaterThan(60);
  await expect(client.searchCatalogItems({ cursor: 'gone' })).rejects.toThrow(/no longer exists/);
});

test('words in any order find an item, and the facets count what was found', async () => {
  const { items } = await client.searchCatalogItems({ category: 'rifle_variant', query: '6.5 tarn' });
  expect(namesOf(items)).toEqual(['Tarnwick T20 Match 6.5 Creedmoor']);
  const manufacturers = await client.listCatalogManufacturers({ category: 'scope_variant' });
  expect(manufacturers.values.map(({ value }) => value)).toEqual(['Aurelisk', 'Northmere', 'Pelorin']);
  const models = await client.listCatalogModels({ category: 'scope_variant', manufacturer: 'Aurelisk' });
  // The list must hold exactly this one model, yet the total is 2: it counts the items found, not
  // the different values.
  expect(models).toMatchObject({ totalCount: 2, values: [{ value: 'Summit 7-35x56', count: 2 }] });
});

// Each word may have one slip of its own: a letter missing, one too many, or two neighbours
// swapped. An unfinished word may have one too, as "ceedmo" for "creedmo". "credmor" lacks two
// letters of "creedmoor" and finds nothing.
test.each([
  ['tarnwick creedmor', true],
  ['tarnwik creedmoor', true],
  ['tarnwick ceedmo', true],
  ['tanrwick creedmoorr', true],
  // Another number is another cartridge.
  ['tarnwick 6.4 creedmoor', false],
  ['tarnwick credmor', false],
])('one slip in a name finds it all the same: %s', async (query, isFound) => {
  const { items } = await client.searchCatalogItems({ category: 'rifle_variant', query });
  expect(namesOf(items).includes('Tarnwick T20 Match 6.5 Creedmoor')).toBe(isFound);
});

describe('the sample holds what a picker must cope with', () => {
  // Takes the first item found, so a query must be narrow enough to put the item that is meant on
  // top.
  const detailOf = async (query: string, category: string) => {
    const { items } = await client.searchCatalogItems({ query, category, limit: 1 });
    return client.getCatalogItemDetail(items[0]?.key ?? '');
  };

  test('a scope with its own reticle and turrets, and one that doesn’t fit', async () => {
    const reply = await detailOf('highveld 5-25x56 mrad', 'scope_variant');
    expect(reply.detail.relatedItems.map(({ relation }) => relation.status)).toContain('incompatible');
    expect(namesOf(explicitScopeRelatedItems(reply.detail).map(({ item }) => item))).toEqual([
      'Pelorin Tree MR',
      'Pelorin Low Dial',
      'Pelorin Capped Turret',
    ]);
    const click = catalogAdjustmentFromReference(catalogReferenceFromDetail(reply), 'scope');
    expect(click).toMatchObject({ clickUnit: 'mil', clickValue: 0.1 });
  });

  // The list has one entry for each published G7 value, and an empty one means that the item has
  // none.
  test.each([
    ['longshore 6.5 140', [true]],
    ['monolith 6.5 140', [false, false, false]],
    ['field point 6.5 140', []],
  ])('the projectile %j with these universal G7 values: %j', async (query, universal) => {
    const { detail } = await detailOf(query, 'projectile');
    const options = listPublishedG7Options(detail.facts);
    expect(options.map(({ isUniversal }) => isUniversal)).toEqual(universal);
    // One decimal allows a difference of less than 0.05, so values between 0.25 and 0.35 pass.
    for (const { value } of options) expect(value).toBeCloseTo(0.3, 1);
  });

  test('a rifle without a twist direction, and an item with more facts than a review shows', async () => {
    const { detail } = await detailOf('veld light', 'rifle_variant');
    // Shows first that facts of this rifle can be read, so that the undefined below means a
    // missing fact and not a failed lookup.
    expect(catalogFactText(detail, 'rifle.chambering')).toBeTruthy();
    expect(catalogFactText(detail, 'rifle.twist_direction')).toBeUndefined();
    expect((await detailOf('summit', 'scope_variant')).detail.facts.length).toBeGreaterThan(24);
  });
});

test('no two items share a key, and every relation leads to an item', () => {
  const keys = new Set(SAMPLE_CATALOG.map(({ item }) => item.key));
  expect(keys.size).toBe(SAMPLE_CATALOG.length);
  // Comparing the stray relations with an empty list, rather than counting them, makes a failure
  // show which ones they are.
  expect(SAMPLE_CATALOG.flatMap(({ related }) => related).filter(({ key }) => !keys.has(key))).toEqual([]);
});
