import type { PrintableTargetGeometry } from './geometry';

type Content = PrintableTargetGeometry['content'];

/** A bull with the label beneath it, in millimetres from the sheet's top left corner. */
export interface PrintedBull {
  readonly label: string;
  readonly x: number;
  readonly y: number;
}

/** The bulls of a zero sheet: each one is aimed at by itself. */
export function zeroBulls({ left, top, right, bottom, centerX: x, centerY: y }: Content): PrintedBull[] {
  const dx = Math.min(75, (right - left) * 0.3);
  const dy = Math.min(95, (bottom - top) * 0.31);
  return [
    { label: 'GROUP 1', x: x - dx, y: y - dy },
    { label: 'GROUP 2', x: x + dx, y: y - dy },
    { label: 'PRIMARY ZERO', x, y },
    { label: 'GROUP 3', x: x - dx, y: y + dy },
    { label: 'GROUP 4', x: x + dx, y: y + dy },
  ];
}
