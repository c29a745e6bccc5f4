/*
 * Turns the details of a catalogue item into a form that can be stored. Data takes two steps: a
 * snapshot is made first, which copies the values of the facts and fills in what they lack, and
 * the reference is then built from it under other member names. The defaults of facts are
 * therefore set in one place only. Revision, source hash and lifecycle reach the reference
 * straight from the reply.
 */
import { isRecord } from '../../shared/stored-values';
import { nowIso } from '../../shared/times';
import type { CatalogReference, PublishedFact } from '../record-types';
import type {
  CatalogAnswer,
  CatalogFact,
  CatalogFactSource,
  CatalogItem,
  CatalogItemDetail,
  CatalogItemDetailReply,
} from './catalog-types';

/** A selected item as it was published at that moment, sharing nothing with the server's reply. */
export interface CatalogItemSnapshot {
  schemaVersion: 1;
  catalogItemKey: string;
  catalogRevision: string | null;
  catalogSourceSha256: string | null;
  category: string;
  selectedAt: string;
  selectedCanonicalName: string;
  identifiers: Pick<CatalogItem, 'manufacturer' | 'model' | 'variant' | 'partNumber' | 'sku'>;
  facts: SnapshotFact[];
}

/**
 * Here a missing source is an explicit null; `publishedFact` later drops the member altogether.
 */
interface SnapshotFact extends Omit<PublishedFact, 'source'> {
  source: CatalogFactSource | null;
}

/**
 * Without an `answer`, the revision and hash become null. A whole reply can serve as one, as
 * `catalogReferenceFromDetail` shows.
 */
export function createCatalogItemSnapshot(
  { item, facts }: CatalogItemDetail,
  answer?: CatalogAnswer,
): CatalogItemSnapshot {
  const { manufacturer, model, variant, partNumber, sku } = item;
  return {
    schemaVersion: 1,
    catalogItemKey: item.key,
    catalogRevision: answer?.catalogRevision ?? null,
    catalogSourceSha256: answer?.sourceSha256 ?? null,
    category: item.category,
    selectedAt: nowIso(),
    selectedCanonicalName: item.canonicalName,
    identifiers: { manufacturer, model, variant, partNumber, sku },
    facts: facts.map(snapshotFact),
  };
}

/** What the server left out gets the value that a stored fact has in its place. */
function snapshotFact(fact: CatalogFact): SnapshotFact {
  // `??` replaces only null and undefined, so a `velocityMinMps` of 0 stays 0 and an empty unit
  // stays empty.
  return {
    factKey: fact.key ?? null,
    fieldKey: fact.fieldKey,
    value: deepCopy(fact.value),
    unit: fact.unit ?? null,
    valueKind: fact.valueKind ?? 'published',
    verificationStatus: fact.verificationStatus ?? 'unverified',
    contextKey: fact.contextKey ?? 'default',
    velocityBandKey: fact.velocityBandKey ?? 'all',
    velocityMinMps: fact.velocityMinMps ?? null,
    velocityMaxMps: fact.velocityMaxMps ?? null,
    selectionRole: fact.selectionRole ?? null,
    source: fact.source ?? null,
  };
}

/**
 * Goes down through arrays and records; whatever is neither is returned as it is. A value that
 * contains itself would never come to an end here.
 */
function deepCopy(value: unknown): unknown {
  if (Array.isArray(value)) return value.map(deepCopy);
  if (!isRecord(value)) return value;
  return Object.fromEntries(Object.entries(value).map(([member, part]) => [member, deepCopy(part)]));
}

/** The copy of a selected item that a record keeps for offline use. */
export function catalogReferenceFromDetail(reply: CatalogItemDetailReply): CatalogReference {
  const snapshot = createCatalogItemSnapshot(reply.detail, reply);
  // The snapshot may hold undefined identifiers, while the reference has an empty string for each
  // that is missing.
  const { manufacturer, model, variant, partNumber, sku } = snapshot.identifiers;
  return {
    catalogRevision: reply.catalogRevision,
    catalogSourceHash: reply.sourceSha256,
    researchKey: snapshot.catalogItemKey,
    categoryCode: snapshot.category,
    canonicalName: snapshot.selectedCanonicalName,
    manufacturer: manufacturer || '',
    model: model || '',
    variant: variant || '',
    partNumber: partNumber || '',
    sku: sku || '',
    lifecycleStatus: reply.detail.item.lifecycle,
    selectedAt: snapshot.selectedAt,
    publishedFacts: snapshot.facts.map(publishedFact),
  };
}

/**
 * Taking `source` out of the rest means that a fact without one ends up with no such member, not
 * with null.
 */
function publishedFact({ source, ...fact }: SnapshotFact): PublishedFact {
  if (!source) return fact;
  // `key` and `publisher` are taken out because they change: one is renamed, the other loses its
  // null. Null in the remaining members, such as `url`, is kept.
  const { key, publisher, ...published } = source;
  return { ...fact, source: { ...published, researchKey: key, publisher: publisher || '' } };
}
