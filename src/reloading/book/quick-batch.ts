import type { Notice } from '../../core/asking';
import type { LocalData } from '../../document/local-data';
import { chargeCaution } from '../../records/charges/charge-doubts';
import { withSoundOffer } from '../../records/charges/charge-slips';
import { countedAs } from '../../records/charges/counted-as';
import { orHeld } from '../../records/charges/held-instead';
import { greaterOf, type HeldGrains, orNotKnown, readHeldGrains } from '../../records/charges/held-rounds';
import { jarDoubt } from '../../records/charges/jar-doubt';
import type { KnownCharge } from '../../records/charges/known-charge';
import { PUBLISHED_MAXIMUM } from '../../records/charges/published/entered-maximum';
import { type KnownBesideWords, nameDoubt, notesDoubt, powderDoubt } from '../../records/charges/words';
import type { Bullet } from '../../records/parts/bullet-names';
import type { RoundBeside } from '../../records/plausible/plausible-lengths';
import type { LoadProfile } from '../../records/record-types';
import { readNumber } from '../../shared/numbers';
import { localDateOnly } from '../../shared/times';
import {
  type Doubt,
  type FormLine,
  formProblems,
  formValues,
  mayBeBlank,
  type NumberLimits,
  numberField,
  textField,
} from '../../ui/form/fields';
import { AS_DATE } from '../../ui/form/typed-date';
import { notANumber } from '../../ui/form/typed-number';
import { askingInstead } from '../../ui/form/typed-unit';
import type { ReloadBatchRow } from '../batch/batch-row';
import type { ReloadRecordBatch } from '../batch/batch-types';
import { createReloadRecordBatch } from '../batch/create-batch';
import { enterReloadBatchNumber } from '../batch/manual-entry';
import { roundsDoubt } from '../batch/round-count';
import type { SeenRecipe } from '../batch/seen-recipe';
import { chargeDoubt, formerLoadDoubt, leftOutDoubt, otherPowderDoubt } from '../editor/charge-of-rounds';
import { heldIn, mayHavePowderOf } from '../editor/held-powder';
import { numberReading } from '../editor/inputs';
import { besideUsualDoubt, fieldDoubt, roundBeside } from '../editor/value-doubts';
import { QUICK_BATCH_TEMPLATE } from '../worksheet/own-templates';
import { boxesOfDay, contentsText, isOtherCharge, KEEP_NAME, TOLD_APART } from './namesakes';

interface QuickNumber extends NumberLimits {
  suffix?: 'gr' | 'mm';
  /** The worksheet's field that takes the number. */
  fieldKey?: string;
}

const number = <Key extends string>(key: Key, label: string, { fieldKey, ...look }: QuickNumber) => ({
  ...mayBeBlank(
    { ...numberField(key, label, look), ...(look.whole ? {} : numberReading(notANumber(label))) },
    null,
  ),
  fieldKey,
});

const length = <Key extends string>(key: Key, label: string, fieldKey: string) => ({
  ...number(key, label, { suffix: 'mm', fieldKey }),
  doubt: (value: number, { round, ...known }: KnownOfQuick) =>
    fieldDoubt(fieldKey, value, { ...round, ...roundBeside(known) }) ??
    besideUsualDoubt({ key: fieldKey, unit: 'mm' }, value, known),
});

/** What the load that the batch is of has, and what was typed for its rounds. */
export interface KnownOfQuick extends KnownCharge, Pick<KnownBesideWords, 'isFound'> {
  /** What was typed for all of them, and for some. */
  typed: readonly [ofAll: number | null, ofSome: HeldGrains | null];
  ofRounds: number;
  /** With the load's own powder, whatever was typed for the rounds. */
  asLoad: KnownCharge;
  /** What came along from another load: nobody has looked at the charge since, and its owner has said which powder it is. */
  moved?: Partial<QuickForm>;
  round?: RoundBeside;
  /** The other load that has exactly these rounds, and the way of what was typed to that. */
  madeBy?: { name: string; move(): void };
  /** What there is to ask where these words name another load's rounds. */
  otherLoadIn?(at: 'lot' | 'notes'): Doubt | undefined;
  /** The rounds have this one, and no field of the form says so. */
  takeBullet?(bullet: Bullet): void;
  /** A batch of this lot and day that is there already: paper is easily typed off twice, and only its lot stands on a box. */
  twin?: ReloadBatchRow;
  /** The other load that this one is of, for the same rifle; empty for the form's own. */
  twinsLoad?: string;
}

/** Whether there is something to say of the load's own charge for whoever loads more of it. */
export const isAskedOfLoad = (grains: number, ofLoad: KnownCharge): boolean =>
  chargeCaution(grains, ofLoad) !== '' || jarDoubt(grains, ofLoad, POWDER) !== undefined;

