import { ask } from '../core/asking';
import type { HearFirst } from '../core/other-phones';
import type { DocumentStore } from '../document/document-store';
import type { LocalData } from '../document/local-data';
import { A4_LANDSCAPE_POINTS } from '../paper/a4-landscape';
import { holdsContent } from '../paper/readable-file';
import type { KeptDocument, WaysOut } from '../paper/ways-out';
import { XLSX_MIME } from '../paper/workbook/workbook';
import type { Dialogs } from '../platform/dialogs';
import type { Files } from '../platform/files';
import { chargeBeside } from '../records/charges/numbers/charge-words';
import { linkedName, rifleOfLoad } from '../records/names/former-records';
import { errorText } from '../shared/error-text';
import { safeFileName } from '../shared/file-name';
import { makeId } from '../shared/ids';
import { nowIso, paperTime } from '../shared/times';
import { listed } from '../shared/words';
import { savedReportOf } from './batch/artifact';
import type { ReloadArtifactReference, ReloadRecordBatch } from './batch/batch-types';
import { greatestCharge, loadedChargeText } from './batch/charge';
import { knownForBatch, knownForRounds } from './batch/known-rounds';
import { bulletText, toldParts } from './batch/loaded-with';
import { recordBatchArtifact } from './batch/persist-batch';
import { findBatchRow, findRecordBatch } from './batch/stored-batches';
import { valuesBesideSheet } from './batch/whole-batch';
import { aboveText, CHECK_FIRST } from './documents/charge-remarks';
import { createReloadingFiles, numberInFiles } from './documents/files';
import { createReloadPhotoPdfHtml } from './documents/photo-table';
import { createReloadBatchXlsxBytes, createReloadPhotoXlsxBytes } from './documents/workbooks';
import { formKindOf, printableTemplate } from './documents/worksheet-form';
import { chargeNotice, toldByOthers } from './editor/batch-notices';
import { tooMuchText } from './editor/charge-of-rounds';
import { type ReloadPhotoDraft, rowsForReloadPhotoDraft } from './photo/draft';
import type { WorksheetBuilderResult } from './worksheet/builder';
import { resolveReloadWorksheetRevision } from './worksheet/revisions';
import { currentWorksheet, knownWorksheets, withCurrentWorksheet } from './worksheet/settings';

export interface ExportPorts {
  documents: Pick<DocumentStore, 'latest' | 'update' | 'commit'>;
  paper: WaysOut;
  hearFirst: HearFirst;
  files: Pick<Files, 'cache' | 'info'>;
  dialogs: Dialogs;
}

/** What reports and tables say of the load that they are of. Another one may be in use by then. */
function setupNames(document: LocalData, loadId: string, batch?: ReloadRecordBatch) {
  const load = document.loads.find(({ id }) => id === loadId);
  const name = load?.name ?? linkedName(document, 'load', loadId);
  const charge = batch && greatestCharge(batch);
  const beside = { bulletGrains: load?.bulletWeightGrains, onlyWithUnit: true };
  // A load may be called by its charge, and these rounds have another one.
  const loadName =
    charge && chargeBeside(name, charge, beside)
      ? `${name} (these rounds: ${loadedChargeText(batch)} gr)`
      : name;
  return { rifleName: rifleOfLoad(document, loadId), loadName, cartridgeName: load?.cartridge };
}

