import type { CatalogItemDetail, CatalogRelatedItem } from './catalog-types';

const SCOPE_PARTS: readonly string[] = ['reticle', 'turret'];

/** The parts that the catalogue itself relates to a scope. A similar name or maker never makes a fit. */
export function explicitScopeRelatedItems(
  scope: CatalogItemDetail | undefined,
  category?: string,
): CatalogRelatedItem[] {
  if (scope?.item.category !== 'scope_variant') return [];
  const categories = category === undefined ? SCOPE_PARTS : [category.trim()];
  return scope.relatedItems.filter(
    ({ relation, item }) => relation.status !== 'incompatible' && categories.includes(item.category),
  );
}
