import { COLLECTION_OF_KIND, type PersonalItemLists } from '../document/items/kinds';
import { isPersonalItemVisible } from '../document/items/lifecycle';
import { membersOf, type Stored, textOf } from '../shared/stored-values';
import { bareName } from '../shared/words';
import type { Doubt } from '../ui/form/fields';

/** Which other record a name may be taken by, and what else that has to share: whoever looks for one of them goes by this. */
const TAKEN_BY = {
  rifle: { name: 'name', told: 'another rifle', shared: [] },
  load: { name: 'name', told: 'another load of this rifle', shared: ['rifleId'] },
  equipment: { name: 'name', told: 'another tool', shared: ['makeModel', 'serialNumber'] },
  equipmentSetting: {
    name: 'title',
    told: 'another setting of this tool',
    shared: ['equipmentId', 'rifleId', 'loadId', 'value'],
  },
} as const;

/** Whoever gives a record the name of another one may not know that, or have forgotten it. */
export function takenNameDoubt(
  kind: keyof typeof TAKEN_BY,
  typed: Stored,
  known: PersonalItemLists,
): Doubt | undefined {
  const { name, told, shared } = TAKEN_BY[kind];
  const nameOf = (item: Stored) => bareName(textOf(item[name]));
  const other = known[COLLECTION_OF_KIND[kind]]?.find((each) => {
    const item = membersOf(each);
    return (
      item.id !== typed.id &&
      isPersonalItemVisible(each) &&
      nameOf(item) === nameOf(typed) &&
      shared.every((member) => textOf(item[member]).trim() === textOf(typed[member]).trim())
    );
  });
  return (
    other && {
      message: `“${textOf(membersOf(other)[name])}” is the name of ${told}. Is this a second one?`,
      kept: 'YES, A SECOND ONE',
    }
  );
}
