/*
 * Draws one value with its raw note, the value to use, its warnings and the buttons that judge it.
 * A press runs through judge, which may first ask whether a rejected value was merely misread, and
 * then through decide, which checks the input, patches the cell in the editor's batch and reports
 * to onJudged. The judgements are plain data, so what a button does is told by its patch and its
 * two flags.
 */
import { useMemo } from 'react';
import { Text, View } from 'react-native';
import { useStore } from 'zustand';
import { ask } from '../../../core/asking';
import { useCore } from '../../../core/core-context';
import { Button, type ButtonVariant, buttonStyles } from '../../../ui/Button';
import { useFormState } from '../../../ui/form/Form';
import { textStyles } from '../../../ui/styles/text';
import { isCounted, isValueGiven, type ReloadCellPatch } from '../../batch/cell';
import { type CellPlace, cellAt, roundNumber } from '../../editor/inputs';
import {
  confidenceText,
  misreadQuestion,
  patchCellAt,
  reviewBadge,
  reviewValueInputs,
} from '../../editor/review-form';
import { slipDoubt } from '../../photo/to-check';
import { labelWithUnit, type ReloadWorksheetField } from '../../worksheet/fields';
import { reloadingStyles as styles } from '../styles';
import { BatchFields } from './BatchFields';
import { useEditedBatch, useIsLocked } from './BatchForm';
import { useReview } from './review-context';

interface Judgement {
  label: string;
  look: ButtonVariant;
  patch: ReloadCellPatch;
  /** Only for a value that is there. */
  needsValue?: boolean;
  /** Takes the value away; its raw note stays. */
  empties?: boolean;
}

/**
 * Used twice: as a button of a round, and as the outcome when the question on a rejection is
 * answered with the value that holds.
 */
const APPROVE: Judgement = {
  ...{ label: 'APPROVE', look: 'success', needsValue: true },
  patch: { review: 'approved' },
};

/**
 * The buttons appear in this order. REJECT does not need a value, so a cell without one can be
 * rejected too.
 */
const OF_ROUND: readonly Judgement[] = [
  APPROVE,
  { label: 'CORRECT', look: 'primary', patch: { review: 'corrected' }, needsValue: true },
  { label: 'REJECT', look: 'danger', patch: { review: 'rejected' } },
];

const OF_BATCH: readonly Judgement[] = [
  { label: 'MARK MANUAL', look: 'success', patch: { review: 'manual' }, needsValue: true },
  { label: 'CLEAR', look: 'danger', patch: { proposed: null, review: 'unreviewed' }, empties: true },
];

/**
 * The sheet is named only from the second on: page 1 gives "Round … · label", page 2 gives "Sheet
 * 2 · Round … · label". Without a place only the label with its unit remains.
 */
export function valueTitle({ field, place }: Pick<ReviewCellProps, 'field' | 'place'>): string {
  const sheet = place && place.pageIndex > 1 ? `Sheet ${place.pageIndex} · ` : '';
  return `${sheet}${place ? `Round ${roundNumber(place)} · ` : ''}${labelWithUnit(field)}`;
}

interface ReviewCellProps {
  field: ReloadWorksheetField;
  place: CellPlace;
  /** The user has said what becomes of the value. */
  onJudged: () => void;
}

/** One value: what stands on the sheet, what to use, and whether it counts. */
export function ReviewCell({ field, place, onJudged }: ReviewCellProps) {
  const { editor } = useEditedBatch();
  const { platform } = useCore();
  const { atHand, keysToCheck } = useReview();
  const isLocked = useIsLocked();
  const form = useFormState();
  const cell = useStore(editor, ({ batch }) => cellAt(batch, place, field.key));
  const { raw, value } = useMemo(() => reviewValueInputs(field, place), [field, place]);
  const inputs = useMemo(() => [raw, value], [raw, value]);
  const known = useStore(editor, editor.known);
  // Looked for only while the value does not count yet; once it counts, the doubt goes.
  const doubt = useStore(editor, ({ batch }) =>
    cell && !isCounted(cell) ? slipDoubt({ field, cell, place }, batch, known) : undefined,
  );
  const asked = useStore(form.guide, ({ problems }) => problems[value.key]?.message);
  if (!cell) return null;
  // A doubt that the form already asks about at the input is not told twice: if both texts are
  // equal, the expression gives false, and the filter drops it.
  const warnings = [...cell.warnings, doubt !== asked && doubt].filter(Boolean);
  function judge(judgement: Judgement) {
    const { batch } = editor.getState();
    const isRejection = judgement.patch.review === 'rejected';
    // The cell was checked above, but TypeScript does not carry that into a nested function, hence
    // the mark. The batch is read at the press, not at the last drawing.
    const question = isRejection ? misreadQuestion(field, cell!, batch, known) : undefined;
    if (!question) {
      decide(judgement);
      return;
    }
    // Confirming comes first, since decide stops at a problem that the guide still holds for this
    // value.
    const onPress = () => {
      editor.confirm(value.key, value.load(batch));
      decide(APPROVE);
    };
    const another = { label: question.holds, onPress };
    ask(platform.dialogs, { ...question, another }, () => decide(judgement));
  }
  function decide({ patch, needsValue, empties }: Judgement) {
    // Closed with its value, a question would wait unseen until the review is saved.
    if (needsValue) form.leave(value);
    // Read afresh from the guide, because leaving the input may have raised the problem just now.
    // Then nothing is judged, and the cell stays open with its question.
    if (needsValue && form.guide.getState().problems[value.key]) return;
    // The input is emptied along with the cell, so that the old text does not stay in it.
    if (empties) editor.type(value, '');
    editor.change((batch) => patchCellAt(batch, place, field.key, patch));
    onJudged();
  }
  // The crossed-out look is kept for values of rounds; the buttons for the whole batch offer no
  // rejection.
  const isRejected = place !== null && cell.review === 'rejected';
  const isDoubtful = cell.review === 'unreviewed' && keysToCheck.has(value.key);
  return (
    <View
      onStartShouldSetResponderCapture={() => {
        // Runs on the way down to the touched input or button, so any touch within the cell makes
        // this the value at hand. Returning false leaves the touch itself to that input or button.
        // The second argument replaces the state instead of merging into it.
        atHand.setState({ place, fieldKey: field.key }, true);
        return false;
      }}
      style={[styles.cell, isDoubtful && styles.cellDoubtful, isRejected && styles.cellRejected]}
    >
      <View style={styles.cellHead}>
        <Text style={[styles.cellTitle, isRejected && styles.cellTitleRejected]}>
          {valueTitle({ field, place })}
        </Text>
        <Text style={[styles.badge, isCounted(cell) ? styles.badgeFinal : styles.badgePending]}>
          {reviewBadge(cell)}
        </Text>
      </View>
      <View style={styles.cellRemarks}>
        <Text style={textStyles.smallMuted}>{confidenceText(cell)}</Text>
        {warnings.length > 0 && <Text style={styles.cellWarning}>{warnings.join(' ')}</Text>}
      </View>
      <BatchFields inputs={inputs} />
      <View style={buttonStyles.buttonRow}>
        {(place ? OF_ROUND : OF_BATCH).map((judgement) => (
          <Button
            accessibilityLabel={`${judgement.label}, ${field.label}${place ? `, round ${roundNumber(place)}` : ''}`}
            disabled={isLocked || (judgement.needsValue && !isValueGiven(cell.proposed))}
            key={judgement.label}
            label={judgement.label}
            onPress={() => judge(judgement)}
            style={styles.judge}
            variant={judgement.look}
          />
        ))}
      </View>
    </View>
  );
}
