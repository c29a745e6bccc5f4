import { readNumber } from '../../../shared/numbers';
import type { AimingMark, DevelopmentPresetKey } from '../../../targets/library/aiming-marks';
import type { DevelopmentTargetDensity } from './geometry';
import {
  DEFAULT_AIMING_MARK,
  DEFAULT_DEVELOPMENT_TARGET_SETTINGS,
  DEVELOPMENT_TARGET_PRESETS,
  type DevelopmentTargetVisualSettings,
  type PrintedLook,
  untypedMarkSizeMm,
} from './visual-settings';

type Measure = 'aimingMarkSizeMm' | 'poaToPoiOffsetXmm' | 'poaToPoiOffsetYmm';
type Look = Omit<DevelopmentTargetVisualSettings, Measure>;

/** What the owner has set on the page that prints targets. */
export interface TargetChoices {
  readonly density: DevelopmentTargetDensity;
  readonly aimingMark: AimingMark;
  readonly look: Look;
  /** That of the preset that was pressed last. */
  readonly presetSizeMm?: number;
  /** As typed; what nobody typed is empty. */
  readonly typed: Readonly<Record<Measure, string>>;
}

export const INITIAL_TARGET_CHOICES: TargetChoices = {
  density: 4,
  aimingMark: DEFAULT_AIMING_MARK,
  look: DEFAULT_DEVELOPMENT_TARGET_SETTINGS,
  typed: { aimingMarkSizeMm: '', poaToPoiOffsetXmm: '', poaToPoiOffsetYmm: '' },
};

/** The choices by which a set was printed: made again, it is the same paper. */
export function choicesOf({ density, aimingMark, visualSettings }: PrintedLook): TargetChoices {
  const { aimingMarkSizeMm, poaToPoiOffsetXmm, poaToPoiOffsetYmm, ...look } = visualSettings;
  const presetSizeMm =
    look.preset === 'custom' ? undefined : DEVELOPMENT_TARGET_PRESETS[look.preset]?.aimingMarkSizeMm;
  const typed = (value: number, untyped: number) => (value === untyped ? '' : String(value));
  return {
    density,
    aimingMark,
    look,
    presetSizeMm,
    typed: {
      aimingMarkSizeMm: typed(aimingMarkSizeMm, untypedMarkSizeMm(density, presetSizeMm)),
      poaToPoiOffsetXmm: typed(poaToPoiOffsetXmm, 0),
      poaToPoiOffsetYmm: typed(poaToPoiOffsetYmm, 0),
    },
  };
}

export function choosePreset(choices: TargetChoices, preset: DevelopmentPresetKey): TargetChoices {
  const { aimingMark, contrast, calibratedGrid, aimingMarkSizeMm } = DEVELOPMENT_TARGET_PRESETS[preset];
  return {
    ...choices,
    aimingMark,
    look: { ...choices.look, preset, contrast, calibratedGrid },
    presetSizeMm: aimingMarkSizeMm,
    typed: { ...choices.typed, aimingMarkSizeMm: '' },
  };
}

export const changeLook = (choices: TargetChoices, change: Partial<Look>): TargetChoices => ({
  ...choices,
  look: { ...choices.look, preset: 'custom', ...change },
});

export const typeMeasure = (choices: TargetChoices, measure: Measure, text: string): TargetChoices => ({
  ...changeLook(choices, {}),
  typed: { ...choices.typed, [measure]: text },
});

/** What is no number stays none: the page is refused with the reason. */
const read = (text: string, untyped: number): number =>
  text.trim() === '' ? untyped : (readNumber(text) ?? Number.NaN);

/** The choices as the printed sets take them. */
export function chosenTargets({ density, aimingMark, look, presetSizeMm, typed }: TargetChoices) {
  const visualSettings: DevelopmentTargetVisualSettings = {
    ...look,
    aimingMarkSizeMm: read(typed.aimingMarkSizeMm, untypedMarkSizeMm(density, presetSizeMm)),
    poaToPoiOffsetXmm: read(typed.poaToPoiOffsetXmm, 0),
    poaToPoiOffsetYmm: read(typed.poaToPoiOffsetYmm, 0),
  };
  return { density, aimingMark, visualSettings };
}
