import { isSameContent } from '../../../shared/same-content';
import {
  type AimingMark,
  type AimingMarkPreset,
  type DevelopmentPresetKey,
  SHARED_DEVELOPMENT_TARGET_PRESETS,
} from '../../../targets/library/aiming-marks';
import {
  CODE_MM,
  DEVELOPMENT_TARGET_DENSITIES,
  type DevelopmentTargetDensity,
  PRINT_CHECK,
  SHEETS,
  targetArea,
} from './geometry';

export const DEVELOPMENT_AIMING_MARKS: readonly AimingMark[] = Object.freeze([
  'open_circle',
  'diamond',
  'square',
  'crosshair',
  'fine_dot',
]);
export const DEFAULT_AIMING_MARK: AimingMark = 'open_circle';

/** How the marks of a page look. */
export interface DevelopmentTargetVisualSettings {
  readonly preset: DevelopmentPresetKey | 'custom';
  readonly contrast: AimingMarkPreset['contrast'];
  readonly colorMode: 'monochrome' | 'orange' | 'blue';
  /** Whether a 10 mm grid stands behind the target. */
  readonly calibratedGrid: boolean;
  readonly lowInk: boolean;
  readonly aimingMarkSizeMm: number;
  /** Where the shots are meant to land, seen from the point of aim: positive to the right and upwards. */
  readonly poaToPoiOffsetXmm: number;
  readonly poaToPoiOffsetYmm: number;
}

export const DEFAULT_DEVELOPMENT_TARGET_SETTINGS: DevelopmentTargetVisualSettings = Object.freeze({
  preset: 'scope_open_circle',
  contrast: 'high',
  colorMode: 'monochrome',
  calibratedGrid: false,
  lowInk: false,
  aimingMarkSizeMm: 48,
  poaToPoiOffsetXmm: 0,
  poaToPoiOffsetYmm: 0,
});

export const DEVELOPMENT_TARGET_PRESETS = SHARED_DEVELOPMENT_TARGET_PRESETS;

const SMALLEST_MARK_MM = 10;
const LARGEST_OFFSET_MM = 40;

/** A size that nobody typed follows the page: that of a preset counts where there is room for it. */
export function untypedMarkSizeMm(density: DevelopmentTargetDensity, presetMm?: number): number {
  const { defaultMarkMm, largestMarkMm } = SHEETS[density];
  return presetMm !== undefined && presetMm <= largestMarkMm ? presetMm : defaultMarkMm;
}

function markSizeOf(
  { preset, aimingMarkSizeMm: size }: Partial<DevelopmentTargetVisualSettings>,
  density: DevelopmentTargetDensity,
): number {
  const presetMm =
    preset && preset !== 'custom' ? DEVELOPMENT_TARGET_PRESETS[preset]?.aimingMarkSizeMm : null;
  return size === undefined || size === presetMm ? untypedMarkSizeMm(density, size) : size;
}

const isWithin = (value: number, least: number, most: number) => value >= least && value <= most;

/** How far the mark reaches over the edge of its area, or over the code and the print check in its corners. */
function overlapMm(settings: DevelopmentTargetVisualSettings, density: DevelopmentTargetDensity): number {
  const { widthMm, heightMm } = targetArea(density);
  const x = widthMm / 2 - settings.poaToPoiOffsetXmm;
  const y = heightMm / 2 + settings.poaToPoiOffsetYmm;
  const toCorner = (besideMm: number, aboveMm: number) =>
    Math.hypot(Math.max(0, besideMm), Math.max(0, aboveMm));
  const free = Math.min(
    ...[x, widthMm - x, y, heightMm - y],
    toCorner(widthMm - CODE_MM - x, heightMm - CODE_MM - y),
    toCorner(x - PRINT_CHECK.rightMm, heightMm - PRINT_CHECK.heightMm - y),
  );
  return settings.aimingMarkSizeMm / 2 - free;
}

const TENTHS = 10;

/** The settings as they are printed; fails with a sentence when the page has no room for them. */
export function resolveDevelopmentTargetVisualSettings(
  given: Partial<DevelopmentTargetVisualSettings> | null | undefined,
  density: DevelopmentTargetDensity,
): DevelopmentTargetVisualSettings {
  const settings = {
    ...DEFAULT_DEVELOPMENT_TARGET_SETTINGS,
    ...given,
    aimingMarkSizeMm: markSizeOf(given ?? {}, density),
  };
  const { largestMarkMm } = SHEETS[density];
  if (!isWithin(settings.aimingMarkSizeMm, SMALLEST_MARK_MM, largestMarkMm)) {
    throw new Error(
      `Physical aiming-mark size must be from ${SMALLEST_MARK_MM} to ${largestMarkMm} mm for ${density}-up targets.`,
    );
  }
  const offsets = { horizontal: settings.poaToPoiOffsetXmm, vertical: settings.poaToPoiOffsetYmm };
  for (const [axis, offset] of Object.entries(offsets)) {
    if (!isWithin(offset, -LARGEST_OFFSET_MM, LARGEST_OFFSET_MM)) {
      throw new Error(
        `POA-to-POI ${axis} offset must be from -${LARGEST_OFFSET_MM} to ${LARGEST_OFFSET_MM} mm.`,
      );
    }
  }
  const tooFar = Math.ceil(overlapMm(settings, density) * TENTHS) / TENTHS;
  if (tooFar > 0) {
    throw new Error(
      `The POA-to-POI offset moves the aiming mark ${tooFar} mm too far: on ${density}-up targets it would leave its area. Use a smaller offset, a smaller mark or fewer targets per page.`,
    );
  }
  return settings;
}

/** What the owner chooses for a set of targets. */
export interface ChosenLook {
  density: DevelopmentTargetDensity;
  aimingMark?: AimingMark;
  visualSettings?: Partial<DevelopmentTargetVisualSettings>;
}

/** The mark of so many targets a page; fails with a sentence where there is no such choice. */
export function chosenMark(
  { density, aimingMark = DEFAULT_AIMING_MARK }: ChosenLook,
  lane: 'Development' | 'Offline plan',
): AimingMark {
  if (!DEVELOPMENT_TARGET_DENSITIES.includes(density)) {
    throw new Error(`${lane} target density must be 2, 4, or 6 per A4 page.`);
  }
  if (!DEVELOPMENT_AIMING_MARKS.includes(aimingMark)) {
    throw new Error(`${lane} aiming mark is unsupported.`);
  }
  return aimingMark;
}

/** How a set is printed. */
export interface PrintedLook extends ChosenLook {
  readonly aimingMark: AimingMark;
  readonly visualSettings: DevelopmentTargetVisualSettings;
}

/** The look of linked targets; fails with a sentence where they can't have it. */
export const printedLook = (chosen: ChosenLook): PrintedLook => ({
  density: chosen.density,
  aimingMark: chosenMark(chosen, 'Development'),
  visualSettings: resolveDevelopmentTargetVisualSettings(chosen.visualSettings, chosen.density),
});

/** Whether two prints are the same paper, whichever preset they were chosen by. */
export function isSameLook(one: PrintedLook, other: PrintedLook): boolean {
  const drawn = ({ density, aimingMark, visualSettings }: PrintedLook) => ({
    ...visualSettings,
    preset: null,
    density,
    aimingMark,
  });
  return isSameContent(drawn(one), drawn(other));
}
