import { rangeDaysMet } from '../../calibration/range-day/met-elsewhere';
import { recordsAskedAbout } from '../../calibration/shots/entry/after-all';
import { type FieldsByMember, withFieldsOf } from '../../document/items/fields';
import { itemsById } from '../../document/items/items';
import {
  CABINET_PERSONAL_ITEM_KINDS,
  COLLECTION_OF_KIND,
  type PersonalRecord,
} from '../../document/items/kinds';
import { lifecycleOf } from '../../document/items/lifecycle';
import { chooseFields, fieldsGivenUp, replacedSince } from '../../document/join/join-fields';
import { compareLineages, contentMark } from '../../document/join/lineage';
import { openCopies } from '../../document/join/open-copies';
import type { OverruledEdit } from '../../document/join/overruled-edits';
import { saysTheSame } from '../../document/join/record-copies';
import type { Side } from '../../document/join/sides';
import type { LocalData } from '../../document/local-data';
import { fieldsOfKind } from '../../records/join/record-fields';
import { replacedValues } from '../../records/join/replaced-values';
import { settleOfKind } from '../../records/join/settle-fields';
import { enteredTwice } from './entered-twice';
import { settledDoubles } from './kept-by-each';
import { notedMeanwhile } from './noted-meanwhile';
import { outlivedDeletions } from './outlived-deletions';
import { outlivedMaxima } from './outlived-maxima';
import { pairedUnasked } from './paired-unasked';
import { putAwayUnseen } from './put-away-unseen';

/** The joined record as it would be had every choice between the two copies fallen the other way. */
function withLosers(
  fields: FieldsByMember,
  joined: PersonalRecord,
  copies: Record<Side, PersonalRecord>,
  choices: ReturnType<typeof chooseFields>,
): PersonalRecord {
  const wonBy = (side: Side) =>
    new Set([...choices].flatMap(([field, how]) => (how.side === side ? [field] : [])));
  const withRemote = withFieldsOf(fields, joined, copies.remote, wonBy('local'));
  return withFieldsOf(fields, withRemote, copies.local, wonBy('remote'));
}

/** What two phones changed so that only one of the changes could stand, or both only as two records. */
export function overruled(local: LocalData, server: LocalData, joined: LocalData): OverruledEdit[] {
  const changedBy = compareLineages(local, server);
  const known = new Map(openCopies(local).map(({ copy }) => [copy.id, lifecycleOf(copy)]));
  const copies = openCopies(joined).flatMap(({ kind, copy }): OverruledEdit[] => {
    const before = known.get(copy.id);
    const { staysFor, changedAt } = lifecycleOf(copy);
    const isBack = staysFor && before?.changedAt !== changedAt;
    return before && !isBack ? [] : [{ kind, id: copy.id, isCopy: true }];
  });
  const asked = new Set(recordsAskedAbout(joined));
  const edits = CABINET_PERSONAL_ITEM_KINDS.flatMap((kind) => {
    const collection = COLLECTION_OF_KIND[kind];
    const own: readonly PersonalRecord[] = local[collection];
    if (own === server[collection]) return [];
    const others = itemsById(server[collection]);
    const kept = itemsById(joined[collection]);
    const fields = fieldsOfKind(kind);
    const givenWay = own.flatMap((item) => {
      const other = others.get(item.id);
      const now = kept.get(item.id);
      // Nothing of a batch gives way: what contradicts it lies in a copy.
      if (!now || !other || !fields) return [];
      // Each phone noted the part for a record of its own, which has all that was typed.
      if (kind === 'component' && item.createdAt !== other.createdAt) return [];
      /** Also tells what gave way to this phone's own edit where another one joined the two. */
      const tell = (contested: readonly string[], before: PersonalRecord = now) => {
        const heard = replacedSince(item, other).filter(([field]) => !contested.includes(field));
        const given = Object.assign({ ...before }, ...heard.map(([, values]) => values));
        return replacedValues(kind, given, now, new Set([...contested, ...heard.map(([field]) => field)]));
      };
      if (saysTheSame(item, other)) return tell([]);
      const changer = changedBy(contentMark(item), contentMark(other));
      if (changer === 'remote') return tell(fieldsGivenUp(fields, item, other), item);
      // It may have given way to what else the other phone said.
      if (changer !== 'both') return tell(fieldsGivenUp(fields, item, now), item);
      const choices = chooseFields(fields, item, other, changedBy, settleOfKind(kind));
      const givenUp = fieldsGivenUp(fields, item, other).filter(
        (field) => choices.has(field) && !choices.get(field)!.met,
      );
      const contested = [...choices].flatMap(([field, how]) => (how.isContested ? [field] : []));
      const replaced = withLosers(fields, now, { local: item, remote: other }, choices);
      return tell([...contested, ...givenUp], replaced);
    });
    const unseen = putAwayUnseen(kind, own, kept).filter(({ id }) => !asked.has(id));
    return [
      ...unseen,
      ...notedMeanwhile(kind, own, kept, joined),
      ...givenWay,
      ...pairedUnasked(kind, own, kept),
    ];
  });
  return [
    ...copies,
    ...edits,
    ...outlivedDeletions(local, joined),
    ...outlivedMaxima(local, joined),
    ...settledDoubles(local, joined),
    ...enteredTwice(local, joined),
    ...rangeDaysMet(local, joined),
  ];
}
