import type { LocalData } from '../../document/local-data';
import type { ReloadArtifactReference, ReloadRecordBatch } from '../batch/batch-types';
import type { CellPlace } from '../editor/inputs';
import { findPhotoDraft } from './stored-drafts';

export const photosOf = ({ artifactRefs }: ReloadRecordBatch): readonly ReloadArtifactReference[] =>
  artifactRefs.filter(({ kind }) => kind === 'photo');

/** Which photo shows a page: the last one of the sheet with its number, else the one taken in its turn. */
export function photoOfPage(document: LocalData, batch: ReloadRecordBatch, pageIndex: number): number {
  const photos = photosOf(batch);
  const sheetNumber = batch.pages[pageIndex - 1]?.handwrittenPageNumber;
  const ofSheet = photos.findLastIndex(({ id }) => {
    const reading = findPhotoDraft(document, id)?.worksheetExtraction;
    return reading?.handwrittenPageNumber && reading.handwrittenPageNumber === sheetNumber;
  });
  if (ofSheet >= 0) return ofSheet;
  return photos.length === batch.pages.length ? pageIndex - 1 : photos.length - 1;
}

export interface Size {
  width: number;
  height: number;
}

export interface Point {
  x: number;
  y: number;
}

const PAGE = { widthMm: 297, heightMm: 210 };
/** How much of a photo its sheet usually takes. */
const SHARE = 0.88;

/** Where the tables of the printed forms have their columns and lines. */
const MARGIN_MM = 8;
const ROUND_COLUMN_MM = 16;
const FIRST_ROUND_MM = 57.5;
const ROUND_MM = 8.7;
const BATCH_VALUES_MM = 84;

/** About where a value stands on the photo of its sheet: near enough to bring it into view. */
export function spotOnPhoto(
  photo: Size,
  { template }: ReloadRecordBatch,
  place: CellPlace,
  fieldKey: string,
): Point {
  const { fields } = template;
  const column = fields.findIndex(({ key }) => key === fieldKey) + 0.5;
  const left = MARGIN_MM + (place ? ROUND_COLUMN_MM : 0);
  const xMm = left + ((PAGE.widthMm - MARGIN_MM - left) * column) / fields.length;
  const yMm = place ? FIRST_ROUND_MM + place.rowIndex * ROUND_MM : BATCH_VALUES_MM;
  const scale = SHARE * Math.min(photo.width / PAGE.widthMm, photo.height / PAGE.heightMm);
  return {
    x: photo.width / 2 + (xMm - PAGE.widthMm / 2) * scale,
    y: photo.height / 2 + (yMm - PAGE.heightMm / 2) * scale,
  };
}
