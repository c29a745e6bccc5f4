import type { CatalogFacetValue, CatalogFilters, CatalogItem } from '../../src/records/catalog/catalog-types';
import { hasWords, nearlyHasWords, searchable, searchedWords } from '../../src/shared/search';
import type { SampleItem } from './sample-item';

/** Every word of the query must be part of what the item is called, made by or filed under; misspelled, if none is found else. */
export function matchingItems(
  catalog: readonly SampleItem[],
  { category, query, manufacturer, model }: CatalogFilters,
): CatalogItem[] {
  const words = searchedWords(query ?? '');
  const inCategory = catalog
    .map(({ item }) => item)
    .filter((item) => !category || item.category === category);
  const found = inCategory.filter((item) => hasWords(searchText(item), words));
  // What is spelled as it was typed is meant, also where the other filters leave none of it.
  const meant =
    found.length > 0 ? found : inCategory.filter((item) => nearlyHasWords(searchText(item), words));
  return meant.filter(
    (item) => (!manufacturer || item.manufacturer === manufacturer) && (!model || item.model === model),
  );
}

const searchText = ({ canonicalName, partNumber, sku, categoryLabel }: CatalogItem): string =>
  searchable([canonicalName, partNumber, sku, categoryLabel]);

/** How many items carry each maker or model; those without one don't count. */
export function facetValues(
  items: readonly CatalogItem[],
  member: 'manufacturer' | 'model',
): CatalogFacetValue[] {
  const counts = new Map<string, number>();
  for (const { [member]: value } of items) if (value) counts.set(value, (counts.get(value) ?? 0) + 1);
  return [...counts].map(([value, count]) => ({ value, count }));
}
