import type { ApparentG7FitResult } from '../../ballistics/solver/apparent-g7-types';
import { dropPickedCopy, requireSize } from '../../core/picked-file';
import type { DocumentPicker, PickedDocument } from '../../platform/document-picker';
import type { Files } from '../../platform/files';
import type { FromBox } from '../../records/rounds/boxes';
import type { ChronographSource } from '../../records/velocity/chronograph-session';
import { errorText } from '../../shared/error-text';
import { inSlices, type SlicePorts } from '../../shared/in-slices';
import { latestRun } from '../../shared/latest-run';
import { nowIso } from '../../shared/times';
import { type AirOrigin, airOfSolutionTab, airWhileFired } from '../air-while-fired';
import { type ApparentG7Atmosphere, atmosphereOf, labradarApparentG7Steps } from '../labradar/g7-evidence';
import type { LabradarImport } from '../labradar/labradar-types';
import { misreadings } from '../left-out';
import { GarminShotViewParseError } from '../shotview/parse-shotview';
import { createPendingImport, type PendingPorts } from './pending-import';
import { type ReadExport, readExport, sizeLimitOf, unpackExport } from './read-export';
import type { AirTexts } from './round-air';
import { saidSpeedUnit } from './speed-unit';
import type { WrittenSet } from './written-set';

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
  /** What its owner has typed of the air since the last fit, whether or not it can be read. */
  typedAir?: AirTexts;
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

export interface ImportPorts extends SlicePorts, PendingPorts {
  documentPicker: DocumentPicker;
  files: Files;
}

const MEDIA_TYPES = ['text/csv', 'application/zip', 'application/x-zip-compressed', 'text/plain', '*/*'];

/** The way in: a picked file becomes the one pending import. The file picked last counts. */
export function createChronographImport(ports: ImportPorts) {
  const { documents, documentPicker, files, dialogs } = ports;
  const runs = latestRun();
  const { store, newDraft, show, ...pending } = createPendingImport(ports, runs);

  /** Null when its owner was asked for a unit, and said none. */
  async function readFile(
    { uri, name, mediaType }: PickedDocument,
    source: ChronographSource,
  ): Promise<ReadExport | null> {
    const isArchive = /\.zip$/i.test(name) || /zip/i.test(mediaType ?? '');
    try {
      await requireSize(files, uri, sizeLimitOf(isArchive));
      const contents = isArchive
        ? unpackExport(await files.readBytes(uri))
        : [{ fileName: name, text: await files.readText(uri) }];
      try {
        return readExport(source, contents, isArchive);
      } catch (error) {
        if (!(error instanceof GarminShotViewParseError && error.speeds)) throw error;
        const unit = await saidSpeedUnit(dialogs, name, error.speeds);
        return unit && readExport(source, contents, isArchive, unit);
      }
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
    if (!read) return null;
    const { labradarImport } = read;
    let fitted: Partial<ChronographImportDraft> = {};
    if (labradarImport) {
      const document = documents.latest();
      const own = airWhileFired(labradarImport.shots, document);
      const apparentG7Atmosphere = atmosphereOf({ ...document.environment, ...own });
      const airOrigin = own ? { isOfRounds: true, foundAt: own.foundAt } : airOfSolutionTab(document);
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

  return {
    ...pending,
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
        if (!isLatest()) return;
        if (draft) show(draft, isLatest);
        else store.setState({ reading: null });
      } catch (error) {
        if (!isLatest()) return;
        store.setState({ reading: null });
        dialogs.show({
          title: 'Import failed',
          message: errorText(error, 'The shot file could not be read.'),
        });
      }
    },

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
        return { apparentG7Fit, apparentG7Atmosphere, airOrigin, typedAir: undefined, isTouched: true };
      }
    },

    /** Stops reading; the import that was pending before stays. */
    cancel(): void {
      runs.cancel();
      store.setState({ reading: null });
    },
  };
}

/** The places of the rounds that count and were probably misread. */
export function misreadPlaces({ analysis, leftOut }: ChronographImportDraft): number[] {
  const misread = misreadings(analysis);
  return analysis.rawVelocitiesFps.flatMap((fps, place) =>
    misread.includes(fps) && !leftOut.includes(place) ? place : [],
  );
}
