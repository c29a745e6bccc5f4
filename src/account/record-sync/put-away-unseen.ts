import type { PersonalItemKind, PersonalRecord } from '../../document/items/kinds';
import { lifecycleOf } from '../../document/items/lifecycle';
import type { PutAwayRecord } from '../../document/join/overruled-edits';

/**
 * The records that somebody archived or trashed without knowing what another phone had changed in them. Each phone
 * tells it when it first hears of it.
 */
export const putAwayUnseen = (
  kind: PersonalItemKind,
  own: readonly PersonalRecord[],
  kept: ReadonlyMap<string, PersonalRecord>,
): PutAwayRecord[] =>
  own.flatMap((item) => {
    const { state, unseen } = lifecycleOf(kept.get(item.id) ?? item);
    const isNews = state !== 'active' && unseen && unseen !== lifecycleOf(item).unseen;
    return isNews ? { kind, id: item.id, place: state } : [];
  });
