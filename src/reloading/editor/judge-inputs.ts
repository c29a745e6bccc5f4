import type { LocalData } from '../../document/local-data';
import { chargeCaution, withTooMuch } from '../../records/charges/charge-doubts';
import { countedAs } from '../../records/charges/counted-as';
import { type HeldFields, orHeld } from '../../records/charges/held-instead';
import { readHeldGrains } from '../../records/charges/held-rounds';
import { jarDoubt } from '../../records/charges/jar-doubt';
import { isAboveMaximum, type KnownCharge } from '../../records/charges/known-charge';
import { distinctPowders } from '../../records/charges/names/powder-question';
import { namesNothing } from '../../records/charges/names/which-powder';
import type { LoadProfile } from '../../records/record-types';
import { readNumber } from '../../shared/numbers';
import { textOf } from '../../shared/stored-values';
import { weighed } from '../../shared/units';
import { type Counted, type Doubt, type FieldProblem, fieldProblem, judgeField } from '../../ui/form/fields';
import type { ReloadRecordBatch } from '../batch/batch-types';
import { chargeOfAll, chargeOfRound, greatestCharge, withoutSome } from '../batch/charge';
import { POWDER_CHARGE_KEY } from '../batch/flat-values';
import { findBatchRow } from '../batch/stored-batches';
import {
  askedOfCharge,
  formerLoadDoubt,
  leftOutDoubt,
  meantTooMuchText,
  otherBulletDoubt,
  reweighedDoubt,
  typedChargeDoubt,
} from './charge-of-rounds';
import { type BatchEditorState, inputText } from './editor-state';
import { CHARGES, entryValueInput } from './entry-form';
import { unknownCharges } from './held-powder';
import { type BatchInput, bulletInstead, isOfOneColumn, placeKey, roundOfKey, weightDoubt } from './inputs';
import { otherLoadDoubt } from './other-load';

/** The inputs for what all rounds were loaded with: whoever says that it is right says so of both. */
export const CHARGE_OF_BATCH: readonly string[] = ['powderChargeGrains', placeKey(null, POWDER_CHARGE_KEY)];

/** Where it belongs what words say of the rounds that they stand at, whichever form of the batch is open. */
function fieldsOfCharge(batch: ReloadRecordBatch, { key }: BatchInput): HeldFields {
  const round = roundOfKey(batch, key);
  const measured = round && batch.template.fields.find((field) => field.key === POWDER_CHARGE_KEY);
  return round
    ? {
        charge: measured ? entryValueInput(measured, round) : CHARGES.ofSome,
        unknown: CHARGES.unknown,
        maximum: CHARGES.maximum,
        whoHold: 'IT HOLDS',
      }
    : { ...CHARGES, bullet: bulletInstead };
}

/** What the rounds count as that the words of this input stand at. */
export function countedBeside(
  input: BatchInput,
  batch: ReloadRecordBatch,
  known: KnownCharge,
): Counted | undefined {
  const round = roundOfKey(batch, input.key);
  const ofRound = round && chargeOfRound(batch, round);
  const fields = fieldsOfCharge(batch, input);
  return ofRound
    ? countedAs(fields, known, ofRound)
    : countedAs(fields, known, chargeOfAll(batch), batch.grainsOfSome, greatestCharge(batch));
}

/** Whether somebody has entered the batch's charge and measured one afterwards: neither of them may be lost. */
export function areTwoCharges(entered: ReadonlySet<string>): boolean {
  const [first, second] = [...entered].filter((key) => CHARGE_OF_BATCH.includes(key));
  return first === CHARGE_OF_BATCH[0] && second !== undefined;
}

/** "42,8" in one of them is the 42.8 of the other. */
const isSameAnswer = (said: unknown, text: string): boolean =>
  said === text || (readNumber(textOf(said)) ?? said) === readNumber(text);

/** None where the text can't be read. */
function grainsTyped({ powderGrains, read }: BatchInput, typed: string): number {
  try {
    return powderGrains?.(read(typed)) ?? 0;
  } catch {
    return 0;
  }
}

/** What a sheet's inputs are judged beside. */
interface Beside {
  stateOf: () => BatchEditorState;
  latest: () => LocalData;
  opened: ReloadRecordBatch;
  /** What stands in the record, or what the batch was begun with. */
  storedBatch: () => ReloadRecordBatch | null;
  knownIn: (document: LocalData) => KnownCharge;
  /** The doubtful texts that the user said are right, by the input's key. */
  confirmed: ReadonlyMap<string, unknown>;
  /** The rounds are of this load. */
  giveTo: (load: LoadProfile) => void;
}

