import { changedFields, type FieldsByMember } from '../../document/items/fields';
import type { PersonalRecord } from '../../document/items/kinds';
import type { SettleChoices } from '../../document/join/join-fields';
import { isSameContent } from '../../shared/same-content';
import { membersOf } from '../../shared/stored-values';
import { asCalledNow, NAMED, type Named, namesTogether, partNamesOf } from '../parts/part-names';

/**
 * Two phones' versions of what is made of parts, where one of them has given a part another name: that stands in whatever the
 * other one has said meanwhile, and takes the place of nothing else.
 */
export const settleNames =
  <Made extends PersonalRecord>(fields: FieldsByMember): SettleChoices<Made> =>
  (choices, local, remote) => {
    const names = choices.get('partNames');
    if (!names) return choices;
    const [teller, other] = names.side === 'local' ? [local, remote] : [remote, local];
    const partNames = names.isContested
      ? namesTogether(partNamesOf(other), partNamesOf(teller))
      : partNamesOf(teller);
    /** With the names that only the other phone has heard of. */
    const calledBy = (namer: Made, made: Made): Made => {
      const known = partNamesOf(made);
      const news = partNames.filter((group) => !known.some((each) => isSameContent(each, group)));
      return asCalledNow(made, { ...namer, partNames: news });
    };
    const others = calledBy(teller, other);
    const own = calledBy(others, teller);
    const says = (made: Made, member: Named) => membersOf(made)[member];
    const renamed = NAMED.filter(
      (member) => says(teller, member) !== says(other, member) && says(own, member) === says(others, member),
    );
    const met = { partNames, ...Object.fromEntries(renamed.map((member) => [member, says(own, member)])) };
    const said = changedFields(fields, own, others);
    return new Map([
      ...[...choices].filter(([field]) => said.has(field)),
      ['partNames', { side: names.side, isContested: false, met }],
    ]);
  };
