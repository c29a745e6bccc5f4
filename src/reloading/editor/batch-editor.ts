import { createStore } from 'zustand/vanilla';
import type { UnsavedForms } from '../../core/unsaved-forms';
import type { DocumentStore } from '../../document/document-store';
import type { LocalData } from '../../document/local-data';
import {
  chargeCaution,
  pressureNotice,
  withSoundOffer,
  withTooMuch,
} from '../../records/charges/charge-doubts';
import { isAboveMaximum } from '../../records/charges/known-charge';
import { notedBelow } from '../../records/charges/noted-below';
import { roundsWeightDoubt } from '../../records/charges/words-doubts';
import type { LoadProfile } from '../../records/record-types';
import { readNumber } from '../../shared/numbers';
import { remembered } from '../../shared/remembered';
import { isSameContent } from '../../shared/same-content';
import { textOf } from '../../shared/stored-values';
import { nowAfter, nowIso } from '../../shared/times';
import { weighed } from '../../shared/units';
import { type Doubt, type FieldProblem, fieldProblem, judgeField } from '../../ui/form/fields';
import { shownText, type TypedTexts, withTyped } from '../../ui/form/typed-texts';
import type { ReloadRecordBatch } from '../batch/batch-types';
import { greatestCharge, hasChargeOnSheet, loadedChargeText, withOneCharge } from '../batch/charge';
import { POWDER_CHARGE_KEY } from '../batch/flat-values';
import { knownForBatch, knownForHeld } from '../batch/known-rounds';
import { type LoadedWith, partsOf } from '../batch/loaded-with';
import { persistRecordBatch } from '../batch/persist-batch';
import { ReloadBatchSaveController, type ReloadBatchSaveState } from '../batch/save-controller';
import { type HeldRecipe, recipeOf } from '../batch/seen-recipe';
import { batchRows, findBatchRow, findRecordBatch } from '../batch/stored-batches';
import { withCopiesAnswered } from './answered-copies';
import { type BatchInput, placeKey } from './inputs';
import { keptName, readKeptEdits } from './kept-edits';
import { type Clash, meetEdits, type Stands } from './meet-edits';
import { meetLoads, withPartsSince } from './meet-loads';
import { chargeDoubt, formerLoadDoubt, loweredDoubt, otherBulletDoubt } from './value-doubts';

export interface BatchEditorState {
  /** The working copy. */
  batch: ReloadRecordBatch;
  save: ReloadBatchSaveState;
  typed: TypedTexts;
  /** The inputs that somebody has typed in since the last save, also where that is what stood there. */
  entered: ReadonlySet<string>;
  /** Nobody opened the batch just now: whoever types over what stands there may mean the next one. */
  hasStayed: boolean;
  /** The owner has said that what was typed is this batch’s, and not the next one’s. */
  isMeant: boolean;
  /** Nobody has saved the batch yet: no record has it. */
  isBegun: boolean;
  /** What is in its rounds, while the record doesn't say so: the batch was just begun, or goes to another load. */
  held: HeldRecipe | null;
}

export const inputText = ({ batch, typed }: BatchEditorState, input: BatchInput): string =>
  shownText(batch, typed, input);

export const inputProblem = (state: BatchEditorState, input: BatchInput): string | undefined =>
  fieldProblem(input, inputText(state, input), state.batch);

const NOTHING: ReadonlySet<string> = new Set();

/** What keeps a batch from being saved, as sentences for the user. */
export type BatchProblems = (state: BatchEditorState) => string[];

export interface BatchEditorPorts {
  documents: Pick<DocumentStore, 'latest' | 'subscribe' | 'commit'>;
  /** Keeps the edits when the app ends before they are saved. */
  unsavedForms: UnsavedForms;
  /** The batch is just being begun with this: its charge is the load's, and nobody has said yet that it is loaded. */
  begunWith?: HeldRecipe;
}

/** The inputs for what all rounds were loaded with: whoever says that it is right says so of both. */
const CHARGE_OF_BATCH = ['powderChargeGrains', placeKey(null, POWDER_CHARGE_KEY)];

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

/**
 * The editor of one batch, for entry as for review: it holds the working copy, saves it, takes in what arrives from
 * elsewhere, and asks where two people have changed the same value.
 */
