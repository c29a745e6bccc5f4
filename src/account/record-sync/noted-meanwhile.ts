import { type PersonalItemKind, type PersonalRecord, personalItemLabel } from '../../document/items/kinds';
import type { LocalData } from '../../document/local-data';
import { tellsOfPressure } from '../../records/charges/numbers/pressure-signs';
import type { LoadProfile } from '../../records/record-types';
import { formerRoundText, isOtherCharge, isOtherRound } from '../../records/rounds/former-recipes';
import type { ReloadBatchRow } from '../../reloading/batch/batch-row';
import { isSameContent } from '../../shared/same-content';
import { weighed } from '../../shared/units';

/** What one phone has noted of rounds that are others by another phone's change. */
interface NotedMeanwhile {
  notes: string;
  of: string;
  now: string;
}

/** Who cleaned the dies may have a tenth of a grain more since. */
const isTelling = (notes: string, isOther: boolean): boolean => isOther || tellsOfPressure(notes);

function notedAtLoad(load: LoadProfile, before: LoadProfile): NotedMeanwhile[] {
  const isKnown = (line: string) => before.notedLines?.some((known) => known.isMet && known.line === line);
  return (load.notedLines ?? [])
    .filter((each) => each.isMet && !isKnown(each.line) && isTelling(each.line, isOtherRound(load, each)))
    .map((each) => ({
      notes: each.line,
      of: formerRoundText(each, load),
      now: formerRoundText(load, each),
    }));
}

function notedAtBatch(row: ReloadBatchRow, before: ReloadBatchRow): NotedMeanwhile[] {
  const { notedWith, powderChargeGrains: grains } = row;
  const isNews = notedWith && !isSameContent(notedWith, before.notedWith);
  return isNews && isTelling(notedWith.notes, isOtherCharge(notedWith, row))
    ? [{ notes: notedWith.notes, of: weighed(notedWith.powderChargeGrains), now: weighed(grains) }]
    : [];
}

/** Whoever wrote either half is told of the other: each phone tells it when it first hears of it. */
export const notedMeanwhile = (
  kind: PersonalItemKind,
  own: readonly PersonalRecord[],
  kept: ReadonlyMap<string, PersonalRecord>,
  document: LocalData,
): string[] => {
  const notedAt = { load: notedAtLoad, reloadBatch: notedAtBatch }[kind as string] as
    | ((...versions: [PersonalRecord, PersonalRecord]) => NotedMeanwhile[])
    | undefined;
  if (!notedAt) return [];
  return own.flatMap((before) => {
    const item = kept.get(before.id) ?? before;
    return notedAt(item, before).map(
      ({ notes, of, now }) =>
        `“${personalItemLabel(kind, { ...item }, document)}” was changed on two phones. One noted “${notes}” at ${of}, the other one made it ${now}.`,
    );
  });
};
