import { mayBeCharge } from '../records/charges/numbers/written-values';
import { besideVelocities } from './beside-velocities';
import type { InputFile } from './export-table';
import { readShotTable } from './shotview/shot-table';
import { isMeasured } from './shotview/shotview-rounds';

// What else somebody has written in a chronograph's file: its rounds are often called after their charge, and nobody knows what people call the
// column for that.

/** No device counts or dates its files so: "N150 42.6.csv", "ladder 42_6". */
const TENTHS = /(?<![\d.,_-])\d\d[.,_]\d(?![\d.,_-]*\d)/;

const nameNote = (fileName: string): string[] =>
  TENTHS.test(fileName) ? [fileName.replace(/\.\w+$/, '').replace(/(?<=\d)_(?=\d)/, '.')] : [];

/** "Rifle, 140.0gr" is all that the device writes there itself. */
const BULLET = /,[\s\d.]+gr$/;

/** Of a case; other devices write energies and averages there. */
const isOfCharge = (head: string, cell: string): boolean =>
  /^\d[.,]\d\d$|^\d\d(?:[.,]\d\d?)?$/.test(cell) && mayBeCharge(head, cell);

/** Its name, the title above its table, and each column whose numbers may all be charges: "Panos: 45,5 / 46,0". */
export function unreadNotes({ fileName, text }: InputFile): string[] {
  const table = readShotTable(text);
  if (!table) return nameNote(fileName);
  const { header, rows, facts } = table;
  const beside = besideVelocities(header);
  const titles = [...facts].flatMap(([title, value]) =>
    value === '' && /\d/.test(title.replace(BULLET, '')) ? title : [],
  );
  const columns = header.flatMap((head, at) => {
    const cells = beside.isRead(at) || isMeasured(head) ? [] : rows.flatMap((row) => row[at]?.trim() || []);
    return cells.length > 0 && cells.every((cell) => isOfCharge(head, cell))
      ? `${head}: ${[...new Set(cells)].join(' / ')}`
      : [];
  });
  return [...nameNote(fileName), ...titles, ...columns];
}
