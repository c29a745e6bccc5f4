import { createStore } from 'zustand/vanilla';
import type { UnsavedForms } from '../../core/unsaved-forms';
import type { DocumentStore } from '../../document/document-store';
import type { LocalData } from '../../document/local-data';
import type { LoadProfile } from '../../records/record-types';
import { remembered } from '../../shared/remembered';
import { isSameContent } from '../../shared/same-content';
import { nowAfter, nowIso } from '../../shared/times';
import { withTyped } from '../../ui/form/typed-texts';
import type { ReloadRecordBatch } from '../batch/batch-types';
import { withOneCharge } from '../batch/charge';
import { knownForBatch, knownForHeld } from '../batch/known-rounds';
import { type LoadedWith, partsOf } from '../batch/loaded-with';
import { persistRecordBatch } from '../batch/persist-batch';
import { type RecipeThen, recipeThen } from '../batch/recipe-then';
import { ReloadBatchSaveController } from '../batch/save-controller';
import { type HeldRecipe, recipeOf } from '../batch/seen-recipe';
import { batchRows, findBatchRow, findRecordBatch } from '../batch/stored-batches';
import { sheetBegunFor } from '../book/new-batch';
import { withCopiesAnswered } from './answered-copies';
import type { BatchEditorState } from './editor-state';
import type { BatchInput } from './inputs';
import { areTwoCharges, CHARGE_OF_BATCH, createJudge } from './judge-inputs';
import { keptName, readKeptEdits } from './kept-edits';
import { type Clash, meetEdits, type Stands } from './meet-edits';
import { meetLoads, withPartsSince } from './meet-loads';

const NOTHING: ReadonlySet<string> = new Set();

/** What keeps a batch from being saved, as sentences for the user. */
export type BatchProblems = (state: BatchEditorState) => string[];

export interface BatchEditorPorts {
  documents: Pick<DocumentStore, 'latest' | 'subscribe' | 'commit'>;
  /** Keeps the edits when the app ends before they are saved. */
  unsavedForms: UnsavedForms;
  /** The batch is just being begun with this: its charge is the load's, and nobody has said yet that it is loaded. */
  begunWith?: HeldRecipe;
  /** Its owner says that its rounds are another load's. */
  giveTo?: (load: LoadProfile) => void;
}

interface Recorded {
  /** When the working copy began. */
  base: ReloadRecordBatch;
  /** Before anything was saved here. */
  met: ReloadRecordBatch;
  /** What was saved here since of the load that the batch was given to. */
  savedHeld: HeldRecipe | null;
}

/**
 * The editor of one batch, for entry as for review: it holds the working copy, saves it, takes in what arrives from
 * elsewhere, and asks where two people have changed the same value.
 */
