import { roundTo } from '../../shared/numbers';
import { immutableSnapshot } from '../../shared/record-integrity';
import { getTargetPageSpec, type TargetPageSpec } from '../page-specs';
import { assertPrintableTargetMode, type PrintableTargetMode } from './printable-target';

export const TARGET_FIDUCIAL_ORDER = Object.freeze([
  'circle-dot',
  'triangle',
  'cross',
  'double-square',
] as const);
export type FiducialShape = (typeof TARGET_FIDUCIAL_ORDER)[number];
export type FiducialCorner = 'top-left' | 'top-right' | 'bottom-left' | 'bottom-right';

export interface TargetFiducial {
  readonly corner: FiducialCorner;
  readonly shape: FiducialShape;
  readonly x: number;
  readonly y: number;
}

export interface TargetScaleBar {
  readonly axis: 'horizontal' | 'vertical';
  readonly lengthMm: number;
  readonly x1: number;
  readonly y1: number;
  readonly x2: number;
  readonly y2: number;
}

/** Where the marks stand on the sheet, in millimetres from its top left corner. */
export interface PrintableTargetGeometry {
  readonly mode: PrintableTargetMode;
  readonly page: TargetPageSpec;
  /** The box that holds the artwork. */
  readonly content: {
    readonly left: number;
    readonly top: number;
    readonly right: number;
    readonly bottom: number;
    readonly centerX: number;
    readonly centerY: number;
  };
  readonly scaleBars: readonly TargetScaleBar[];
  readonly fiducials: readonly TargetFiducial[];
}

const SCALE_BAR_MM = 100;
/** From the centre of a corner mark to both edges of its corner. */
const FIDUCIAL_INSET_MM = 9;

const round = (mm: number) => roundTo(mm, 3);

function scaleBars({ widthMm, heightMm }: TargetPageSpec): TargetScaleBar[] {
  const x1 = round((widthMm - SCALE_BAR_MM) / 2);
  const y1 = round((heightMm - SCALE_BAR_MM) / 2);
  const [y, x] = [heightMm - 16, widthMm - 14];
  return [
    { axis: 'horizontal', lengthMm: SCALE_BAR_MM, x1, y1: y, x2: round(x1 + SCALE_BAR_MM), y2: y },
    { axis: 'vertical', lengthMm: SCALE_BAR_MM, x1: x, y1, x2: x, y2: round(y1 + SCALE_BAR_MM) },
  ];
}

function fiducials({ widthMm, heightMm }: TargetPageSpec): TargetFiducial[] {
  const [left, top] = [FIDUCIAL_INSET_MM, FIDUCIAL_INSET_MM];
  const [right, bottom] = [widthMm - FIDUCIAL_INSET_MM, heightMm - FIDUCIAL_INSET_MM];
  return [
    { corner: 'top-left', shape: 'circle-dot', x: left, y: top },
    { corner: 'top-right', shape: 'triangle', x: right, y: top },
    { corner: 'bottom-left', shape: 'cross', x: left, y: bottom },
    { corner: 'bottom-right', shape: 'double-square', x: right, y: bottom },
  ];
}

/** The square that the sheet's code fills. */
export const codePlace = ({ widthMm }: TargetPageSpec) => ({ left: widthMm - 34, top: 12, size: 20 });

/**
 * Photos of sheets that were printed long ago are measured by it, too. Before a mark moves, each template version must keep
 * a geometry of its own.
 */
export function createPrintableTargetGeometry(mode: string, paperSize: string): PrintableTargetGeometry {
  assertPrintableTargetMode(mode);
  const page = getTargetPageSpec(paperSize);
  const [left, top, right, bottom] = [18, 44, page.widthMm - 28, page.heightMm - 31];
  const centerX = round((left + right) / 2);
  const centerY = round((top + bottom) / 2);
  return immutableSnapshot({
    mode,
    page,
    content: { left, top, right, bottom, centerX, centerY },
    scaleBars: scaleBars(page),
    fiducials: fiducials(page),
  });
}
