import { roundTo } from '../../shared/numbers';
import { preferStored } from '../../shared/prefer-stored';
import { firstSet, membersOf } from '../../shared/stored-values';
import { nowMs } from '../../shared/times';
import { MM_PER_INCH } from '../../shared/units';
import { readNumberOrNull, readText, readTextOrNull } from '../reading';
import {
  CANDIDATE_FIELDS,
  emptyReloadPhotoCandidate,
  normalizeReloadPhotoCandidate,
  type ReloadPhotoCandidate,
} from './candidate';

/** Each length as it was written, and the length in millimetres that follows from it. */
const LENGTHS = {
  sourceCoal: 'coalMm',
  sourceCbto: 'cbtoMm',
  sourceShoulderBump: 'shoulderBumpMm',
  sourceNeckTension: 'neckTensionMm',
  sourceCaseLength: 'caseLengthMm',
} as const;

type WrittenLength = keyof typeof LENGTHS;
type DerivedLength = (typeof LENGTHS)[WrittenLength];
type LengthUnit = 'mm' | 'in' | 'unknown';

const WRITTEN_LENGTHS = Object.keys(LENGTHS) as WrittenLength[];

/** One line of a photographed table. */
export type ReloadPhotoTableRow = ReloadPhotoCandidate &
  Record<WrittenLength, number | null> & {
    id: string;
    sourceLengthUnit: LengthUnit | null;
    rowWarning: string | null;
  };

export type ReloadPhotoColumn = Exclude<keyof ReloadPhotoTableRow, 'id'>;

/** The columns in the order in which they are edited and exported. */
export const RELOAD_PHOTO_TABLE_COLUMNS: readonly { key: ReloadPhotoColumn; header: string }[] = [
  { key: 'loadedAt', header: 'Date' },
  { key: 'lot', header: 'Lot / batch' },
  { key: 'rounds', header: 'Rounds' },
  { key: 'powderChargeGrains', header: 'Powder (gr)' },
  { key: 'sourceCoal', header: 'COAL (as written)' },
  { key: 'sourceCbto', header: 'CBTO (as written)' },
  { key: 'sourceShoulderBump', header: 'Shoulder bump (as written)' },
  { key: 'sourceNeckTension', header: 'Neck tension (as written)' },
  { key: 'sourceCaseLength', header: 'Case length (as written)' },
  { key: 'sourceLengthUnit', header: 'Written length unit' },
  { key: 'coalMm', header: 'COAL (mm)' },
  { key: 'cbtoMm', header: 'CBTO (mm)' },
  { key: 'shoulderBumpMm', header: 'Shoulder bump (mm)' },
  { key: 'neckTensionMm', header: 'Neck tension (mm)' },
  { key: 'caseLengthMm', header: 'Case length (mm)' },
  { key: 'annealCycle', header: 'Anneal cycle' },
  { key: 'notes', header: 'Notes' },
  { key: 'rowWarning', header: 'Review warning' },
];

export const RELOAD_PHOTO_DERIVED_LENGTH_FIELDS: ReadonlySet<ReloadPhotoColumn> = new Set<DerivedLength>(
  Object.values(LENGTHS),
);

/** What a column stands for in the batch: a written length for the one in millimetres, every other for itself. */
export const meantBy = (column: ReloadPhotoColumn): ReloadPhotoColumn =>
  (LENGTHS as Partial<Record<ReloadPhotoColumn, DerivedLength>>)[column] ?? column;

export const TEXT_COLUMNS: ReadonlySet<ReloadPhotoColumn> = new Set([
  'loadedAt',
  'lot',
  'notes',
  'rowWarning',
] as const);

const UNIT_WARNING = 'Length unit is not shown. Confirm mm or in before saving this row.';

const UNITS: Readonly<Record<string, LengthUnit>> = {
  mm: 'mm',
  millimetre: 'mm',
  millimetres: 'mm',
  millimeter: 'mm',
  millimeters: 'mm',
  in: 'in',
  inch: 'in',
  inches: 'in',
  '"': 'in',
};

function readLengthUnit(value: unknown): LengthUnit | null {
  const text = readText(value).toLowerCase();
  if (!text) return null;
  return Object.hasOwn(UNITS, text) ? UNITS[text]! : 'unknown';
}

const MM_PER_UNIT: Partial<Record<LengthUnit, number>> = { mm: 1, in: MM_PER_INCH };

const mmPerUnit = ({ sourceLengthUnit }: ReloadPhotoTableRow): number | undefined =>
  sourceLengthUnit ? MM_PER_UNIT[sourceLengthUnit] : undefined;

export function deriveReloadPhotoMetricLengths(row: ReloadPhotoTableRow): ReloadPhotoTableRow {
  const factor = mmPerUnit(row);
  const derived = WRITTEN_LENGTHS.map((written) => {
    const length = row[written];
    return [LENGTHS[written], factor && length !== null ? roundTo(length * factor, 6) : null];
  });
  return { ...row, ...Object.fromEntries(derived) };
}

