import { circle, closedPath, line, type Point, rectangle } from '../../paper/shapes';

export type AimingMark = 'open_circle' | 'crosshair' | 'diamond' | 'square' | 'fine_dot';

export interface AimingMarkPreset {
  readonly aimingMark: AimingMark;
  readonly contrast: 'high' | 'standard';
  /** Whether a 10 mm grid stands behind the mark. */
  readonly calibratedGrid: boolean;
  readonly aimingMarkSizeMm: number;
}

const preset = (
  aimingMark: AimingMark,
  aimingMarkSizeMm: number,
  contrast: AimingMarkPreset['contrast'],
  calibratedGrid: boolean,
): AimingMarkPreset => Object.freeze({ aimingMark, aimingMarkSizeMm, contrast, calibratedGrid });

/** The marks that generic targets share with those of load development. */
export const SHARED_DEVELOPMENT_TARGET_PRESETS = Object.freeze({
  scope_open_circle: preset('open_circle', 48, 'high', false),
  fine_crosshair: preset('crosshair', 38, 'high', false),
  diamond_precision: preset('diamond', 42, 'high', false),
  square_grid: preset('square', 40, 'standard', true),
  fine_dot_benchrest: preset('fine_dot', 32, 'high', true),
});

export type DevelopmentPresetKey = keyof typeof SHARED_DEVELOPMENT_TARGET_PRESETS;

/** The class of each kind of stroke, under which a document's own style finds it. */
export interface ArtworkClassSet {
  readonly heavy: string;
  readonly fine: string;
  readonly dot: string;
}

export const GENERIC_TARGET_ARTWORK_CLASSES: ArtworkClassSet = Object.freeze({
  heavy: 'heavy',
  fine: 'fine',
  dot: 'dot',
});
export const DEVELOPMENT_TARGET_ARTWORK_CLASSES: ArtworkClassSet = Object.freeze({
  heavy: 'aim-heavy',
  fine: 'aim-fine',
  dot: 'aim-dot',
});

const CENTRE: Point = [50, 50];

/** Four arms along both middle lines, open in the centre. */
const arms = (from: number, to: number, look: string) =>
  [
    [from, to],
    [100 - to, 100 - from],
  ]
    .map(([start, end]) => line([start!, 50], [end!, 50], look) + line([50, start!], [50, end!], look))
    .join('');

const diamond = (reach: number, look: string) =>
  closedPath(
    [
      [50, 50 - reach],
      [50 + reach, 50],
      [50, 50 + reach],
      [50 - reach, 50],
    ],
    look,
  );

const DRAWINGS: Record<AimingMark, (look: ArtworkClassSet) => string> = {
  open_circle: ({ heavy, fine }) =>
    circle(CENTRE, 30, heavy) + circle(CENTRE, 20, fine) + circle(CENTRE, 4, fine),
  crosshair: ({ heavy, fine }) => arms(10, 40, heavy) + circle(CENTRE, 12, fine),
  diamond: ({ heavy, fine }) => diamond(30, heavy) + diamond(21, fine),
  square: ({ heavy, fine }) => rectangle([23, 23], 54, 54, heavy) + rectangle([32, 32], 36, 36, fine),
  fine_dot: ({ fine, dot }) => arms(10, 43, fine) + circle(CENTRE, 4, dot),
};

/** One mark in a box of 100 by 100; the caller gives the box its size in millimetres. */
export function sharedAimingMarkSvg(mark: string, look: ArtworkClassSet): string {
  const known = Object.hasOwn(DRAWINGS, mark) ? (mark as AimingMark) : 'open_circle';
  return DRAWINGS[known](look);
}
