import { fieldTimeOf, fieldTimesOf, namesOfField } from '../../document/items/fields';
import type { PersonalItemKind, PersonalRecord } from '../../document/items/kinds';
import type { PairedValues } from '../../document/join/overruled-edits';
import { RECIPE } from '../../records/join/record-fields';
import { membersOf } from '../../shared/stored-values';

const [RECIPE_NAME = ''] = namesOfField(RECIPE);

/**
 * The loads whose velocity comes from one phone and their charge from another one. Each phone asks when it first hears of it,
 * unless somebody has changed the recipe since.
 */
export const pairedUnasked = (
  kind: PersonalItemKind,
  own: readonly PersonalRecord[],
  kept: ReadonlyMap<string, PersonalRecord>,
): PairedValues[] =>
  own.flatMap((item) => {
    const now = kept.get(item.id) ?? item;
    const { pairedAt } = fieldTimesOf(now);
    const isNews = pairedAt !== undefined && pairedAt !== fieldTimesOf(item).pairedAt;
    if (!isNews || fieldTimeOf(now, RECIPE_NAME) !== pairedAt) return [];
    const { muzzleVelocityFps, powderChargeGrains } = membersOf(now);
    return [{ kind, id: item.id, paired: { muzzleVelocityFps, powderChargeGrains } }];
  });
