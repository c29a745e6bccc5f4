/*
 * Turns searches, filters and item keys into GET requests and their untyped replies into checked
 * values. Each read races a deadline; its reply then goes to the reader for its kind, and all
 * three readers take the catalogue state from answerOf. A member that fails its check ends in
 * refuse, so the caller gets either a whole result or an error, never a partly read one.
 */
import type { ServerRequest } from '../../shared/server-request';
import { isRecord, membersOf } from '../../shared/stored-values';
import { systemTimers, type Timers } from '../../shared/timers';
import type {
  CatalogAnswer,
  CatalogFacetValues,
  CatalogFilters,
  CatalogItemDetailReply,
  CatalogItemPage,
  CatalogItemRequest,
} from './catalog-types';

export const CATALOG_READ_TIMEOUT_MS = 15_000;

const DEFAULT_PAGE_SIZE = 30;

export interface CatalogClient {
  searchCatalogItems(search: CatalogItemRequest): Promise<CatalogItemPage>;
  listCatalogManufacturers(filters: CatalogFilters): Promise<CatalogFacetValues>;
  listCatalogModels(filters: CatalogFilters): Promise<CatalogFacetValues>;
  getCatalogItemDetail(itemKey: string): Promise<CatalogItemDetailReply>;
}

/** Reads the published catalogue. It keeps nothing: what the user selects lives on in their own records. */
export function createRemoteCatalogClient(
  request: ServerRequest,
  timers: Timers = systemTimers,
): CatalogClient {
  // The request is passed as a function so that it starts inside withinReadTime, once the timer is
  // running.
  const read = (path: string) => withinReadTime(() => request(path, { method: 'GET' }), timers);
  return {
    async searchCatalogItems(search) {
      const reply = await read(`/catalog/items${queryString(search, ['limit', 'cursor'])}`);
      return itemPage(reply, search);
    },
    async listCatalogManufacturers(filters) {
      const reply = await read(`/catalog/manufacturers${queryString(filters)}`);
      return parseFacetValueResponse(reply, 'manufacturerFacets', 'manufacturer facets');
    },
    async listCatalogModels(filters) {
      const reply = await read(`/catalog/models${queryString(filters)}`);
      return parseFacetValueResponse(reply, 'modelFacets', 'model facets');
    },
    async getCatalogItemDetail(itemKey) {
      if (!isFilledText(itemKey)) refuse('an invalid item key');
      return itemDetailReply(await read(`/catalog/items/${encodeURIComponent(itemKey)}`));
    },
  };
}

/**
 * Whichever comes first, reply or deadline, settles the promise, and the later one has no effect.
 * The request isn't cancelled when time runs out; its late reply is just ignored.
 */
function withinReadTime(request: () => Promise<unknown>, timers: Timers): Promise<unknown> {
  return new Promise((resolve, reject) => {
    const stopTimer = timers.after(CATALOG_READ_TIMEOUT_MS, () =>
      reject(
        new Error(
          'The catalog took too long to respond. Try again, or close the catalog to continue entering your own records.',
        ),
      ),
    );
    // Stops the timer after a failure as well as a success, so that a finished read leaves nothing
    // pending.
    request().then(resolve, reject).finally(stopTimer);
  });
}

/**
 * Text that may carry stray blanks. A cursor isn't among them: it must go back exactly as the
 * server gave it.
 */
const TRIMMED_KEYS: readonly (keyof CatalogItemRequest)[] = ['query', 'manufacturer', 'model'];

/**
 * Null, undefined and empty values are left out, but a limit of 0 is sent, since it is the text
 * "0" by the time it is tested. Paging members go out only where the caller names them in
 * pageKeys, so the facet lists ignore a limit or cursor.
 */
function queryString(search: CatalogItemRequest, pageKeys: readonly ('limit' | 'cursor')[] = []): string {
  const pairs: string[] = [];
  for (const key of ['category', ...TRIMMED_KEYS, ...pageKeys] as const) {
    const given = String(search[key] ?? '');
    const value = TRIMMED_KEYS.includes(key) ? given.trim() : given;
    if (value) pairs.push(`${key}=${encodeURIComponent(value)}`);
  }
  return pairs.length ? `?${pairs.join('&')}` : '';
}

