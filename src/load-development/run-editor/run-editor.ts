import { createStore } from 'zustand/vanilla';
import { errorText } from '../../shared/error-text';
import { preferStored } from '../../shared/prefer-stored';
import { membersOf } from '../../shared/stored-values';
import type { TakenBack } from '../model/evidence/taken-back';
import type { DevelopmentBatch, DevelopmentRun } from '../model/records/run-types';
import type { SaidOfBox } from '../model/runs/reload-batches';
import {
  applyConfirmedBatchDraft,
  batchDraftOver,
  createBatchConfirmationGate,
  readRounds,
  resetBatchDraft,
} from './batch-draft';
import {
  BLANK_DRAFT,
  type Edit,
  isUnconfirmed,
  isUnsaved,
  type KeptContent,
  openedContent,
  type RunContent,
  type Unsavable,
  unsavable,
} from './draft';
import { draftSince, isStored, type PreparedSave, type Press, prepareSave } from './save';

export interface RunEditorState {
  content: RunContent;
  isSaving: boolean;
  /** Why the run wasn't saved. */
  problem: string;
  /** What the last save had to leave, until somebody types on. */
  left: readonly Unsavable[];
  /** The batches whose confirmation is under way. */
  confirming: readonly string[];
  /** Why a batch wasn't confirmed. */
  batchProblems: Readonly<Record<string, string>>;
}

/** What was typed and not saved, with a save whose end nobody knows. */
export interface KeptRun extends KeptContent {
  press: Press | null;
}

export interface RunEditorPorts {
  /** Stores what the given function makes of the newest stored run. Fails with the reason when it doesn't. */
  save(change: (stored: DevelopmentRun) => DevelopmentRun): Promise<void>;
  confirmBatch(
    batchId: string,
    rounds: number,
    notes: string,
    powderLot: string,
    said?: SaidOfBox,
  ): Promise<void>;
  /** Null: there is nothing left to keep. */
  keep(typed: KeptRun | null): void;
}

export interface OpenedRun {
  run: DevelopmentRun;
  batches: readonly DevelopmentBatch[];
  takenBack?: TakenBack;
  /** What `keep` was given last. */
  kept?: unknown;
}

