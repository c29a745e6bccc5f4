import { createStore } from 'zustand/vanilla';
import type { ApparentG7FitResult } from '../../ballistics/solver/apparent-g7-types';
import { ask, askToDiscard } from '../../core/asking';
import { dropPickedCopy, requireSize } from '../../core/picked-file';
import type { UnsavedForms } from '../../core/unsaved-forms';
import type { DocumentStore } from '../../document/document-store';
import type { Dialogs } from '../../platform/dialogs';
import type { DocumentPicker, PickedDocument } from '../../platform/document-picker';
import type { Files } from '../../platform/files';
import type { FromBox } from '../../records/boxes';
import type { ChronographSource } from '../../records/chronograph-session';
import { errorText } from '../../shared/error-text';
import { inSlices, type SlicePorts } from '../../shared/in-slices';
import { latestRun } from '../../shared/latest-run';
import { membersOf } from '../../shared/stored-values';
import { nowIso } from '../../shared/times';
import {
  type AirOrigin,
  type ApparentG7Atmosphere,
  airOfSolutionTab,
  atmosphereOf,
  labradarApparentG7Steps,
} from '../labradar/g7-evidence';
import type { LabradarImport } from '../labradar/labradar-types';
import { misreadings, placesLeftOut } from '../left-out';
import { analysisOf, writtenAnalysis } from '../session-analysis';
import { NOTHING_WRITTEN, readWritten, type WrittenTexts } from '../written-velocities';
import { chronographImportDestinations, initialChronographImportLoadId } from './destinations';
import { type ReadExport, readExport, sizeLimitOf, unpackExport } from './read-export';
import { asSaid, isBegun, isWritten, keptSet, type WrittenSet, withSaid } from './written-set';

/** A file that was read and waits for the user's review; nothing of it is stored yet. */
export interface ChronographImportDraft extends Omit<ReadExport, 'source'> {
  /** "manual" where there was no file: its velocities were typed. */
  source: ChronographSource | 'manual';
  fileName: string;
  importedAt: string;
  /** The load that it will belong to, as the user chooses. */
  targetLoadId: string | null;
  /** What the user has said of the rounds, where that load has boxes with others. */
  fromBox?: FromBox;
  /** The places, among the raw velocities, of the rounds that don't count. */
  leftOut: readonly number[];
  apparentG7Fit: ApparentG7FitResult | null;
  /** Why there is none. */
  fitProblem?: string;
  apparentG7Atmosphere?: ApparentG7Atmosphere;
  airOrigin?: AirOrigin;
  /** Its owner has said something of it, which the same file wouldn't bring back. */
  isTouched?: boolean;
}

export interface ImportState {
  draft: ChronographImportDraft | null;
  /** What was typed and is neither saved nor discarded: it may be the draft, or wait while a file is. */
  written: WrittenSet | null;
  /** The file being read, and how much of its drag fit is done (0 to 1). */
  reading: { source: ChronographImportDraft['source']; fileName: string; done: number } | null;
}

export interface ImportPorts extends SlicePorts {
  documents: Pick<DocumentStore, 'latest'>;
  documentPicker: DocumentPicker;
  files: Files;
  dialogs: Dialogs;
  unsaved: Pick<UnsavedForms, 'read' | 'keep'>;
}

/** Under this name, the typed set outlives the app's end. */
const WRITTEN = 'written-velocities';

const MEDIA_TYPES = ['text/csv', 'application/zip', 'application/x-zip-compressed', 'text/plain', '*/*'];

