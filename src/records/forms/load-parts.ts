import { inUseAgain, isPersonalItemVisible, lifecycleOf, putAway } from '../../document/items/lifecycle';
import type { LocalData } from '../../document/local-data';
import { isSameContent } from '../../shared/same-content';
import { nowAfter } from '../../shared/times';
import { APP_NOTES } from '../app-notes';
import { partKind } from '../catalog/categories';
import {
  attachComponents,
  type ComponentSpec,
  catalogComponentTexts,
  componentValuesForLoad,
  type Equipped,
  isNotedByItself,
  type KnownParts,
} from '../parts/components';
import { batchesLoadedWith, isMadeWith } from '../parts/made-with';
import { isAmong, namesOf } from '../parts/part-names';
import { withoutValues } from '../parts/part-values';
import { attachNamed, withNamesHeard } from '../parts/renamed-part';
import type { ComponentRecord, ComponentValue, LoadProfile } from '../record-types';

// A part is noted where a load names it, with what the load says of it. Both last as long as a load says so: a slip that was corrected
// there leaves no part behind, and none of its values in one that others share.

type LoadPart = ComponentSpec & { role: string };
type Loads = readonly LoadProfile[];

/** The load with the parts of which it says something new. A corrected charge doesn't touch the bullet's component. */
export const equippedLoad = (
  parts: KnownParts & Pick<LocalData, 'loads'>,
  load: LoadProfile,
  stored?: LoadProfile,
): Equipped<LoadProfile> =>
  attachNamed(
    parts,
    load,
    newParts(load, stored).map((spec) => {
      const part = stored && attachedPart(parts, stored, spec.role);
      const others = part ? othersMadeWith(part, stored, parts) : [];
      return {
        ...spec,
        valuesBefore: part ? saidAlone(stored, others, spec.role) : [],
        correctedId: others.length > 0 ? undefined : part?.id,
      };
    }),
  );

/**
 * The document with a load that nobody has typed, and its parts. It may tell a part's former name, which still means that part: nobody
 * was asked for another one.
 */
export function withLoadMade(document: LocalData, load: LoadProfile): LocalData {
  // What its owner has put away comes back only where they name it.
  const isPutAway = ({ categoryCode, name }: LoadPart) => {
    const alike = document.components.filter(
      (part) => partKind(part.categoryCode) === partKind(categoryCode) && isAmong(namesOf(part), name),
    );
    return alike.length > 0 && !alike.some(isPersonalItemVisible);
  };
  const parts = loadParts(load)
    .filter((spec) => !isPutAway(spec))
    .map((spec) => ({ ...spec, valuesBefore: [] }));
  const { components, record } = attachComponents(document, load, parts);
  return withNamesHeard({ ...document, components, loads: [...document.loads, record] });
}

/** The document after a load was changed, with the parts that it was made of until then. `before` is the load as it was. */
export function withPartsLeft(document: LocalData, before: LoadProfile | undefined): LocalData {
  const now = document.loads.find(({ id }) => id === before?.id);
  if (!before || !now) return document;
  const isStillIn = ({ id }: ComponentRecord) =>
    now.componentAttachments.some(({ componentId }) => componentId === id);
  const left = loadParts(before).flatMap((spec) => {
    const part = attachedPart(document, before, spec.role);
    return part && !isStillIn(part) ? [[part, leftPart(part, spec, before, document)] as const] : [];
  });
  return left.some(([part, after]) => part !== after)
    ? { ...document, components: document.components.map((part) => new Map(left).get(part) ?? part) }
    : document;
}

