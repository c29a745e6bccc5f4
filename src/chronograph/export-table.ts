import { delimitedCells, filledLines } from '../shared/delimited-text';

export interface InputFile {
  /** With its folders when it comes out of an archive. */
  fileName: string;
  text: string;
}

/** What a chronograph writes: lines that name a fact, a header, and rows. */
export interface ExportTable {
  /** By their names in lower case, such as "series no". */
  facts: ReadonlyMap<string, string>;
  header: readonly string[];
  rows: readonly (readonly string[])[];
}

type Row = readonly string[];

/** Null when no line is the header, whichever delimiter it is read with. */
export function readExportTable(
  text: string,
  isHeader: (cells: Row, at: number, lines: readonly Row[]) => boolean,
): ExportTable | null {
  const lines = filledLines(text);
  for (const delimiter of [';', ',', '\t']) {
    const cells = lines.map((line) => delimitedCells(line, delimiter));
    const headerAt = cells.findIndex(isHeader);
    if (headerAt < 0) continue;
    const facts = cells
      .slice(0, headerAt)
      .map(([name = '', value = '']) => [name.toLowerCase(), value] as const);
    return { facts: new Map(facts), header: cells[headerAt]!, rows: cells.slice(headerAt + 1) };
  }
  return null;
}

/** The value of the first fact whose name the pattern fits. */
export function factOf({ facts }: ExportTable, name: RegExp): string {
  for (const [known, value] of facts) if (name.test(known)) return value;
  return '';
}

/** Reads the column whose header the pattern fits; the empty text when there is none, or the row ends before it. */
export function columnReader(header: readonly string[], name: RegExp): (row: readonly string[]) => string {
  const column = header.findIndex((cell) => name.test(cell));
  return (row) => row[column] ?? '';
}

export const hasColumns =
  (...names: RegExp[]) =>
  (cells: readonly string[]): boolean =>
    names.every((name) => cells.some((cell) => name.test(cell)));
