/*
 * Provides the chip groups with which the target pages change density, aiming mark, contrast,
 * colour, grid and ink. They keep no state: each shows the choices it is given and hands a
 * complete new object to onChange. Density and mark are replaced directly, while the other
 * settings go through changeLook.
 */
import { View } from 'react-native';
import type { DevelopmentPresetKey } from '../../../targets/library/aiming-marks';
import { LdChip } from '../../../ui/strong/LdChip';
import { LdChoices } from '../../../ui/strong/LdChoices';
import { loadDevelopmentCommonStyles as common } from '../../../ui/strong/styles';
import { changeLook, type TargetChoices } from '../../documents/targets/choices';
import { DEVELOPMENT_TARGET_DENSITIES } from '../../documents/targets/geometry';
import {
  DEVELOPMENT_AIMING_MARKS,
  DEVELOPMENT_TARGET_PRESETS,
} from '../../documents/targets/visual-settings';

interface TargetChipsProps {
  choices: TargetChoices;
  disabled: boolean;
  onChange: (choices: TargetChoices) => void;
}

/**
 * Object.keys is typed as plain strings, hence the cast. The buttons built from this list follow
 * the key order of the preset table.
 */
export const PRESETS = Object.keys(DEVELOPMENT_TARGET_PRESETS) as DevelopmentPresetKey[];

/**
 * A density of 4 is labelled "4-UP".
 */
export const DensityChips = ({ choices, disabled, onChange }: TargetChipsProps) => (
  <LdChoices
    caption="TARGETS PER A4 PAGE"
    disabled={disabled}
    labelOf={(density) => `${density}-UP`}
    onChoose={(density) => onChange({ ...choices, density })}
    options={DEVELOPMENT_TARGET_DENSITIES}
    value={choices.density}
  />
);

export const MarkChips = ({ choices, disabled, onChange }: TargetChipsProps) => (
  <LdChoices
    caption="AIMING MARK"
    disabled={disabled}
    onChoose={(aimingMark) => onChange({ ...choices, aimingMark })}
    options={DEVELOPMENT_AIMING_MARKS}
    value={choices.aimingMark}
  />
);

/**
 * The caption is required here but optional for the colours, so that one heading can cover both
 * groups.
 */
interface ContrastChipsProps extends TargetChipsProps {
  caption: string;
  labelOf?: (contrast: string) => string;
}

/**
 * What remains in words, the caption and perhaps labelOf, passes straight through to LdChoices.
 */
export const ContrastChips = ({ choices, disabled, onChange, ...words }: ContrastChipsProps) => (
  <LdChoices
    {...words}
    disabled={disabled}
    onChoose={(contrast) => onChange(changeLook(choices, { contrast }))}
    options={['standard', 'high']}
    value={choices.look.contrast}
  />
);

export const ColorChips = ({
  choices,
  disabled,
  onChange,
  caption,
}: TargetChipsProps & { caption?: string }) => (
  <LdChoices
    caption={caption}
    disabled={disabled}
    onChoose={(colorMode) => onChange(changeLook(choices, { colorMode }))}
    options={['monochrome', 'orange', 'blue']}
    value={choices.look.colorMode}
  />
);

export function SwitchChips({
  choices,
  disabled,
  onChange,
  gridLabel,
}: TargetChipsProps & { gridLabel: string }) {
  // The const assertion keeps the names as literal types, which is what lets them index the look
  // below.
  const switches = [
    ['calibratedGrid', gridLabel],
    ['lowInk', 'LOW INK'],
  ] as const;
  // A press sends the opposite of the value shown: with lowInk false, the change is { lowInk: true
  // }, and the grid setting isn't mentioned in it.
  return (
    <View style={common.row}>
      {switches.map(([name, label]) => (
        <LdChip
          disabled={disabled}
          key={name}
          label={label}
          onPress={() => onChange(changeLook(choices, { [name]: !choices.look[name] }))}
          selected={choices.look[name]}
        />
      ))}
    </View>
  );
}
