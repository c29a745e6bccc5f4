/*
 * Works out what a rifle form becomes when a catalogue rifle is chosen, and which parts of a form
 * belong to one rifle only. Published values are looked up by a list of field keys and turned into
 * form texts; an empty text marks its fact as missing, which feeds both the returned list and the
 * warning. The same role test decides what is dropped when a rifle is selected and when a form is
 * compared with its stored state. Forms that are handed in stay unchanged, as the results are new
 * objects.
 */
import { readNumber } from '../../shared/numbers';
import { isSameContent } from '../../shared/same-content';
import { textOf } from '../../shared/stored-values';
import { spaced } from '../../shared/words';
import type { CatalogItemDetail } from '../catalog/catalog-types';
import { findCatalogFact } from '../catalog/facts';
import type { CatalogItemSnapshot } from '../catalog/references';
import type { CatalogReference } from '../record-types';
import { twistIn } from '../rifle/twist';
import type { RifleForm } from './rifle-form';

/** What comes with a rifle and so can't outlive a change of it. Scope, mount and rings move to the next one. */
export const BASE_RIFLE_DEPENDENT_ROLES: ReadonlySet<string> = new Set([
  'rifle',
  'rifle_variant',
  'cartridge',
  'chambering',
  'barrel',
  'barrel_variant',
  'base',
]);

/**
 * The rifle's key comes first, so a direction published for the rifle wins over one for its
 * barrel.
 */
const TWIST_DIRECTION = ['rifle.twist_direction', 'barrel.twist_direction'];

type FactSource = CatalogItemDetail | CatalogItemSnapshot | CatalogReference;

interface BaseRifleSelection {
  form: RifleForm;
  clearedReferenceRoles: string[];
  clearedAttachmentRoles: string[];
  /**
   * Keys of the facts object, such as barrel_length, and not the catalogue's field keys.
   */
  missingFacts: string[];
  warnings: string[];
}

/** Starts the form over from a published rifle. A missing fact empties its field: the old rifle's would be wrong. */
export function applyBaseRifleCatalogSelection(
  form: RifleForm,
  { reference, detailOrSnapshot }: { reference: CatalogReference; detailOrSnapshot: FactSource },
): BaseRifleSelection {
  const published = (...fieldKeys: string[]) => selectedFact(detailOrSnapshot, fieldKeys);
  const facts = {
    chambering: trimmedText(published('rifle.chambering', 'barrel.chambering')),
    barrel_length: lengthText(published('rifle.barrel_length_mm', 'barrel.length_mm')),
    twist_rate: textOf(twistIn(trimmedText(published('rifle.twist_rate_in', 'barrel.twist_rate_in')))),
    twist_direction: twistDirectionIn(published(...TWIST_DIRECTION)),
  };
  // A value that can't be read ends as an empty text and counts as missing, just like one that
  // isn't published.
  const missingFacts = Object.entries(facts)
    .filter(([, value]) => !value)
    .map(([fact]) => fact);
  const references = Object.entries(form.catalogReferences);
  const attachments = form.componentAttachments;
  // A missing direction is filled with 'right' but stays in missingFacts, so the warning names it
  // although its field isn't empty. The old reference under 'rifle' is filtered out with the other
  // dependent ones, and the new one takes its place.
  return {
    form: {
      ...form,
      name: reference.canonicalName.trim(),
      make: reference.manufacturer.trim(),
      model: `${reference.model.trim()} ${reference.variant.trim()}`.trim(),
      caliber: facts.chambering,
      barrel: facts.barrel_length,
      twist: facts.twist_rate,
      twistDirection: facts.twist_direction || 'right',
      catalogReferences: {
        ...Object.fromEntries(references.filter(([role]) => !dependsOnRifle(role))),
        rifle: reference,
      },
      componentAttachments: attachments.filter(({ role }) => !dependsOnRifle(role)),
    },
    clearedReferenceRoles: references.map(([role]) => role).filter(dependsOnRifle),
    clearedAttachmentRoles: attachments.map(({ role }) => role).filter(dependsOnRifle),
    missingFacts,
    warnings: missingFacts.length ? [missingFactsWarning(missingFacts)] : [],
  };
}

/** The entries for another rifle, without the published and personal parts that only came with the stored one. */
export function withoutPartsOf(stored: RifleForm, form: RifleForm): RifleForm {
  // A dependent part stays only if its content differs from the stored one: a barrel picked for
  // the new rifle survives, one carried over is dropped.
  const isOwn = (role: string, part: unknown, former: unknown) =>
    !dependsOnRifle(role) || !isSameContent(part, former);
  const published = Object.entries(form.catalogReferences).filter(([role, part]) =>
    isOwn(role, part, stored.catalogReferences[role]),
  );
  return {
    ...form,
    catalogReferences: Object.fromEntries(published),
    componentAttachments: form.componentAttachments.filter((part) =>
      isOwn(
        part.role,
        part,
        stored.componentAttachments.find(({ role }) => role === part.role),
      ),
    ),
  };
}

/** Whether the twist direction stands there only because a rifle needs one: the catalogue doesn't tell it. */
export function assumesTwistDirection({ twistDirection: chosen, catalogReferences }: RifleForm): boolean {
  const { rifle, barrel } = catalogReferences;
  const isTold = (part?: CatalogReference) =>
    part !== undefined && twistDirectionIn(selectedFact(part, TWIST_DIRECTION)) !== '';
  // Only 'right' can be an assumption, as that is what applyBaseRifleCatalogSelection falls back
  // to. One reference that tells a direction, rifle or barrel, is enough to rule it out.
  return rifle !== undefined && chosen === 'right' && !isTold(rifle) && !isTold(barrel);
}

function dependsOnRifle(role: string): boolean {
  // ' Barrel ' counts as 'barrel': outer spaces and case don't matter.
  return BASE_RIFLE_DEPENDENT_ROLES.has(role.trim().toLowerCase());
}

function missingFactsWarning(missingFacts: readonly string[]): string {
  const facts = spaced(missingFacts.join(', '));
  return `The selected rifle has no published ${facts}; enter and verify the missing field(s) before calculation.`;
}

/**
 * Tries the keys in the given order and stops at the first fact that exists, even if its value
 * turns out to be empty.
 */
function selectedFact(source: FactSource, fieldKeys: readonly string[]): unknown {
  for (const fieldKey of fieldKeys) {
    // 'item' has to be tested before 'facts': a detail has facts as well, but they are searched by
    // findCatalogFact.
    const fact =
      'item' in source
        ? findCatalogFact(source.facts, fieldKey)
        : ('facts' in source ? source.facts : source.publishedFacts).find(
            (known) => known.fieldKey === fieldKey,
          );
    if (fact) return fact.value;
  }
  return undefined;
}

function trimmedText(value: unknown): string {
  return textOf(value).trim();
}

function lengthText(value: unknown): string {
  // Without the fallback, String() would put the word “null” or “undefined” into the form.
  return String(readNumber(trimmedText(value)) ?? '');
}

export function twistDirectionIn(value: unknown): 'left' | 'right' | '' {
  const direction = trimmedText(value).toLowerCase();
  // The first letter decides: “LH” gives left, “Right-hand” gives right, and “1:8” gives an empty
  // text.
  return direction.startsWith('l') ? 'left' : direction.startsWith('r') ? 'right' : '';
}