export function createBatchEditor(
  { documents, unsavedForms, begunWith }: BatchEditorPorts,
  opened: ReloadRecordBatch,
  problemsOf: BatchProblems,
) {
  const name = keptName(opened.id);
  const kept = readKeptEdits(unsavedForms, opened.id);
  const controller = new ReloadBatchSaveController({
    id: opened.id,
    updatedAt: kept?.basedOn ?? opened.updatedAt,
  });
  if (kept) controller.markDirty();
  /** The stored batch that the working copy began with. */
  let base = kept?.base ?? opened;
  /** The same before anything was saved here. */
  let met = base;
  /** What was saved here since of the load that the batch was given to. */
  let savedHeld: HeldRecipe | null = null;
  const meetAgain = (stored: ReloadRecordBatch) => {
    met = stored;
    savedHeld = null;
  };
  let isOpen = false;
  /** The doubtful texts that the user said are right, by the input's key. */
  const confirmed = new Map(kept?.confirmed);
  const store = createStore<BatchEditorState>(() => ({
    batch: kept?.batch ?? opened,
    save: controller.snapshot,
    typed: kept?.typed ?? new Map(),
    entered: kept?.entered ?? NOTHING,
    hasStayed: kept?.hasStayed ?? true,
    isMeant: kept?.isMeant ?? false,
    isBegun: kept?.isBegun ?? begunWith !== undefined,
    held: kept?.held ?? begunWith ?? null,
  }));
  // A text that is no number gave the batch none: without it, what stood there before would be gone.
  store.subscribe(({ batch, save, typed, entered, hasStayed, isMeant, isBegun, held }) =>
    unsavedForms.keep(
      name,
      save.dirty
        ? {
            basedOn: controller.basedOn,
            base,
            batch,
            typed: [...typed.values()],
            entered: [...entered],
            confirmed: Object.fromEntries(confirmed),
            hasStayed,
            isMeant,
            isBegun,
            held,
          }
        : null,
    ),
  );
  const show = (change: Partial<BatchEditorState> = {}) =>
    store.setState({ ...change, save: controller.snapshot });
  /** Of a begun batch, what it was begun with. */
  const storedBatch = () =>
    findRecordBatch(documents.latest(), opened.id) ?? (store.getState().isBegun ? base : null);
  /** Worked out once for all values of a form. */
  const knownOfRecord = remembered((document: LocalData) => knownForBatch(opened, document));
  const knownOfHeld = remembered(({ recipe }: HeldRecipe) => {
    const { id, loadId } = store.getState().batch;
    return remembered((document: LocalData) => knownForHeld({ id, loadId, ...partsOf(recipe) }, document));
  });
  const knownIn = (document: LocalData) => {
    const { held } = store.getState();
    return held ? knownOfHeld(held)(document) : knownOfRecord(document);
  };

  const grainsIn = (input: BatchInput): number => grainsTyped(input, inputText(store.getState(), input));

  /** Also of "41,5" where 41.5 is stored. Of a round that was just added, nothing is, nor of a batch that goes to another load. */
  function isAsStored(input: BatchInput): boolean {
    const stored = storedBatch();
    const state = store.getState();
    if (stored?.loadId !== state.batch.loadId) return false;
    if (fieldProblem(input, inputText(state, input), stored)) return false;
    if (input.load(state.batch) !== input.load(stored)) return false;
    // A load may hold more than is published: whoever loads more of it is asked once more.
    return !state.isBegun || chargeCaution(grainsIn(input), knownIn(documents.latest())) === '';
  }

  /** Whether the batch goes to another load than it was begun or saved under. */
  function isMoved(): boolean {
    const { batch, isBegun } = store.getState();
    const before = (!isBegun && storedBatch()) || opened;
    return before.loadId !== batch.loadId;
  }

  /** What the app has filled in is no entry, unless somebody has said the same on the sheet. */
  function isFilledIn(): boolean {
    const { batch, isBegun } = store.getState();
    return isBegun && batch.powderChargeGrains === base.powderChargeGrains && !hasChargeOnSheet(batch);
  }

  function besideLoadDoubt(input: BatchInput, text: string): Doubt | undefined {
    const { batch, held } = store.getState();
    const document = documents.latest();
    const grains = grainsIn(input);
    const ofBatch = CHARGE_OF_BATCH.includes(input.key) ? 0 : batch.powderChargeGrains;
    const stored = store.getState().isBegun ? null : storedBatch();
    const before = stored ? input.load(stored) : '';
    return grains
      ? (loweredDoubt(grains, grainsTyped(input, before), knownIn(document), before) ??
          chargeDoubt(grains, knownIn(document), ofBatch) ??
          (held ? undefined : otherBulletDoubt(grains, batch, document)) ??
          (input.key === 'powderChargeGrains' && isMoved()
            ? formerLoadDoubt(grains, knownIn(document))
            : undefined))
      : input.besideLoad?.(input.read(text), knownIn(document), batch);
  }

  /** What is stored is doubtful only where another charge beside it has made it so since. */
  function wordsDoubt(input: BatchInput): Doubt | undefined {
    const state = store.getState();
    const stored = storedBatch();
    const [charge, before] = [state.batch, stored].map((batch) => batch?.powderChargeGrains);
    const isKnown = isAsStored(input);
    if (isKnown && charge === before) return undefined;
    const { wordsDoubt: doubtOf = roundsWeightDoubt } = input;
    const known = { ...knownIn(documents.latest()), roundCount: state.batch.intendedRoundCount };
    // Rounds may have been weighed one by one where nothing else says what they hold.
    const ofRounds = known.ofLoad || (greatestCharge(state.batch) ?? 0);
    const ofEach = loadedChargeText(state.batch);
    const doubtBeside = (grains: number | null | undefined, text = inputText(state, input)) =>
      doubtOf(text, {
        ...known,
        ofLoad: grains || ofRounds,
        ...(!grains && ofEach && { loadedText: `${ofEach} gr` }),
      });
    const doubt = doubtBeside(charge);
    if (isKnown) return doubtBeside(before)?.message === doubt?.message ? undefined : doubt;
    const answered = [
      [textOf(confirmed.get(input.key)), charge],
      [stored?.loadId === state.batch.loadId ? input.load(stored) : '', before],
    ] as const;
    const isAnswered = answered.some(
      ([text, grains]) => doubt?.isAnsweredBy?.(text) && doubtBeside(grains, text)?.message === doubt.message,
    );
    return isAnswered ? undefined : doubt;
  }

  /** Two phones saved at once: what was saved here lies in a copy now, and must not vanish from the open form. */
  const isSavedApart = () =>
    batchRows(documents.latest()).some(
      ({ copyOf, updatedAt }) => copyOf === opened.id && updatedAt === base.updatedAt,
    );

  function takeStored(): void {
    const stored = storedBatch();
    const isWorkedOn = isOpen || controller.snapshot.dirty;
    if (stored && isWorkedOn && stored.updatedAt !== base.updatedAt && isSavedApart()) {
      base = met;
      const { held } = store.getState();
      store.setState({
        held: held && savedHeld ? { ...held, recorded: savedHeld.recorded } : (held ?? savedHeld),
      });
      // What was saved as this batch’s isn’t asked about again.
      if (!controller.snapshot.dirty) store.setState({ isMeant: true });
      controller.markDirty();
    }
    const arrived = stored && controller.receiveExternal(stored);
    if (stored?.updatedAt === controller.basedOn) base = stored;
    if (arrived) meetAgain(arrived);
    show(arrived ? { batch: arrived, held: null } : {});
    if (clashes().length === 0) settle();
  }

  /** The edits beside what the record says by now. */
  function meetStored(theirs: ReloadRecordBatch, stands?: Stands) {
    const { batch: mine, held } = store.getState();
    const document = documents.latest();
    const edits = meetEdits({ base, mine, theirs }, stands);
    const row = findBatchRow(document, opened.id)!;
    const { loadId, ...load } = meetLoads(
      { baseLoadId: base.loadId, loadId: mine.loadId, held },
      row,
      document,
      stands,
    );
    return {
      batch: { ...edits.batch, loadId },
      held: load.held,
      clashes: [...load.clashes, ...edits.clashes],
    };
  }

  /** What was changed here and elsewhere, each time to something else. */
  function clashes(): Clash[] {
    const stored = controller.snapshot.conflict && storedBatch();
    return stored ? meetStored(stored).clashes : [];
  }

  /** Brings the edits together with what has arrived; of a value that both have changed, one of them stands. */
  function settle(stands?: Stands): void {
    const { conflict, saving } = controller.snapshot;
    const stored = conflict && !saving && storedBatch();
    if (!stored) return;
    const { batch, held, clashes: asked } = meetStored(stored, stands);
    controller.meetExternal(stored);
    base = stored;
    meetAgain(stored);
    if (isAsStart(batch, { ...store.getState(), held })) controller.markClean();
    // Whoever says which one is right has compared the two versions of this very batch.
    show({ batch, held, ...(stands && { isMeant: true }) });
    // What was saved here may lie in a copy, too, which nobody has to compare again.
    if (stands === 'theirs') documents.commit(withCopiesAnswered(batch, asked));
  }

  /** Deleted for good, the batch may be saved as a new one: what is in its rounds stays so. */
  function holdRecipe(document: LocalData): void {
    const row = findBatchRow(document, opened.id);
    if (!row || store.getState().held) return;
    const recipe = recipeOf(row);
    store.setState({ held: { recipe, compared: recipe, recorded: recipe } });
  }

  // Also while it is off the screen: it must show at once what is there when it comes back.
  const stopListening = documents.subscribe(({ document }, before) => {
    if (document.reloadBatches !== before.document.reloadBatches) {
      if (!findBatchRow(document, opened.id)) holdRecipe(before.document);
      takeStored();
    } else if (document.publishedCharges !== before.document.publishedCharges) show();
  });

  /** Whoever has typed back what was there has nothing to save. */
  const isAsStart = (
    batch: ReloadRecordBatch,
    { typed, held }: Pick<BatchEditorState, 'typed' | 'held'>,
  ): boolean =>
    (!held?.recorded || isSameContent(held.recipe, held.recorded)) &&
    isSameContent({ ...batch, updatedAt: base.updatedAt }, base) &&
    ![...typed.values()].some(({ unreadable }) => unreadable);

  function edit(edited: ReloadRecordBatch, change: Partial<BatchEditorState> = {}): void {
    controller.markDirty();
    if (isAsStart(edited, { ...store.getState(), ...change })) controller.markClean();
    const { updatedAt } = controller.snapshot.dirty ? { updatedAt: nowIso() } : base;
    show({ ...change, batch: { ...edited, updatedAt } });
  }

  async function finish(saving: Promise<boolean>): Promise<boolean> {
    show();
    const isStored = await saving;
    const { dirty, conflict } = controller.snapshot;
    const stored = isStored && !dirty && !conflict && storedBatch();
    show(stored ? { batch: stored, entered: NOTHING, hasStayed: true } : {});
    if (clashes().length === 0) settle();
    return isStored;
  }

  function persist(batch: ReloadRecordBatch): void {
    const { held } = store.getState();
    persistRecordBatch(documents, batch, held ? partsOf(held.recipe) : undefined);
    if (held?.recorded) savedHeld = { ...held, recorded: savedHeld?.recorded ?? held.recorded };
    store.setState({ isBegun: false, held: null });
  }
  const copyToSave = () => ({
    ...store.getState().batch,
    updatedAt: nowAfter(base.updatedAt),
  });
  const withKey = (key: string): ReadonlySet<string> => new Set([...store.getState().entered, key]);
  const isBlocked = () => problemsOf(store.getState()).length > 0;

  return {
    ...store,
    problems: problemsOf,

    change(change: (batch: ReloadRecordBatch) => ReloadRecordBatch): void {
      const { batch } = store.getState();
      const changed = change(batch);
      if (changed !== batch) edit(changed);
    },

    type(input: BatchInput, text: string): void {
      const { batch, typed, save } = store.getState();
      // What was said of a note may hold for the next one.
      if (input.keyboard) confirmed.delete(input.key);
      const edited = withOneCharge(input.enter(batch, text), batch, base);
      // All else was said to be right beside the former charge.
      if (edited.powderChargeGrains !== batch.powderChargeGrains) confirmed.clear();
      const isMeant = save.dirty && input.key !== 'lot' && store.getState().isMeant;
      edit(edited, { typed: withTyped(typed, edited, input, text), entered: withKey(input.key), isMeant });
    },

    /** What a sheet that isn't in the record was given a charge with; nothing while it has only that of its load. */
    chargedWith: (): LoadedWith | undefined => (isFilledIn() ? undefined : store.getState().held?.recipe),

    /** The batch is of this load, with `rounds` in it where they differ. All that was entered stays, and is judged anew. */
    moveTo(load: LoadProfile, rounds: LoadedWith = {}): void {
      const { batch, isBegun } = store.getState();
      const recipe = { ...recipeOf(load), ...rounds };
      const begun = { loadId: load.id, powderChargeGrains: recipe.powderChargeGrains || null };
      const { powderChargeGrains } = isFilledIn() ? begun : batch;
      if (isBegun) {
        base = { ...base, ...begun };
        met = base;
      }
      const row = findBatchRow(documents.latest(), opened.id);
      const recorded = row && recipeOf(row);
      const held = row?.loadId === load.id ? null : { recipe, compared: recipeOf(load), recorded };
      confirmed.clear();
      edit({ ...batch, loadId: load.id, powderChargeGrains }, { held });
    },

    /** Its owner still loads what the batch was begun with, whatever its load says by now. */
    keepRecipe(): void {
      const { held, batch } = store.getState();
      const load = documents.latest().loads.find(({ id }) => id === batch.loadId);
      if (held && load) show({ held: { ...held, compared: recipeOf(load) } });
    },

    /** They hold what the load says by now. */
    takeRecipe(): void {
      const { held, batch } = store.getState();
      const load = documents.latest().loads.find(({ id }) => id === batch.loadId);
      if (!held || !load) return;
      confirmed.clear();
      edit(batch, { held: withPartsSince(held, recipeOf(load)) });
    },

    /** What the charge of its rounds is held to. */
    known: () => knownIn(documents.latest()),

    /** The user says that a doubtful text is right. */
    confirm(key: string, text: string): void {
      confirmed.set(key, text);
      // That is as good as typing it again.
      show({ entered: withKey(key) });
    },

    /** Those of the inputs that say something else than what is stored, whenever it was typed, or stand beside another charge. */
    unsaved: (inputs: readonly BatchInput[]): BatchInput[] =>
      inputs.filter((input) => !isAsStored(input) || wordsDoubt(input)),

    /** What there is to say of an input once it is left. Nobody is asked whether what is stored is right. */
    judge(input: BatchInput): FieldProblem | undefined {
      const state = store.getState();
      const text = inputText(state, input);
      const keys = CHARGE_OF_BATCH.includes(input.key) ? CHARGE_OF_BATCH : [input.key];
      const isConfirmed = keys.some((key) => isSameAnswer(confirmed.get(key), text));
      const isSettled = isConfirmed || isAsStored(input);
      const problem = judgeField(input, text, state.batch, isSettled);
      const asOffered = (told: FieldProblem | undefined) =>
        withSoundOffer(told, knownIn(documents.latest()), (typed) => grainsTyped(input, typed));
      if (problem || isConfirmed)
        return asOffered(withTooMuch(problem, grainsIn(input), knownIn(documents.latest())));
      const doubt = wordsDoubt(input) ?? (isSettled ? undefined : besideLoadDoubt(input, text));
      return asOffered(doubt && { key: input.key, mayStand: true, ...doubt });
    },

    /**
     * What stands at a stored charge for as long as it is above its published maximum, or has shown too much pressure, whoever said that
     * it is right, and above a noted one until somebody has. Rounds with no more than their batch says leave that to the batch's own.
     */
    notice(input: BatchInput): string | undefined {
      const known = knownIn(documents.latest());
      const { published } = known;
      const grains = grainsIn(input);
      const isTold =
        !CHARGE_OF_BATCH.includes(input.key) && grains <= (store.getState().batch.powderChargeGrains ?? 0);
      const above =
        published && isAboveMaximum(grains, published.mostGrains)
          ? `Above the published maximum of ${weighed(published.mostGrains)}.`
          : '';
      const noted = notedBelow(grains, known)?.message;
      const notice = [above, pressureNotice(grains, known), noted].filter(Boolean).join(' ');
      return notice && !isTold && isAsStored(input) ? notice : undefined;
    },

    async save(): Promise<boolean> {
      if (isBlocked()) return false;
      // Whoever saves what was only filled in for them says that it is so.
      if (store.getState().isBegun) controller.markDirty();
      return finish(controller.save(copyToSave(), persist));
    },

    saveAndClose: async (close: () => void): Promise<boolean> => {
      // What is drawn next must find the batch saved.
      const closeSaved = () => {
        show();
        close();
      };
      return !isBlocked() && finish(controller.saveAndClose(copyToSave(), persist, closeSaved));
    },

    /** Drops the edits for what is stored. A save that is under way ends first, so that both stay the same. */
    async reload(): Promise<void> {
      await controller.settled();
      const stored = storedBatch();
      if (!stored) return unsavedForms.keep(name, null);
      base = stored;
      meetAgain(stored);
      const { isBegun, held } = store.getState();
      show({
        batch: controller.reloadExternal(stored),
        typed: new Map(),
        entered: NOTHING,
        held: isBegun ? held : null,
      });
    },

    clashes,
    settle,
    keepMeant: () => show({ isMeant: true }),

    /** Its owner has chosen the batch just now, unless something that was typed before is still to be saved. */
    choose(): void {
      if (!controller.snapshot.dirty) show({ entered: NOTHING, hasStayed: false });
    },

    /** For as long as the editor is on the screen; call what it returns when it goes. */
    open(): () => void {
      controller.mount();
      isOpen = true;
      takeStored();
      return () => {
        isOpen = false;
        controller.unmount();
      };
    },

    /** Nobody will open it again. */
    end: stopListening,
  };
}

export type BatchEditor = ReturnType<typeof createBatchEditor>;
