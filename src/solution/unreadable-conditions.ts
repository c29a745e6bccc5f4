import { createStore } from 'zustand/vanilla';
import type { Environment } from '../ballistics/environment/environment';
import type { Condition } from '../ballistics/firing-solution-inputs';
import type { Core } from '../core/core';
import { createUnsavedForms } from '../core/unsaved-forms';
import { isRecord, membersOf, numberOrNull, type Stored, textOf } from '../shared/stored-values';
import { readingNote, readPlainNumber } from '../ui/form/typed-number';
import { otherMeasure } from './other-measure';

type Field = keyof Environment;

const NAME = 'range conditions';

/**
 * What stands in the condition fields but is no number. Its readable beginning counts already, and must give no clicks: so the
 * text stays until it is mended or the value changes elsewhere, also while its field isn't shown and over the app's end. An
 * emptied field is such a text, too: what nobody knows is not 0.
 */
export function createUnreadableConditions({ documents, session, subject }: Core) {
  const unsaved = subject(createUnsavedForms);
  let texts: Stored | null = null;
  /** Another one with every text that is typed or mended. */
  const typed = createStore<object>(() => ({}));
  session.onAccountChange(() => {
    texts = null;
  });

  function standing(): Stored {
    const known = texts ?? membersOf(unsaved.read(NAME));
    const { environment } = documents.latest();
    // What another value has overtaken stays overtaken, also when the old one returns.
    const all = Object.entries(known);
    const left = all.filter(
      ([field, entry]) => isRecord(entry) && entry.value === environment[field as Field],
    );
    texts = Object.fromEntries(left);
    // While an account is being left, the blank document overtakes nothing.
    if (left.length < all.length && documents.recordKey() !== null) keep(texts);
    return texts;
  }

  function keep(next: Stored): void {
    texts = next;
    unsaved.remember(NAME, Object.keys(next).length > 0 ? next : null);
  }

  /** What is wrong with a text that stands there; nothing, where an empty field isn't needed. */
  function faultIn(field: string, entry: unknown): string | undefined {
    const { label, text } = membersOf(entry);
    const typed = textOf(text);
    const { environment, settings } = documents.latest();
    if (!typed) return isNeeded(field, environment) ? `${textOf(label)} is empty.` : undefined;
    const fault = `${textOf(label)} is not a number: "${typed}".`;
    return (
      otherMeasure(field, typed, settings)?.message ??
      [fault, readingNote(typed, readPlainNumber)].filter(Boolean).join(' ')
    );
  }

  return {
    typed,

    /** As it was typed; null where the field holds a number. */
    textIn: (field: Field): string | null => textOf(membersOf(standing()[field]).text) || null,

    /** Whether the field holds no number, or nothing. Its former value isn't what stands there. */
    isWithoutNumber: (field: Field): boolean => field in standing(),

    enter(field: Field, label: string, text: string): void {
      keep({ ...standing(), [field]: { label, text, value: documents.latest().environment[field] } });
      typed.setState({}, true);
    },

    mend(field: Field): void {
      const { [field]: mended, ...others } = standing();
      if (!mended) return;
      keep(others);
      typed.setState({}, true);
    },

    /** What is wrong, field by field, but for those that get another value. */
    faults: (others: object = {}): string[] =>
      Object.entries(standing()).flatMap(([field, entry]) =>
        field in others ? [] : (faultIn(field, entry) ?? []),
      ),

    /** The field that the first of them is about. */
    firstAtFault: (): Condition | undefined =>
      Object.entries(standing()).find((entry) => faultIn(...entry))?.[0] as Condition | undefined,
  };
}

/** Where no wind blows, it comes from nowhere, and without Coriolis it's the same everywhere. */
export function isNeeded(field: string, { windSpeedKmh, coriolisEnabled }: Environment): boolean {
  if (field === 'latitudeDeg' || field === 'azimuthDeg') return coriolisEnabled;
  return field !== 'windFromClock' || numberOrNull(windSpeedKmh) !== 0;
}

export type UnreadableConditions = ReturnType<typeof createUnreadableConditions>;
