import { createStore } from 'zustand/vanilla';
import { ask, askToDiscard } from '../../core/asking';
import type { UnsavedForms } from '../../core/unsaved-forms';
import type { DocumentStore } from '../../document/document-store';
import type { Dialogs } from '../../platform/dialogs';
import type { FromBox } from '../../records/rounds/boxes';
import type { latestRun } from '../../shared/latest-run';
import { membersOf } from '../../shared/stored-values';
import { nowIso } from '../../shared/times';
import { readTypedNumber } from '../../ui/form/typed-number';
import { airWhileFired } from '../air-while-fired';
import { placesLeftOut } from '../left-out';
import { analysisOf, writtenAnalysis } from '../session-analysis';
import { NOTHING_WRITTEN, readWritten, type WrittenTexts } from '../written-velocities';
import {
  chronographImportDestinations,
  initialChronographImportLoadId,
  mayBeOfArchived,
} from './destinations';
import type { ChronographImportDraft, ImportState } from './import-file';
import type { ReadExport } from './read-export';
import type { AirTexts } from './round-air';
import { asSaid, isBegun, isWritten, keptSet, type WrittenSet, withSaid } from './written-set';

export interface PendingPorts {
  documents: Pick<DocumentStore, 'latest'>;
  dialogs: Dialogs;
  unsaved: Pick<UnsavedForms, 'read' | 'keep'>;
}

/** Under this name, the typed set outlives the app's end. */
const WRITTEN = 'written-velocities';

/** What waits for its owner's review, and what they say of it. `runs`: whatever comes last takes the place of the others. */
export function createPendingImport(
  { documents, dialogs, unsaved }: PendingPorts,
  runs: ReturnType<typeof latestRun>,
) {
  const store = createStore<ImportState>(() => ({ draft: null, reading: null, written: null }));

  function newDraft(
    fileName: string,
    read: Omit<ReadExport, 'source'> & Pick<ChronographImportDraft, 'source'>,
  ): ChronographImportDraft {
    const document = documents.latest();
    const destinations = chronographImportDestinations(document);
    const { facts, source, labradarImport } = read;
    // Of what was typed, its form has asked for it; of what was tracked, the fit does.
    const isAsked = source === 'manual' || labradarImport !== undefined;
    const air = isAsked ? undefined : airWhileFired([{ date: facts.firedOn, time: '' }], document);
    return {
      fileName,
      importedAt: nowIso(),
      targetLoadId: mayBeOfArchived(document, facts.firedOn)
        ? null
        : initialChronographImportLoadId(destinations),
      ...read,
      facts: air ? { ...facts, temperatureC: air.temperatureC } : facts,
      leftOut: placesLeftOut(read.analysis),
      apparentG7Fit: null,
    };
  }

  const writtenNow = ({ draft, written }: ImportState): WrittenSet | null =>
    written && draft && isWritten(draft) ? withSaid(written, draft) : written;

  /** Whatever an owner enters or ends here: what they have typed is kept as it is by then. */
  function enter(change: (state: ImportState) => Partial<ImportState>): void {
    store.setState(change);
    const state = store.getState();
    const written = writtenNow(state);
    unsaved.keep(WRITTEN, isBegun(written) ? { ...written, isReviewed: isWritten(state.draft) } : null);
  }

  const say = (change: (draft: ChronographImportDraft) => Partial<ChronographImportDraft>) =>
    enter(({ draft }) => ({ draft: draft && { ...draft, ...change(draft), isTouched: true } }));

  /** What its owner has said of a file goes only when they say so; what they have typed waits in its form. */
  function show(draft: ChronographImportDraft, isLatest: () => boolean): void {
    const { draft: before } = store.getState();
    const open = () => {
      if (isLatest()) enter((state) => ({ draft, reading: null, written: writtenNow(state) }));
    };
    if (!before?.isTouched || isWritten(before)) {
      open();
      return;
    }
    store.setState({ reading: null });
    const question = {
      title: `Discard “${before.fileName}”?`,
      message: `Its review isn’t saved yet, and “${draft.fileName}” would take its place.`,
      confirm: 'DISCARD IT',
      cancel: 'KEEP IT',
      isDestructive: true,
    };
    ask(dialogs, question, open);
  }

  /** What was written down takes the same way as a file. */
  function reviewWritten(): void {
    const { written } = store.getState();
    if (!written) return;
    const { velocities, firedOn, temperatureC } = readWritten(written, 'fps');
    const draft = newDraft('Written by hand', {
      source: 'manual',
      facts: { firedOn, bulletWeightGrains: null, ...(temperatureC !== null && { temperatureC }) },
      analysis: writtenAnalysis(velocities),
    });
    show(asSaid(draft, written.said), runs.begin().isLatest);
  }

  const endImport = () =>
    enter(({ draft, written }) => ({ draft: null, written: isWritten(draft) ? null : written }));

  function discardWritten(): void {
    const giveUp = () => enter(({ draft }) => ({ draft: isWritten(draft) ? null : draft, written: null }));
    if (isBegun(store.getState().written)) askToDiscard(dialogs, giveUp);
    else giveUp();
  }

  /** Nothing of the account before, and what this one has typed and not saved. */
  function open(): void {
    runs.cancel();
    const kept = unsaved.read(WRITTEN);
    store.setState({ draft: null, reading: null, written: keptSet(kept) });
    if (membersOf(kept).isReviewed !== true) return;
    try {
      reviewWritten();
    } catch {
      // Another release has let it through. Its form says what is wrong.
    }
  }
  open();

  return {
    store,
    newDraft,
    show,
    open,
    reviewWritten,

    enterWritten: (texts: Partial<WrittenTexts>) =>
      enter(({ written }) => ({ written: { ...NOTHING_WRITTEN, ...written, ...texts } })),

    /** Back from its review to what was typed. */
    correctWritten: () => enter((state) => ({ draft: null, written: writtenNow(state) })),

    chooseLoad: (targetLoadId: string) => say(() => ({ targetLoadId, fromBox: undefined })),

    /** As it was typed. How warm it was belongs to the velocities, also where nothing is fitted. */
    sayAir: (texts: AirTexts) =>
      say(({ typedAir, facts }) => ({
        typedAir: { ...typedAir, ...texts },
        ...(texts.temperatureC !== undefined && {
          facts: { ...facts, temperatureC: readTypedNumber(texts.temperatureC) ?? undefined },
        }),
      })),

    sayBox: (fromBox: FromBox) => say(() => ({ fromBox })),

    /** Leaves a round out of the figures, or counts it again, by its place among the raw velocities. */
    countRound: (place: number, counts: boolean) => say((draft) => withRound(draft, place, counts)),

    discardWritten,

    /** A file can be picked again. */
    discardImport: () => (isWritten(store.getState().draft) ? discardWritten() : endImport()),

    /** Ends what is pending, as once it is saved. */
    endImport,
  };
}

function withRound(draft: ChronographImportDraft, place: number, counts: boolean): ChronographImportDraft {
  const others = draft.leftOut.filter((other) => other !== place);
  const leftOut = counts ? others : [...others, place];
  // Without any round there would be no figures.
  if (leftOut.length === draft.analysis.rawVelocitiesFps.length) return draft;
  const analysis = analysisOf(draft, leftOut);
  const report = draft.fitProblem ? [...analysis.report, draft.fitProblem] : analysis.report;
  return { ...draft, leftOut, analysis: { ...analysis, report } };
}
