/*
 * Lists the doubtful values of a review, each open as a cell to judge or closed as a line with its
 * badge. When one is judged, its row closes itself and calls back to the list. The list then looks
 * in the editor for the next unreviewed value and puts it into the `atHand` store, which the photo
 * of the sheet follows.
 */
import { useState } from 'react';
import { Text, View } from 'react-native';
import { useStore } from 'zustand';
import { ignoreSecondTap } from '../../../shared/second-tap';
import { textOf } from '../../../shared/stored-values';
import { useFormState } from '../../../ui/form/Form';
import { Pressable } from '../../../ui/Pressable';
import { textStyles } from '../../../ui/styles/text';
import { cellAt } from '../../editor/inputs';
import { reviewBadge } from '../../editor/review-form';
import type { PlacedValue } from '../../photo/to-check';
import { reloadingStyles as styles } from '../styles';
import { useEditedBatch } from './BatchForm';
import { ReviewCell, valueTitle } from './ReviewCell';
import { useReview } from './review-context';

/** The doubtful values, one beneath the other: each closes with the user's word, and the photo goes on to the next. */
export function ToCheck() {
  const { editor } = useEditedBatch();
  const { toCheck, atHand } = useReview();
  function goOn(from: number) {
    // The next value moves up beneath the finger.
    ignoreSecondTap();
    const { batch } = editor.getState();
    // The search runs from the row after the judged one to the end, then from the start, and
    // leaves out the judged one itself. Of five values, judging index 2 tries 3, 4, 0 and 1.
    const next = [...toCheck.slice(from + 1), ...toCheck.slice(0, from)].find(
      ({ place, field }) => cellAt(batch, place, field.key)?.review === 'unreviewed',
    );
    // When nothing is left to compare, the last value stays at hand and the photo doesn't jump.
    if (next) atHand.setState({ place: next.place, fieldKey: next.field.key }, true);
  }
  // The selector returns a number, so a key typed elsewhere in the batch redraws the list only if
  // the count changes.
  const left = useStore(
    editor,
    ({ batch }) =>
      toCheck.filter(({ place, field }) => cellAt(batch, place, field.key)?.review === 'unreviewed').length,
  );
  if (toCheck.length === 0) return null;
  return (
    <View style={styles.stack}>
      <Text accessibilityRole="header" style={styles.subheading}>
        {left > 0 ? `COMPARE WITH THE PHOTO: ${left}` : 'DOUBTFUL VALUES: ALL COMPARED'}
      </Text>
      {toCheck.map((value, i) => (
        <Checked key={value.key} onJudged={() => goOn(i)} value={value} />
      ))}
    </View>
  );
}

function Checked({ value, onJudged }: { value: PlacedValue; onJudged: () => void }) {
  const { key, field, place } = value;
  const cell = useStore(useEditedBatch().editor, ({ batch }) => cellAt(batch, place, field.key));
  const isWanted = useStore(useFormState().guide, ({ wanted }) => wanted === key);
  const [isOpen, setOpen] = useState(true);
  // State is set while rendering, so a closed row that the form's guide wants opens without first
  // being painted closed. The check of `!isOpen` keeps this from repeating endlessly.
  if (isWanted && !isOpen) setOpen(true);
  if (!cell) return null;
  if (isOpen) {
    return (
      <ReviewCell
        field={field}
        onJudged={() => {
          setOpen(false);
          onJudged();
        }}
        place={place}
      />
    );
  }
  return (
    <Pressable accessibilityRole="button" onPress={() => setOpen(true)} style={styles.judged}>
      <Text style={[textStyles.cardBody, styles.headingCopy]}>
        {valueTitle(value)}: {textOf(cell.proposed) || '-'}
      </Text>
      <Text style={[styles.badge, styles.badgeFinal]}>{reviewBadge(cell)}</Text>
    </Pressable>
  );
}
