import type { PersonalItemKind, PersonalRecord } from '../../document/items/kinds';
import type { SettleChoices } from '../../document/join/join-fields';
import { membersOf, textOf } from '../../shared/stored-values';
import { MEMBERS } from '../parts/made-with';
import { isOnePart } from '../parts/part-names';
import { isSurelyCalled } from '../parts/surely-called';
import { BELONGS_TO, fieldsOfKind } from './record-fields';

/** Whether two phones name two things. One that only one of them has named may be the other one's, too. */
function areTwo(member: string, ...both: [object, object]): boolean {
  const [one, other] = both.map((item) => textOf(membersOf(item)[member]).trim()) as [string, string];
  const kind = Object.values(MEMBERS).find((each) => each === member);
  const isOne = isSurelyCalled(kind, one, other) || both.some((item) => isOnePart(item, one, other));
  return one !== '' && other !== '' && !isOne;
}

/** What one phone has entered of a thing is not given to the other one that another phone has chosen. */
export const withBelongings =
  <Item extends PersonalRecord>(kind: PersonalItemKind): SettleChoices<Item> =>
  (choices, local, remote) => {
    const fieldOf = (member: string) => textOf(fieldsOfKind(kind)?.[member]);
    const moved = Object.entries(BELONGS_TO[kind] ?? {}).flatMap(([member, named]) => {
      const [own, thing] = [member, named].map((each) => choices.get(fieldOf(each)));
      const isApart = own && thing && own.side !== thing.side && areTwo(named, local, remote);
      return isApart ? [[fieldOf(member), { side: thing.side, isContested: true }] as const] : [];
    });
    return moved.length > 0 ? new Map([...choices, ...moved]) : choices;
  };
