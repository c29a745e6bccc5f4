import { itemsById } from '../../document/items/items';
import { lifecycleOf } from '../../document/items/lifecycle';
import type { LocalData } from '../../document/local-data';
import { remembered } from '../../shared/remembered';
import { isRecord, membersOf, textOf } from '../../shared/stored-values';
import { localDateOnly, nowAfter } from '../../shared/times';
import { daysOf } from '../../ui/form/typed-date';
import { partKind } from '../catalog/categories';
import { withFormerRounds } from '../names/former-rounds';
import type { ComponentRecord, LoadProfile, RifleProfile } from '../record-types';
import { isDeletedPart, type KnownParts } from './components';
import { othersCalled, ownNames } from './part-names';
import { bulletWeight } from './part-values';
import { partMeant, partSaid } from './tins';

// Rifles, loads and batches say by name what they are made of.

/** Where they say what they are made of. */
export const MEMBERS = {
  projectile: 'bullet',
  powder: 'powder',
  primer: 'primer',
  brass: 'brass',
  scope: 'scope',
} as const;
export type Member = (typeof MEMBERS)[keyof typeof MEMBERS];

export const memberOf = ({ categoryCode }: Pick<ComponentRecord, 'categoryCode'>): Member | undefined =>
  (MEMBERS as Readonly<Record<string, Member>>)[partKind(categoryCode)];

export type Made = LoadProfile | RifleProfile;

/**
 * Whether a rifle or load is made with this part: namesakes are told apart by their lots where it names one, by what is
 * attached, or else by which of them has the name by now, and by their weight.
 */
export function isMadeWith(part: ComponentRecord, known: KnownParts): (made: Made) => boolean {
  const parts = known.components;
  const member = memberOf(part);
  const [meant, meantByNow] = [partMeant(part, parts), partMeant(part, parts, ownNames(part, parts))];
  const weight = bulletWeight(part.values);
  return (made) => {
    const { [member ?? '']: told, bulletWeightGrains } = membersOf(made);
    const said = textOf(told);
    const found = said === '' ? undefined : meant(said);
    if (!found) return false;
    const kind = partKind(part.categoryCode);
    const attached = made.componentAttachments.find(({ role }) => role === kind);
    // One that was deleted for good leaves what it was in to the namesake that stays.
    const isGone = attached && isDeletedPart(known, attached.componentId);
    if (attached && !isGone && !found.isLotSaid) return attached.componentId === part.id;
    if (!meantByNow(said)) return false;
    return member !== 'bullet' || !weight || !bulletWeightGrains || weight === bulletWeightGrains;
  };
}

type Batch = LocalData['reloadBatches'][number];
type Loads = readonly LoadProfile[];

/** A batch of which the record says something new. */
export function editedBatch(batch: Batch): Batch {
  const { recordV2, updatedAt } = membersOf(batch);
  const at = nowAfter(textOf(updatedAt));
  return { ...batch, updatedAt: at, ...(isRecord(recordV2) && { recordV2: { ...recordV2, updatedAt: at } }) };
}

const loadOf = (batch: Batch, loads: Loads): LoadProfile | undefined =>
  itemsById(loads).get(textOf(membersOf(batch).loadId)) as LoadProfile | undefined;

/** What tells which part a batch was loaded with. */
type Told = Pick<LocalData, 'loads' | 'components' | 'formerRecords'>;

/** A tin that was in the archive by then was empty, though the load still has it attached. */
function wasPutAway(part: ComponentRecord, batch: Batch): boolean {
  const { archivedAt, trashedAt } = lifecycleOf(part);
  const since = archivedAt ?? trashedAt;
  const { loadedAt, createdAt } = membersOf(batch);
  if (since === null || since > textOf(createdAt)) return false;
  // Many a batch is entered days after it was loaded.
  const [, last] = daysOf(textOf(loadedAt)) ?? [];
  return last === undefined || localDateOnly(new Date(since)) <= last;
}

/**
 * Whether a batch was loaded with this part. It outlives its load, or what that was made of: the next can doesn't change what is in boxes.
 * One whose load is made with a namesake was loaded with that, unless it names another lot, or that one was put away before; where no load
 * tells, a former name is that of the part that has it by now.
 */
export function isLoadedWith(part: ComponentRecord, document: Told): (batch: Batch) => boolean {
  const member = memberOf(part) ?? '';
  const { components, loads } = document;
  const saidBy = (made: unknown) => textOf(membersOf(made)[member]);
  const isOfPart = isMadeWith(part, document);
  const [meant, meantByNow] = [
    partMeant(part, components),
    partMeant(part, components, ownNames(part, withFormerRounds(document).parts)),
  ];
  const isOfLoad = (batch: Batch, load: LoadProfile | undefined): boolean =>
    load && meant(saidBy(load)) ? isOfPart(load) : meantByNow(saidBy(batch)) !== undefined;
  const namesakes = othersCalled(part, part.name, components).filter(
    ({ values }) => bulletWeight(values) === bulletWeight(part.values),
  );
  return (batch) => {
    const said = saidBy(batch);
    const found = said === '' ? undefined : meant(said);
    if (!found) return false;
    if (found.isLotSaid) return meantByNow(said) !== undefined;
    const load = loadOf(batch, loads);
    const away = namesakes.filter((other) => wasPutAway(other, batch));
    if (wasPutAway(part, batch)) return away.length === namesakes.length && isOfLoad(batch, load);
    const isOfEmptyTin = away.some(({ id }) =>
      load?.componentAttachments.some(({ componentId }) => componentId === id),
    );
    return isOfEmptyTin || isOfLoad(batch, load);
  };
}

/** What records say of each of their parts, and which say it: those of years are thousands, with few names. */
const byPartName = remembered((records: readonly object[]) => {
  const byMember = new Map<string, Map<string, object[]>>();
  for (const member of Object.values(MEMBERS)) {
    const bySaid = new Map<string, object[]>();
    for (const record of records) {
      const said = textOf(membersOf(record)[member]);
      if (said === '') continue;
      const namesakes = bySaid.get(said);
      if (namesakes) namesakes.push(record);
      else bySaid.set(said, [record]);
    }
    byMember.set(member, bySaid);
  }
  return byMember;
});

function namingPart<Each extends object>(part: ComponentRecord, records: readonly Each[]): Each[] {
  const isNamed = partSaid(part);
  const bySaid = [...(byPartName(records).get(memberOf(part) ?? '') ?? [])];
  return bySaid.flatMap(([said, namesakes]) => (isNamed(said) ? (namesakes as Each[]) : []));
}

export const batchesLoadedWith = (
  part: ComponentRecord,
  document: Told & Pick<LocalData, 'reloadBatches'>,
): readonly Batch[] => namingPart(part, document.reloadBatches).filter(isLoadedWith(part, document));

/** Also where it is only named, as in what older releases made. */
export const allMadeWith = <Each extends Made>(
  part: ComponentRecord,
  records: readonly Each[],
  known: KnownParts,
): Each[] => namingPart(part, records).filter(isMadeWith(part, known));

/** Whether a batch says itself what it holds in this part's place, whatever its load is made with. */
export const tellsOfPlace =
  (part: ComponentRecord) =>
  (batch: Batch): boolean =>
    textOf(membersOf(batch)[memberOf(part) ?? '']) !== '';
