/*
 * Records function cycles for one point of a run: the fields write into the draft, and a press
 * turns the draft into a cycle that waits beside the saved ones. The component subscribes to what
 * it draws, the waiting cycles and two yes-or-no answers about the draft, and reads the typed
 * words from the store only when a cycle is appended. Appending goes through mayKeep first;
 * clearing goes through a question.
 */
import { useMemo } from 'react';
import { Text } from 'react-native';
import { ask } from '../../../core/asking';
import { useCore } from '../../../core/core-context';
import { ignoreSecondTap } from '../../../shared/second-tap';
import { spaced } from '../../../shared/words';
import { FormInput } from '../../../ui/form/FormInput';
import { LdButton } from '../../../ui/strong/LdButton';
import { loadDevelopmentCommonStyles as common } from '../../../ui/strong/styles';
import type { DevelopmentPointResult, FunctionObservation } from '../../model/records/run-types';
import { appendCycle, appendPassedCycle, clearCycle, cycleOf } from '../../run-editor/draft';
import { cycleFields } from '../../run-editor/fields';
import { isCycleBegun, isCycleObserved } from '../../run-editor/function-cycle';
import { useIsLocked } from '../bench-context';
import { useWrittenWords } from '../written-words';
import { useRunContent, useRunEditor } from './run-context';

const CLEAR = {
  title: 'Clear these inputs?',
  message: 'Only this unapplied function-cycle draft will be cleared. Saved observations remain unchanged.',
  confirm: 'CLEAR INPUTS',
  cancel: 'KEEP EDITING',
  isDestructive: true,
};

/** How the rifle's action took each round. */
export function FunctionCycles({ result }: { result: DevelopmentPointResult }) {
  const { id, functionObservations } = result;
  const { dialogs } = useCore().platform;
  const { edit, getState } = useRunEditor();
  const { mayKeep } = useWrittenWords();
  const isLocked = useIsLocked();
  // Cycles appended but not saved yet. A point without any has no entry in the draft, hence the
  // empty list.
  const waiting = useRunContent(({ draft }) => draft.cycles[id]) ?? [];
  const isObserved = useRunContent((content) => isCycleObserved(cycleOf(content, id)));
  const isBegun = useRunContent((content) => isCycleBegun(cycleOf(content, id)));
  const fields = useMemo(() => cycleFields(id), [id]);
  // The default is built anew at each call without an argument, from what the fields hold; the
  // button for five passes hands in its own edit instead.
  async function append(observed = appendCycle(id)) {
    // Read at the press and not from a render, so the words checked are the ones in the store at
    // that moment. If mayKeep answers no, nothing is edited and the inputs stay.
    const { magazineId, failureCode, notes } = cycleOf(getState().content, id);
    if (await mayKeep(magazineId, failureCode, notes)) edit(observed);
  }
  return (
    <>
      <Text style={common.subheading}>STRUCTURED FUNCTION CYCLE</Text>
      <Text style={common.muted}>
        Each saved cycle is immutable. Record magazine versus single-feed use, the magazine identity, and
        every observed operation.
      </Text>
      {fields.map((field) => (
        <FormInput field={field} key={field.key} />
      ))}
      {!isObserved && (
        <LdButton
          disabled={isLocked}
          label="ALL FIVE PASSED · APPEND CYCLE"
          onPress={() => {
            // This button needs no input before it, so a quick second tap could append a second
            // cycle. The guard is set at once, without waiting for the append to end.
            void append(appendPassedCycle(result));
            ignoreSecondTap();
          }}
        />
      )}
      <LdButton
        disabled={isLocked || !isObserved}
        label="APPEND FUNCTION CYCLE"
        onPress={() => void append()}
      />
      {isBegun && (
        <LdButton
          compact
          disabled={isLocked}
          label="CLEAR UNAPPLIED CYCLE INPUTS"
          onPress={() => ask(dialogs, CLEAR, () => edit(clearCycle(id)))}
        />
      )}
      {[...functionObservations, ...waiting].map((cycle, i) => (
        <Text key={cycle.id} style={common.text}>
          {cycleLine(cycle, i + 1)}
        </Text>
      ))}
    </>
  );
}

const cycleLine = ({ mode, magazineId, passed, failureCode }: FunctionObservation, place: number): string =>
  [
    `Cycle ${place}`,
    spaced(mode),
    magazineId ?? 'no magazine ID',
    passed ? 'PASS' : 'FAIL',
    ...(failureCode ? [failureCode] : []),
  ].join(' · ');
