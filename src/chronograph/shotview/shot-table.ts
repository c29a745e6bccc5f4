import { readNumber } from '../../shared/numbers';
import { summaryOf } from '../../shared/summary';
import { type ExportTable, hasColumns, readExportTable } from '../export-table';
import { areLikeSpeeds, namedVelocityUnit, readSpeed } from '../export-units';
import { CLOCK, SHOT_NUMBER, SPEED } from './shotview-rounds';

type Row = readonly string[];

export const isHeader = hasColumns(SHOT_NUMBER, SPEED);

/**
 * The table of numbered shots. No list holds what every language calls its columns: where the words aren't known, what
 * stands beneath them tells, and the header gets the names that its readers look for. None is named for the speeds where
 * several columns may hold them.
 */
export function readShotTable(text: string): ExportTable | null {
  const known = readExportTable(text, isHeader);
  if (known) return known;
  const table = readExportTable(text, isAboveNumbers);
  const header = table && namedByRows(table);
  return header && { ...table, header };
}

const isWhole = (cell = '') => /^\d+$/.test(cell);
const isAboveNumbers = (cells: Row, at: number, lines: readonly Row[]): boolean =>
  cells.length > 1 && cells.every((cell) => readNumber(cell) === null) && !!lines[at + 1]?.some(isWhole);

/** Null where no numbered shots with their speed stand beneath. */
function namedByRows({ header, rows }: ExportTable): Row | null {
  const cellsOf = (column: number, of = rows) => of.map((row) => row[column] ?? '');
  const numberAt = header.findIndex((_, column) => isCounted(cellsOf(column).filter(isWhole)));
  const shots = rows.filter((row) => isWhole(row[numberAt]));
  const columns = header.map((name, column) => ({ name, cells: cellsOf(column, shots) }));
  const others = columns.filter((_, column) => column !== numberAt);
  const speeds = speedsAmong(others);
  if (speeds.length === 0) return null;
  const time = others.find(({ cells }) => cells.every((cell) => CLOCK.test(cell)));
  const notes = others.find((column) => column !== time && isNoted(column));
  return columns.map((column, at) => {
    if (at === numberAt) return SHOT_NUMBER.test(column.name) ? column.name : 'Shot';
    // Behind the name may stand the unit.
    if (column === speeds[0] && speeds.length === 1) return `Speed ${column.name}`;
    if (column === time) return 'Time';
    return column === notes ? 'Notes' : column.name;
  });
}

const isCounted = (numbers: readonly string[]): boolean =>
  numbers.length > 0 &&
  numbers.every((number, i) => i === 0 || Math.abs(Number(number) - Number(numbers[i - 1])) === 1);

interface Column {
  name: string;
  cells: Row;
}

/** Those that name a unit of speed; without any, those of several rounds whose numbers look like it. */
function speedsAmong(columns: readonly Column[]): Column[] {
  const numbersOf = ({ cells }: Column) => cells.flatMap((cell) => readSpeed(cell) ?? []);
  const likely = columns.filter((column) => areLikeSpeeds(numbersOf(column)));
  const inUnit = likely.filter(({ name }) => SPEED.test(name) || namedVelocityUnit(name));
  const speeds = inUnit.length > 0 ? inUnit : likely.filter(({ cells }) => cells.length > 1);
  // Some chronographs write the average beside each round.
  const isAverage = (column: Column, before: readonly Column[]) =>
    before.some((each) => {
      const mean = summaryOf(numbersOf(each))?.mean ?? 0;
      return Math.abs(mean - (numbersOf(column).at(-1) ?? 0)) <= 0.6;
    });
  return speeds.filter((column, i) => !isAverage(column, speeds.slice(0, i)));
}

/** A yes or no is shorter in any language. */
const isNoted = ({ cells }: Column): boolean =>
  new Set(cells).size > 1 && cells.some((cell) => /\p{L}/u.test(cell) && cell.length > 5);
