import { findItem, itemsById } from '../../document/items/items';
import type { PersonalItemRef } from '../../document/items/kinds';
import type { LocalData } from '../../document/local-data';
import { rememberedFor } from '../../shared/remembered';
import { membersOf, textOf } from '../../shared/stored-values';
import type { ComponentRecord, LoadProfile } from '../record-types';
import { normalizeComponents } from '../repair/component';

// Rounds outlive the load and the parts that they were made with: what these were called, and which maximum came with them, goes on to hold.

/** What is known of a load by which the rounds in its boxes are held. */
export type HeldByLoad = Pick<
  LoadProfile,
  | 'id'
  | 'rifleId'
  | 'cartridge'
  | 'bullet'
  | 'bulletWeightGrains'
  | 'powder'
  | 'partNames'
  | 'publishedCharge'
  | 'acceptedLoadProvenance'
>;

/** What rounds are still held by once a record is deleted for good. */
export interface FormerRounds {
  part?: Pick<ComponentRecord, 'id' | 'categoryCode' | 'name' | 'names' | 'values'>;
  /** Only of one with boxes. */
  load?: HeldByLoad;
}

export function formerRounds(document: LocalData, record: PersonalItemRef): FormerRounds {
  const item = findItem(document, record);
  if (record.kind === 'component' && item) {
    const { id, categoryCode, name, names, values } = item as ComponentRecord;
    return { part: { id, categoryCode, name, names, values } };
  }
  const hasBoxes = document.reloadBatches.some((batch) => textOf(membersOf(batch).loadId) === record.id);
  if (record.kind !== 'load' || !item || !hasBoxes) return {};
  const { id, rifleId, cartridge, bullet, bulletWeightGrains, powder, partNames, ...told } =
    item as LoadProfile;
  const { planId, publishedMaxGrains, recipe } = told.acceptedLoadProvenance ?? {};
  return {
    load: {
      ...{ id, rifleId, cartridge, bullet, bulletWeightGrains, powder, partNames },
      publishedCharge: told.publishedCharge,
      ...(planId && {
        acceptedLoadProvenance: { planId, publishedMaxGrains, recipe: { powder: recipe?.powder } },
      }),
    },
  };
}

/** All loads by which rounds are held, also those that were deleted for good, and the parts of which only this is known. */
export const withFormerRounds = rememberedFor(
  ['loads', 'components', 'formerRecords'],
  ({ loads, components, formerRecords }: Pick<LocalData, 'loads' | 'components' | 'formerRecords'>) => {
    // One that another phone had changed lives on.
    const isGone = (known: readonly { id: string }[], { id }: { id: string }) => !itemsById(known).has(id);
    const formerLoads = formerRecords.flatMap(({ load }) => (load && isGone(loads, load) ? load : []));
    const formerParts = formerRecords.flatMap(({ part }) => (part && isGone(components, part) ? part : []));
    const all: readonly HeldByLoad[] = formerLoads.length > 0 ? [...loads, ...formerLoads] : loads;
    const gone = normalizeComponents(formerParts);
    return { loads: all, formerParts: gone, parts: gone.length > 0 ? [...components, ...gone] : components };
  },
);
