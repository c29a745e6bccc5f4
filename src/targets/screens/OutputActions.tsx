/*
 * Offers printing, exporting and sharing of the chosen targets, and shows what came of it. The
 * choices are turned into a target at each render; a press sends that target through the shared
 * run, whose state comes back in the outcome. Printing also needs the actual-size promise, while a
 * saved or shared PDF needs only a valid target.
 */
import type { ShownOutcome } from '../../core/use-outcome';
import { exportPdfButton, type OutputButton, sharePdfButton } from '../../paper/output-button';
import { sentText } from '../../platform/sent-text';
import { OutputButtons } from '../../ui/OutputButtons';
import { LdChip } from '../../ui/strong/LdChip';
import { LdOutcome } from '../../ui/strong/LdOutcome';
import { LdNotice, LdSection } from '../../ui/strong/panels';
import { chosenTarget } from '../library/choices';
import type { GenericTargetOutput } from '../library/generic-output';
import type { GenericTargetInput } from '../library/generic-target';
import type { LibraryPartProps } from './library-part';

type TargetButton = OutputButton<[GenericTargetInput]>;

const printButton = ({ printGenericTargetDocument }: GenericTargetOutput): TargetButton => ({
  label: 'PRINT TARGETS',
  doing: 'Open print dialog',
  isPrimary: true,
  async send(target) {
    // The acknowledgement can be a fixed true because the button stays disabled until the promise
    // in the choices has been given.
    await printGenericTargetDocument(target, { actualSizeAcknowledged: true });
    return sentText(
      'print',
      'The Android print dialog is open for the retained fixed-size PDF. Choose 100% / Actual size and verify its 20 mm scale bar after printing.',
      'Verify its 20 mm scale bar after printing.',
    );
  },
});

/**
 * A sheet shrunk to 95% to fit the page would show a bar of 19 mm, which is how the wrong printer
 * setting is found out.
 */
const ACTUAL_SIZE =
  'The PDF page and artwork use exact millimetres. In the printer dialog choose 100% / Actual size, never Fit to page. Measure the printed 20 mm bar before using the target.';

interface OutputActionsProps extends LibraryPartProps {
  output: GenericTargetOutput;
  outcome: ShownOutcome;
  /** What is being done, or came of it, stands at the end of the page. */
  onAnswered: () => void;
}

export function OutputActions({
  choices,
  disabled,
  onChange,
  output,
  outcome: { run, ...outcome },
  onAnswered,
}: OutputActionsProps) {
  // The promise is kept with the choices and not in this component, so a change of size made in
  // another section can take it back.
  const { actualSizeAcknowledged } = choices;
  // Empty while the choices make no valid target, for instance with 51 copies; all three buttons
  // are then disabled.
  const target = chosenTarget(choices);
  const copies = [
    exportPdfButton('generic target PDF', output.exportGenericTargetPdfToFiles),
    sharePdfButton(output.shareGenericTargetPdf),
  ];
  const press = ({ doing, send }: TargetButton) => {
    // The check also narrows the type for send. The promise from run is deliberately not awaited,
    // as the outcome is shown through the props.
    if (target) void run(doing, () => send(target));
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
      <OutputButtons
        buttons={[printButton(output)]}
        disabled={disabled || !target || !actualSizeAcknowledged}
        onPress={press}
        onStrong
      />
      <OutputButtons buttons={copies} disabled={disabled || !target} onPress={press} onStrong />
      <LdOutcome {...outcome} onShown={onAnswered} />
    </LdSection>
  );
}
