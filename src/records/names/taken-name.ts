import { COLLECTION_OF_KIND, type PersonalItemLists } from '../../document/items/kinds';
import { isPersonalItemVisible } from '../../document/items/lifecycle';
import { membersOf, type Stored, textOf } from '../../shared/stored-values';
import { bareName } from '../../shared/words';
import type { Doubt } from '../../ui/form/fields';

/**
 * Which other record a name may be taken by, and what else that has to share: whoever looks for one of them goes by this. What is
 * entered only once tells no two apart.
 */
const TAKEN_BY = {
  rifle: { name: 'name', told: 'another rifle', shared: [], toldApartBy: [] },
  load: { name: 'name', told: 'another load of this rifle', shared: ['rifleId'], toldApartBy: [] },
  equipment: {
    name: 'name',
    told: 'another tool',
    shared: [],
    toldApartBy: ['makeModel', 'serialNumber'],
  },
  equipmentSetting: {
    name: 'title',
    told: 'another setting of this tool',
    shared: ['equipmentId', 'rifleId', 'loadId', 'value'],
    toldApartBy: [],
  },
} as const;

/** Whoever gives a record the name of another one may not know that, or have forgotten it. */
export function takenNameDoubt(
  kind: keyof typeof TAKEN_BY,
  typed: Stored,
  known: PersonalItemLists,
): Doubt | undefined {
  const { name, told, shared, toldApartBy } = TAKEN_BY[kind];
  const nameOf = (item: Stored) => bareName(textOf(item[name]));
  const other = known[COLLECTION_OF_KIND[kind]]?.find((each) => {
    const item = membersOf(each);
    const textsOf = (member: string) => [item, typed].map((one) => textOf(one[member]).trim());
    const isSame = (member: string) => new Set(textsOf(member)).size === 1;
    return (
      item.id !== typed.id &&
      isPersonalItemVisible(each) &&
      nameOf(item) === nameOf(typed) &&
      shared.every(isSame) &&
      toldApartBy.every((member) => isSame(member) || textsOf(member).includes(''))
    );
  });
  return (
    other && {
      message: `“${textOf(membersOf(other)[name])}” is the name of ${told}. Is this a second one?`,
      kept: 'YES, A SECOND ONE',
    }
  );
}
