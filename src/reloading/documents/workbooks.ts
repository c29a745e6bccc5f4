/*
 * Makes spreadsheet files of a reload batch or of the table of a photo, as bytes or as base64
 * text. The sheets of a batch come ready from batchSheets, while those of a photo are put together
 * here from its column list. The base64 functions take the same arguments as the byte functions
 * and just encode their result.
 */
import { workbookBytes } from '../../paper/workbook/workbook';
import { toBase64 } from '../../shared/base64';
import { nowIso } from '../../shared/times';
import type { ReloadRecordBatch } from '../batch/batch-types';
import { RELOAD_PHOTO_TABLE_COLUMNS, type ReloadPhotoTableRow } from '../photo/table-rows';
import { batchSheets, exportTime, type ReloadBatchXlsxContext } from './batch-sheets';
import type { ReloadPhotoExportOptions } from './photo-table';

/**
 * Time and sheets are both derived from the same batch and context, so a caller has to pass the
 * context once for both.
 */
export const createReloadBatchXlsxBytes = (
  batch: ReloadRecordBatch,
  context: ReloadBatchXlsxContext = {},
): Uint8Array =>
  workbookBytes({
    title: `TallowVane reloading batch ${batch.displayNumber}`,
    createdAt: exportTime(batch, context),
    sheets: batchSheets(batch, context),
  });

/**
 * Headings and values run over the same column list, so their order can't drift apart. The loading
 * time is wrapped as { time } to set it apart from plain cell values. An empty title or export
 * time falls back like an absent one, because of the ||.
 */
export const createReloadPhotoXlsxBytes = (
  rows: readonly ReloadPhotoTableRow[],
  { title, exportedAt }: ReloadPhotoExportOptions = {},
): Uint8Array =>
  workbookBytes({
    title: title || 'TallowVane reload photo table',
    createdAt: exportedAt || nowIso(),
    sheets: [
      {
        name: 'Reload photo table',
        rows: [
          RELOAD_PHOTO_TABLE_COLUMNS.map(({ header }) => header),
          ...rows.map((row) =>
            RELOAD_PHOTO_TABLE_COLUMNS.map(({ key }) =>
              key === 'loadedAt' ? { time: row.loadedAt } : row[key],
            ),
          ),
        ],
      },
    ],
  });

/**
 * Being async, it turns an error from building the workbook into a rejected promise instead of
 * throwing at the call.
 */
export const createReloadBatchXlsxBase64 = async (
  ...workbook: Parameters<typeof createReloadBatchXlsxBytes>
): Promise<string> => toBase64(createReloadBatchXlsxBytes(...workbook));

export const createReloadPhotoXlsxBase64 = async (
  ...workbook: Parameters<typeof createReloadPhotoXlsxBytes>
): Promise<string> => toBase64(createReloadPhotoXlsxBytes(...workbook));
