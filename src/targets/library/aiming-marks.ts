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

/** How wide the lines of a mark are that is aimed at from the firing line, in hundredths of its size. */
export const VISIBLE_LINES = Object.freeze({ heavy: 5, fine: 1.5 });

const MIDDLE = 50;
const CENTRE: Point = [MIDDLE, MIDDLE];

/** Four arms along both middle lines, open in the centre. */
const arms = (from: number, to: number, look: string) =>
  [
    [MIDDLE - to, MIDDLE - from],
    [MIDDLE + from, MIDDLE + to],
  ]
    .map(
      ([start, end]) =>
        line([start!, MIDDLE], [end!, MIDDLE], look) + line([MIDDLE, start!], [MIDDLE, end!], look),
    )
    .join('');

const diamond = (reach: number, look: string) =>
  closedPath(
    [
      [MIDDLE, MIDDLE - reach],
      [MIDDLE + reach, MIDDLE],
      [MIDDLE, MIDDLE + reach],
      [MIDDLE - reach, MIDDLE],
    ],
    look,
  );

const square = (reach: number, look: string) =>
  rectangle([MIDDLE - reach, MIDDLE - reach], 2 * reach, 2 * reach, look);

interface Drawing {
  /** From the centre to the middle of the outermost line. */
  reach: number;
  /** How much wider that line makes the mark, in widths of the line. */
  lines: number;
  /** Every length is a distance from the centre. */
  draw(look: ArtworkClassSet, scale: number): string;
}

const DRAWINGS: Record<AimingMark, Drawing> = {
  open_circle: {
    reach: 30,
    lines: 1,
    draw: ({ heavy, fine }, scale) =>
      circle(CENTRE, 30 * scale, heavy) + circle(CENTRE, 20 * scale, fine) + circle(CENTRE, 4 * scale, fine),
  },
  crosshair: {
    reach: 40,
    lines: 0,
    draw: ({ heavy, fine }, scale) => arms(10 * scale, 40 * scale, heavy) + circle(CENTRE, 12 * scale, fine),
  },
  diamond: {
    reach: 30,
    lines: Math.SQRT2,
    draw: ({ heavy, fine }, scale) => diamond(30 * scale, heavy) + diamond(21 * scale, fine),
  },
  square: {
    reach: 27,
    lines: 1,
    draw: ({ heavy, fine }, scale) => square(27 * scale, heavy) + square(18 * scale, fine),
  },
  fine_dot: {
    reach: 40,
    lines: 0,
    draw: ({ fine, dot }, scale) => arms(7 * scale, 40 * scale, fine) + circle(CENTRE, 4 * scale, dot),
  },
};

/**
 * One mark in a box of 100 by 100; the caller gives the box its size in millimetres. Whoever tells the width of the heavy lines gets
 * a mark whose outer edges touch the box, so that it measures what its size says; otherwise there is room around it.
 */
export function sharedAimingMarkSvg(mark: string, look: ArtworkClassSet, heavyLine?: number): string {
  const { reach, lines, draw } =
    DRAWINGS[Object.hasOwn(DRAWINGS, mark) ? (mark as AimingMark) : 'open_circle'];
  return draw(look, heavyLine === undefined ? 1 : (2 * MIDDLE - lines * heavyLine) / (2 * reach));
}
