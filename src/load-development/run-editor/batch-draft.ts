import { readTypedCount } from '../../ui/form/typed-number';
import type { DevelopmentBatch } from '../model/records/run-types';

// What is typed about loaded rounds stands beside the saved batches until it is confirmed.

/** Texts as they were typed, by batch. */
export interface BatchControls {
  readonly counts: Readonly<Record<string, string>>;
  readonly notes: Readonly<Record<string, string>>;
  readonly lots: Readonly<Record<string, string>>;
}

/** The fields whose text differs from what is saved, by batch; one without any isn't listed. */
export type BatchTouched = Readonly<Record<string, Readonly<Partial<Record<BatchField, true>>>>>;

export type BatchField = 'actualRoundsLoaded' | 'notes' | 'powderLot';

export interface BatchDraft {
  readonly controls: BatchControls;
  readonly touched: BatchTouched;
}

type SavedBatch = Pick<DevelopmentBatch, 'id' | 'actualRoundsLoaded' | 'notes' | 'powderLot'>;

export const savedBatchCount = ({ actualRoundsLoaded }: Pick<SavedBatch, 'actualRoundsLoaded'>): string =>
  actualRoundsLoaded === null ? '' : String(actualRoundsLoaded);

/** The typed count of loaded rounds; null while it is none. */
export function readRounds(typed: string): number | null {
  const count = readTypedCount(typed);
  return count !== null && Number.isInteger(count) && count >= 0 ? count : null;
}

/** Where each field's text stands, and what is saved there. */
const FIELDS = [
  ['actualRoundsLoaded', 'counts', savedBatchCount],
  ['notes', 'notes', ({ notes }: SavedBatch) => notes],
  ['powderLot', 'lots', ({ powderLot = '' }: SavedBatch) => powderLot],
] as const;

const placeOf = (field: string) => FIELDS.find(([name]) => name === field) ?? FIELDS[1];

/** What stands there. */
export const batchText = ({ controls }: BatchDraft, batchId: string, field: BatchField): string =>
  controls[placeOf(field)[1]][batchId] ?? '';

const without = <Value>(members: Readonly<Record<string, Value>>, key: string): Record<string, Value> =>
  Object.fromEntries(Object.entries(members).filter(([name]) => name !== key));

const frozen = (controls: BatchControls, touched: BatchTouched): BatchDraft =>
  Object.freeze({ controls: Object.freeze(controls), touched: Object.freeze(touched) });

/** The texts over newly saved batches: what was typed stays, all else shows what is saved. */
export function syncBatchDraftFromProps({
  batches,
  controls,
  touched,
}: BatchDraft & { batches: readonly SavedBatch[] }): BatchControls {
  const texts = FIELDS.map(([field, place, saved]) => {
    const typed = (batch: SavedBatch) => (touched[batch.id]?.[field] ? controls[place][batch.id] : undefined);
    const entries = batches.map((batch) => [batch.id, typed(batch) ?? saved(batch)]);
    return [place, Object.freeze(Object.fromEntries(entries))];
  });
  return Object.freeze(Object.fromEntries(texts));
}

/**
 * The whole draft over newly saved batches. What was confirmed, by whichever button, is no longer typed: it must not stand against what
 * another phone counts later.
 */
export function batchDraftOver(
  batches: readonly SavedBatch[],
  { controls, touched }: BatchDraft,
): BatchDraft {
  const open = batches.flatMap((batch) => {
    const typed = FIELDS.filter(
      ([field, place, saved]) =>
        touched[batch.id]?.[field] && (controls[place][batch.id] ?? '') !== saved(batch),
    );
    const flags = Object.freeze(Object.fromEntries(typed.map(([field]) => [field, true as const])));
    return typed.length > 0 ? [[batch.id, flags] as const] : [];
  });
  const standing: BatchTouched = Object.fromEntries(open);
  return frozen(syncBatchDraftFromProps({ batches, controls, touched: standing }), standing);
}

/** Whether a typed text waits to be confirmed. */
export const batchDraftHasPendingChanges = ({
  batches,
  controls,
  touched,
}: BatchDraft & { batches: readonly SavedBatch[] }): boolean =>
  batches.some((batch) =>
    FIELDS.some(
      ([field, place, saved]) =>
        touched[batch.id]?.[field] && (controls[place][batch.id] ?? '') !== saved(batch),
    ),
  );

export function updateBatchDraftField({
  batch,
  controls,
  touched,
  field,
  value,
}: BatchDraft & { batch: SavedBatch; field: string; value: string }): BatchDraft {
  const [name, place, saved] = placeOf(field);
  const texts = Object.freeze({ ...controls[place], [batch.id]: value });
  const { [name]: _, ...others } = touched[batch.id] ?? {};
  const flags = Object.freeze(value === saved(batch) ? others : { ...others, [name]: true as const });
  const isTouched = Object.keys(flags).length > 0;
  return frozen(
    { ...controls, [place]: texts },
    isTouched ? { ...touched, [batch.id]: flags } : without(touched, batch.id),
  );
}

export const clearBatchTouched = (touched: BatchTouched, batchId: string): BatchTouched =>
  Object.freeze(without(touched, batchId));

/** Both texts say again what is saved. */
export function resetBatchDraft({
  batch,
  controls,
  touched,
}: BatchDraft & { batch: SavedBatch }): BatchDraft {
  const texts = FIELDS.map(([, place, saved]) => [
    place,
    Object.freeze({ ...controls[place], [batch.id]: saved(batch) }),
  ]);
  return frozen(Object.fromEntries(texts), clearBatchTouched(touched, batch.id));
}

export const applyConfirmedBatchDraft = ({
  confirmed,
  ...draft
}: BatchDraft & { confirmed: SavedBatch }): BatchDraft => resetBatchDraft({ ...draft, batch: confirmed });

/** Lets one confirmation of a batch run at a time. */
export function createBatchConfirmationGate() {
  const held = new Set<string>();
  return {
    tryStart(batchId: string): boolean {
      if (held.has(batchId)) return false;
      held.add(batchId);
      return true;
    },
    finish: (batchId: string): void => void held.delete(batchId),
    pending: (): readonly string[] => Object.freeze([...held]),
  };
}
