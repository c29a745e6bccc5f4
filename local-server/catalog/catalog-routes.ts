/*
 * Answers searches over the in-memory sample catalogue: pages of items, one item's details, and
 * counts of makers and models. The list and the two counting routes all narrow it with
 * matchingItems, so equal filters give equal totals. Every successful reply also carries the same
 * revision and hash, worked out once when the routes are built.
 */
import { Hono } from 'hono';
import type { CatalogRelatedItem } from '../../src/records/catalog/catalog-types';
import { sha256Text } from '../../src/shared/sha256';
import type { ApiEnv } from '../api';
import { Refusal } from '../requests';
import { facetValues, matchingItems } from './catalog-search';
import { SAMPLE_CATALOG } from './sample-catalog';
import type { SampleItem } from './sample-item';

const DEFAULT_PAGE_SIZE = 30;
const LARGEST_PAGE_SIZE = 100;

/** The published equipment catalogue, the same for everybody who is signed in. */
export function catalogRoutes(): Hono<ApiEnv> {
  const answer = {
    catalogRevision: 'sample-2026-1',
    sourceSha256: sha256Text(JSON.stringify(SAMPLE_CATALOG)),
  };
  return new Hono<ApiEnv>()
    .get('/catalog/items', (context) => {
      const { cursor, limit, ...filters } = context.req.query();
      const items = matchingItems(SAMPLE_CATALOG, filters);
      // The cursor is the key of the last item already sent, so the page starts one after it. A
      // key that the filters don't match gives -1 + 1 = 0, which no real cursor can give, and is
      // refused below.
      const start = cursor ? items.findIndex(({ key }) => key === cursor) + 1 : 0;
      if (cursor && !start)
        throw new Refusal(400, 'This page of the catalog no longer exists. Search again.');
      // A missing, unreadable or zero limit gives 30, -5 gives 1 and 500 gives 100.
      const pageSize = Math.min(
        Math.max(Number.parseInt(limit ?? '', 10) || DEFAULT_PAGE_SIZE, 1),
        LARGEST_PAGE_SIZE,
      );
      const page = items.slice(start, start + pageSize);
      const isLast = start + pageSize >= items.length;
      return context.json({
        ...answer,
        items: page,
        pageSize,
        totalCount: items.length,
        nextCursor: isLast ? null : page.at(-1)?.key,
      });
    })
    .get('/catalog/items/:key', (context) => {
      const found = findItem(context.req.param('key'));
      if (!found) throw new Refusal(404, 'The catalog has no such item.');
      const { item, facts, related } = found;
      return context.json({ ...answer, detail: { item, facts, relatedItems: related.flatMap(relatedItem) } });
    })
    .get('/catalog/manufacturers', (context) => {
      const items = matchingItems(SAMPLE_CATALOG, context.req.query());
      return context.json({
        ...answer,
        totalCount: items.length,
        manufacturerFacets: facetValues(items, 'manufacturer'),
      });
    })
    .get('/catalog/models', (context) => {
      const items = matchingItems(SAMPLE_CATALOG, context.req.query());
      return context.json({ ...answer, totalCount: items.length, modelFacets: facetValues(items, 'model') });
    });
}

function findItem(key: string): SampleItem | undefined {
  return SAMPLE_CATALOG.find(({ item }) => item.key === key);
}

/**
 * Returns an empty array for a key that the catalogue lacks, so that flatMap drops this relation
 * and the rest of the reply stands.
 */
function relatedItem({ status, key }: SampleItem['related'][number]): CatalogRelatedItem[] {
  const found = findItem(key);
  return found ? [{ relation: { status }, item: found.item }] : [];
}
