/*
 * Makes PDF, CSV and workbook files of the open revision and lets the owner save, share or print
 * them. An output takes the place where its button was pressed, waits for other phones, and goes
 * on with what is known then. `recordsAt` gathers the content, the report's steps run in slices
 * with their progress in `percent`, and the finished file is kept and recorded as an artifact. All
 * outputs share one `latestRun`, by which `cancel` calls off the one under way; it then ends with
 * null, or false for a print, and not with an error.
 */
import { createStore } from 'zustand/vanilla';
import type { HearFirst } from '../../../../core/other-phones';
import type { DocumentSettings } from '../../../../document/local-data';
import { A4_LANDSCAPE_POINTS } from '../../../../paper/a4-landscape';
import {
  createWaysOut,
  type DocumentExport,
  type KeptDocument,
  type WaysOutPorts,
} from '../../../../paper/ways-out';
import type { Platform } from '../../../../platform/platform';
import { inSlices, type ShownSteps } from '../../../../shared/in-slices';
import { latestRun } from '../../../../shared/latest-run';
import { nowIso } from '../../../../shared/times';
import { reportFileName } from '../../../documents/reports/file-names';
import { createDevelopmentPlanHtml } from '../../../documents/reports/plan-document';
import {
  createDevelopmentReportModel,
  type DevelopmentReportModel,
} from '../../../documents/reports/report-model';
import { createDevelopmentResultsCsv } from '../../../documents/reports/results-csv';
import { createDevelopmentResultsHtml } from '../../../documents/reports/results-document';
import { createDevelopmentResultsXlsx } from '../../../documents/reports/results-workbook';
import type { RevisionRecords } from '../../../documents/reports/revision-records';
import { isSound } from '../../../kinds/record-members';
import { remarksByPoint } from '../../../model/evidence/remarks';
import { withPowderByNow } from '../../../model/plans/powder';
import { joinedWarnings } from '../../../model/plans/round-charge';
import type { DevelopmentAiAudit } from '../../../model/records/outcome-types';
import type { DevelopmentRevision } from '../../../model/records/plan-types';
import { asLoaded } from '../../../model/runs/reload-batches';
import { createDevelopmentId } from '../../../model/values/ids';
import { newest } from '../../../model/values/newest';
import { lowerMaxima } from '../../../workflow/limits';
import { notedOfRun, saidOfCharges } from '../../../workflow/loaded-boxes';
import { landsWarnings, withLandsOfBarrel } from '../../../workflow/measured-lands';
import { printedAnswer } from '../../../workflow/old-sheets';
import { planBlocker } from '../../../workflow/readiness';
import { runsByName } from '../../../workflow/run-names';
import { withBarrelTold } from '../../../workflow/shot-with';
import { assertPlanStillPublished } from '../../../workflow/still-published';
import type { RetainedDocument } from '../../operations/artifacts';
import { countedHere, type Places, placeAt, requirePlace } from '../../place';
import type { Workbench } from '../../workbench';
import { requireDone } from '../../writes/require-done';
import { retainedFile } from './retained-file';

type PlanPlace = Places['plan'];

const isEmpty = (record: object): boolean => Object.keys(record).length === 0;

