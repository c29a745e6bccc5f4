import {
  type LifecycleState,
  type PersonalItemKind,
  type PersonalRecord,
  personalItemLabel,
} from '../../document/items/kinds';
import { editedAtOf, lifecycleOf } from '../../document/items/lifecycle';
import { contentMark } from '../../document/join/lineage';
import type { ChangedBy } from '../../document/join/sides';

interface Lists {
  own: readonly PersonalRecord[];
  others: readonly PersonalRecord[];
  kept: ReadonlyMap<string, PersonalRecord>;
  changedBy: ChangedBy;
  /** The last edit that was known where the record was deleted for good. */
  deletedEdit(item: PersonalRecord): string | undefined;
}

const PUT_AWAY: Readonly<Record<Exclude<LifecycleState, 'active'>, string>> = {
  archived: 'archived it. It is in the archive now',
  trashed: 'moved it to Trash. It is in Trash now',
};

/**
 * The records that somebody archived, trashed or deleted without knowing what another phone had changed in them. Each
 * phone tells it when it first hears of it.
 */
export function putAwayUnseen(
  kind: PersonalItemKind,
  { own, others, kept, changedBy, deletedEdit }: Lists,
): string[] {
  const nameOf = (item: PersonalRecord) => `“${personalItemLabel(kind, { ...item })}”`;
  const putAway = own.flatMap((item) => {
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
    return `${nameOf(now)} was changed on one phone while another one ${PUT_AWAY[state]}, with that change. If you still want it, restore it in MY WORKSPACE.`;
  });
  const deletedHere = others
    .filter((item) => !kept.has(item.id) && changedBy('', contentMark(item)) === 'remote')
    .map(
      (item) =>
        `${nameOf(item)} was deleted for good here, and what another phone had changed in it went with it.`,
    );
  return [...putAway, ...deletedHere];
}
