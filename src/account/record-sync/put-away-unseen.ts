import type { PersonalItemKind, PersonalRecord } from '../../document/items/kinds';
import { lifecycleOf } from '../../document/items/lifecycle';
import type { PutAwayRecord } from '../../document/join/overruled-edits';
import { isWrittenOn } from '../../records/forms/load-parts';
import type { ComponentRecord } from '../../records/record-types';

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
    const now = kept.get(item.id) ?? item;
    const { state, unseen, byItself } = lifecycleOf(now);
    // What loads had said of a part that they have left was nobody’s word on it.
    if (byItself && !isWrittenOn(now as ComponentRecord)) return [];
    const isNews = state !== 'active' && unseen && unseen !== lifecycleOf(item).unseen;
    return isNews ? { kind, id: item.id, place: state } : [];
  });