/** The document after two phones have met: a load of one may be made of what the other has left, and so put away. */
export function withPartsNeeded(document: LocalData, phones: readonly LocalData[]): LocalData {
  const isInLoad = ({ loads }: LocalData, partId: string) =>
    loads.some(
      (load) =>
        isPersonalItemVisible(load) &&
        load.componentAttachments.some(({ componentId }) => componentId === partId),
    );
  const isPutAway = (part: ComponentRecord | undefined) => part && lifecycleOf(part).state === 'archived';
  // What somebody put away though a load had it stays there.
  const isMeant = ({ id }: ComponentRecord) =>
    phones.some((phone) => isPutAway(phone.components.find((part) => part.id === id)) && isInLoad(phone, id));
  const components = document.components.map((part) =>
    isPutAway(part) && isNotedByItself(part) && isInLoad(document, part.id) && !isMeant(part)
      ? inUseAgain(part, nowAfter(part.updatedAt))
      : part,
  );
  return components.some((part, i) => part !== document.components[i])
    ? { ...document, components }
    : document;
}

function leftPart(
  part: ComponentRecord,
  spec: LoadPart,
  before: LoadProfile,
  document: LocalData,
): ComponentRecord {
  const others = othersMadeWith(part, before, document);
  const values = withoutValues(part.values, saidAlone(before, others, spec.role));
  const at = nowAfter(part.updatedAt);
  if (others.length > 0) {
    return values.length < part.values.length ? { ...part, values, updatedAt: at } : part;
  }
  const isOfLoads = isNotedByItself(part) && values.length === 0 && !hasOwnWords(part, spec);
  return isOfLoads && isPersonalItemVisible(part) && batchesLoadedWith(part, document).length === 0
    ? putAway(part, { action: 'archive', nextState: 'archived', byItself: true }, at)
    : part;
}

/** Whether its owner has written anything there. */
const hasOwnWords = (part: ComponentRecord, { remark, ...spec }: Partial<LoadPart>): boolean =>
  part.names !== undefined ||
  ![remark, ''].includes(part.notes) ||
  (['manufacturer', 'model', 'partNumber'] as const).some(
    (member) => part[member] !== '' && part[member] !== spec[member]?.trim(),
  );

/** The same of one that loads have left, and so don’t tell of any more. */
export const isWrittenOn = (part: ComponentRecord): boolean =>
  hasOwnWords(part, {
    ...(part.catalogReference && catalogComponentTexts(part.catalogReference)),
    remark: APP_NOTES.partOfLoad,
  });

export const attachedPart = (
  { components }: Pick<LocalData, 'components'>,
  { componentAttachments }: LoadProfile,
  wanted: string,
): ComponentRecord | undefined => {
  const attached = componentAttachments.find(({ role }) => role === wanted);
  return components.find(({ id }) => id === attached?.componentId);
};

function othersMadeWith(
  part: ComponentRecord,
  load: LoadProfile,
  document: KnownParts & Pick<LocalData, 'loads'>,
): Loads {
  const isOfPart = isMadeWith(part, document);
  return document.loads.filter((other) => other.id !== load.id && isOfPart(other));
}

/** What a load says of its part, and none of the others that are made with it. */
function saidAlone(load: LoadProfile, others: Loads, role: string): ComponentValue[] {
  if (role !== 'projectile') return [];
  const saidElsewhere = others.flatMap((other) => componentValuesForLoad('projectile', other));
  return withoutValues(componentValuesForLoad('projectile', load), saidElsewhere);
}

function newParts(load: LoadProfile, stored?: LoadProfile): LoadPart[] {
  const said = ({ values = [], ...part }: LoadPart) => ({
    ...part,
    values: values.map(({ updatedAt: _, ...value }) => value),
  });
  const before = stored ? loadParts(stored) : [];
  return loadParts(load).filter((part) => !before.some((known) => isSameContent(said(known), said(part))));
}

function loadParts(load: LoadProfile): LoadPart[] {
  const projectile = load.catalogReferences?.projectile;
  return [
    {
      role: 'projectile',
      categoryCode: 'projectile',
      name: load.bullet,
      ...(projectile && catalogComponentTexts(projectile)),
      remark: projectile && APP_NOTES.partOfLoad,
      values: componentValuesForLoad('projectile', load),
    },
    {
      role: 'powder',
      categoryCode: 'powder',
      name: load.powder,
      values: componentValuesForLoad('powder', load),
    },
    { role: 'primer', categoryCode: 'primer', name: load.primer },
    { role: 'brass', categoryCode: 'brass', name: load.brass },
  ];
}