/** What the documents of the open revision are made of, whatever led there. Nothing is interpreted by an analysis that has been overtaken. */
function recordsAt(place: PlanPlace): RevisionRecords & { aiAudits: DevelopmentAiAudit[] } {
  const { profile, plan, snapshot } = place;
  const asCalledNow = (each: DevelopmentRevision) => withPowderByNow(each, snapshot.powders);
  const revision = asCalledNow(place.revision);
  const counted = countedHere(place);
  const others = counted.others.map(asCalledNow);
  const { overtaken } = counted;
  // Overtaken analyses are sorted out first, because `includes` looks for the very same object and
  // the next step may give another one.
  const analyses = counted.analyses
    .filter((analysis) => !overtaken.includes(analysis))
    .map((analysis) => withBarrelTold(analysis, snapshot));
  const runs = runsByName(counted.runs, snapshot, revision).map((run) =>
    asLoaded(run, snapshot.developmentBatches),
  );
  // Dispositions are limited to the runs that count here, so none refers to a run that the
  // document doesn't have.
  const runIds = new Set(runs.map(({ id }) => id));
  const warnings = saidOfCharges(place);
  // Notes are filed by run id, and a run without any gets no entry. If no run has one, the member
  // is left out altogether.
  const roundNotes = Object.fromEntries(
    runs.flatMap((run) => {
      const noted = notedOfRun(snapshot, run);
      return isEmpty(noted) ? [] : [[run.id, noted]];
    }),
  );
  const lower = lowerMaxima({ ...place, revision });
  // Members without content are absent and not empty, so whoever reads them has to allow for
  // undefined, as `planReport` does with the warnings. Of each analysis only the newest audit goes
  // along; one without an audit adds nothing.
  return {
    ...(!isEmpty(warnings) && { warnings }),
    ...(!isEmpty(roundNotes) && { roundNotes }),
    ...(!isEmpty(lower) && { lowerMaxima: lower }),
    ...(others.length > 0 && { others }),
    profile,
    plan,
    revision,
    runs,
    dispositions: snapshot.dispositions.filter(({ runId }) => runIds.has(runId)),
    analyses,
    aiAudits: analyses.flatMap(
      ({ id }) => newest(snapshot.audits.filter(({ analysisRunId }) => analysisRunId === id)) ?? [],
    ),
  };
}

/** Years of other plans say nothing of its rounds. */
function ofPlan({ plan, snapshot }: PlanPlace) {
  // Powders are passed on whole, as they belong to no single plan. Revisions are checked for
  // soundness before their plan is asked for.
  const isOwn = ({ planId }: { planId: string }) => planId === plan.id;
  const { powders, revisions, runs, developmentBatches, dispositions, evidence } = snapshot;
  return {
    powders,
    revisions: revisions.filter(isSound).filter(isOwn),
    runs: runs.filter(isOwn),
    developmentBatches: developmentBatches.filter(isOwn),
    dispositions: dispositions.filter(isOwn),
    evidence: evidence.filter(isOwn),
  };
}

function* planReport(place: PlanPlace): ShownSteps<DevelopmentReportModel> {
  // As this is a generator, its checks run with the first step and not when it is called. A
  // blocked plan therefore fails within `made`, before a file is begun.
  const blocker = planBlocker({ ...place, safetyAcknowledgement: place.acknowledgement });
  if (blocker) throw new Error(blocker);
  assertPlanStillPublished(place);
  const remarks = remarksByPoint(place.revision, ofPlan(place));
  // Revision and warnings are taken out because the plan has its own of both: the revision gets
  // the lands of the barrel, and the warnings about them join those about the charges. The results
  // use them as they are.
  const { revision, warnings, ...records } = recordsAt(place);
  const toLoadBy = { ...place, revision };
  // The audits are replaced by an empty list, since a form to load by carries no interpretation of
  // results.
  return yield* createDevelopmentReportModel({
    ...records,
    revision: withLandsOfBarrel(toLoadBy),
    warnings: joinedWarnings(warnings ?? {}, landsWarnings(toLoadBy)),
    ...(!isEmpty(remarks) && { remarks }),
    aiAudits: [],
    reportKind: 'plan',
  });
}

const resultsReport = (place: PlanPlace): ShownSteps<DevelopmentReportModel> =>
  createDevelopmentReportModel({ ...recordsAt(place), reportKind: 'results' });

/** A document that was kept, and what is recorded of it. */
type Made = Pick<RetainedDocument, 'kind' | 'metadata' | 'manifest'> & { kept: KeptDocument };

const TABLES = { views: 'raw_and_curated', nullPolicy: 'empty_not_zero' };

