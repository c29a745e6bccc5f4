/*
 * Turns loosely named values, from storage or from a server's reply, into a candidate with a fixed
 * set of fields, where null stands for a value that isn't there. One table, `READINGS`, settles
 * the fields, their readers and their accepted names, and the normalizing, the confidences and the
 * test for emptiness all walk through it.
 */
import { firstSet, membersOf } from '../../shared/stored-values';
import { readConfidence, readNumberOrNull, readTextOrNull } from '../reading';

/** One set of a batch's values as a photographed table gives them. */
export interface ReloadPhotoCandidate {
  loadedAt: string | null;
  lot: string | null;
  rounds: number | null;
  powderChargeGrains: number | null;
  coalMm: number | null;
  cbtoMm: number | null;
  shoulderBumpMm: number | null;
  neckTensionMm: number | null;
  caseLengthMm: number | null;
  annealCycle: number | null;
  notes: string | null;
}

export type CandidateField = keyof ReloadPhotoCandidate;
/**
 * One confidence for each candidate field, null where none could be read.
 */
export type ReloadPhotoConfidence = Readonly<Record<CandidateField, number | null>>;

/**
 * The reader comes first and at least its field's own name should follow, since a value is looked
 * up under the listed names only.
 */
type Reading = [read: (value: unknown) => string | number | null, ...names: string[]];

/** How each value is read, and the names under which it may come; the first that is there counts. */
const READINGS: Readonly<Record<CandidateField, Reading>> = {
  loadedAt: [readTextOrNull, 'loadedAt', 'date', 'loadedOn'],
  lot: [readTextOrNull, 'lot', 'batch', 'batchName'],
  rounds: [readNumberOrNull, 'rounds', 'quantity'],
  powderChargeGrains: [readNumberOrNull, 'powderChargeGrains', 'charge', 'chargeGrains'],
  coalMm: [readNumberOrNull, 'coalMm', 'coal'],
  cbtoMm: [readNumberOrNull, 'cbtoMm', 'cbto'],
  shoulderBumpMm: [readNumberOrNull, 'shoulderBumpMm', 'bump'],
  neckTensionMm: [readNumberOrNull, 'neckTensionMm', 'tension'],
  caseLengthMm: [readNumberOrNull, 'caseLengthMm', 'caseLength'],
  annealCycle: [readNumberOrNull, 'annealCycle', 'anneal'],
  notes: [readTextOrNull, 'notes', 'measurements', 'comment'],
};

/**
 * Follows the order of `READINGS`; a field added there is normalized and checked for emptiness
 * without further changes.
 */
export const CANDIDATE_FIELDS = Object.keys(READINGS) as CandidateField[];

/**
 * The cast is needed because `Object.fromEntries` forgets which keys it was given; walking
 * `CANDIDATE_FIELDS` makes sure that none is absent.
 */
const forEachField = <Value>(read: (field: CandidateField) => Value): Record<CandidateField, Value> =>
  Object.fromEntries(CANDIDATE_FIELDS.map((field) => [field, read(field)])) as Record<CandidateField, Value>;

/**
 * For `{ batch: 'A' }`, `lot` is missing, so "A" under `batch` goes to the text reader and becomes
 * the lot. Members under unlisted names are dropped.
 */
export function normalizeReloadPhotoCandidate(value: unknown): ReloadPhotoCandidate {
  const stored = membersOf(value);
  return forEachField((field) => {
    const [read, ...names] = READINGS[field];
    return read(firstSet(...names.map((name) => stored[name])));
  }) as unknown as ReloadPhotoCandidate;
}

export const emptyReloadPhotoCandidate = (): ReloadPhotoCandidate => normalizeReloadPhotoCandidate(null);

/**
 * Confidences are looked up under the field's own name alone, without the other names that values
 * may have. A server's reply passes its own `read`, stored drafts use the default.
 */
export function readCandidateConfidence(value: unknown, read = readConfidence): ReloadPhotoConfidence {
  const stored = membersOf(value);
  return forEachField((field) => read(stored[field]));
}

export const emptyReloadConfidence = (): ReloadPhotoConfidence => readCandidateConfidence(null);

/**
 * Only null counts as empty: a bump of 0 is a value.
 */
export const isCandidateEmpty = (candidate: ReloadPhotoCandidate): boolean =>
  CANDIDATE_FIELDS.every((field) => candidate[field] === null);
