/** What the server tells of its published equipment catalogue. */

export interface CatalogItem {
  /** The item's own key, and the last part of the address of its detail. */
  key: string;
  /** A catalogue category code, such as "scope_variant". */
  category: string;
  categoryLabel?: string;
  canonicalName: string;
  manufacturer?: string | null;
  model?: string | null;
  variant?: string | null;
  partNumber?: string | null;
  sku?: string | null;
  /** "active" for an item still made. */
  lifecycle: string;
}

/** One published value of an item. A field may have several: other sources, contexts, velocity bands. */
export interface CatalogFact {
  id?: string;
  key?: string | null;
  /** Dotted, such as "projectile.bc_g7". */
  fieldKey: string;
  value: unknown;
  unit?: string | null;
  valueKind?: string;
  verificationStatus?: string;
  contextKey?: string;
  velocityBandKey?: string;
  velocityMinMps?: number | null;
  velocityMaxMps?: number | null;
  selectionRole?: string | null;
  source?: CatalogFactSource | null;
}

export interface CatalogFactSource {
  key: string;
  publisher?: string | null;
  title: string;
  url: string | null;
  documentRevision: string | null;
  publishedOn: string | null;
  licenseStatus: string | null;
}

export interface CatalogRelatedItem {
  relation: { status: string };
  item: CatalogItem;
}

export interface CatalogItemDetail {
  item: CatalogItem;
  facts: CatalogFact[];
  relatedItems: CatalogRelatedItem[];
}

/** The catalogue state that answered, kept with every selection. */
export interface CatalogAnswer {
  catalogRevision: string;
  sourceSha256: string;
}

export interface CatalogItemDetailReply extends CatalogAnswer {
  detail: CatalogItemDetail;
}

export interface CatalogItemPage extends CatalogAnswer {
  items: CatalogItem[];
  pageSize: number;
  totalCount: number | null;
  /** Null on the last page. */
  nextCursor: string | null;
}

export interface CatalogFacetValue {
  value: string;
  count: number;
}

export interface CatalogFacetValues extends CatalogAnswer {
  /** The matching catalogue items, not the number of values. */
  totalCount: number;
  values: CatalogFacetValue[];
}

export interface CatalogFilters {
  category?: string | null;
  query?: string | null;
  manufacturer?: string | null;
  model?: string | null;
}

export interface CatalogItemRequest extends CatalogFilters {
  limit?: number | null;
  cursor?: string | null;
}
