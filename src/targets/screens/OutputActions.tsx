import { ActivityIndicator, Text, View } from 'react-native';
import { LdButton } from '../../ui/strong/LdButton';
import { LdChip } from '../../ui/strong/LdChip';
import { LdNotice, LdSection } from '../../ui/strong/panels';
import { loadDevelopmentCommonStyles as common } from '../../ui/strong/styles';
import { outdoorColors } from '../../ui/theme';
import { chosenTarget } from '../library/choices';
import type { GenericTargetOutput } from '../library/generic-output';
import type { GenericTargetInput } from '../library/generic-target';
import type { LibraryPartProps } from './library-part';
import type { useOutputAction } from './use-output-action';

interface OutputButton {
  label: string;
  busy: string;
  /** Does it, and says what came of it. */
  perform(output: GenericTargetOutput, target: GenericTargetInput): Promise<string>;
}

const PRINT: OutputButton = {
  label: 'PRINT TARGETS',
  busy: 'Open print dialog',
  async perform(output, target) {
    await output.printGenericTargetDocument(target, { actualSizeAcknowledged: true });
    return 'The Android print dialog is open for the retained fixed-size PDF. Choose 100% / Actual size and verify its 20 mm scale bar after printing.';
  },
};

const EXPORT: OutputButton = {
  label: 'EXPORT PDF TO FILES',
  busy: 'Export PDF',
  async perform(output, target) {
    const { status } = await output.exportGenericTargetPdfToFiles(target);
    return status === 'cancelled'
      ? 'Export cancelled. The retained PDF remains available in TallowVane.'
      : 'The retained generic target PDF was exported to the Files location you selected.';
  },
};

const SHARE: OutputButton = {
  label: 'SHARE PDF',
  busy: 'Share PDF',
  async perform(output, target) {
    const { fileName } = await output.shareGenericTargetPdf(target);
    return `${fileName} was retained and the Android share sheet is open.`;
  },
};

const ACTUAL_SIZE =
  'The PDF page and artwork use exact millimetres. In the printer dialog choose 100% / Actual size, never Fit to page. Measure the printed 20 mm bar before using the target.';

interface OutputActionsProps extends LibraryPartProps {
  action: ReturnType<typeof useOutputAction>;
  output: GenericTargetOutput;
  /** What is being done, or came of it, stands at the end of the page. */
  onAnswered: () => void;
}

export function OutputActions({
  choices,
  disabled,
  onChange,
  action,
  output,
  onAnswered,
}: OutputActionsProps) {
  const { busy, result, error, run } = action;
  const { actualSizeAcknowledged } = choices;
  const target = chosenTarget(choices);
  const press = (button: OutputButton) => {
    if (target) void run(button.busy, () => button.perform(output, target));
  };
  return (
    <LdSection eyebrow="3 · PRINT / SAVE / SHARE" title="Fixed-scale PDF output">
      <LdNotice warning>{ACTUAL_SIZE}</LdNotice>
      <LdChip
        disabled={disabled}
        label="I WILL PRINT AT 100% / ACTUAL SIZE AND VERIFY 20 mm"
        onPress={() => onChange({ ...choices, actualSizeAcknowledged: !actualSizeAcknowledged })}
        selected={actualSizeAcknowledged}
      />
      <LdButton
        disabled={disabled || !target || !actualSizeAcknowledged}
        label={PRINT.label}
        onPress={() => press(PRINT)}
        primary
      />
      <View style={common.row}>
        {[EXPORT, SHARE].map((button) => (
          <LdButton
            disabled={disabled || !target}
            key={button.label}
            label={button.label}
            onPress={() => press(button)}
          />
        ))}
      </View>
      <View aria-live="polite" onLayout={({ nativeEvent: { layout } }) => layout.height > 0 && onAnswered()}>
        {busy ? (
          <View style={[common.row, { alignItems: 'center' }]}>
            <ActivityIndicator color={outdoorColors.accentOnStrong} />
            <Text style={common.accent}>{busy.toUpperCase()}…</Text>
          </View>
        ) : null}
        {result ? <LdNotice>{result}</LdNotice> : null}
        {error ? <LdNotice warning>{error}</LdNotice> : null}
      </View>
    </LdSection>
  );
}
