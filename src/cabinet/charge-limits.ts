import type { PersonalItemKind, PersonalItemRef } from '../document/items/kinds';
import { lifecycleOf } from '../document/items/lifecycle';
import type { LocalData } from '../document/local-data';
import { type NotedOfCharge, notedOfCharge, saidOfMaximum } from '../records/charges/charge-doubts';
import type { KnownCharge } from '../records/charges/known-charge';
import { knownWhileEdited } from '../records/charges/known-while-edited';
import { sayerOf } from '../records/charges/maximum-in-words';
import { notedText } from '../records/charges/noted-rounds';
import { statementOf } from '../records/charges/published/statement-of';
import type { WordsNotice } from '../records/charges/words';
import { askedOfLoad } from '../records/load-cautions';
import type { LoadProfile } from '../records/record-types';
import { hasNotice, recordNotice } from '../records/record-words';
import { calledAsSaid } from '../records/rounds/called-as-said';
import { asMeant } from '../records/rounds/former-values';
import { toldNotes } from '../records/rounds/noted-lines';
import type { ReloadBatchRow } from '../reloading/batch/batch-row';
import { knownForAlike, knownForRounds } from '../reloading/batch/known-rounds';
import { notedBefore } from '../reloading/batch/noted-before';
import { areRoundsSpent } from '../reloading/batch/spent-rounds';
import { findBatchRow } from '../reloading/batch/stored-batches';
import { batchName } from '../reloading/book/card-texts';
import { findWaitingSheet } from '../reloading/book/waiting-sheets';
import { askedAtBatch, batchNotice, notToFire } from '../reloading/editor/batch-notices';
import { rememberedFor } from '../shared/remembered';
import { numberOr, type Stored, textOf } from '../shared/stored-values';
import { weighed } from '../shared/units';

export function knownOfLoad(item: Stored, document: LocalData): KnownCharge {
  const { loads, publishedCharges, confirmedChanges: answers } = document;
  const load = item as unknown as LoadProfile;
  const stored = calledAsSaid(
    loads.find(({ id }) => id === load.id),
    load,
    answers,
  );
  const knownBeside = (former: LoadProfile | undefined) =>
    knownWhileEdited({ ...load, partNames: former?.partNames }, former, publishedCharges);
  const { ofOther } = knownBeside(asMeant(stored, load, document));
  return { ...knownBeside(stored), ofOther, answers };
}

export const knownOfBatch = (batch: Stored, document: LocalData): KnownCharge =>
  knownForRounds(batch as unknown as ReloadBatchRow, document);

const knownByRecipe = rememberedFor(
  ['loads', 'publishedCharges', 'formerRecords', 'components', 'confirmedChanges'],
  (document: LocalData) => knownForAlike((rounds) => knownForRounds(rounds, document)),
);

/** The same for what is drawn anew with each key of its notes. */
export const knownBesideNotes = (batch: Stored, document: LocalData): KnownCharge =>
  knownByRecipe(document)(batch as unknown as ReloadBatchRow);

/** The same for rounds of a batch's load as that is today. */
export const knownOfItsLoad = ({ loadId }: Stored, document: LocalData): KnownCharge =>
  knownForRounds({ loadId: textOf(loadId) }, document);

/** What its owner has noted of so much powder as a record's form shows. */
export function notedOfTyped(kind: PersonalItemKind, typed: Stored, document: LocalData): NotedOfCharge {
  const knownOf = { load: knownOfLoad, reloadBatch: knownOfBatch }[kind as string];
  const known = knownOf?.(typed, document);
  if (!known?.of) return { pressing: [], others: [] };
  const before = notedBefore({ ...known.of.recipe, id: textOf(typed.id) }, document);
  const remarks = [...(known.remarks ?? []), ...before];
  return notedOfCharge(numberOr(typed.powderChargeGrains, 0), { ...known, remarks });
}

/** What a load's charge is compared with, and what its owner has written of these rounds: they may be about to load more. */
export const saidOfLoad = (typed: Stored, document: LocalData): string => {
  const grains = numberOr(typed.powderChargeGrains, 0);
  const notes = toldNotes(typed as unknown as LoadProfile);
  return [saidOfMaximum(grains, knownOfLoad(typed, document)), grains > 0 && notes && notedText([notes])]
    .filter(Boolean)
    .join('\n');
};

/** What stands at a record for as long as it gives more powder than is published by now, whoever said that it is right. */
export function chargeWarning(kind: PersonalItemKind, item: Stored, document: LocalData): string {
  if (kind === 'reloadBatch') return batchNotice(item as unknown as ReloadBatchRow, document);
  return hasNotice(kind) ? recordNotice(kind, item, document) : '';
}

const NONE: WordsNotice[] = [];

/** What its owner can answer of that: whoever reads a question finds the answers there. */
export function askedWith(kind: PersonalItemKind, item: Stored, document: LocalData): WordsNotice[] {
  if (lifecycleOf(item).state !== 'active') return NONE;
  const asked =
    kind === 'load'
      ? askedOfLoad(item as unknown as LoadProfile, document)
      : kind === 'reloadBatch'
        ? askedAtBatch(item as unknown as ReloadBatchRow, document)
        : NONE;
  return asked.length > 0 ? asked : NONE;
}

const batchesAmong = (document: LocalData, targets: readonly PersonalItemRef[]): ReloadBatchRow[] =>
  targets.flatMap(({ kind, id }) => (kind === 'reloadBatch' && findBatchRow(document, id)) || []);

/** Of photos that nobody has imported yet. */
const sheetsAmong = (document: LocalData, targets: readonly PersonalItemRef[]): ReloadBatchRow[] =>
  targets.flatMap(({ kind, id }) => (kind === 'reloadPhotoDraft' && findWaitingSheet(document, id)) || []);

/** Batches whose rounds are not to be fired, with why: whoever moves one to Trash is asked whether those are gone. */
export const notToFireAmong = (
  document: LocalData,
  targets: readonly PersonalItemRef[],
): { id: string; warning: string }[] =>
  [...batchesAmong(document, targets), ...sheetsAmong(document, targets)].flatMap((row) => {
    const notice = notToFire(row, document);
    return notice ? { id: row.id, warning: `“${batchName(row, document)}”: ${notice}` } : [];
  });

/** Those whose rounds may still lie in a box, though a maximum may be lowered one day. */
export const boxesAmong = (document: LocalData, targets: readonly PersonalItemRef[]): string[] =>
  batchesAmong(document, targets).flatMap((row) =>
    areRoundsSpent(row, document) ? [] : `“${batchName(row, document)}”`,
  );

/** The maxima that nobody is held to once these records are gone: a load from elsewhere has brought them along. */
export function maximaGoneWith(
  { publishedCharges }: Pick<LocalData, 'publishedCharges'>,
  targets: readonly PersonalItemRef[],
): string[] {
  const isGone = (loadId = '') => targets.some(({ kind, id }) => kind === 'load' && id === loadId);
  const brought = publishedCharges.filter(({ loadId }) => loadId);
  const left = brought.filter(({ loadId }) => !isGone(loadId)).map(statementOf);
  return brought
    .filter((said) => !said.isOtherName && !left.includes(statementOf(said)))
    .map((said) => `${weighed(said.mostGrains)} for ${said.powder} by ${sayerOf(said)}`);
}