export const twinOfQuick = (
  document: Pick<LocalData, 'reloadBatches' | 'loads'>,
  { id: loadId, rifleId }: Pick<LoadProfile, 'id' | 'rifleId'>,
  { lot, date }: QuickForm,
): ReloadBatchRow | undefined => boxesOfDay({ lot, date, loadId, rifleId }, document)[0];

function twinDoubt({ twin, twinsLoad, ofRounds }: KnownOfQuick): Doubt | undefined {
  if (!twin) return undefined;
  const contents = contentsText(twin);
  const isSurelyOther = twinsLoad || isOtherCharge(heldIn(twin).grains, ofRounds);
  const [question, kept] = isSurelyOther
    ? [TOLD_APART, KEEP_NAME]
    : ['Is this a second one?', 'YES, A SECOND ONE'];
  const of = twinsLoad ? `${twinsLoad} from this day` : 'this load and day';
  return {
    message: `You have a batch “${twin.lot}” of ${of} already${contents && `, with ${contents}`}. ${question}`,
    kept,
  };
}

export const knownOfQuick = (
  known: KnownCharge,
  form: QuickForm,
  ofLoad: Pick<
    KnownOfQuick,
    'asLoad' | 'moved' | 'twin' | 'twinsLoad' | 'madeBy' | 'otherLoadIn' | 'takeBullet'
  >,
): KnownOfQuick => {
  const typed = [
    readNumber(form.charge),
    readHeldGrains(form.ofSome, () => readNumber(form.ofSome)),
  ] as const;
  return {
    ...known,
    ...ofLoad,
    typed,
    isFound: typed[1] !== null,
    ofRounds: greaterOf(...typed),
    round: {
      coalMm: readNumber(form.coal),
      cbtoMm: readNumber(form.cbto),
      caseLengthMm: readNumber(form.caseLength),
    },
  };
};

const besideRounds = (judge: typeof nameDoubt) => ({
  doubt(words: string, { ofRounds, takeBullet, ...known }: KnownOfQuick) {
    const bullet = (bullet: Bullet) => ({ leads: () => takeBullet?.(bullet) });
    return orHeld(judge, { ...HELD, bullet })(words, { ...known, ofLoad: ofRounds || known.ofLoad });
  },
  // What some hold says nothing of the others.
  counted: ({ typed: [ofAll, ofSome], ...known }: KnownOfQuick) =>
    countedAs(HELD, known, ofAll, ofAll === null ? null : ofSome),
});

const POWDER = textField('powder', 'Powder');

/** Rounds are easily written down under the load in use. What asks for an answer of its own comes first. */
function orOfOtherLoad(doubt: Doubt | undefined, { madeBy, moved }: KnownOfQuick): Doubt | undefined {
  const isAskedFirst = doubt && (doubt.answers || doubt.kept || doubt.needsUnit || doubt.mayStand === false);
  if (!madeBy || moved?.charge !== undefined || isAskedFirst) return doubt;
  const { name, move } = madeBy;
  const question = `${name} has exactly that. Is this a batch of it?`;
  return {
    ...doubt,
    message: doubt ? askingInstead(doubt.message, question) : question,
    answers: [{ label: `YES, OF ${name.toUpperCase()}`, keeps: [], leads: move }],
    kept: 'NO, OF THIS LOAD',
    isFault: true,
  };
}

const CHARGE = {
  ...number('charge', 'Powder charge', { suffix: 'gr', fieldKey: 'powder_charge' }),
  doubt: (charge: number, known: KnownOfQuick): Doubt | undefined =>
    jarDoubt(charge, known, POWDER) ??
    orOfOtherLoad(
      withSoundOffer(
        chargeDoubt(charge, known, null) ??
          (known.moved?.charge !== undefined ? formerLoadDoubt(charge, known) : undefined),
        charge,
        known,
      ),
      known,
    ),
};

/** What its words say of some of its rounds. */
const OF_SOME = orNotKnown({
  ...CHARGE,
  key: 'ofSome' as const,
  label: 'Charge of some',
  fieldKey: undefined,
  // That they hold something else than the others, or their load, was said with it.
  doubt: (charge: number, known: KnownOfQuick): Doubt | undefined =>
    withSoundOffer(chargeDoubt(charge, known, known.typed[0] || known.ofLoad), charge, known),
  isOnlyAnswered: true,
});

const HELD = {
  ...{ charge: CHARGE, ofSome: OF_SOME, powder: POWDER, unknown: OF_SOME },
  maximum: PUBLISHED_MAXIMUM,
};

