import { Text, View } from 'react-native';
import { LdChip } from '../../ui/strong/LdChip';
import { LdInput } from '../../ui/strong/LdInput';
import { LdNotice, LdSection } from '../../ui/strong/panels';
import { loadDevelopmentCommonStyles as common } from '../../ui/strong/styles';
import { changeOutput, chosenTarget, offeredSizes, outputSummary } from '../library/choices';
import { GENERIC_TARGET_NUMBER_UP_OPTIONS } from '../library/layout';
import type { TargetPaperSize } from '../page-specs';
import type { LibraryPartProps } from './library-part';

const PAPERS: TargetPaperSize[] = ['a4', 'letter', 'a3', 'tabloid'];

export function PhysicalOutput({ choices, disabled, onChange }: LibraryPartProps) {
  const { paperSize, numberUp, physicalSizeMm, copiesText } = choices;
  const change = (output: Parameters<typeof changeOutput>[1]) => onChange(changeOutput(choices, output));
  return (
    <LdSection eyebrow="2 · PHYSICAL OUTPUT" title="Exact size and page layout">
      <Chips
        caption="PAPER SIZE"
        disabled={disabled}
        labelOf={(paper) => paper.toUpperCase()}
        onChoose={(paper) => change({ paperSize: paper })}
        options={PAPERS}
        value={paperSize}
      />
      <Chips
        caption="TARGETS PER PAGE"
        disabled={disabled}
        labelOf={(count) => `${count}-UP`}
        onChoose={(count) => change({ numberUp: count })}
        options={GENERIC_TARGET_NUMBER_UP_OPTIONS}
        value={numberUp}
      />
      <Chips
        caption="PHYSICAL AIMING PATTERN SIZE"
        disabled={disabled}
        labelOf={(size) => `${size} mm`}
        onChoose={(size) => change({ physicalSizeMm: size })}
        options={offeredSizes(choices)}
        value={physicalSizeMm}
      />
      <LdInput
        disabled={disabled}
        label="Page copies (1–50)"
        numeric
        onChangeText={(text) => onChange({ ...choices, copiesText: text })}
        value={copiesText}
      />
      <LdNotice>{outputSummary(chosenTarget(choices))}</LdNotice>
    </LdSection>
  );
}

interface ChipsProps<Value> {
  caption: string;
  options: readonly Value[];
  value: Value;
  labelOf: (option: Value) => string;
  onChoose: (option: Value) => void;
  disabled: boolean;
}

function Chips<Value extends string | number>({
  caption,
  options,
  value,
  labelOf,
  onChoose,
  disabled,
}: ChipsProps<Value>) {
  return (
    <>
      <Text style={common.accent}>{caption}</Text>
      <View style={common.row}>
        {options.map((option) => (
          <LdChip
            disabled={disabled}
            key={option}
            label={labelOf(option)}
            onPress={() => onChoose(option)}
            selected={option === value}
          />
        ))}
      </View>
    </>
  );
}