/** How forms, reports and tables leave the app. Each fails with the sentence that the user is to read. */
export function createReloadingExports({ documents, paper, hearFirst, files, dialogs }: ExportPorts) {
  const forms = createReloadingFiles(paper);

  function requireBatch(batchId: string): ReloadRecordBatch {
    const batch = findRecordBatch(documents.latest(), batchId);
    if (!batch) throw new Error('This batch is no longer in your record.');
    return batch;
  }

  function contextOf(batch: ReloadRecordBatch) {
    const { published, bulletWeightGrains } = knownForBatch(batch, documents.latest());
    const row = findBatchRow(documents.latest(), batch.id);
    const names = setupNames(documents.latest(), batch.loadId, batch);
    const load = documents.latest().loads.find(({ id }) => id === batch.loadId);
    const rounds = toldParts(row ?? {}, load);
    return {
      ...names,
      cartridgeName: rounds.cartridge || names.cartridgeName,
      powderName: rounds.powder,
      powder: row?.powder || load?.powder,
      bulletName: bulletText(rounds),
      primerName: rounds.primer,
      brassName: rounds.brass,
      besideSheet: row && valuesBesideSheet(row, batch),
      publishedMaxGrains: published?.mostGrains,
      bulletWeightGrains,
      chargeNotice: row && chargeNotice(row, documents.latest()),
      toldByOthers: row && listed(toldByOthers(row, documents.latest())),
    };
  }

  const recordFile = (batchId: string, artifact: Omit<ReloadArtifactReference, 'id'>) =>
    recordBatchArtifact(documents, batchId, { id: makeId('reload-report'), ...artifact });

  async function shareOrTell(kept: KeptDocument, dialogTitle: string, savedTitle: string): Promise<void> {
    if (await paper.canShare()) await paper.share(kept, dialogTitle);
    else dialogs.show({ title: savedTitle, message: kept.uri });
  }

  /** `since`: what has to be known of one that was saved earlier. */
  function offerCopy(pdf: KeptDocument, since = ''): void {
    const share = () =>
      paper.share(pdf, 'Save or share TallowVane PDF').catch((error) =>
        dialogs.show({
          title: 'PDF sharing unavailable',
          message: errorText(error, 'The PDF remains saved in TallowVane.'),
        }),
      );
    const question = {
      title: 'PDF saved in TallowVane',
      message: `${pdf.fileName}\nUse SHARE / SAVE A COPY to send it to Files, Downloads or a PDF viewer.${since}`,
      confirm: 'SHARE / SAVE A COPY',
      cancel: 'CLOSE',
    };
    ask(dialogs, question, () => void share());
  }

  return {
    /** The revision is recorded first: a sheet that was printed must be known when its photo comes back. */
    async printWorksheet({ template, copies }: WorksheetBuilderResult, share: boolean): Promise<void> {
      const document = documents.latest();
      const revision = resolveReloadWorksheetRevision(
        currentWorksheet(document),
        knownWorksheets(document),
        template,
      );
      documents.update((current) => withCurrentWorksheet(current, revision));
      const print = share ? forms.shareReloadingWorksheetPdf : forms.printReloadingWorksheet;
      await print(printableTemplate(revision), formKindOf(revision), { copies });
    },

    async exportBatchReport(batchId: string, share: boolean): Promise<void> {
      await hearFirst();
      const generatedAt = nowIso();
      const batch = requireBatch(batchId);
      const context = { ...contextOf(batch), generatedAt };
      const create = share ? forms.shareReloadBatchReportPdf : forms.createReloadBatchReportPdf;
      const pdf = await create(batch, context);
      recordFile(batchId, {
        kind: 'pdf',
        uri: pdf.uri,
        createdAt: generatedAt,
        caption: 'Generated batch report PDF',
      });
      if (!share) offerCopy(pdf);
    },

    /** Also where no new one can be made. */
    async openSavedReport(batchId: string): Promise<void> {
      await hearFirst();
      const saved = savedReportOf(requireBatch(batchId));
      if (!saved || !(await holdsContent(files, saved.uri))) {
        throw new Error('This PDF was saved on another phone, or is gone. Save a new one here.');
      }
      const row = findBatchRow(documents.latest(), batchId);
      const notice = row && chargeNotice(row, documents.latest());
      const since = `It tells the batch as it was on ${paperTime(saved.createdAt)}.`;
      const fileName = saved.uri.slice(saved.uri.lastIndexOf('/') + 1);
      offerCopy({ uri: saved.uri, fileName }, `\n\n${[since, notice].filter(Boolean).join('\n\n')}`);
    },

    async exportBatchSpreadsheet(batchId: string): Promise<void> {
      await hearFirst();
      const batch = requireBatch(batchId);
      const context = { ...contextOf(batch), exportedAt: nowIso() };
      const kept = await paper.keepFile({
        fileName: safeFileName(`TallowVane-${numberInFiles(batch)}-reloading-report.xlsx`),
        mediaType: XLSX_MIME,
        bytes: createReloadBatchXlsxBytes(batch, context),
      });
      recordFile(batchId, {
        kind: 'other',
        uri: kept.uri,
        createdAt: nowIso(),
        caption: 'Generated batch Excel report',
      });
      await shareOrTell(kept, 'Share Excel reloading report', 'Excel report saved');
    },

    async exportPhotoTable(draft: ReloadPhotoDraft, format: 'xlsx' | 'pdf'): Promise<void> {
      await hearFirst();
      const known = knownForRounds({ loadId: draft.loadId }, documents.latest());
      const rows = rowsForReloadPhotoDraft(draft).map((row) => {
        const grains = row.powderChargeGrains ?? 0;
        const above =
          aboveText(grains, known.published?.mostGrains) || (tooMuchText(grains, known) && CHECK_FIRST);
        return above ? { ...row, rowWarning: [above, row.rowWarning].filter(Boolean).join('. ') } : row;
      });
      const options = {
        ...setupNames(documents.latest(), draft.loadId),
        title: 'TallowVane photo-extracted reloading table',
        sourcePhotoTakenAt: draft.createdAt,
        exportedAt: nowIso(),
      };
      const place = { folder: files.cache, fileName: `TallowVane-reload-photo-table.${format}` };
      const kept = await (format === 'pdf'
        ? paper.keepPages({ ...place, ...A4_LANDSCAPE_POINTS, html: createReloadPhotoPdfHtml(rows, options) })
        : paper.keepFile({
            ...place,
            mediaType: XLSX_MIME,
            bytes: createReloadPhotoXlsxBytes(rows, options),
          }));
      await shareOrTell(kept, `Share reload-photo ${format.toUpperCase()} table`, 'Export ready');
    },
  };
}
