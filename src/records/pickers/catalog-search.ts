/*
 * Holds what one visit to a catalogue category asks and gets in a zustand store, and sends the
 * requests that fill it. Nothing is requested until `start`; later changes of the question go
 * through `ask`, which restarts the search after a short wait and reads again the filter lists
 * that depend on the change. Replies are written only while their run is still the latest, so a
 * slow one can't overwrite a newer one. Further pages have no run of their own but lean on that of
 * the search they continue, and opened items are guarded apart from both.
 */
import { createStore } from 'zustand/vanilla';
import { errorText } from '../../shared/error-text';
import { latestRun, type Run } from '../../shared/latest-run';
import { ServerRequestError } from '../../shared/server-request';
import { systemTimers, type Timers } from '../../shared/timers';
import type {
  CatalogFacetValue,
  CatalogFacetValues,
  CatalogItem,
  CatalogItemDetailReply,
} from '../catalog/catalog-types';
import type { CatalogClient } from '../catalog/client';

const PAGE_SIZE = 30;
/** Typing must not send a request a key. */
const SEARCH_DELAY_MS = 260;
/**
 * Shorter than the search's wait: after a maker is chosen, its models are asked for at 160 ms and
 * the items at 260 ms.
 */
const MODELS_DELAY_MS = 160;

/**
 * While a list is read again, its old values stay and only `isLoading` changes. A failed read
 * empties it.
 */
export interface FacetList {
  values: CatalogFacetValue[];
  totalCount: number | null;
  isLoading: boolean;
}

/** What is asked of the catalogue; an empty text asks for all. */
interface Question {
  query: string;
  manufacturer: string;
  model: string;
}

/**
 * `query` is kept as typed, spaces included, and trimmed only where it is sent or compared.
 */
export interface CatalogSearchState extends Question {
  items: CatalogItem[];
  nextCursor: string | null;
  totalCount: number | null;
  manufacturers: FacetList;
  models: FacetList;
  /** The item under review. */
  detail: CatalogItemDetailReply | null;
  /**
   * A failed filter list leaves this as it was; failed searches and some failed openings set
   * `error`.
   */
  connection: 'connecting' | 'online' | 'error';
  /**
   * True from the moment the question changes, so it covers the wait before the request too.
   */
  isSearching: boolean;
  isLoadingPage: boolean;
  /** The item that was pressed, while its facts are loading. */
  loadingKey: string;
  hasPageFailed: boolean;
  searchMessage: string;
  /**
   * Shared by both filter lists: starting to read either one clears it, and `tryAgain` takes any
   * text here as a sign that lists are missing.
   */
  facetMessage: string;
  detailMessage: string;
}

const NO_VALUES: FacetList = { values: [], totalCount: null, isLoading: false };
/**
 * Resets `isLoadingPage` too, because a page outdated by a new search returns without clearing
 * that flag itself.
 */
const NO_RESULTS = {
  items: [],
  nextCursor: null,
  totalCount: null,
  isLoadingPage: false,
  hasPageFailed: false,
};
const EVERYTHING: Question = { query: '', manufacturer: '', model: '' };

