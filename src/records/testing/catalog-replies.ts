/*
 * Builds a catalogue item's detail reply for tests from plain values. Its keys follow from what is
 * passed in: "Alpha" gets "key-Alpha", so two items of the same name share a key.
 */
import type { CatalogItemDetail, CatalogItemDetailReply } from '../catalog/catalog-types';

/** A published item with the values given by field. */
export function catalogReply(
  category: string,
  canonicalName: string,
  facts: Record<string, unknown> = {},
  relatedItems: CatalogItemDetail['relatedItems'] = [],
): CatalogItemDetailReply {
  // Revision and hash are the same as in catalogOf's answers.
  return {
    catalogRevision: 'r1',
    sourceSha256: 'abc',
    detail: {
      item: {
        key: `key-${canonicalName}`,
        category,
        canonicalName,
        lifecycle: 'active',
        manufacturer: 'Karoo',
      },
      facts: Object.entries(facts).map(([fieldKey, value]) => ({ key: `fact-${fieldKey}`, fieldKey, value })),
      relatedItems,
    },
  };
}
