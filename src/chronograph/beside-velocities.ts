import { isSold } from '../records/charges/names/made-powders';
import { namesNothing } from '../records/charges/names/which-powder';
import { cellWithUnit, isPowderHead, numberNamed } from '../records/charges/numbers/charge-names';
import { weightsIn } from '../records/charges/numbers/weights-in-words';
import { namedVelocityUnit, type VelocityUnit } from './export-units';

// What a table of any chronograph says beside its velocities, in columns of their own.

const plain = (text: string): string =>
  text
    .toLowerCase()
    .replace(/[^a-z]+/g, ' ')
    .trim();

const NOT_COUNTED = /^(?:ignored?|excluded?|rejected?|left out|skip(?:ped)?)$/;
const YES = /^(?:yes|y|true|1|x|ja|oui|✓|✔)$/i;
const UNIT = /^(?:(?:velocity|speed) )?units?$/;

/** "Remarks", "Bemerkung", "Notiz", "Opmerking" */
const NOTES =
  /not(?:e|iz|at?\b)|comment|kommentar|remar[kq]|(?:be|op|an)merk|bem rk|merknad|observa|osservaz/;

/** Such columns may say how much powder a round has, whatever else they say: "Kruit", "Grains". */
const isAboutPowder = (header: string): boolean =>
  (numberNamed(header) ?? (/\b(?:grains?|gr)\b/i.test(header) && 'charge')) === 'charge';

/** A bullet weighs more, and may stand in the same cell. */
const MOST_GRAINS = 100;

const tellsOfPowder = (cell: string): boolean =>
  isSold(cell) || weightsIn(cell).some(({ grains }) => grains > 0 && grains < MOST_GRAINS);

/** No list has the names of all powders: what stands in a column of theirs is one. */
const isPowderName = (cell: string): boolean => /\p{L}{2}/u.test(cell) && !namesNothing(cell);

/** No "x", and no mere unit. */
const isTold = (cell: string): boolean => !YES.test(cell) && namedVelocityUnit(cell) === null;
const WORDS = /\p{L}{3}/u;

/** What stands in a column that nobody here knows. */
export interface Remark {
  at: number;
  told: string;
  /** Of each shot, it may be one more thing that a chronograph has measured. */
  isNumber: boolean;
}

/**
 * Reads the lines below these headers: whether somebody has said that a shot doesn't count, in which unit its velocity is, and what else they have
 * written of it. `pointAt`: the column that names its test point, which may be a charge.
 */
export function besideVelocities(header: readonly string[], pointAt = -1) {
  const names = header.map(plain);
  const notCountedAt = names.findIndex((name) => NOT_COUNTED.test(name));
  const notesAt = names.findIndex((name) => NOTES.test(name));
  const powderColumns = header.flatMap((name, at) =>
    at !== pointAt && at !== notesAt && isAboutPowder(name) ? at : [],
  );
  // Some chronographs name no column but those with numbers.
  const mayNameUnit = (column: number) => !names[column] || UNIT.test(names[column]);
  const cellAt = (cells: readonly string[], column: number) => cells[column]?.trim() ?? '';
  const isNameAt = (cells: readonly string[], at: number): boolean =>
    isPowderHead(header[at]!) && isPowderName(cellAt(cells, at));
  const powderAt = (cells: readonly string[], at: number): string => {
    const told = powderColumns.includes(at) ? cellWithUnit(header[at]!, cellAt(cells, at)) : '';
    return tellsOfPowder(told) || isNameAt(cells, at) ? told : '';
  };
  return {
    isLeftOut: (cells: readonly string[]): boolean => YES.test(cellAt(cells, notCountedAt)),
    unitOf: (cells: readonly string[]): VelocityUnit | null =>
      cells.map((cell, column) => (mayNameUnit(column) ? namedVelocityUnit(cell) : null)).find(Boolean) ??
      null,
    notesAt,
    /** "N150", where a column names it. */
    powderNamed: (cells: readonly string[]): string =>
      cellAt(cells, powderColumns.find((at) => isNameAt(cells, at)) ?? -1),
    /** "43.0 gr N150", or nothing. */
    powderOf: (cells: readonly string[]): string =>
      powderColumns.flatMap((at) => powderAt(cells, at) || []).join(' '),
    /** Whether all that may stand in this column is known by its name. */
    isRead: (at: number): boolean => [notesAt, notCountedAt, ...powderColumns].includes(at),
    /** What stands in any other column: "Wetter: Wind von links", "grani: 42,6". Nobody knows what people call theirs. */
    remarksOf: (cells: readonly string[], readAt: readonly number[]): Remark[] =>
      header.flatMap((name, at) => {
        const isRead = [notesAt, notCountedAt, ...readAt].includes(at) || powderAt(cells, at) !== '';
        const cell = cellAt(cells, at);
        if (isRead || !isTold(cell) || !(WORDS.test(cell) || /\d/.test(cell))) return [];
        return { at, told: [name, cell].filter(Boolean).join(': '), isNumber: !WORDS.test(cell) };
      }),
  };
}
