import type { DocumentStore } from '../document/document-store';
import type { LocalData } from '../document/local-data';
import type { Paper } from '../paper/paper';
import { placeWhole } from '../paper/place-whole';
import type { RetainedTargetPdf } from '../paper/retained-pdf';
import { XLSX_MIME } from '../paper/workbook/workbook';
import type { Dialogs } from '../platform/dialogs';
import type { Files } from '../platform/files';
import type { Sharing } from '../platform/sharing';
import { activeLoad, activeRifle } from '../records/active-pair';
import { errorText } from '../shared/error-text';
import { makeId } from '../shared/ids';
import { nowIso } from '../shared/times';
import type { ReloadArtifactReference, ReloadRecordBatch } from './batch/batch-types';
import { findRecordBatch, recordBatchArtifact } from './batch/stored-batches';
import { photoTablePages, reportPages, worksheetPages } from './documents/pages-to-print';
import { createReloadBatchXlsxBytes, createReloadPhotoXlsxBytes } from './documents/workbooks';
import { type ReloadPhotoDraft, rowsForReloadPhotoDraft } from './photo/draft';
import type { WorksheetBuilderResult } from './worksheet/builder';
import { resolveReloadWorksheetRevision } from './worksheet/revisions';
import { currentWorksheet, knownWorksheets, withCurrentWorksheet } from './worksheet/settings';

export interface ExportPorts {
  documents: Pick<DocumentStore, 'latest' | 'update' | 'commit'>;
  paper: Pick<
    Paper,
    'createRetainedFixedTargetPdf' | 'openRetainedTargetPrintDialog' | 'shareRetainedTargetPdf'
  >;
  files: Files;
  sharing: Sharing;
  dialogs: Dialogs;
}

/** What reports and tables say of the setup in use. */
function setupNames(document: LocalData) {
  const load = activeLoad(document);
  return { rifleName: activeRifle(document)?.name, loadName: load?.name, cartridgeName: load?.cartridge };
}

/** How forms, reports and tables leave the app. Each fails with the sentence that the user is to read. */
export function createReloadingExports({ documents, paper, files, sharing, dialogs }: ExportPorts) {
  function requireBatch(batchId: string): ReloadRecordBatch {
    const batch = findRecordBatch(documents.latest(), batchId);
    if (!batch) throw new Error('This batch is no longer in your record.');
    return batch;
  }

  const recordFile = (batchId: string, artifact: Omit<ReloadArtifactReference, 'id'>) =>
    recordBatchArtifact(documents, batchId, { id: makeId('reload-report'), ...artifact });

  const writeWhole = (uri: string, bytes: Uint8Array): Promise<void> =>
    placeWhole(files, uri, (beside) => files.writeBytes(beside, bytes));

  async function shareOrTell(uri: string, mediaType: string, dialogTitle: string, savedTitle: string) {
    if (await sharing.available()) await sharing.file(uri, { mediaType, dialogTitle });
    else dialogs.show({ title: savedTitle, message: uri });
  }

  function offerCopy(pdf: RetainedTargetPdf): void {
    const share = () =>
      paper.shareRetainedTargetPdf(pdf, 'Save or share TallowVane PDF').catch((error) =>
        dialogs.show({
          title: 'PDF sharing unavailable',
          message: errorText(error, 'The PDF remains saved in TallowVane.'),
        }),
      );
    dialogs.show({
      title: 'PDF saved in TallowVane',
      message: `${pdf.fileName}\nUse SHARE / SAVE A COPY to send it to Files, Downloads or a PDF viewer.`,
      buttons: [
        { label: 'CLOSE', look: 'cancel' },
        { label: 'SHARE / SAVE A COPY', onPress: () => void share() },
      ],
    });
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
      const pages = worksheetPages(revision, { copies });
      documents.update((current) => withCurrentWorksheet(current, revision));
      const pdf = await paper.createRetainedFixedTargetPdf(pages);
      if (share) await paper.shareRetainedTargetPdf(pdf, 'Share reloading worksheet PDF');
      else await paper.openRetainedTargetPrintDialog(pdf);
    },

    async exportBatchReport(batchId: string, share: boolean): Promise<void> {
      const generatedAt = nowIso();
      const context = { ...setupNames(documents.latest()), generatedAt };
      const pdf = await paper.createRetainedFixedTargetPdf(reportPages(requireBatch(batchId), context));
      if (share) await paper.shareRetainedTargetPdf(pdf, 'Share reloading batch report');
      recordFile(batchId, {
        kind: 'pdf',
        uri: pdf.uri,
        createdAt: generatedAt,
        caption: 'Generated batch report PDF',
      });
      if (!share) offerCopy(pdf);
    },

    async exportBatchSpreadsheet(batchId: string): Promise<void> {
      const batch = requireBatch(batchId);
      const context = { ...setupNames(documents.latest()), exportedAt: nowIso() };
      const uri = `${files.documents}TallowVane-${batch.displayNumber}-reloading-report.xlsx`;
      await writeWhole(uri, createReloadBatchXlsxBytes(batch, context));
      recordFile(batchId, {
        kind: 'other',
        uri,
        createdAt: nowIso(),
        caption: 'Generated batch Excel report',
      });
      await shareOrTell(uri, XLSX_MIME, 'Share Excel reloading report', 'Excel report saved');
    },

    async exportPhotoTable(draft: ReloadPhotoDraft, format: 'xlsx' | 'pdf'): Promise<void> {
      const rows = rowsForReloadPhotoDraft(draft);
      const options = {
        ...setupNames(documents.latest()),
        title: 'TallowVane photo-extracted reloading table',
        sourcePhotoTakenAt: draft.createdAt,
        exportedAt: nowIso(),
      };
      const dialogTitle = `Share reload-photo ${format.toUpperCase()} table`;
      if (format === 'pdf') {
        const { uri } = await paper.createRetainedFixedTargetPdf(photoTablePages(rows, options));
        await shareOrTell(uri, 'application/pdf', dialogTitle, 'Export ready');
        return;
      }
      const uri = `${files.cache}TallowVane-reload-photo-table.xlsx`;
      await writeWhole(uri, createReloadPhotoXlsxBytes(rows, options));
      await shareOrTell(uri, XLSX_MIME, dialogTitle, 'Export ready');
    },
  };
}