export function createBatchEditor(
  { documents, unsavedForms, begunWith, giveTo = () => {} }: BatchEditorPorts,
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
  const began = kept?.base ?? opened;
  /** What the record said. */
  let recorded: Recorded = { base: began, met: began, savedHeld: null };
  const meetAgain = (stored: ReloadRecordBatch) => {
    recorded = { base: stored, met: stored, savedHeld: null };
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
            base: recorded.base,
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
    findRecordBatch(documents.latest(), opened.id) ?? (store.getState().isBegun ? recorded.base : null);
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
  const judge = createJudge({
    stateOf: store.getState,
    latest: () => documents.latest(),
    opened,
    storedBatch,
    knownIn,
    confirmed,
    giveTo,
  });

  /** Two phones saved at once: what was saved here lies in a copy now, and must not vanish from the open form. */
  const isSavedApart = () =>
    batchRows(documents.latest()).some(
      ({ copyOf, updatedAt }) => copyOf === opened.id && updatedAt === recorded.base.updatedAt,
    );

  function takeStored(): void {
    const stored = storedBatch();
    const isWorkedOn = isOpen || controller.snapshot.dirty;
    if (stored && isWorkedOn && stored.updatedAt !== recorded.base.updatedAt && isSavedApart()) {
      recorded.base = recorded.met;
      const { held } = store.getState();
      const { savedHeld } = recorded;
      store.setState({
        held: held && savedHeld ? { ...held, recorded: savedHeld.recorded } : (held ?? savedHeld),
      });
      // What was saved as this batch’s isn’t asked about again.
      if (!controller.snapshot.dirty) store.setState({ isMeant: true });
      controller.markDirty();
    }
    const arrived = stored && controller.receiveExternal(stored);
    if (stored?.updatedAt === controller.basedOn) recorded.base = stored;
    if (arrived) meetAgain(arrived);
    show(arrived ? { batch: arrived, held: null } : {});
    if (clashes().length === 0) settle();
  }

  /** The edits beside what the record says by now. */
  function meetStored(theirs: ReloadRecordBatch, stands?: Stands) {
    const { batch: mine, held } = store.getState();
    const document = documents.latest();
    const { base } = recorded;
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

  /** Its owner knows of another part in the rounds than the record, or their load, says. */
  function holdInstead(parts: LoadedWith): void {
    const document = documents.latest();
    const { batch, held: before } = store.getState();
    holdRecipe(document);
    const { held } = store.getState();
    if (!held) return;
    const load = document.loads.find(({ id }) => id === batch.loadId);
    const { compared } = before ?? { compared: load ? recipeOf(load) : held.compared };
    confirmed.clear();
    edit(batch, { held: { ...held, compared, recipe: { ...held.recipe, ...parts } } });
  }

  const isChargeTyped = () => CHARGE_OF_BATCH.some((key) => store.getState().entered.has(key));

  function ofDay(): RecipeThen | undefined {
    const document = documents.latest();
    const { batch, held } = store.getState();
    const load = document.loads.find(({ id }) => id === batch.loadId);
    const rounds = held?.recipe ?? recipeOf({ ...findBatchRow(document, opened.id) });
    const charged = { ...rounds, powderChargeGrains: batch.powderChargeGrains ?? 0 };
    return load && recipeThen(charged, load, batch.loadedAt, isChargeTyped() ? ['powderChargeGrains'] : []);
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
    isSameContent({ ...batch, updatedAt: recorded.base.updatedAt }, recorded.base) &&
    ![...typed.values()].some(({ unreadable }) => unreadable);

  function edit(edited: ReloadRecordBatch, change: Partial<BatchEditorState> = {}): void {
    controller.markDirty();
    if (isAsStart(edited, { ...store.getState(), ...change })) controller.markClean();
    const { updatedAt } = controller.snapshot.dirty ? { updatedAt: nowIso() } : recorded.base;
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
    if (held?.recorded) {
      recorded.savedHeld = { ...held, recorded: recorded.savedHeld?.recorded ?? held.recorded };
    }
    store.setState({ isBegun: false, held: null });
  }
  const copyToSave = () => ({
    ...store.getState().batch,
    updatedAt: nowAfter(recorded.base.updatedAt),
  });
  const withKey = (key: string): ReadonlySet<string> => new Set([...store.getState().entered, key]);
  /** Nobody has said anything of rounds on it yet. What its load has filled in is said by whoever leaves it beside their own entries. */
  function isUntouched(): boolean {
    const { isBegun, save, entered } = store.getState();
    return isBegun && !save.dirty && entered.size === 0;
  }
  const isBlocked = () => problemsOf(store.getState()).length > 0;

  return {
    ...store,
    ...judge,
    problems: problemsOf,

    change(change: (batch: ReloadRecordBatch) => ReloadRecordBatch): void {
      const { batch } = store.getState();
      const changed = change(batch);
      if (changed !== batch) edit(changed);
    },

    type(input: BatchInput, text: string): void {
      if (input.holds) {
        holdInstead(input.holds(text));
        return;
      }
      const { batch, typed, save, isBegun } = store.getState();
      // What was said of a note may hold for the next one.
      if (input.keyboard) confirmed.delete(input.key);
      const entered = withKey(input.key);
      const own = input.enter(batch, text);
      const edited = areTwoCharges(entered)
        ? own
        : withOneCharge(own, batch, { opened: recorded.base, isBegun });
      // All else was said to be right beside the former charge.
      if (edited.powderChargeGrains !== batch.powderChargeGrains) confirmed.clear();
      const isMeant = save.dirty && input.key !== 'lot' && store.getState().isMeant;
      edit(edited, { typed: withTyped(typed, edited, input, text), entered, isMeant });
    },

    /** What is in the rounds of a sheet that isn't in the record. */
    begunWith: (): LoadedWith | undefined => (isUntouched() ? undefined : store.getState().held?.recipe),

    /** The batch is of this load, with `rounds` in it where they differ. All that was entered stays, and is judged anew. */
    moveTo(load: LoadProfile, rounds: LoadedWith = {}): void {
      const { batch, isBegun } = store.getState();
      const recipe = { ...recipeOf(load), ...rounds };
      const isNew = isUntouched();
      if (isBegun) {
        const { createdAt, updatedAt } = recorded.base;
        const base = { ...sheetBegunFor(load, batch.template, batch.id), createdAt, updatedAt };
        recorded = { ...recorded, base, met: base };
      }
      const row = findBatchRow(documents.latest(), opened.id);
      const ofRow = row && recipeOf(row);
      const held = row?.loadId === load.id ? null : { recipe, compared: recipeOf(load), recorded: ofRow };
      confirmed.clear();
      edit(isNew ? recorded.base : { ...batch, loadId: load.id }, { held });
    },

    /** What there is to ask of the day or load that was chosen for the batch, where that had something else then. */
    recipeThen(): RecipeThen | undefined {
      const { batch, held, isBegun } = store.getState();
      const { base } = recorded;
      const isOfDay = isBegun || batch.loadedAt !== base.loadedAt || batch.loadId !== base.loadId;
      return isOfDay && held?.saidOfDay !== batch.loadedAt ? ofDay() : undefined;
    },

    /** Whether the rounds are as their load was on that day. */
    sayOfDay(isAsThen: boolean): void {
      const said = ofDay();
      const { loadedAt: saidOfDay } = store.getState().batch;
      holdInstead(said && isAsThen ? partsOf(said.then) : {});
      const { batch, held, isBegun } = store.getState();
      const { powderChargeGrains } = said && isAsThen && !isChargeTyped() ? said.then : batch;
      const charged = { ...batch, powderChargeGrains };
      edit(withOneCharge(charged, batch, { opened: recorded.base, isBegun }), {
        held: held && { ...held, saidOfDay },
      });
    },

    /** Its owner still loads what the batch was begun with, whatever its load says by now. */
    keepRecipe(): void {
      const { held, batch } = store.getState();
      const load = documents.latest().loads.find(({ id }) => id === batch.loadId);
      if (held && load) show({ held: { ...held, compared: recipeOf(load), saidOfDay: batch.loadedAt } });
    },

    /** They hold what the load says by now. */
    takeRecipe(): void {
      const { held, batch } = store.getState();
      const load = documents.latest().loads.find(({ id }) => id === batch.loadId);
      if (!held || !load) return;
      confirmed.clear();
      edit(batch, { held: { ...withPartsSince(held, recipeOf(load)), saidOfDay: batch.loadedAt } });
    },

    /** What the charge of its rounds is held to. */
    known: () => knownIn(documents.latest()),

    /** The user says that a doubtful text is right. */
    confirm(key: string, text: string): void {
      confirmed.set(key, text);
      // That is as good as typing it again.
      show({ entered: withKey(key) });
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