const hasWrittenLengths = (row: ReloadPhotoTableRow): boolean =>
  WRITTEN_LENGTHS.some((written) => row[written] !== null);

/** Whether lengths were written without a unit that the app knows: nobody can tell what they mean. */
export const reloadPhotoRowRequiresUnitConfirmation = (row: ReloadPhotoTableRow): boolean =>
  hasWrittenLengths(row) && mmPerUnit(row) === undefined;

/** The row with its lengths in millimetres, and the unit warning exactly when it applies. */
function withLengthsRead(row: ReloadPhotoTableRow): ReloadPhotoTableRow {
  const ownWarning = readText(row.rowWarning).split(UNIT_WARNING).join('').trim();
  const warnings = [ownWarning, reloadPhotoRowRequiresUnitConfirmation(row) ? UNIT_WARNING : ''];
  return {
    ...deriveReloadPhotoMetricLengths(row),
    rowWarning: warnings.filter(Boolean).join(' ') || null,
  };
}

const rowId = (part: number): string =>
  `reload-photo-row-${part.toString(36)}-${Math.random().toString(36).slice(2, 8)}`;

/** The rows that any value gives; sound ones come back as the same objects, and those without a value are dropped. */
export function normalizeReloadPhotoTableRows(value: unknown): ReloadPhotoTableRow[] {
  if (!Array.isArray(value)) return [];
  const rows = value.map((entry, position) => normalRow(membersOf(entry), position));
  return preferStored(
    value,
    rows.filter((row) => !isRowEmpty(row)),
  );
}

function normalRow(stored: Readonly<Record<string, unknown>>, position: number): ReloadPhotoTableRow {
  const candidate = normalizeReloadPhotoCandidate(stored);
  const unit = readLengthUnit(firstSet(stored.sourceLengthUnit, stored.lengthUnit, stored.unit));
  const written = lengthsFrom((name) => readNumberOrNull(stored[name]));
  const row: ReloadPhotoTableRow = {
    id: readText(stored.id) || rowId(position),
    ...candidate,
    ...written,
    sourceLengthUnit: unit,
    rowWarning: readTextOrNull(stored.rowWarning),
  };
  // Lengths that came without a written form were read from the form as well.
  const read = hasWrittenLengths(row) ? row : { ...row, ...lengthsFrom((name) => candidate[LENGTHS[name]]) };
  const hasLengths = hasWrittenLengths(read);
  return preferStored(
    stored,
    withLengthsRead({ ...read, sourceLengthUnit: unit ?? (hasLengths ? 'unknown' : null) }),
  );
}

const lengthsFrom = (lengthOf: (written: WrittenLength) => number | null) =>
  Object.fromEntries(WRITTEN_LENGTHS.map((written) => [written, lengthOf(written)])) as Record<
    WrittenLength,
    number | null
  >;

const isRowEmpty = (row: ReloadPhotoTableRow): boolean =>
  [...CANDIDATE_FIELDS, ...WRITTEN_LENGTHS].every((name) => row[name] === null);

/** The row for values that came without a table; their lengths are in millimetres. */
export function rowOfCandidate(candidate: ReloadPhotoCandidate): ReloadPhotoTableRow {
  const row = normalRow({ ...candidate, sourceLengthUnit: 'mm' }, 0);
  return hasWrittenLengths(row) ? row : { ...row, sourceLengthUnit: null };
}

export const primaryReloadPhotoCandidate = (
  rows: readonly ReloadPhotoTableRow[],
): ReloadPhotoCandidate | null => (rows[0] ? normalizeReloadPhotoCandidate(rows[0]) : null);

/** A copy of the last row: most lines of a table repeat the one above. */
export function appendReloadPhotoTableRow(rows: readonly ReloadPhotoTableRow[]): ReloadPhotoTableRow[] {
  const last = rows.at(-1) ?? rowOfCandidate(emptyReloadPhotoCandidate());
  return [...rows, { ...last, id: rowId(nowMs()) }];
}

export const removeReloadPhotoTableRow = (
  rows: readonly ReloadPhotoTableRow[],
  id: string,
): ReloadPhotoTableRow[] => rows.filter((row) => row.id !== id);

/** What a typed text means in a column. */
export function readReloadPhotoCell(column: ReloadPhotoColumn, typed: string): string | number | null {
  if (column === 'sourceLengthUnit') return readLengthUnit(typed);
  return TEXT_COLUMNS.has(column) ? readTextOrNull(typed) : readNumberOrNull(typed);
}

export function updateReloadPhotoTableCell(
  rows: readonly ReloadPhotoTableRow[],
  id: string,
  column: ReloadPhotoColumn,
  typed: string,
): ReloadPhotoTableRow[] {
  const isLength = column === 'sourceLengthUnit' || column in LENGTHS;
  return rows.map((row) => {
    if (row.id !== id) return row;
    const edited = { ...row, [column]: readReloadPhotoCell(column, typed) };
    return isLength ? withLengthsRead(edited) : edited;
  });
}
