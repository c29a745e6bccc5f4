import { Text } from 'react-native';
import { useStore } from 'zustand';
import { LdButton } from '../../../ui/strong/LdButton';
import { LdCard } from '../../../ui/strong/panels';
import { loadDevelopmentCommonStyles as common } from '../../../ui/strong/styles';
import { holdsResults, stateOf } from '../../model/analysis/run-evidence';
import type { DevelopmentStep } from '../../model/records/plan-types';
import type { Places } from '../../workbench/place';
import { useIsLocked, useWorkbench } from '../bench-context';
import { useRunEditor } from './run-context';

/** Whether more is to come. Once all that was planned is there the app knows, and its owner may know better. */
export function ResultsIn({ place: { run }, step }: { place: Places['run']; step: DevelopmentStep }) {
  const { do: bench } = useWorkbench();
  const editor = useRunEditor();
  const isPending = useStore(editor, editor.isPending);
  const isLocked = useIsLocked();
  if (!holdsResults(run) || run.status === 'stopped') return null;
  const isComplete = stateOf(run, step) === 'complete';
  return (
    <LdCard>
      <Text style={common.text}>
        {isComplete ? 'All results are in. This run is complete.' : 'More results can still come.'}
      </Text>
      <LdButton
        disabled={isLocked || isPending}
        label={isComplete ? 'MORE TO COME' : 'THAT WAS ALL'}
        onPress={() => void bench.changeRunStatus(isComplete ? 'partial' : 'complete')}
      />
    </LdCard>
  );
}
