/*
 * Reads the state of the owner's restore from its store and turns it into what is seen: the work
 * or its outcome, a retry button after a failure, and the reasons for whatever was left out. It
 * keeps no state of its own, so with no work, no outcome and nothing left out it shows nothing.
 */
import { Text } from 'react-native';
import { useStore } from 'zustand';
import { LdButton } from '../../../ui/strong/LdButton';
import { LdOutcome } from '../../../ui/strong/LdOutcome';
import { loadDevelopmentCommonStyles as common } from '../../../ui/strong/styles';
import { useBench } from '../bench-context';
import { Fold } from '../Fold';

/** How a new phone gets all that its owner has developed. */
export function RestoreProgress() {
  const { ownerRestore } = useBench();
  const { phase, doing, outcome, leftOut } = useStore(ownerRestore);
  // A failure both marks the outcome as failed and brings the RETRY button.
  const hasFailed = phase === 'failed';
  return (
    <>
      {(doing || outcome) !== '' && <LdOutcome doing={doing} hasFailed={hasFailed} text={outcome} />}
      {hasFailed && <LdButton label="RETRY" onPress={ownerRestore.retry} />}
      {leftOut.length > 0 && (
        <Fold summary="What this phone could not take over, and why" title="LEFT ON THE SERVER">
          {leftOut.map((reason) => (
            <Text key={reason} style={common.muted}>
              {reason}
            </Text>
          ))}
        </Fold>
      )}
    </>
  );
}
