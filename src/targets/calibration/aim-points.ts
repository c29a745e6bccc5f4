import type { PrintableTargetGeometry } from './geometry';
import type { PrintableTargetMode } from './printable-target';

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

/** The box that the turret goes around, and the height of the elevation scale. */
export const BOX_MM = 100;
export const ELEVATION_MM = 150;
const AIM_ABOVE_FRAME_MM = 20;

/** The one aim of a box test. */
export const trackingAim = ({ centerX: x, centerY }: Content): PrintedBull => ({
  label: '1 / 5',
  x,
  y: centerY + BOX_MM / 2,
});

/** The one aim beneath the elevation scale. */
export const trajectoryAim = ({ centerX: x, centerY }: Content): PrintedBull => ({
  label: 'POINT OF AIM',
  x,
  y: centerY + ELEVATION_MM / 2 - AIM_ABOVE_FRAME_MM,
});

const AIMS: Record<PrintableTargetMode, (content: Content) => PrintedBull[]> = {
  'zero-group': zeroBulls,
  'scope-tracking': (content) => [trackingAim(content)],
  'trajectory-validation': (content) => [trajectoryAim(content)],
};

/** All that is printed on a sheet to aim at. */
export const aimPoints = ({
  mode,
  content,
}: Pick<PrintableTargetGeometry, 'mode' | 'content'>): PrintedBull[] => AIMS[mode](content);
