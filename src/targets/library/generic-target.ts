/*
 * Checks a request for a printable page of generic targets and turns it into a frozen document.
 * The count of targets and the file name are both worked out from that document, not from the raw
 * input, so a refused request throws before either exists. The upper limit of the size comes from
 * the layout, since it depends on the paper and on how many targets share a page.
 */
import type { TargetPaperSize } from '../page-specs';
import { type GenericTargetDesignId, genericTargetDesign } from './designs';
import { type GenericTargetNumberUp, genericTargetLayout } from './layout';

/** The printed sizes on offer: the side of the square that holds the artwork. */
export const GENERIC_TARGET_PHYSICAL_SIZES_MM: readonly number[] = Object.freeze([
  20, 25, 30, 40, 50, 60, 75, 100, 125,
]);
export const GENERIC_TARGET_PAGE_COPY_LIMIT = 50;
const SMALLEST_SIZE_MM = 10;

export interface GenericTargetInput {
  readonly designId: GenericTargetDesignId;
  readonly paperSize: TargetPaperSize;
  readonly numberUp: GenericTargetNumberUp;
  readonly physicalSizeMm: number;
  readonly pageCopies: number;
}

/** Pages for practice that are tied to nobody and nothing. */
export interface GenericTargetDocument extends GenericTargetInput {
  readonly schemaVersion: 1;
  readonly purpose: 'generic_unlinked';
}

export const isPageCopies = (copies: number): boolean =>
  Number.isInteger(copies) && copies >= 1 && copies <= GENERIC_TARGET_PAGE_COPY_LIMIT;

export function createGenericTargetDocument(input: GenericTargetInput): GenericTargetDocument {
  const { designId, paperSize, numberUp, physicalSizeMm, pageCopies } = input;
  genericTargetDesign(designId);
  const { maximumPhysicalSizeMm: maximum } = genericTargetLayout(paperSize, numberUp);
  // Any finite size within the range passes, also one that isn't on offer above, such as 33.5. NaN
  // needs the first test: it is neither below nor above a bound, so the other two would let it
  // through. On A4 with 6 to a page the range ends at 54, so 60 throws.
  if (!Number.isFinite(physicalSizeMm) || physicalSizeMm < SMALLEST_SIZE_MM || physicalSizeMm > maximum) {
    throw new Error(
      `Physical target size must be from ${SMALLEST_SIZE_MM} to ${maximum} mm for ${numberUp}-up ${paperSize.toUpperCase()}.`,
    );
  }
  if (!isPageCopies(pageCopies)) {
    throw new Error(`Page copies must be a whole number from 1 to ${GENERIC_TARGET_PAGE_COPY_LIMIT}.`);
  }
  // The fields are named one by one, so whatever else the input carries is left out.
  return Object.freeze({
    schemaVersion: 1,
    purpose: 'generic_unlinked',
    designId,
    paperSize,
    numberUp,
    physicalSizeMm,
    pageCopies,
  });
}

export function genericTargetPhysicalTargetCount(input: GenericTargetInput): number {
  const { numberUp, pageCopies } = createGenericTargetDocument(input);
  return numberUp * pageCopies;
}

/** The copies aren't part of it: the newest file takes the place of the last one. */
export function genericTargetPdfFileName(input: GenericTargetInput): string {
  const { designId, physicalSizeMm, numberUp, paperSize } = createGenericTargetDocument(input);
  return `tallowvane-generic-target-${designId}-${physicalSizeMm}mm-${numberUp}up-${paperSize}.pdf`;
}