/** One visit to a category of the catalogue: what is asked, what came back and what failed. */
export function createCatalogSearch(client: CatalogClient, category: string, timers: Timers = systemTimers) {
  const store = createStore<CatalogSearchState>(() => ({
    ...EVERYTHING,
    ...NO_RESULTS,
    manufacturers: NO_VALUES,
    models: NO_VALUES,
    detail: null,
    connection: 'connecting',
    isSearching: true,
    loadingKey: '',
    searchMessage: '',
    facetMessage: '',
    detailMessage: '',
  }));
  const { getState, setState } = store;
  // Each kind of request has its own runs, so that reading the models again doesn't call off a
  // search.
  const searches = delayedRuns(timers);
  const manufacturerReads = delayedRuns(timers);
  const modelReads = delayedRuns(timers);
  const details = latestRun();
  /** The search whose pages are shown; a further page counts only while it does. */
  let currentSearch: Run | null = null;
  let requestedCursor: string | null = null;

  const query = () => getState().query.trim() || null;

  // Takes the question from the state when the request is sent, not when it was scheduled. A
  // cursor still fits it, since `ask` drops the cursor together with the old question.
  function readPage(cursor: string | null) {
    const { manufacturer, model } = getState();
    return client.searchCatalogItems({
      category,
      query: query(),
      manufacturer: manufacturer || null,
      model: model || null,
      cursor,
      limit: PAGE_SIZE,
    });
  }

  // The old results go at once, before the wait. Starting the run also outdates the previous
  // search, so a page still loading for it is dropped.
  function searchAfter(delayMs: number): void {
    requestedCursor = null;
    // What was said of an item concerns the results before.
    setState({ ...NO_RESULTS, isSearching: true, detailMessage: '' });
    searches.start(delayMs, async (run) => {
      currentSearch = run;
      setState({ searchMessage: '' });
      try {
        const { items, nextCursor, totalCount } = await readPage(null);
        // The newer run has `isSearching` in hand by now; clearing it here would end its indicator
        // too early.
        if (!run.isLatest()) return;
        setState({ items: mergeUniqueItems([], items), nextCursor, totalCount, connection: 'online' });
      } catch (error) {
        if (!run.isLatest()) return;
        const searchMessage = errorText(error, 'The catalog server could not be reached.');
        setState({ searchMessage, connection: 'error' });
      }
      setState({ isSearching: false });
    });
  }

  // Succeeds or fails only for the search that was current at the call. The cursor is remembered
  // before the request, so that a failed page isn't asked for again at each scroll.
  async function loadPage(cursor: string): Promise<void> {
    const run = currentSearch;
    requestedCursor = cursor;
    setState({ hasPageFailed: false, isLoadingPage: true });
    try {
      const page = await readPage(cursor);
      if (!run?.isLatest()) return;
      const items = mergeUniqueItems(getState().items, page.items);
      setState({ items, nextCursor: page.nextCursor, totalCount: page.totalCount, connection: 'online' });
    } catch {
      if (!run?.isLatest()) return;
      setState({ hasPageFailed: true });
    }
    setState({ isLoadingPage: false });
  }

  function listAfter(
    delayMs: number,
    reads: DelayedRuns,
    list: 'manufacturers' | 'models',
    read: () => Promise<CatalogFacetValues>,
    fallback: string,
  ): void {
    setState({ [list]: { ...getState()[list], isLoading: true }, facetMessage: '' });
    reads.start(delayMs, async (run) => {
      try {
        const { values, totalCount } = await read();
        if (run.isLatest())
          setState({ [list]: { values, totalCount, isLoading: false }, connection: 'online' });
      } catch (error) {
        if (run.isLatest()) setState({ [list]: NO_VALUES, facetMessage: errorText(error, fallback) });
      }
    });
  }

  // Depends on the query alone, so choosing a maker doesn't narrow the list to that one.
  function listManufacturers(): void {
    const read = () => client.listCatalogManufacturers({ category, query: query() });
    listAfter(
      SEARCH_DELAY_MS,
      manufacturerReads,
      'manufacturers',
      read,
      'Manufacturer filters are unavailable.',
    );
  }

  function listModels(): void {
    const { manufacturer } = getState();
    if (!manufacturer) {
      // Must come with the emptying: a read still waiting or under way would otherwise fill the
      // list again for a maker no longer chosen.
      modelReads.cancel();
      setState({ models: NO_VALUES });
      return;
    }
    const read = () => client.listCatalogModels({ category, query: query(), manufacturer });
    listAfter(MODELS_DELAY_MS, modelReads, 'models', read, 'Model filters are unavailable.');
  }

  // Compares the question before and after. From "abc" to "abc " the search runs again but the
  // lists don't, as the trimmed text is the same; a change of model alone also leaves both lists.
  function ask(change: Partial<Question>): void {
    const before = getState();
    setState(change);
    const now = getState();
    const isOtherQuery = now.query.trim() !== before.query.trim();
    const isOtherManufacturer = now.manufacturer !== before.manufacturer;
    if (now.query === before.query && !isOtherManufacturer && now.model === before.model) return;
    searchAfter(SEARCH_DELAY_MS);
    if (isOtherQuery) listManufacturers();
    if (isOtherQuery || isOtherManufacturer) listModels();
  }

  return {
    ...store,

    start(): void {
      searchAfter(SEARCH_DELAY_MS);
      listManufacturers();
    },

    /** Nothing that is still under way has an effect any more. */
    stop(): void {
      for (const runs of [searches, manufacturerReads, modelReads, details]) runs.cancel();
    },

    typeQuery: (text: string) => ask({ query: text }),
    /** A model belongs to its maker. */
    chooseManufacturer: (manufacturer: string) => ask({ manufacturer, model: '' }),
    chooseModel: (model: string) => ask({ model }),
    // Empties the typed text as well as both filters.
    clearFilters: () => ask(EVERYTHING),

    // Searches without the usual wait, but reads the lists again only if one had failed, and those
    // with their own delays.
    tryAgain(): void {
      const areFacetsMissing = getState().facetMessage !== '';
      setState({ connection: 'connecting' });
      searchAfter(0);
      if (!areFacetsMissing) return;
      listManufacturers();
      listModels();
    },

    /** The list was scrolled near its end. A page that failed is asked for again only when the user says so. */
    loadMore({ again = false } = {}): void {
      const { nextCursor, isSearching, isLoadingPage } = getState();
      if (!nextCursor || isSearching || isLoadingPage) return;
      // After page "b" fails, `nextCursor` and `requestedCursor` are both "b", so scrolling does
      // nothing and only `again` repeats the request.
      if (again || nextCursor !== requestedCursor) void loadPage(nextCursor);
    },

    // The last item pressed wins. Earlier facts stay in `detail` until the new ones arrive, and
    // also if they fail.
    async openItem({ key }: CatalogItem): Promise<void> {
      const run = details.begin();
      setState({ loadingKey: key, detailMessage: '' });
      try {
        const detail = await client.getCatalogItemDetail(key);
        if (run.isLatest()) setState({ detail, connection: 'online', loadingKey: '' });
      } catch (error) {
        if (!run.isLatest()) return;
        const detailMessage = errorText(error, 'The catalog item could not be loaded.');
        const connection = error instanceof ServerRequestError ? 'online' : 'error';
        setState({ detailMessage, connection, loadingKey: '' });
      }
    },

    closeItem(): void {
      // Without this, a reply that comes after closing would open the item again.
      details.cancel();
      setState({ detail: null, loadingKey: '' });
    },
  };
}

