import { type PersonalItemKind, type PersonalRecord, personalItemLabel } from '../../document/items/kinds';
import { editedAtOf, lifecycleOf } from '../../document/items/lifecycle';
import { contentMark } from '../../document/join/lineage';
import type { OverruledEdit } from '../../document/join/overruled-edits';
import type { ChangedBy } from '../../document/join/sides';

interface Lists {
  own: readonly PersonalRecord[];
  others: readonly PersonalRecord[];
  kept: ReadonlyMap<string, PersonalRecord>;
  changedBy: ChangedBy;
  /** The last edit that was known where the record was deleted for good. */
  deletedEdit(item: PersonalRecord): string | undefined;
}

/**
 * The records that somebody archived, trashed or deleted without knowing what another phone had changed in them. Each
 * phone tells it when it first hears of it.
 */
export function putAwayUnseen(
  kind: PersonalItemKind,
  { own, others, kept, changedBy, deletedEdit }: Lists,
): OverruledEdit[] {
  const nameOf = (item: PersonalRecord) => `“${personalItemLabel(kind, { ...item })}”`;
  const putAway = own.flatMap<OverruledEdit>((item) => {
    const now = kept.get(item.id);
    if (!now) {
      // Either the server never had the edit, or another phone deleted the record before it heard of that.
      const isUnseen =
        changedBy(contentMark(item), '') === 'local' ||
        editedAtOf(item) > (deletedEdit(item) ?? editedAtOf(item));
      return isUnseen
        ? `${nameOf(item)} was deleted for good on another phone, and what you changed in it here went with it.`
        : [];
    }
    const { state, unseen } = lifecycleOf(now);
    if (state === 'active' || !unseen || unseen === lifecycleOf(item).unseen) return [];
    return { kind, id: now.id, place: state };
  });
  const deletedHere = others
    .filter((item) => !kept.has(item.id) && changedBy('', contentMark(item)) === 'remote')
    .map(
      (item) =>
        `${nameOf(item)} was deleted for good here, and what another phone had changed in it went with it.`,
    );
  return [...putAway, ...deletedHere];
}
