import type { CellValue, WorkbookSheet } from '../../paper/workbook/sheet';

/** One column of a table: its header, its width in characters, and what it holds of each row. */
export type Column<Row> = readonly [header: string, width: number, cell: (row: Row) => CellValue];

/** A table with its header in view, and a filter unless a chart is drawn from it. */
export function table<Row>(
  name: string,
  rows: readonly Row[],
  columns: readonly Column<Row>[],
  chart?: WorkbookSheet['chart'],
): WorkbookSheet {
  return {
    name,
    rows: tableRows(rows, columns),
    widths: columns.map(([, width]) => width),
    headerRows: [1],
    freezeRows: 1,
    autoFilterRow: chart ? undefined : 1,
    chart,
  };
}

export const tableRows = <Row>(rows: readonly Row[], columns: readonly Column<Row>[]): CellValue[][] => [
  columns.map(([header]) => header),
  ...rows.map((row) => columns.map(([, , cell]) => cell(row))),
];
