/*
 * Brings stored references to catalogue items, with their published facts, and the components
 * attached to a rifle or load into their present form. Members may come under a former name, which
 * is read where the present one gives nothing. What lacks its identifying members is dropped,
 * while other gaps are filled with a default or left empty. normalParts is the entry for a whole
 * record, and goes through normalReferences and normalAttachment; a single reference can be
 * repaired on its own.
 */
import { entriesOf } from '../../document/repair/item-list';
import { textOrNull } from '../../document/repair/values';
import { firstText } from '../../shared/first-text';
import { preferStored } from '../../shared/prefer-stored';
import { isRecord, numberOrNull, type Stored, textOf } from '../../shared/stored-values';
import { nowIso } from '../../shared/times';
import type {
  CatalogReference,
  CatalogReferences,
  ComponentAttachment,
  PublishedFact,
  PublishedFactSource,
} from '../record-types';

/** A copy of a catalogue item; nothing when it doesn't say which item of which category. */
export function normalizeCatalogReference(stored: unknown): CatalogReference | undefined {
  if (!isRecord(stored)) return undefined;
  const researchKey = firstText(stored.researchKey, stored.key).trim();
  const categoryCode = firstText(stored.categoryCode, stored.category).trim();
  // Both are needed to find the item again. They are trimmed first, so a key of nothing but spaces
  // counts as missing.
  if (!researchKey || !categoryCode) return undefined;
  // preferStored can hand back the stored object itself when the repair changes nothing, so
  // callers can tell by identity whether something was repaired. A missing selectedAt becomes the
  // time of this reading.
  return preferStored(stored, {
    researchKey,
    categoryCode,
    catalogRevision: firstText(stored.catalogRevision, stored.revision),
    catalogSourceHash: firstText(stored.catalogSourceHash, stored.sourceHash),
    canonicalName: firstText(stored.canonicalName, stored.name),
    manufacturer: textOf(stored.manufacturer),
    model: textOf(stored.model),
    variant: textOf(stored.variant),
    partNumber: textOf(stored.partNumber),
    sku: textOf(stored.sku),
    lifecycleStatus: firstText(stored.lifecycleStatus, 'unknown'),
    selectedAt: firstText(stored.selectedAt, nowIso()),
    publishedFacts: entriesOf(stored.publishedFacts, normalFact),
  });
}

/**
 * A fact without a field key says nothing about what its value measures, so null leaves it out.
 * The value is kept as it stands, whatever its type, and a missing unit becomes null. A fact that
 * doesn’t tell how far it was checked counts as unverified.
 */
function normalFact(stored: Stored): PublishedFact | null {
  const fieldKey = firstText(stored.fieldKey, stored.field_key);
  if (!fieldKey) return null;
  return {
    factKey: textOrNull(stored.factKey),
    fieldKey,
    value: stored.value,
    unit: stored.unit ?? null,
    valueKind: firstText(stored.valueKind, stored.value_kind, 'published'),
    verificationStatus: firstText(stored.verificationStatus, stored.verification_status, 'unverified'),
    contextKey: firstText(stored.contextKey, stored.context_key, 'default'),
    velocityBandKey: firstText(stored.velocityBandKey, stored.velocity_band_key, 'all'),
    velocityMinMps: numberOrNull(stored.velocityMinMps),
    velocityMaxMps: numberOrNull(stored.velocityMaxMps),
    selectionRole: textOrNull(stored.selectionRole),
    source: normalFactSource(stored.source),
  };
}

/**
 * Unlike a reference, a source isn’t dropped for a missing key: a fact may still show its
 * publisher or title.
 */
function normalFactSource(stored: unknown): PublishedFactSource | undefined {
  if (!isRecord(stored)) return undefined;
  return preferStored(stored, {
    researchKey: firstText(stored.researchKey, stored.research_key),
    publisher: textOf(stored.publisher),
    title: textOf(stored.title),
    url: textOrNull(stored.url),
    documentRevision: textOrNull(stored.documentRevision),
    publishedOn: textOrNull(stored.publishedOn),
    licenseStatus: textOrNull(stored.licenseStatus),
  });
}

/** What a rifle or load was put together from: catalogue items by their role, and the user's own components. */
export function normalParts(stored: Stored): {
  catalogReferences?: CatalogReferences;
  componentAttachments: ComponentAttachment[];
} {
  // Both members are always there, even when undefined. Spread over a stored record, they
  // therefore replace references that couldn’t be read.
  return {
    catalogReferences: normalReferences(stored.catalogReferences),
    componentAttachments: entriesOf(stored.componentAttachments, normalAttachment),
  };
}

function normalReferences(stored: unknown): CatalogReferences | undefined {
  if (!isRecord(stored)) return undefined;
  const references: [role: string, CatalogReference][] = [];
  for (const role of Object.keys(stored)) {
    // An empty role is passed over. Of { bullet: a sound reference, primer: {} } only the bullet
    // is left.
    const reference = role && normalizeCatalogReference(stored[role]);
    if (reference) references.push([role, reference]);
  }
  // No empty object is kept: a record without a readable reference is like one that never had any.
  return references.length > 0 ? preferStored(stored, Object.fromEntries(references)) : undefined;
}

/**
 * Needs to say both which component and what it is for. Whether that component still exists isn’t
 * looked at here.
 */
function normalAttachment(stored: Stored): ComponentAttachment | null {
  const componentId = textOf(stored.componentId);
  const role = textOf(stored.role);
  if (!componentId || !role) return null;
  return {
    componentId,
    role,
    attachedAt: firstText(stored.attachedAt, nowIso()),
    notes: stored.notes === undefined ? undefined : textOf(stored.notes),
  };
}