/** Says what there is to ask of a sheet's inputs, once they are left, and what stands at them. */
export function createJudge({ stateOf, latest, opened, storedBatch, knownIn, confirmed, giveTo }: Beside) {
  const grainsIn = (input: BatchInput): number => grainsTyped(input, inputText(stateOf(), input));

  /** Also of "41,5" where 41.5 is stored. Of a round that was just added, nothing is, nor of a batch that goes to another load. */
  function isAsStored(input: BatchInput): boolean {
    const stored = storedBatch();
    const state = stateOf();
    if (stored?.loadId !== state.batch.loadId) return false;
    if (fieldProblem(input, inputText(state, input), stored)) return false;
    if (input.load(state.batch) !== input.load(stored)) return false;
    // A load may hold more than is published: whoever loads more of it is asked once more.
    return !state.isBegun || (chargeCaution(grainsIn(input), knownIn(latest())) === '' && !ofJar(input));
  }

  const ofJar = (input: BatchInput): Doubt | undefined =>
    CHARGE_OF_BATCH.includes(input.key)
      ? jarDoubt(grainsIn(input), knownIn(latest()), CHARGES.powder)
      : undefined;

  /** Which powder rounds have that were said to hold another one, nobody can type here: that may have been a slip. */
  function orPowderOfLoad(doubt: Doubt | undefined, text: string): Doubt | undefined {
    const { batch, held } = stateOf();
    const { powder = '' } = latest().loads.find(({ id }) => id === batch.loadId) ?? {};
    const said = held?.recipe.powder;
    if (!doubt || !said || !namesNothing(said) || namesNothing(powder)) return doubt;
    const ofLoad = {
      label: `IT IS ${powder.toUpperCase()} AFTER ALL`,
      keeps: [],
      into: [{ field: CHARGES.powder, text: powder }],
    };
    return { kept: `KEEP ${text}`, ...doubt, answers: [ofLoad, ...(doubt.answers ?? [])] };
  }

  /** A load that names no powder is held to the least that any takes: its sheet has no field for the one that is in the rounds. */
  function orWhichPowder(doubt: Doubt | undefined, text: string): Doubt | undefined {
    const { powder = '', of } = knownIn(latest());
    if (doubt?.answers?.length !== 0 || !namesNothing(powder) || !of) return doubt;
    const answers = distinctPowders(of.publishedCharges.filter(({ powder }) => !namesNothing(powder))).map(
      (name) => ({
        label: `IT IS ${name.toUpperCase()}`,
        keeps: [],
        into: [{ field: CHARGES.powder, text: name }],
      }),
    );
    return answers.length > 0 ? { kept: `KEEP ${text}`, ...doubt, answers } : doubt;
  }

  /** Whether the batch goes to another load than it was begun or saved under. */
  function isMoved(): boolean {
    const { batch, isBegun } = stateOf();
    const before = (!isBegun && storedBatch()) || opened;
    return before.loadId !== batch.loadId;
  }

  function ofRounds(input: BatchInput) {
    const { batch, isBegun } = stateOf();
    const stored = isBegun ? null : storedBatch();
    const text = stored ? input.load(stored) : '';
    const row = findBatchRow(latest(), batch.id);
    const isOfAll = CHARGE_OF_BATCH.includes(input.key);
    const charge = isOfAll ? CHARGES.charge.key : input.key;
    return {
      known: knownIn(latest()),
      recorded: { grains: grainsTyped(input, text), text },
      ofBatch: isOfAll ? 0 : batch.powderChargeGrains,
      isToldElsewhere: greatestCharge(isOfAll ? withoutSome(batch) : batch) !== null,
      ofSome: isOfAll && !batch.grainsOfSome ? CHARGES.ofSome : undefined,
      ofAllBefore: input.key === CHARGES.ofSome.key ? (stored?.powderChargeGrains ?? 0) : undefined,
      areUnknown: row && unknownCharges(row).some((member) => member === charge),
    };
  }

  /** Where an answer counts for this input, too: fifty rounds with one charge aren't asked about fifty times. */
  function answeredWith(input: BatchInput): readonly string[] {
    if (CHARGE_OF_BATCH.includes(input.key)) return CHARGE_OF_BATCH;
    // What a round was recorded with is corrected of that alone.
    const isNewCharge = grainsIn(input) > 0 && ofRounds(input).recorded.grains === 0;
    return isNewCharge ? [...confirmed.keys()].filter((key) => isOfOneColumn(key, input.key)) : [input.key];
  }

  function besideLoadDoubt(input: BatchInput, text: string): Doubt | undefined {
    const { batch, held, isBegun } = stateOf();
    const document = latest();
    const grains = grainsIn(input);
    const stored = isBegun ? null : storedBatch();
    const asked =
      (stored && input.besideStored?.(input.read(text), stored, batch)) ??
      input.besideRecord?.(input.read(text), batch, document);
    if (asked) return asked;
    const isLeftOut = isBegun && input.key === 'powderChargeGrains' && text.trim() === '';
    if (isLeftOut && greatestCharge(withoutSome(batch)) === null) return leftOutDoubt(knownIn(document));
    const saidOfOthers = answeredWith(input).map((key) => grainsTyped(input, textOf(confirmed.get(key))));
    return grains
      ? (ofJar(input) ??
          orWhichPowder(
            orPowderOfLoad(typedChargeDoubt(grains, { ...ofRounds(input), saidOfOthers }), text),
            text,
          ) ??
          (held ? undefined : otherBulletDoubt(grains, batch, document)) ??
          (input.key === 'powderChargeGrains' && isMoved()
            ? formerLoadDoubt(grains, knownIn(document))
            : undefined))
      : (typedChargeDoubt(readHeldGrains(text, () => 0)!, ofRounds(input)) ??
          reweighedDoubt(input, storedBatch() ?? opened, batch, knownIn(document)) ??
          input.besideLoad?.(input.read(text), knownIn(document), batch));
  }

  /** What is stored is doubtful only where another charge beside it has made it so since. Of notes that were written on, that was answered then. */
  function wordsDoubt(input: BatchInput): Doubt | undefined {
    const state = stateOf();
    const stored = storedBatch();
    const [charge, before] = [state.batch, stored].map((batch) => {
      const round = batch && roundOfKey(batch, input.key);
      return (round && chargeOfRound(batch, round)) ?? (batch && greatestCharge(batch)) ?? 0;
    });
    const isKnown = isAsStored(input);
    if (isKnown && charge === before) return undefined;
    const doubtOf = orHeld(input.wordsDoubt ?? weightDoubt, fieldsOfCharge(state.batch, input));
    const known = knownIn(latest());
    const doubtBeside = (text: string, grains = 0) =>
      doubtOf(text, {
        ...known,
        ofLoad: grains || known.ofLoad,
        ofBatch: state.batch.powderChargeGrains ?? 0,
        isFound: !!state.batch.grainsOfSome,
      });
    const doubt = doubtBeside(inputText(state, input), charge);
    const isOfStored = isKnown || (input.multiline && stored?.loadId === state.batch.loadId);
    const answered = doubt && stored && isOfStored ? doubtBeside(input.load(stored), before) : undefined;
    return answered?.message === doubt?.message ? undefined : doubt;
  }

  const namesOtherLoad = ({ key }: BatchInput): Doubt | undefined =>
    key === 'lot' || key === 'notes' ? otherLoadDoubt(stateOf().batch, key, latest(), giveTo) : undefined;

  return {
    counted: (input: BatchInput): Counted | undefined =>
      input.isWords ? countedBeside(input, stateOf().batch, knownIn(latest())) : undefined,

    /** Those of the inputs that say something else than what is stored, whenever it was typed, or stand beside another charge. */
    unsaved: (inputs: readonly BatchInput[]): BatchInput[] =>
      inputs.filter((input) => !isAsStored(input) || wordsDoubt(input)),

    /** What there is to say of an input once it is left. Nobody is asked whether what is stored is right. */
    judge(input: BatchInput): FieldProblem | undefined {
      const state = stateOf();
      const text = inputText(state, input);
      const isConfirmed = answeredWith(input).some((key) => isSameAnswer(confirmed.get(key), text));
      const isSettled = isConfirmed || isAsStored(input);
      const problem = judgeField(input, text, state.batch, isSettled);
      const asOffered = (told: FieldProblem | undefined) =>
        askedOfCharge(told, grainsIn(input), ofRounds(input), (typed) => grainsTyped(input, typed));
      if (problem || isConfirmed) return asOffered(withTooMuch(problem, grainsIn(input), knownIn(latest())));
      const doubt =
        (isSettled ? undefined : namesOtherLoad(input)) ??
        wordsDoubt(input) ??
        (isSettled ? undefined : besideLoadDoubt(input, text));
      return asOffered(doubt && { key: input.key, mayStand: true, ...doubt });
    },

    /**
     * What stands at a stored charge for as long as it is above its published maximum, whoever said that it is right.
     */
    notice(input: BatchInput): string | undefined {
      const known = knownIn(latest());
      const { published } = known;
      const grains = grainsIn(input);
      const notice =
        published && isAboveMaximum(grains, published.mostGrains)
          ? `Above the published maximum of ${weighed(published.mostGrains)}.`
          : meantTooMuchText(grains, known);
      return notice && isAsStored(input) ? notice : undefined;
    },
  };
}
