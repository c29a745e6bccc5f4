import { useMemo } from 'react';
import { Text, View } from 'react-native';
import { useStore } from 'zustand';
import { ask } from '../../../core/asking';
import { useCore } from '../../../core/core-context';
import { localTimeText } from '../../../shared/times';
import { FormInput } from '../../../ui/form/FormInput';
import { QuietLine } from '../../../ui/QuietLine';
import { LdButton } from '../../../ui/strong/LdButton';
import { loadDevelopmentCommonStyles as common } from '../../../ui/strong/styles';
import { pageStyles } from '../../../ui/styles/page';
import type {
  DevelopmentBatch,
  DevelopmentBatchAllocation,
  DevelopmentPointResult,
} from '../../model/records/run-types';
import { earlierConfirmations } from '../../model/runs/batch-versions';
import { readRounds } from '../../run-editor/batch-draft';
import { batchField } from '../../run-editor/fields';
import { pointLabel } from '../../run-editor/points';
import { useIsLocked } from '../bench-context';
import { ListedPart } from './ListedPart';
import { useRunContent, useRunEditor } from './run-context';

const RESET = {
  title: 'Reset these inputs?',
  message:
    'Only unconfirmed text on this screen will be reset to the saved batch. No saved record will change.',
  confirm: 'RESET INPUTS',
  cancel: 'KEEP EDITING',
  isDestructive: true,
};

interface BatchPartProps {
  batch: DevelopmentBatch;
  allocation: DevelopmentBatchAllocation | undefined;
  /** Of the test point that the rounds are for. */
  result: DevelopmentPointResult | undefined;
  /** From 1. */
  place: number;
  isOpen: boolean;
  onToggle: () => void;
  onConfirmed: () => void;
}

/** The box of rounds for one test point. */
export function BatchPart(props: BatchPartProps) {
  const { batch, allocation, result, place, isOpen, onToggle, onConfirmed } = props;
  const { id, batchCode, testPointLabel, intendedRounds, actualRoundsLoaded, status } = batch;
  const { dialogs } = useCore().platform;
  const isLocked = useIsLocked();
  const editor = useRunEditor();
  const isConfirming = useStore(editor, ({ confirming }) => confirming.includes(id));
  const problem = useStore(editor, ({ batchProblems }) => batchProblems[id]);
  const isTouched = useRunContent(({ batchDraft }) => id in batchDraft.touched);
  const isCounted = useRunContent(
    ({ batchDraft }) => readRounds(batchDraft.controls.counts[id] ?? '') !== null,
  );
  const fields = useMemo(
    () => [
      batchField(id, 'actualRoundsLoaded', {
        label: 'Actual rounds loaded',
        fullName: `Batch ${place}, actual rounds loaded`,
        keyboard: 'digits',
      }),
      batchField(id, 'notes', {
        label: 'Loading notes / actual variance',
        fullName: `Batch ${place}, loading notes`,
      }),
    ],
    [id, place],
  );

  async function confirm() {
    await editor.confirmBatch(id);
    if (!editor.getState().batchProblems[id]) onConfirmed();
  }

  const label = isConfirming
    ? 'CONFIRMING BATCH…'
    : actualRoundsLoaded === null
      ? 'CONFIRM ACTUAL BATCH'
      : 'APPEND LATEST BATCH CONFIRMATION';
  return (
    <ListedPart
      isOpen={isOpen}
      onToggle={onToggle}
      summary={`Planned ${intendedRounds} · allocated ${allocation?.plannedRoundCount ?? 'missing'} · actual ${actualRoundsLoaded ?? 'not confirmed'} · ${status.toUpperCase()}`}
      title={`POINT ${place} · ${result ? pointLabel(result) : testPointLabel}`}
    >
      <Text style={common.muted}>{`${batchCode} · ${testPointLabel}`}</Text>
      <View style={[pageStyles.twoCol, { alignItems: 'flex-end' }]}>
        {fields.map((field) => (
          <View key={field.key} style={pageStyles.col}>
            <FormInput field={field} />
          </View>
        ))}
      </View>
      <LdButton
        disabled={isLocked || isConfirming || !isCounted}
        label={label}
        onPress={() => void confirm()}
        primary
      />
      {problem && (
        <View aria-live="polite">
          <Text style={common.warning}>{problem}</Text>
        </View>
      )}
      {isTouched && (
        <LdButton
          compact
          disabled={isLocked}
          label="RESET UNSAVED BATCH INPUTS"
          onPress={() => ask(dialogs, RESET, () => editor.resetBatch(id))}
        />
      )}
      {earlierConfirmations(batch).map(({ id, actualRoundsLoaded, notes, loadedAt }) => (
        <QuietLine
          key={id}
          onStrong
          texts={[`Earlier: ${actualRoundsLoaded}`, notes, localTimeText(loadedAt)].filter(Boolean)}
        />
      ))}
    </ListedPart>
  );
}
