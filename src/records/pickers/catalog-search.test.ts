/*
 * Tests the catalogue search store and facetOptions without a screen or a server. Each test builds
 * its own store on a hand-driven clock and a mocked client, acts on it, lets time and replies pass
 * with settle, and then checks the state and the requests sent. Replies held back by the test
 * bring about the awkward orders: a late answer, a second call during the first, a reply after
 * going back.
 */
import { describe, expect, test, vi } from 'vitest';
import { ServerRequestError } from '../../shared/server-request';
import { manualTimers } from '../../testing/manual-timers';
import type { CatalogItem, CatalogItemPage } from '../catalog/catalog-types';
import type { CatalogClient } from '../catalog/client';
import { createCatalogSearch, facetOptions } from './catalog-search';

const answer = { catalogRevision: 'r', sourceSha256: 's' };
/**
 * Only the key and name are filled in; the cast hides that the other fields are missing.
 */
const item = (key: string) => ({ key, canonicalName: key }) as CatalogItem;
/**
 * Without a cursor the page is the last one, so tests about paging have to pass one.
 */
const page = (keys: string[], nextCursor: string | null = null): CatalogItemPage => ({
  ...answer,
  items: keys.map(item),
  pageSize: 30,
  totalCount: null,
  nextCursor,
});

function visit() {
  const clock = manualTimers();
  // The search and both lists succeed by default, and a test replaces single replies with the
  // "Once" mocks. Item details have no default, so a test that opens an item must supply the
  // reply.
  const client = {
    searchCatalogItems: vi.fn<CatalogClient['searchCatalogItems']>(async () => page(['a'])),
    listCatalogManufacturers: vi.fn<CatalogClient['listCatalogManufacturers']>(async () => ({
      ...answer,
      totalCount: 1,
      values: [{ value: 'Pelorin', count: 1 }],
    })),
    listCatalogModels: vi.fn<CatalogClient['listCatalogModels']>(async () => ({
      ...answer,
      totalCount: 1,
      values: [],
    })),
    getCatalogItemDetail: vi.fn<CatalogClient['getCatalogItemDetail']>(),
  };
  const search = createCatalogSearch(client, 'scope_variant', clock.timers);
  const keys = () => search.getState().items.map(({ key }) => key);
  /** Lets the waiting requests start and their replies arrive. */
  const settle = async (ms = 260) => {
    // Passing the clock comes first, as it starts the delayed requests. Use 0 for replies to
    // requests that are already out.
    clock.pass(ms);
    // A reply passes through several awaits before it reaches the state, and each needs its own
    // turn of the microtask queue.
    for (let i = 0; i < 5; i += 1) await Promise.resolve();
  };
  return { client, search, keys, settle };
}

/** A reply that arrives when the test says so. */
function heldReply<Reply>() {
  // A placeholder until the promise is made. Its callback runs at once, so the real resolver is in
  // place before the return.
  let answerWith = (_: Reply) => {};
  const reply = new Promise<Reply>((resolve) => {
    answerWith = resolve;
  });
  return { reply, answerWith };
}

test('quick typing sends one search, and a late answer to an older one changes nothing', async () => {
  const { client, search, keys, settle } = visit();
  search.start();
  const slow = heldReply<CatalogItemPage>();
  // Still in time after start, because the first search goes out only when the clock moves.
  client.searchCatalogItems.mockReturnValueOnce(slow.reply);
  await settle();
  for (const text of ['r', 'ri', 'rid ']) search.typeQuery(text);
  await settle();
  // The empty query goes out as null and 'rid ' without its blank; 'r' and 'ri' are never sent.
  expect(client.searchCatalogItems.mock.calls.map(([asked]) => asked.query)).toEqual([null, 'rid']);
  slow.answerWith(page(['old']));
  await settle(0);
  // 'a' is the default reply to 'rid'. The page with 'old' answers the first search and arrives
  // after it.
  expect(keys()).toEqual(['a']);
  expect(search.getState()).toMatchObject({ connection: 'online', isSearching: false });
});

describe('further pages', () => {
  async function withFirstPage() {
    const visited = visit();
    visited.client.searchCatalogItems.mockResolvedValueOnce(page(['a', 'b'], 'p2'));
    visited.search.start();
    await visited.settle();
    return visited;
  }

  test('add only what isn’t listed yet, and end with the last', async () => {
    const { client, search, keys, settle } = await withFirstPage();
    // 'b' is listed already and 'c' comes twice in the same page, so this page adds just one item.
    client.searchCatalogItems.mockResolvedValueOnce(page(['b', 'c', 'c']));
    search.loadMore();
    // A second call while the page is under way, as a list may make when its end is reached twice.
    search.loadMore();
    await settle(0);
    expect(keys()).toEqual(['a', 'b', 'c']);
    search.loadMore();
    // Two requests for four occasions: the first page and one further page. The repeated call sent
    // nothing, nor did the one after the last page.
    expect(client.searchCatalogItems).toHaveBeenCalledTimes(2);
  });

  test('that failed wait for the user', async () => {
    const { client, search, keys, settle } = await withFirstPage();
    client.searchCatalogItems.mockRejectedValueOnce(new Error('lost'));
    search.loadMore();
    await settle(0);
    expect(search.getState()).toMatchObject({ hasPageFailed: true, isLoadingPage: false });
    // Without `again` this sends nothing, so the count stays at the first page and the failed one.
    search.loadMore();
    expect(client.searchCatalogItems).toHaveBeenCalledTimes(2);
    client.searchCatalogItems.mockResolvedValueOnce(page(['c']));
    search.loadMore({ again: true });
    await settle(0);
    expect(keys()).toEqual(['a', 'b', 'c']);
  });
});

