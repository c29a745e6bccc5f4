/*
 * Builds the document that the shooter starts with: the app's defaults, one or two rifles, their
 * loads, and a component for the scope and for each barrel. Rifles and loads are copies of the
 * ballistics examples with some fields replaced. The part ids are exported so that later
 * attachments can refer to components that exist.
 */
import type { World } from '../../../account/record-sync/testing/world';
import { exampleLoad, exampleRifle } from '../../../ballistics/testing/firing-solution-examples';
import { createDefaultData } from '../../../document/defaults';
import type { LocalData } from '../../../document/local-data';
import type { ComponentRecord, LoadProfile, RifleProfile } from '../../../records/record-types';

const { createdAt, updatedAt } = exampleRifle;

export const SCOPE = { id: 'scope-1', name: 'Longview 5-25' };
/**
 * Bought barrels take these in order, and the one that the rifle came with has no entry, so a
 * rifle can have five in all.
 */
export const BARRELS = ['barrel-1', 'barrel-2', 'barrel-3', 'barrel-4'];

const partOf = (categoryCode: string, id: string, name: string): ComponentRecord => ({
  ...{ id, categoryCode, name, createdAt, updatedAt },
  ...{ manufacturer: '', model: '', partNumber: '', notes: '', values: [], archivedAt: null },
});

/** What a rifle's record says once it has the scope, and once it has none. */
export const withScope = (attachedAt: string) => ({
  scope: SCOPE.name,
  componentAttachments: [{ componentId: SCOPE.id, role: 'scope', attachedAt }],
});
/**
 * Replaces the whole list of attachments, so that a barrel in it would go as well.
 */
export const WITHOUT_SCOPE = { scope: '', componentAttachments: [] };

/** What the shooter has entered before the first shot: one rifle, or two that share a scope, and one or two loads for each. */
export function firstRecord({ chance, between }: World, hasTwoRifles: boolean): LocalData {
  const own: RifleProfile = chance(0.5)
    ? exampleRifle
    : { ...exampleRifle, clickUnit: 'mil', manualClickUnit: 'mil', clickValue: 0.1, manualClickValue: 0.1 };
  // Only the first rifle starts with the shared scope.
  const rifles = hasTwoRifles
    ? [
        { ...own, ...withScope(createdAt) },
        { ...own, ...WITHOUT_SCOPE, id: 'rifle-2', name: 'Hunting rifle' },
      ]
    : [own];
  const loads = rifles.flatMap(({ id: rifleId }, rifleIndex) =>
    Array.from({ length: between(1, 2) }, (_, index): LoadProfile => {
      // The first rifle has load-1 and perhaps load-2, the second begins at load-3 even if load-2
      // is missing. Ids stay unique as long as no rifle has more than two loads.
      const number = 2 * rifleIndex + index + 1;
      return {
        ...exampleLoad,
        rifleId,
        id: `load-${number}`,
        name: `Load ${number}`,
        bullet: `${139 + number} gr match`,
        verified: false,
      };
    }),
  );
  // The first load belongs to the first rifle, which keeps the id of `own`, so the active rifle
  // and load fit together.
  return {
    ...createDefaultData(),
    rifles,
    loads,
    components: [
      partOf('scope', SCOPE.id, SCOPE.name),
      ...BARRELS.map((id) => partOf('barrel', id, `Karoo ${id}`)),
    ],
    activeRifleId: own.id,
    activeLoadId: loads[0]!.id,
  };
}