/** The way in: a picked file becomes the one pending import. The file picked last counts. */
export function createChronographImport(ports: ImportPorts) {
  const { documents, documentPicker, files, dialogs, unsaved } = ports;
  const store = createStore<ImportState>(() => ({ draft: null, reading: null, written: null }));
  const runs = latestRun();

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
    const { velocities, firedOn } = readWritten(written, 'fps');
    const draft = newDraft('Written by hand', {
      source: 'manual',
      facts: { firedOn, bulletWeightGrains: null },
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

  async function readFile({ uri, name, mediaType }: PickedDocument, source: ChronographSource) {
    const isArchive = /\.zip$/i.test(name) || /zip/i.test(mediaType ?? '');
    try {
      await requireSize(files, uri, sizeLimitOf(isArchive));
      const contents = isArchive
        ? unpackExport(await files.readBytes(uri))
        : [{ fileName: name, text: await files.readText(uri) }];
      return readExport(source, contents, isArchive);
    } finally {
      await dropPickedCopy({ files }, uri);
    }
  }

  /** Null when the import was cancelled meanwhile. A fit that fails is told among the report's lines. */
  async function fitDrag(
    importData: LabradarImport,
    atmosphere: ApparentG7Atmosphere,
    goesOn: (done: number) => boolean,
  ): Promise<{ fit: ApparentG7FitResult | null; problem?: string } | null> {
    try {
      const fit = await inSlices(labradarApparentG7Steps({ importData, atmosphere }), ports, goesOn);
      return fit && { fit };
    } catch (error) {
      const reason = errorText(error, 'unknown fit error');
      return { fit: null, problem: `Apparent G7 qualification could not be completed: ${reason}` };
    }
  }

  async function draftOf(
    picked: PickedDocument,
    source: ChronographSource,
    goesOn: (done: number) => boolean,
  ): Promise<ChronographImportDraft | null> {
    const read = await readFile(picked, source);
    const { labradarImport } = read;
    let fitted: Partial<ChronographImportDraft> = {};
    if (labradarImport) {
      const { environment, environmentProvenance } = documents.latest();
      const apparentG7Atmosphere = atmosphereOf(environment);
      const airOrigin = airOfSolutionTab(environmentProvenance, labradarImport.shots);
      const answer = await fitDrag(labradarImport, apparentG7Atmosphere, goesOn);
      if (!answer) return null;
      if (answer.problem) read.analysis.report.push(answer.problem);
      fitted = {
        apparentG7Fit: answer.fit,
        fitProblem: answer.problem,
        apparentG7Atmosphere,
        airOrigin,
      };
    }
    return { ...newDraft(picked.name, read), ...fitted };
  }

  function newDraft(
    fileName: string,
    read: Omit<ReadExport, 'source'> & Pick<ChronographImportDraft, 'source'>,
  ): ChronographImportDraft {
    const destinations = chronographImportDestinations(documents.latest());
    return {
      fileName,
      importedAt: nowIso(),
      targetLoadId: initialChronographImportLoadId(destinations),
      ...read,
      leftOut: placesLeftOut(read.analysis),
      apparentG7Fit: null,
    };
  }

  return {
    store,

    async importChronograph(source: ChronographSource): Promise<void> {
      let isLatest = () => true;
      try {
        const [picked] = (await documentPicker.pick({ mediaTypes: MEDIA_TYPES })) ?? [];
        if (!picked) return;
        ({ isLatest } = runs.begin());
        const goesOn = (done: number) => {
          if (isLatest()) store.setState({ reading: { source, fileName: picked.name, done } });
          return isLatest();
        };
        goesOn(0);
        const draft = await draftOf(picked, source, goesOn);
        if (draft) show(draft, isLatest);
      } catch (error) {
        if (!isLatest()) return;
        store.setState({ reading: null });
        dialogs.show({
          title: 'Import failed',
          message: errorText(error, 'The shot file could not be read.'),
        });
      }
    },

    open,
    reviewWritten,

    enterWritten: (texts: Partial<WrittenTexts>) =>
      enter(({ written }) => ({ written: { ...NOTHING_WRITTEN, ...written, ...texts } })),

    /** Back from its review to what was typed. */
    correctWritten: () => enter((state) => ({ draft: null, written: writtenNow(state) })),

    /** Fits the pending import anew, in the air that its rounds flew in. */
    async fitInAir(apparentG7Atmosphere: ApparentG7Atmosphere): Promise<void> {
      const { draft } = store.getState();
      if (!draft?.labradarImport) return;
      const { source, fileName, labradarImport } = draft;
      const { isLatest } = runs.begin();
      const answer = await fitDrag(labradarImport, apparentG7Atmosphere, (done) => {
        if (isLatest()) store.setState({ reading: { source, fileName, done } });
        return isLatest();
      });
      if (!answer || !isLatest()) return;
      store.setState(({ draft: now }) => ({
        reading: null,
        draft: now?.labradarImport === labradarImport ? { ...now, ...fittedInAir(answer.fit) } : now,
      }));
      if (answer.problem) dialogs.show({ title: 'No apparent G7', message: answer.problem });

      function fittedInAir(apparentG7Fit: ApparentG7FitResult | null) {
        const airOrigin = { isOfRounds: true, foundAt: nowIso() };
        return { apparentG7Fit, apparentG7Atmosphere, airOrigin, isTouched: true };
      }
    },

    /** Stops reading; the import that was pending before stays. */
    cancel(): void {
      runs.cancel();
      store.setState({ reading: null });
    },

    chooseLoad: (targetLoadId: string) => say(() => ({ targetLoadId, fromBox: undefined })),

    sayBox: (fromBox: FromBox) => say(() => ({ fromBox })),

    /** Leaves a round out of the figures, or counts it again, by its place among the raw velocities. */
    countRound: (place: number, counts: boolean) => say((draft) => withRound(draft, place, counts)),

    discardWritten,

    /** A file can be picked again. */
    discardImport: () => (isWritten(store.getState().draft) ? discardWritten() : endImport()),

    /** Once it is saved. */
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

/** The places of the rounds that count and were probably misread. */
export function misreadPlaces({ analysis, leftOut }: ChronographImportDraft): number[] {
  const misread = misreadings(analysis);
  return analysis.rawVelocitiesFps.flatMap((fps, place) =>
    misread.includes(fps) && !leftOut.includes(place) ? place : [],
  );
}