interface ReportOutputPorts extends WaysOutPorts, Pick<Platform, 'sha256' | 'clock' | 'timers'> {
  workbench: Workbench;
  hearFirst: HearFirst;
  settings: () => DocumentSettings;
  /** Keeps it for the whole account. */
  keep: (answers: readonly string[]) => void;
}

/** Plans and results as files. Each has a folder of its own: what was recorded before stays as it was. */
export function createReportOutputs({ workbench, hearFirst, settings, keep, ...ports }: ReportOutputPorts) {
  const { files, clock, timers } = ports;
  const waysOut = createWaysOut(ports, 'report');

  /** How far the document is that is being made, in percent; null while none is. */
  const percent = createStore<number | null>(() => null);
  const makings = latestRun();

  /** A phone works on years of shots for seconds. Null when that was called off. */
  async function made<Result>(steps: ShownSteps<Result>): Promise<Result | null> {
    // A making of its own begins here, after the one in `heardAt` has ended, so `cancel` reaches
    // the output in both phases.
    const { isLatest } = makings.begin();
    const slices = { monotonicMs: clock.monotonicMs, timers };
    // The answer of the callback tells whether to go on. Progress is rounded down, so 0.996 shows
    // as 99 and 100 appears only at the end. The reset to null also happens when a step throws, as
    // for a blocked plan.
    const result = await inSlices(steps, slices, (done) => {
      if (isLatest()) percent.setState(Math.floor(100 * done), true);
      return isLatest();
    }).finally(() => percent.setState(null, true));
    return isLatest() ? result : null;
  }

  /** What lies there once other phones are heard: whoever pressed the button saw what was known before. Null when it was called off. */
  async function heardAt(place: PlanPlace): Promise<PlanPlace | null> {
    const { isLatest } = makings.begin();
    await hearFirst();
    if (!isLatest()) return null;
    const { snapshot } = workbench.getState();
    // An unchanged snapshot gives back the very place that was passed in. Otherwise the same route
    // is looked up in the new snapshot, so the revision's limits and runs are those known by now.
    return snapshot === place.snapshot ? place : requirePlace('plan', placeAt(place.route, snapshot));
  }

  const ownFolder = () => `${files.documents}load-development-reports/${createDevelopmentId('report')}/`;

  // The folder comes from the caller: a new one of its own for what is recorded, the cache for
  // what is only printed.
  const keepPages = (report: DevelopmentReportModel, folder: string) =>
    waysOut.keepPages({
      ...A4_LANDSCAPE_POINTS,
      html:
        report.reportKind === 'plan'
          ? createDevelopmentPlanHtml(report)
          : createDevelopmentResultsHtml(report, settings()),
      fileName: reportFileName(report.reportKind, report, 'pdf'),
      folder,
    });

  async function keepReport(steps: ShownSteps<DevelopmentReportModel>): Promise<Made | null> {
    const report = await made(steps);
    if (!report) return null;
    // The fingerprint comes with the report and is recorded beside the file, together with the
    // revision's number. The manifest has the report's whole content.
    const { reportKind, reportFingerprint, revision } = report;
    return {
      kept: await keepPages(report, ownFolder()),
      kind: reportKind === 'plan' ? 'plan_pdf' : 'results_pdf',
      metadata: { reportFingerprint, revisionNumber: revision.revisionNumber },
      manifest: { ...report },
    };
  }

  async function keepCsv(place: PlanPlace): Promise<Made | null> {
    // A table that was called off returns before a folder is named or a file is written.
    const table = await made(createDevelopmentResultsCsv(recordsAt(place), settings()));
    if (!table) return null;
    const { text, rowCount, fingerprint: csvFingerprint, fileName } = table;
    const file = {
      fileName,
      mediaType: 'text/csv',
      // Without the mark, spreadsheet programs read "Größe" as "GrÃ¶ÃŸe".
      bytes: new TextEncoder().encode(`\uFEFF${text}`),
      folder: ownFolder(),
    };
    return {
      kept: await waysOut.keepFile(file),
      kind: 'results_csv',
      metadata: { csvFingerprint, rowCount, ...TABLES },
      manifest: { columnsVersion: 1, csvFingerprint, rowCount },
    };
  }

  async function keepWorkbook(place: PlanPlace): Promise<Made | null> {
    const workbook = await made(createDevelopmentResultsXlsx(recordsAt(place), settings()));
    if (!workbook) return null;
    // Sheet names and hash go into the record; what remains is the file as `keepFile` takes it.
    const { sheetNames, sha256, ...file } = workbook;
    return {
      kept: await waysOut.keepFile({ ...file, folder: ownFolder() }),
      kind: 'results_xlsx',
      metadata: { worksheetCount: sheetNames.length, ...TABLES },
      manifest: { sheetNames, sha256 },
    };
  }

  // Revision and run come from the place that was heard, so the artifact is filed under what the
  // document was really made of. `kept` is taken out because the record gets the details from
  // `retainedFile` instead.
  async function record({ revision, run }: PlanPlace, { kept, ...document }: Made): Promise<void> {
    const file = await retainedFile(ports, kept);
    await requireDone(workbench, workbench.do.recordArtifact({ ...file, ...document, revision, run }));
  }

  /** Both ways give null when the document was called off. */
  const outputOf = (make: (place: PlanPlace) => Promise<Made | null>, shareTitle: string) => ({
    /** Kept and recorded here, and then put where the owner wants it. */
    async save(pressedAt: PlanPlace): Promise<DocumentExport | null> {
      // A null place passes through the next line without making anything, so one check covers
      // being called off while waiting and while making.
      const place = await heardAt(pressedAt);
      const made = place && (await make(place));
      if (!made) return null;
      // Recorded before the export, so a file that is then not put anywhere is still among the
      // artifacts.
      await record(place, made);
      return waysOut.exportToFiles(made.kept);
    },
    /** What couldn't be shared isn't recorded. */
    async share(pressedAt: PlanPlace): Promise<KeptDocument | null> {
      const place = await heardAt(pressedAt);
      const made = place && (await make(place));
      if (!made) return null;
      // If this throws, the recording below isn't reached. The order is the reverse of that in
      // `save`.
      await waysOut.share(made.kept, shareTitle);
      await record(place, made);
      return made.kept;
    },
  });

  // Adds printing to the two ways above. Only reports have it, as tables aren't laid out in pages.
  // `reportAt` gets the place after the news, so its checks see the present limits.
  const reportOutput = (
    reportAt: (place: PlanPlace) => ShownSteps<DevelopmentReportModel>,
    shareTitle: string,
  ) => ({
    ...outputOf((place) => keepReport(reportAt(place)), shareTitle),
    /** Leaves no file behind; false when it was called off. */
    async print(pressedAt: PlanPlace): Promise<boolean> {
      const place = await heardAt(pressedAt);
      const report = place && (await made(reportAt(place)));
      if (!report) return false;
      // The file goes to the cache and is not recorded as an artifact.
      await waysOut.print(await keepPages(report, files.cache));
      // A printed plan leaves no artifact by which it could be found later. This answer takes its
      // place, so that `oldSheets` can tell when the paper no longer fits. It is kept after the
      // printing, so a print that fails leaves none, and results need none, as nobody loads by
      // them.
      if (report.reportKind === 'plan') keep([printedAnswer(place.revision, nowIso(), report.warnings)]);
      return true;
    },
  });

  return {
    plan: reportOutput(planReport, 'Share load-development plan report'),
    results: reportOutput(resultsReport, 'Share load-development results report'),
    csv: outputOf(keepCsv, 'Share raw and curated load-development results'),
    workbook: outputOf(keepWorkbook, 'Share raw and curated load-development XLSX'),
    percent,
    cancel: makings.cancel,
  };
}

export type ReportOutputs = ReturnType<typeof createReportOutputs>;
