import { itemsById } from '../../document/items/items';
import type { LocalData } from '../../document/local-data';
import { remembered } from '../../shared/remembered';
import { isRecord, membersOf, textOf } from '../../shared/stored-values';
import { nowAfter } from '../../shared/times';
import { bareName } from '../../shared/words';
import { partKind } from '../catalog/categories';
import { withFormerRounds } from '../names/former-rounds';
import type { ComponentRecord, LoadProfile, RifleProfile } from '../record-types';
import { asCalledNow, isAmong, namesOf, ownNames } from './part-names';
import { bulletWeight } from './part-values';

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
 * Whether a rifle or load is made with this part, one of `parts`: namesakes are told apart by what is attached, or else by which of them has
 * the name by now, and by their weight.
 */
export function isMadeWith(
  part: ComponentRecord,
  parts: readonly ComponentRecord[],
): (made: Made) => boolean {
  const member = memberOf(part);
  const [names, own] = [namesOf(part), ownNames(part, parts)];
  const weight = bulletWeight(part.values);
  return (made) => {
    const { [member ?? '']: said, bulletWeightGrains } = membersOf(made);
    if (!isAmong(names, textOf(said))) return false;
    const kind = partKind(part.categoryCode);
    const attached = made.componentAttachments.find(({ role }) => role === kind);
    if (attached) return attached.componentId === part.id;
    if (!isAmong(own, textOf(said))) return false;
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

/**
 * Whether a batch was loaded with this part. It outlives its load, or what that was made of: the next can doesn't change what is in boxes.
 * One whose load is made with a namesake was loaded with that; where no load tells, a former name is that of the part that has it by now.
 */
export function isLoadedWith(part: ComponentRecord, document: Told): (batch: Batch) => boolean {
  const member = memberOf(part) ?? '';
  const isOfPart = isMadeWith(part, document.components);
  const isCalled = (made: unknown, names: readonly string[]) => {
    const said = textOf(membersOf(made)[member]);
    return said !== '' && isAmong(names, said);
  };
  const names = namesOf(part);
  const own = ownNames(part, [...document.components, ...withFormerRounds(document).formerParts]);
  return (batch) => {
    const load = isCalled(batch, names) ? loadOf(batch, document.loads) : undefined;
    return load && isCalled(load, names) ? isOfPart(load) : isCalled(batch, own);
  };
}

/** Records by what they say of each of their parts: those of years are thousands, with few names. */
const byPartName = remembered((records: readonly object[]): ReadonlyMap<string, readonly object[]> => {
  const byName = new Map<string, object[]>();
  for (const record of records) {
    for (const member of Object.values(MEMBERS)) {
      const said = textOf(membersOf(record)[member]);
      if (said === '') continue;
      const key = `${member} ${bareName(said)}`;
      const namesakes = byName.get(key);
      if (namesakes) namesakes.push(record);
      else byName.set(key, [record]);
    }
  }
  return byName;
});

function namingPart<Each extends object>(part: ComponentRecord, records: readonly Each[]): Each[] {
  const keys = new Set(namesOf(part).map((name) => `${memberOf(part)} ${bareName(name)}`));
  return [...keys].flatMap((key) => (byPartName(records).get(key) ?? []) as readonly Each[]);
}

export const batchesLoadedWith = (
  part: ComponentRecord,
  document: Told & Pick<LocalData, 'reloadBatches'>,
): readonly Batch[] => namingPart(part, document.reloadBatches).filter(isLoadedWith(part, document));

/** Also where it is only named, as in what older releases made. */
export const allMadeWith = <Each extends Made>(
  part: ComponentRecord,
  records: readonly Each[],
  parts: readonly ComponentRecord[],
): Each[] => namingPart(part, records).filter(isMadeWith(part, parts));

/** Whether a batch says that it holds something else than its load in this part's place. */
export function isLoadedOtherwise(part: ComponentRecord, loads: Loads): (batch: Batch) => boolean {
  const member = memberOf(part) ?? '';
  return (batch) => {
    const load = loadOf(batch, loads);
    const [said, says] = [load ? asCalledNow(batch, load) : batch, load].map((made) =>
      bareName(textOf(membersOf(made)[member])),
    );
    return said !== '' && said !== says;
  };
}
