/*
 * Shows the buttons that send a document and, beneath them, the outcome. A press passes the
 * button's send to the run of the outcome, whose other fields go on to LdOutcome.
 */
import { useRef } from 'react';
import { View } from 'react-native';
import type { ShownOutcome } from '../../core/use-outcome';
import type { OutputButton } from '../../paper/output-button';
import { useFormPage } from '../../ui/form/FormPage';
import { OutputButtons } from '../../ui/OutputButtons';
import { LdOutcome, type LdOutcomeProps } from '../../ui/strong/LdOutcome';

interface DocumentOutputsProps<Entry> {
  /**
   * Each send gets the entry only when its button is pressed.
   */
  buttons: readonly OutputButton<[Entry]>[];
  /** What the document is made of. */
  entry: Entry;
  disabled: boolean;
  outcome: ShownOutcome;
  progress?: LdOutcomeProps['progress'];
}

/** The ways in which a document leaves the app, and what came of the last one. */
export function DocumentOutputs<Entry>({
  buttons,
  entry,
  disabled,
  outcome: { run, ...outcome },
  progress,
}: DocumentOutputsProps<Entry>) {
  // May be missing, as the optional call below allows: the outcome is then shown without being
  // revealed.
  const page = useFormPage();
  // Holds the view around the outcome, which the page needs in order to reveal it.
  const answer = useRef<View>(null);
  return (
    <>
      <OutputButtons
        buttons={buttons}
        disabled={disabled}
        onPress={({ doing, send }) => void run(doing, () => send(entry))}
        onStrong
      />
      <View ref={answer}>
        <LdOutcome
          {...outcome}
          onShown={() => answer.current && page?.reveal(answer.current)}
          progress={progress}
        />
      </View>
    </>
  );
}
