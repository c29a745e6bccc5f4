/*
 * Lets the user set paper, targets per page, pattern size and page copies, and sums up the result.
 * It keeps no state: every change goes up as a whole new set of choices, and the sizes on offer,
 * the line about squares and the summary are worked out again from what comes back down.
 */
import { Text } from 'react-native';
import { LdChoices } from '../../ui/strong/LdChoices';
import { LdInput } from '../../ui/strong/LdInput';
import { LdNotice, LdSection } from '../../ui/strong/panels';
import { loadDevelopmentCommonStyles as common } from '../../ui/strong/styles';
import { changeOutput, chosenTarget, offeredSizes, outputSummary, squaresText } from '../library/choices';
import { GENERIC_TARGET_NUMBER_UP_OPTIONS } from '../library/layout';
import type { TargetPaperSize } from '../page-specs';
import type { LibraryPartProps } from './library-part';

const PAPERS: TargetPaperSize[] = ['a4', 'letter', 'a3', 'tabloid'];

export function PhysicalOutput({ choices, disabled, onChange }: LibraryPartProps) {
  // The copies stay as the text that was typed, so an empty or half-typed field can be shown.
  // Whether it is a whole number from 1 to 50 is decided by chosenTarget, and the summary asks for
  // a proper count when it is not.
  const { paperSize, numberUp, physicalSizeMm, copiesText } = choices;
  const squares = squaresText(choices);
  // Paper, count and size go through changeOutput and not a plain spread, because they bear on
  // each other and on the actual-size promise. The copies below are spread in directly, so typing
  // a new count leaves the promise standing.
  const change = (output: Parameters<typeof changeOutput>[1]) => onChange(changeOutput(choices, output));
  return (
    <LdSection eyebrow="2 · PHYSICAL OUTPUT" title="Exact size and page layout">
      <LdChoices
        caption="PAPER SIZE"
        disabled={disabled}
        onChoose={(paper) => change({ paperSize: paper })}
        options={PAPERS}
        value={paperSize}
      />
      <LdChoices
        caption="TARGETS PER PAGE"
        disabled={disabled}
        labelOf={(count) => `${count}-UP`}
        onChoose={(count) => change({ numberUp: count })}
        options={GENERIC_TARGET_NUMBER_UP_OPTIONS}
        value={numberUp}
      />
      <LdChoices
        caption="PHYSICAL AIMING PATTERN SIZE"
        disabled={disabled}
        labelOf={(size) => `${size} mm`}
        onChoose={(size) => change({ physicalSizeMm: size })}
        options={offeredSizes(choices)}
        value={physicalSizeMm}
      />
      {squares !== '' && <Text style={common.muted}>{squares}</Text>}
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