export type CatalogSearch = ReturnType<typeof createCatalogSearch>;

type DelayedRuns = ReturnType<typeof delayedRuns>;

/** Work that waits a moment before it starts: a newer start calls off one that waits and outdates one under way. */
function delayedRuns(timers: Timers) {
  const runs = latestRun();
  let callOff = () => {};
  return {
    // `work` has to catch its own errors, since nobody awaits it.
    start(delayMs: number, work: (run: Run) => Promise<void>): void {
      callOff();
      const run = runs.begin();
      callOff = timers.after(delayMs, () => void work(run));
    },
    cancel(): void {
      callOff();
      runs.cancel();
    },
  };
}

/** Pages may overlap when the catalogue changes between them. */
function mergeUniqueItems(items: readonly CatalogItem[], page: readonly CatalogItem[]): CatalogItem[] {
  // The first copy keeps its place and content: a, b followed by b, c gives a, b, c.
  const merged = new Map(items.map((item) => [item.key, item]));
  for (const item of page) if (!merged.has(item.key)) merged.set(item.key, item);
  return [...merged.values()];
}

interface FacetOption {
  value: string;
  count: number | null;
}

/** All, then the server's values; a chosen one that it no longer finds stays on offer. */
export function facetOptions({ values, totalCount }: FacetList, chosen: string): FacetOption[] {
  // With "X" chosen and only "Y" returned, the options are all, "X" with a count of 0, then "Y".
  const isMissing = chosen !== '' && !values.some(({ value }) => value === chosen);
  return [{ value: '', count: totalCount }, ...(isMissing ? [{ value: chosen, count: 0 }] : []), ...values];
}
