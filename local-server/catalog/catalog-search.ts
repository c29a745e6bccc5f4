import type { CatalogFacetValue, CatalogFilters, CatalogItem } from '../../src/records/catalog/catalog-types';
import type { SampleItem } from './sample-item';

/** Every word of the query must be part of what the item is called, made by or filed under. */
export function matchingItems(
  catalog: readonly SampleItem[],
  { category, query, manufacturer, model }: CatalogFilters,
): CatalogItem[] {
  const words = (query ?? '').toLowerCase().split(/\s+/).filter(Boolean);
  return catalog
    .map(({ item }) => item)
    .filter(
      (item) =>
        (!category || item.category === category) &&
        (!manufacturer || item.manufacturer === manufacturer) &&
        (!model || item.model === model) &&
        words.every((word) => searchText(item).includes(word)),
    );
}

function searchText({ canonicalName, partNumber, categoryLabel }: CatalogItem): string {
  return `${canonicalName} ${partNumber} ${categoryLabel}`.toLowerCase();
}

/** How many items carry each maker or model; those without one don't count. */
export function facetValues(
  items: readonly CatalogItem[],
  member: 'manufacturer' | 'model',
): CatalogFacetValue[] {
  const counts = new Map<string, number>();
  for (const { [member]: value } of items) if (value) counts.set(value, (counts.get(value) ?? 0) + 1);
  return [...counts].map(([value, count]) => ({ value, count }));
}