/** One run while somebody writes down what became of it. What is typed stands over the saved run until it is saved. */
export function createRunEditor(opened: OpenedRun, ports: RunEditorPorts) {
  const { run, kept } = opened;
  const store = createStore<RunEditorState>(() => ({
    content: openedContent(run, opened.batches, kept, opened.takenBack),
    isSaving: false,
    problem: '',
    left: [],
    confirming: [],
    batchProblems: {},
  }));
  const { getState, setState } = store;
  const confirmations = createBatchConfirmationGate();
  /** The save under way, or the last one as long as it isn't known to be stored. */
  let prepared: PreparedSave | null = null;
  let press = (membersOf(kept).press ?? null) as Press | null;

  function keep(): void {
    const { content } = getState();
    const { draft, batchDraft, begunCycles } = content;
    const isTyped = isUnsaved(content) || isUnconfirmed(content);
    ports.keep(isTyped ? { draft, batchDraft, begunCycles, press } : null);
  }

  function put(content: RunContent): void {
    if (content === getState().content) return;
    setState({ content, left: [] });
    keep();
  }

  const edit = (change: Edit): void => put(change(getState().content));

  /** Without what the run holds already. */
  function settled(content: RunContent): RunContent {
    if (!press || !isStored(press, content.run)) return content;
    const draft = draftSince(press, content.draft, content.run);
    press = null;
    prepared = null;
    setState({ problem: '' });
    return { ...content, draft };
  }

  /** The records were read again: what is typed now stands over these. */
  function follow(
    saved: DevelopmentRun,
    savedBatches: readonly DevelopmentBatch[],
    takenBack = getState().content.takenBack,
  ): void {
    const { content } = getState();
    const batches = preferStored(content.batches, savedBatches);
    const isSame = [...takenBack].join() === [...content.takenBack].join();
    if (saved === content.run && batches === content.batches && isSame) return;
    const batchDraft = batchDraftOver(batches, content.batchDraft);
    put(settled({ ...content, run: saved, batches, takenBack, batchDraft }));
  }

  put(settled(getState().content));

  /** What goes out, once it is known what is stored. */
  function runToSave(stored: DevelopmentRun): DevelopmentRun {
    follow(stored, getState().content.batches);
    const { content } = getState();
    if (!isUnsaved(content)) return stored;
    const isPrepared = prepared?.press.draft === content.draft && prepared.follows === stored.updatedAt;
    if (!prepared || !isPrepared) prepared = prepareSave(content);
    press = prepared.press;
    keep();
    return prepared.run;
  }

  return {
    ...store,
    runId: run.id,
    edit,
    follow,

    /** Whether something would be lost, or nobody knows yet whether it is saved. */
    isPending(): boolean {
      const { content, isSaving, confirming } = getState();
      return isSaving || confirming.length > 0 || isUnsaved(content) || isUnconfirmed(content);
    },

    /** What is typed meanwhile stays for the next save. */
    async save(): Promise<void> {
      if (getState().isSaving || !isUnsaved(getState().content)) return;
      setState({ isSaving: true, problem: '' });
      try {
        await ports.save(runToSave);
        // The records couldn't be read again: what was sent is what is stored.
        if (prepared) follow(prepared.run, getState().content.batches);
      } catch (error) {
        const fallback = 'The save was not confirmed. Your edits remain on this screen.';
        setState({ problem: errorText(error, fallback) });
      }
      setState({ isSaving: false, left: unsavable(getState().content) });
    },

    /** Whoever says whether rounds are left has counted none anew: what was loaded stays. */
    async confirmBatch(batchId: string, said?: SaidOfBox): Promise<void> {
      const { batches: saved, batchDraft } = getState().content;
      const { controls } = batchDraft;
      const { [batchId]: count = '' } = controls.counts;
      const loaded = saved.find(({ id }) => id === batchId)?.actualRoundsLoaded ?? null;
      const rounds = said === 'none left' || said === 'some left' ? loaded : readRounds(count);
      if (rounds === null || !confirmations.tryStart(batchId)) return;
      const { [batchId]: _, ...batchProblems } = getState().batchProblems;
      setState({ confirming: confirmations.pending(), batchProblems });
      try {
        const { notes, lots } = controls;
        await ports.confirmBatch(batchId, rounds, notes[batchId] ?? '', lots[batchId] ?? '', said);
        edit((content) => {
          const { batches: saved, batchDraft } = content;
          const confirmed = saved.find(({ id }) => id === batchId);
          const isTypedOn = (['counts', 'notes', 'lots'] as const).some(
            (place) => batchDraft.controls[place][batchId] !== controls[place][batchId],
          );
          if (!confirmed || isTypedOn) return content;
          return { ...content, batchDraft: applyConfirmedBatchDraft({ ...batchDraft, confirmed }) };
        });
      } catch (error) {
        const reason = errorText(error, 'Batch confirmation was not saved. Your entered values remain here.');
        setState({ batchProblems: { ...getState().batchProblems, [batchId]: reason } });
      }
      confirmations.finish(batchId);
      setState({ confirming: confirmations.pending() });
    },

    resetBatch: (batchId: string): void =>
      edit((content) => {
        const batch = content.batches.find(({ id }) => id === batchId);
        return batch
          ? { ...content, batchDraft: resetBatchDraft({ ...content.batchDraft, batch }) }
          : content;
      }),

    /** Gives up all that was typed: the run and its batches show as they are saved. */
    discard(): void {
      const { content, isSaving } = getState();
      if (isSaving) return;
      put({ ...openedContent(content.run, content.batches, null), draft: BLANK_DRAFT });
      setState({ problem: '', batchProblems: {} });
    },
  };
}

export type RunEditor = ReturnType<typeof createRunEditor>;