test.each([
  [new Error('The server sleeps.'), 'The server sleeps.'],
  [new Error(' '), 'The catalog server could not be reached.'],
])('a search that failed with %s says why and can be tried again at once', async (error, searchMessage) => {
  const { client, search, keys, settle } = visit();
  client.searchCatalogItems.mockRejectedValueOnce(error);
  // The maker list never answers here, so the connection state checked below comes from the search
  // alone.
  client.listCatalogManufacturers.mockReturnValueOnce(new Promise(() => {}));
  search.start();
  await settle();
  expect(search.getState()).toMatchObject({ connection: 'error', searchMessage });
  search.tryAgain();
  // No time passes on the clock, which shows that trying again skips the delay of typing.
  await settle(0);
  expect(keys()).toEqual(['a']);
  expect(search.getState()).toMatchObject({ connection: 'online', searchMessage: '' });
});

test('another maker empties the model and lists its own models', async () => {
  const { client, search, settle } = visit();
  search.start();
  // Chosen before the first request leaves, so that the first search already carries the maker and
  // none goes out without it.
  search.chooseManufacturer('Pelorin');
  await settle();
  search.chooseModel('Highveld');
  await settle();
  // The model chosen before belongs to the other maker, so the search that follows has to carry
  // null for it.
  search.chooseManufacturer('Northmere');
  await settle();
  expect(
    client.searchCatalogItems.mock.calls.map(([{ manufacturer, model }]) => [manufacturer, model]),
  ).toEqual([
    ['Pelorin', null],
    ['Pelorin', 'Highveld'],
    ['Northmere', null],
  ]);
  // Choosing a model lists nothing anew; only a change of maker does.
  expect(client.listCatalogModels.mock.calls.map(([{ manufacturer }]) => manufacturer)).toEqual([
    'Pelorin',
    'Northmere',
  ]);
  expect(client.listCatalogManufacturers).toHaveBeenCalledTimes(1);
  const { manufacturers, manufacturer } = search.getState();
  // Northmere isn't among the listed makers, so it is added with a count of 0 and the choice stays
  // visible in the list.
  expect(facetOptions(manufacturers, manufacturer)).toEqual([
    { value: '', count: 1 },
    { value: 'Northmere', count: 0 },
    { value: 'Pelorin', count: 1 },
  ]);
});

test('an item that arrives after the user went back isn’t shown', async () => {
  const { client, search, settle } = visit();
  const slow = heldReply<never>();
  client.getCatalogItemDetail.mockReturnValueOnce(slow.reply);
  // Not awaited, since the promise would wait for a reply that the test sends only after going
  // back.
  void search.openItem(item('a'));
  search.closeItem();
  slow.answerWith({ detail: {} } as never);
  await settle(0);
  expect(search.getState()).toMatchObject({ detail: null, loadingKey: '' });
  // A blank error message gives way to the general text, as it does for a search.
  client.getCatalogItemDetail.mockRejectedValueOnce(new Error(' '));
  await search.openItem(item('a'));
  expect(search.getState().detailMessage).toBe('The catalog item could not be loaded.');
  // Typing takes away the message about the item, without waiting for the next search.
  search.typeQuery('b');
  expect(search.getState().detailMessage).toBe('');
});

// Both cases fail to open the item, but a 404 is still an answer from the server, so the
// connection stays online.
test.each([
  ['no reception', new TypeError('No reception.'), 'error'],
  ['an answer that the item is gone', new ServerRequestError(404, { detail: 'It is gone.' }), 'online'],
])('an item that can’t be read for %s: the connection is told as it is', async (_, failure, connection) => {
  const { client, search, settle } = visit();
  search.start();
  await settle();
  client.getCatalogItemDetail.mockRejectedValueOnce(failure);
  await search.openItem(item('a'));
  expect(search.getState()).toMatchObject({ connection, detailMessage: failure.message, loadingKey: '' });
});

test('a closed visit sends nothing more', async () => {
  const { client, search, settle } = visit();
  search.start();
  search.stop();
  // Passes the time at which the delayed requests would have gone out, so one that stop had left
  // waiting would show up here.
  await settle();
  expect(client.searchCatalogItems).not.toHaveBeenCalled();
  expect(client.listCatalogManufacturers).not.toHaveBeenCalled();
});
