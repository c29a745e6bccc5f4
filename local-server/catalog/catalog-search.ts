import type { CatalogFacetValue, CatalogFilters, CatalogItem } from '../../src/records/catalog/catalog-types';
import { hasWords, searchable, searchedWords } from '../../src/shared/search';
import type { SampleItem } from './sample-item';

/** Every word of the query must be part of what the item is called, made by or filed under. */
export function matchingItems(
  catalog: readonly SampleItem[],
  { category, query, manufacturer, model }: CatalogFilters,
): CatalogItem[] {
  const words = searchedWords(query ?? '');
  return catalog
    .map(({ item }) => item)
    .filter(
      (item) =>
        (!category || item.category === category) &&
        (!manufacturer || item.manufacturer === manufacturer) &&
        (!model || item.model === model) &&
        hasWords(searchText(item), words),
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
