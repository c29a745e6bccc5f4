/*
 * Translates a server's reply into the changes that a draft takes over: a table, a worksheet, or a
 * form that couldn't be matched. All three end in "review", so somebody looks at the values before
 * they are saved. `isFormUnmatched` later recognizes the third kind by its warning alone.
 */
import type { LocalData } from '../../document/local-data';
import { compactTemplatePayload } from '../../paper/qr/worksheet-payload';
import { isRecord, listOf, type Stored, textOf } from '../../shared/stored-values';
import { findActiveBatch } from '../batch/stored-batches';
import { readReplyConfidence, readTextOrNull } from '../reading';
import { isSameReloadWorksheet, type ReloadWorksheetTemplate } from '../worksheet/template';
import { readCandidateConfidence } from './candidate';
import { RELOAD_PHOTO_SCHEMA_VERSION, type ReloadPhotoDraft } from './draft';
import { findPhotoDraft } from './stored-drafts';
import { normalizeReloadPhotoTableRows, primaryReloadPhotoCandidate } from './table-rows';
import {
  normalizeReloadWorksheetPhotoExtraction,
  RELOAD_WORKSHEET_PHOTO_SCHEMA_VERSION,
} from './worksheet-reading';

/** What the reading of a photo leaves in its draft. */
export type PhotoOutcome = Partial<ReloadPhotoDraft>;

/** Begins the warnings of a draft whose form must be chosen by hand. */
export const UNMATCHED_FORM = 'TEMPLATE QR UNREADABLE OR UNMATCHED';

/**
 * Compares only the beginning, so a warning with more text after the marker counts as well.
 */
export const isFormUnmatched = ({ warnings }: Pick<ReloadPhotoDraft, 'warnings'>): boolean =>
  warnings.some((warning) => warning.startsWith(UNMATCHED_FORM));

/** What the server read from the form's code. */
export const observedCode = ({ worksheet, observedTemplateHash }: Stored): unknown =>
  isRecord(worksheet) ? worksheet.observedTemplateHash : observedTemplateHash;

const unresolvedText = (reply: Stored): string | null => readTextOrNull(reply.unresolvedText);

/**
 * `worksheetExtraction` is set to null outright, so a reading from an earlier attempt doesn't
 * remain beside the request to choose a form. No template or target batch is named, as neither is
 * settled.
 */
export const unmatchedOutcome = (reply: Stored): PhotoOutcome => ({
  schemaVersion: RELOAD_WORKSHEET_PHOTO_SCHEMA_VERSION,
  status: 'review',
  worksheetExtraction: null,
  warnings: [
    UNMATCHED_FORM,
    'TallowVane could not match the printed QR to a stored form revision. Choose one compact fallback below.',
  ],
  unresolvedText: unresolvedText(reply),
});

export function worksheetOutcome(
  document: LocalData,
  draftId: string,
  template: ReloadWorksheetTemplate,
  reply: Stored,
): PhotoOutcome {
  // The target comes from the draft as stored now, not as it was when the request began.
  const target = findActiveBatch(document, findPhotoDraft(document, draftId)?.targetBatchId ?? null);
  // Values of one form don't fit a batch kept on another. If the batch uses form A and the photo
  // shows form B, the target becomes null, both in the draft and in its extraction.
  const batchId = target && isSameReloadWorksheet(target.template, template) ? target.id : null;
  const reference = compactTemplatePayload(template.id, template.revision);
  const extraction = normalizeReloadWorksheetPhotoExtraction(reply, template, batchId, reference);
  return {
    schemaVersion: RELOAD_WORKSHEET_PHOTO_SCHEMA_VERSION,
    status: 'review',
    serverMediaId: null,
    extractionJobId: null,
    worksheetTemplate: template,
    targetBatchId: batchId,
    worksheetExtraction: extraction,
    warnings: extraction.warnings,
    unresolvedText: unresolvedText(reply),
  };
}

/**
 * A list of rows wins, even an empty one. Without a list, a lone `candidate` is treated as a table
 * of one row, and a reply with neither gives no rows.
 */
export function tableOutcome(reply: Stored): PhotoOutcome {
  const found = Array.isArray(reply.rows) ? reply.rows : [reply.candidate].filter(Boolean);
  const rows = normalizeReloadPhotoTableRows(found);
  // `candidate` is derived from the normalized rows and not copied from the reply, so the two
  // agree.
  return {
    schemaVersion: RELOAD_PHOTO_SCHEMA_VERSION,
    status: 'review',
    serverMediaId: readTextOrNull(reply.serverMediaId),
    extractionJobId: readTextOrNull(reply.extractionJobId),
    candidate: primaryReloadPhotoCandidate(rows),
    rows,
    confidenceByField: readCandidateConfidence(reply.confidenceByField, readReplyConfidence),
    warnings: listOf(reply.warnings).map(textOf),
    unresolvedText: unresolvedText(reply),
  };
}
