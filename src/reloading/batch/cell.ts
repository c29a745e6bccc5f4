import { readNumber } from '../../shared/numbers';
import { membersOf, type Stored, textOf } from '../../shared/stored-values';
import { readConfidence, readText, readTextOrNull, readTexts } from '../reading';
import { reloadFieldKey } from '../worksheet/fields';

const REVIEWS = ['unreviewed', 'manual', 'approved', 'corrected', 'rejected', 'not_required'] as const;

/** How far a value can be trusted: what was read from a photo counts once somebody has looked at it. */
export type ReloadReview = (typeof REVIEWS)[number];

const COUNTED: readonly ReloadReview[] = ['manual', 'approved', 'corrected', 'not_required'];

export type ReloadValue = string | number | boolean | null;

/** One value of a batch or of a round. */
export interface ReloadCell {
  fieldKey: string;
  /** As it was written on the form or typed. */
  raw: string | null;
  /** The value that it stands for. */
  proposed: ReloadValue;
  /** Of the reading, from 0 to 1; null for what was typed. */
  confidence: number | null;
  review: ReloadReview;
  warnings: readonly string[];
}

export type ReloadCellPatch = Partial<Omit<ReloadCell, 'fieldKey'>>;

export const isCounted = ({ review }: Pick<ReloadCell, 'review'>): boolean => COUNTED.includes(review);

/** Whether a value says anything. */
export function isValueGiven(value: ReloadValue): boolean {
  return value !== null && value !== '' && (typeof value !== 'number' || Number.isFinite(value));
}

/** Whether anything stands there, read or typed. */
export const isFilled = ({ raw, proposed }: ReloadCell): boolean => raw !== null || isValueGiven(proposed);

/** Whether a reader found anything there, if only a smudge. */
export const isRead = (cell: ReloadCell): boolean => isFilled(cell) || cell.warnings.length > 0;

/** How far somebody has looked at a value; nothing where there is none. */
export const toldReview = (cell: ReloadCell | undefined): ReloadReview | undefined =>
  cell && isRead(cell) ? cell.review : undefined;

/** How finely a number was written: "41.50" was weighed more finely than "41.5". Null where the text says something else. */
export const writtenDecimals = ({ raw, proposed }: ReloadCell): number | null =>
  typeof proposed === 'number' && readNumber(raw ?? '') === proposed
    ? (/[.,](\d+)$/.exec(raw!.trim())?.[1]?.length ?? 0)
    : null;

/** What a value says to its reader, however it was written: "42,3" and "42.30" are one charge. */
export function toldValue({ raw, proposed, review }: ReloadCell): string {
  const value = isValueGiven(proposed) ? textOf(proposed) : textOf(raw);
  return value === '' || isCounted({ review }) ? value : `${value} (${review})`;
}

/** Below this a reading is marked as doubtful. */
const LOW_CONFIDENCE = 0.8;

export const isLowConfidence = ({ confidence }: Pick<ReloadCell, 'confidence'>): boolean =>
  confidence !== null && confidence < LOW_CONFIDENCE;

export const emptyReloadCell = (fieldKey: string): ReloadCell => ({
  fieldKey,
  raw: null,
  proposed: null,
  confidence: null,
  review: 'unreviewed',
  warnings: [],
});

const readValue = (value: unknown): ReloadValue =>
  typeof value === 'string' || typeof value === 'number' || typeof value === 'boolean' ? value : null;

const readReview = (value: unknown, otherwise: ReloadReview): ReloadReview =>
  REVIEWS.find((review) => review === value) ?? otherwise;

export function patchReloadCell(cell: ReloadCell, patch: ReloadCellPatch): ReloadCell {
  const { raw, proposed, confidence, review, warnings } = patch;
  return {
    fieldKey: cell.fieldKey,
    raw: raw === undefined ? cell.raw : readTextOrNull(raw),
    proposed: proposed === undefined ? cell.proposed : readValue(proposed),
    confidence: confidence === undefined ? cell.confidence : readConfidence(confidence),
    review: readReview(review, cell.review),
    warnings: warnings === undefined ? cell.warnings : readTexts(warnings),
  };
}

/** The sound cell that any value gives. */
export function normalizeReloadCell(value: unknown, fallbackKey: string): ReloadCell {
  const stored = membersOf(value);
  return {
    fieldKey: reloadFieldKey(readText(stored.fieldKey) || fallbackKey),
    raw: readTextOrNull(stored.raw),
    proposed: readValue(stored.proposed),
    confidence: readConfidence(stored.confidence),
    review: readReview(stored.review, 'unreviewed'),
    warnings: readTexts(stored.warnings),
  };
}

/** Whether a stored cell can stay as it is. Looking is much quicker than building: a record holds many thousands. */
export function isSoundCell({ raw, proposed, confidence, review, warnings }: Stored): boolean {
  return (
    (raw === null || (typeof raw === 'string' && raw !== '' && raw.trim() === raw)) &&
    (proposed === null || readValue(proposed) === proposed) &&
    (confidence === null || (typeof confidence === 'number' && confidence >= 0 && confidence <= 1)) &&
    (REVIEWS as readonly unknown[]).includes(review) &&
    Array.isArray(warnings) &&
    warnings.every((warning) => warning !== '' && readText(warning) === warning)
  );
}