const LOT = besideRounds(nameDoubt);
const NOTES = besideRounds(notesDoubt);

const FIELDS = [
  { ...textField('date', 'Date loaded', { missing: 'Enter the date on which you loaded it.' }), ...AS_DATE },
  {
    ...textField('lot', 'Lot / batch', { missing: 'Give this reloading batch a lot or batch name.' }),
    ...LOT,
    doubt: (name: string, known: KnownOfQuick) =>
      known.otherLoadIn?.('lot') ?? LOT.doubt(name, known) ?? twinDoubt(known),
  },
  { ...number('rounds', 'Rounds', { whole: true, min: 0 }), doubt: (rounds: number) => roundsDoubt(rounds) },
  {
    ...CHARGE,
    doubt: (charge: number | null, known: KnownOfQuick) =>
      charge === null
        ? // Another powder is asked about itself.
          mayHavePowderOf(known.asLoad, known)
          ? leftOutDoubt(known)
          : undefined
        : CHARGE.doubt(charge, known),
  },
  OF_SOME,
  {
    ...POWDER,
    doubt: (name: string, known: KnownOfQuick) =>
      powderDoubt(name) ??
      (name === known.moved?.powder
        ? undefined
        : otherPowderDoubt(name, known.ofRounds, known.asLoad, known)),
  },
  length('coal', 'COAL', 'coal'),
  length('cbto', 'CBTO', 'cbto'),
  length('bump', 'Shoulder bump', 'shoulder_bump'),
  length('tension', 'Neck tension', 'neck_tension'),
  length('caseLength', 'Case length', 'case_length'),
  number('anneal', 'Anneal cycle', { whole: true, fieldKey: 'anneal_cycle' }),
  {
    ...textField('notes', 'Measurements and notes', { multiline: true }),
    ...NOTES,
    doubt: (notes: string, known: KnownOfQuick) => known.otherLoadIn?.('notes') ?? NOTES.doubt(notes, known),
  },
] as const;

/** The quick form: one line of values for a whole batch. */
export const QUICK_LINES: readonly FormLine[] = [FIELDS.slice(0, -1), FIELDS.at(-1)!];

export type QuickForm = Record<(typeof FIELDS)[number]['key'], string>;

/** What the form says of its rounds: whoever leaves what their load has filled in says that, too. */
export function saidOfRounds(
  typed: Partial<QuickForm>,
  { powderChargeGrains: charge, powder, lengths: { coal, cbto } = {} }: Partial<SeenRecipe> = {},
): Partial<QuickForm> {
  const filledIn = Object.entries({ charge, powder, coal, cbto }).filter(([, value]) => value);
  return { ...Object.fromEntries(filledIn.map(([key, value]) => [key, String(value)])), ...typed };
}

/** `recipe`: what the load said when the form was begun. */
export function emptyForm(recipe: Partial<SeenRecipe> | undefined): QuickForm {
  const blank = Object.fromEntries(FIELDS.map(({ key }) => [key, ''])) as QuickForm;
  return { ...blank, ...saidOfRounds({ date: localDateOnly() }, recipe) };
}

/** What must be mended before the form can be saved. */
export function quickBatchRefusal(form: QuickForm, load: LoadProfile | undefined): Notice | undefined {
  if (!load) {
    return {
      title: 'Load profile required',
      message: 'Create or select a load profile before logging a reloading batch.',
    };
  }
  const [problem] = formProblems(FIELDS, form);
  const field = FIELDS.find(({ key }) => key === problem?.key);
  return field && { title: MISSING[field.key] ?? `Check ${field.label}`, message: problem!.message };
}

/** What the refusal of an empty field is called. */
const MISSING: Partial<QuickForm> = { date: 'Date required', lot: 'Lot required' };

/** The batch of a form that nothing refuses. */
export function quickBatch(
  form: QuickForm,
  { id, loadId, at }: { id: string; loadId: string; at: string },
): ReloadRecordBatch {
  const values = formValues(FIELDS, form);
  const batch = createReloadRecordBatch({
    id,
    loadId,
    loadedAt: values.date,
    lot: form.lot,
    intendedRoundCount: values.rounds,
    powderChargeGrains: values.charge,
    notes: form.notes,
    template: QUICK_BATCH_TEMPLATE,
    createdAt: at,
  });
  const entered = FIELDS.reduce<ReloadRecordBatch>((current, field) => {
    const fieldKey = 'fieldKey' in field && field.fieldKey;
    const value = values[field.key];
    return fieldKey && typeof value === 'number' ? enterReloadBatchNumber(current, fieldKey, value) : current;
  }, batch);
  return { ...entered, grainsOfSome: values.ofSome, updatedAt: at };
}
