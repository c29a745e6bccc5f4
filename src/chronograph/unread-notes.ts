import { weightsIn } from '../records/charges/numbers/weights-in-words';
import { mayBeCharge } from '../records/charges/numbers/written-values';
import { besideVelocities } from './beside-velocities';
import type { InputFile } from './export-table';
import { readShotTable } from './shotview/shot-table';
import { isMeasured } from './shotview/shotview-rounds';

// What else somebody has written in a chronograph's file: its rounds are often called after their charge, and nobody knows what people call the
// column for that.

/** No device counts or dates its files so: "308_42.6.csv". */
const TENTHS = /(?<![\d.,])\d\d[.,]\d(?![\d.,_-]*\d)/;
/** "ladder 42_6" */
const JOINED_TENTHS = /(?<=(?<![\d.,_-])\d\d)_(?=\d(?![\d.,_-]*\d))/;

function nameNote(fileName: string): string[] {
  const name = fileName
    .replace(/\.\w+$/, '')
    .replace(JOINED_TENTHS, '.')
    .replaceAll('_', ' ');
  return TENTHS.test(name) || weightsIn(name).length > 0 ? [name] : [];
}

/** "Rifle, 140.0gr" is all that the device writes there itself. */
const BULLET = /,[\s\d.]+gr$/;

/** Devices write energies and averages there, too. */
const isOfCharge = (head: string, cell: string): boolean =>
  (/^\d[.,]\d\d$|^\d\d(?:[.,]\d\d?)?$/.test(cell) && mayBeCharge(head, cell)) || weightsIn(cell).length > 0;

/** How somebody has called the rounds of a file: by its name, and in the title above its table. */
export function calledIn({ fileName, text }: InputFile, table = readShotTable(text)): string[] {
  const titles = [...(table?.facts ?? [])].flatMap(([title, value]) => {
    const at = text.toLowerCase().indexOf(title);
    return value === '' && /\d/.test(title.replace(BULLET, '')) ? text.slice(at, at + title.length) : [];
  });
  return [...nameNote(fileName), ...titles];
}

/** The same, and each column whose cells may all be charges: "Panos: 45,5 / 46,0". */
export function unreadNotes(file: InputFile): string[] {
  const table = readShotTable(file.text);
  const { header = [], rows = [] } = table ?? {};
  const beside = besideVelocities(header);
  const columns = header.flatMap((head, at) => {
    const cells = beside.isRead(at) || isMeasured(head) ? [] : rows.flatMap((row) => row[at]?.trim() || []);
    return cells.length > 0 && cells.every((cell) => isOfCharge(head, cell))
      ? `${head}: ${[...new Set(cells)].join(' / ')}`
      : [];
  });
  return [...calledIn(file, table), ...columns];
}
