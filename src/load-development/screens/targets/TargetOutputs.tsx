/*
 * Draws the output buttons with the outcome of the last press beneath them. A press goes through
 * the run function of the outcome, and once there is an answer to show, the surrounding form page
 * is asked to reveal it.
 */
import { useRef } from 'react';
import { View } from 'react-native';
import type { Outcome } from '../../../core/use-outcome';
import type { OutputButton } from '../../../paper/output-button';
import { useFormPage } from '../../../ui/form/FormPage';
import { OutputButtons } from '../../../ui/OutputButtons';
import { LdOutcome } from '../../../ui/strong/LdOutcome';

interface TargetOutputsProps<Entry> {
  buttons: readonly OutputButton<[Entry]>[];
  /** What is printed. */
  entry: Entry;
  disabled: boolean;
  outcome: Outcome;
}

/** The ways in which targets get onto paper, and what came of the last one. */
export function TargetOutputs<Entry>({
  buttons,
  entry,
  disabled,
  outcome: { run, ...outcome },
}: TargetOutputsProps<Entry>) {
  // May be absent; the answer then appears without the page moving to it.
  const page = useFormPage();
  const answer = useRef<View>(null);
  // The run function gets a callback and not a promise, so the sending starts only when it calls
  // that.
  return (
    <>
      <OutputButtons
        buttons={buttons}
        disabled={disabled}
        onPress={({ doing, send }) => void run(doing, () => send(entry))}
        onStrong
      />
      <View ref={answer}>
        <LdOutcome {...outcome} onShown={() => answer.current && page?.reveal(answer.current)} />
      </View>
    </>
  );
}
