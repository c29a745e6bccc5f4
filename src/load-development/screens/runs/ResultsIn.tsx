/*
 * Lets the owner of a run say whether more results are to come, or give the run up. Which card
 * appears depends on holdsResults, asked once with the dispositions and once with an empty list:
 * results that count lead to the switch between partial and complete, while results that only the
 * dispositions take away lead to GivenUp. Either card reports through changeRunStatus and waits
 * for new props to show the outcome.
 */
import { Text } from 'react-native';
import { useStore } from 'zustand';
import { LdButton } from '../../../ui/strong/LdButton';
import { LdCard } from '../../../ui/strong/panels';
import { loadDevelopmentCommonStyles as common } from '../../../ui/strong/styles';
import { holdsResults, stateOf } from '../../model/analysis/run-evidence';
import type { DevelopmentStep } from '../../model/records/plan-types';
import type { DevelopmentRunStatus } from '../../model/records/run-types';
import type { Places } from '../../workbench/place';
import { useIsLocked, useWorkbench } from '../bench-context';
import { useRunEditor } from './run-context';

/** Whether more is to come. Once all that was planned is there the app knows, and its owner may know better. */
export function ResultsIn({ place, step }: { place: Places['run']; step: DevelopmentStep }) {
  const { run, snapshot } = place;
  const { dispositions } = snapshot;
  const { do: bench } = useWorkbench();
  const editor = useRunEditor();
  const isPending = useStore(editor, editor.isPending);
  const isLocked = useIsLocked();
  const isOff = isLocked || isPending;
  // False here but true with an empty list means that something was written and none of it counts
  // any more. If both are false, there is no card.
  if (!holdsResults(run, dispositions)) {
    return holdsResults(run, []) ? (
      <GivenUp isOff={isOff} isStopped={run.status === 'stopped'} onChange={bench.changeRunStatus} />
    ) : null;
  }
  // A stopped run whose results still count gets no card, so its status can't be switched from
  // here.
  if (run.status === 'stopped') return null;
  // Worked out from run, step and snapshot rather than read from run.status. The button sets the
  // opposite: complete becomes partial, and whatever else was found becomes complete.
  const isComplete = stateOf(run, step, snapshot) === 'complete';
  return (
    <LdCard>
      <Text style={common.text}>
        {isComplete ? 'All results are in. This run is complete.' : 'More results can still come.'}
      </Text>
      <LdButton
        disabled={isOff}
        label={isComplete ? 'MORE TO COME' : 'THAT WAS ALL'}
        onPress={() => void bench.changeRunStatus(isComplete ? 'partial' : 'complete')}
      />
    </LdCard>
  );
}

interface GivenUpProps {
  isStopped: boolean;
  isOff: boolean;
  onChange: (status: DevelopmentRunStatus) => Promise<boolean>;
}

/** The way out of a run that was begun by mistake, once all that had strayed into it is taken back. */
const GivenUp = ({ isStopped, isOff, onChange }: GivenUpProps) => (
  <LdCard>
    <Text style={common.text}>
      {isStopped
        ? 'You have given this run up: nothing waits for it. All that was written here is kept.'
        : 'All results were taken back out of this run. If it was begun by mistake, give it up: then nothing waits for it.'}
    </Text>
    <LdButton
      disabled={isOff}
      label={isStopped ? 'GO ON WITH THIS RUN' : 'GIVE THIS RUN UP'}
      onPress={() => void onChange(isStopped ? 'planned' : 'stopped')}
    />
  </LdCard>
);