/**
 * A missing total is allowed and becomes null, while one that is present must be a count. Only the
 * list itself is checked here; its entries are passed on as they came.
 */
function itemPage(reply: unknown, search: CatalogItemRequest): CatalogItemPage {
  const page = membersOf(reply);
  const { items } = page;
  if (!Array.isArray(items)) refuse('an invalid item list');
  const answer = answerOf(page);
  const totalCount = page.totalCount ?? null;
  if (totalCount !== null && !isCount(totalCount)) refuse('an invalid total count');
  const nextCursor = page.nextCursor || null;
  if (nextCursor !== null && typeof nextCursor !== 'string') refuse('an invalid page cursor');
  // The size falls back from the server's own to the number of items, the limit asked for and then
  // the default. With "||" an empty list counts as no answer: no items and a limit of 10 give 10.
  return {
    ...answer,
    items,
    pageSize: pageSizeOf(page.pageSize) ?? (items.length || Number(search.limit) || DEFAULT_PAGE_SIZE),
    totalCount,
    nextCursor,
  };
}

/**
 * Accepts numbers in text, so "25" gives 25. Null turns into 0 and undefined into NaN, and both
 * come out as null, which lets the caller's "??" move on.
 */
function pageSizeOf(value: unknown): number | null {
  const size = Number(value);
  return Number.isFinite(size) && size > 0 ? size : null;
}

/**
 * Unlike a page of items, a facet list must have its total. One faulty facet refuses the whole
 * list, and each good one is rebuilt with its value and count alone.
 */
function parseFacetValueResponse(reply: unknown, member: string, list: string): CatalogFacetValues {
  const page = membersOf(reply);
  const answer = answerOf(page);
  const { totalCount, [member]: facets } = page;
  if (!isCount(totalCount)) refuse('an invalid total count');
  if (!Array.isArray(facets)) refuse(`invalid ${list}`);
  const values = facets.map((facet: unknown) => {
    if (!isRecord(facet)) refuse(`invalid ${list}`);
    const { value, count } = facet;
    if (!isFilledText(value)) refuse(`an invalid ${list} value`);
    if (!isCount(count)) refuse(`an invalid ${list} count`);
    return { value, count };
  });
  return { ...answer, totalCount, values };
}

/**
 * The detail is checked before the catalogue state, so a reply that lacks both is refused for its
 * detail. The cast rests on no more than these checks: an item that is there and two lists.
 */
function itemDetailReply(reply: unknown): CatalogItemDetailReply {
  const { detail, ...rest } = membersOf(reply);
  if (!isRecord(detail)) refuse('an invalid item detail');
  if (!detail.item || !Array.isArray(detail.facts) || !Array.isArray(detail.relatedItems)) {
    refuse('an incomplete item detail');
  }
  return { ...answerOf(rest), detail: detail as unknown as CatalogItemDetailReply['detail'] };
}

function answerOf({ catalogRevision, sourceSha256 }: Record<string, unknown>): CatalogAnswer {
  if (!isFilledText(catalogRevision)) refuse('an invalid catalog revision');
  if (!isFilledText(sourceSha256)) refuse('an invalid catalog source hash');
  return { catalogRevision, sourceSha256 };
}

function isFilledText(value: unknown): value is string {
  return typeof value === 'string' && value.trim() !== '';
}

/**
 * Refuses 2.5, -1 and the text "3", as well as whole numbers too large to be held exactly.
 */
function isCount(value: unknown): value is number {
  return Number.isSafeInteger(value) && (value as number) >= 0;
}

/**
 * The return type "never" is what narrows types after each check: once a failed isCount has led
 * here, TypeScript treats the value as a number in the lines that follow.
 */
function refuse(fault: string): never {
  throw new Error(`The catalog server returned ${fault}.`);
}
