/*
 * Draws the review of a batch that was read from a photographed form. ReloadBatchReview hands the
 * editor to BatchForm, and the parts beneath take it from there through useEditedBatch, so they
 * share one batch and one state of saving. The template's layout decides what stands in the
 * middle: a single set of cells for the whole batch, or sheets of rounds drawn by ReviewRound.
 * Both end in ReviewCell, which tells the two apart by its place.
 */
import { useMemo, useState } from 'react';
import { Text, View } from 'react-native';
import { useStore } from 'zustand';
import { Button } from '../../ui/Button';
import { textStyles } from '../../ui/styles/text';
import type { ReloadWorksheetPage } from '../batch/batch-types';
import type { BatchEditor } from '../editor/batch-editor';
import { isRoundBlank } from '../editor/inputs';
import { REVIEW_HEADER, reviewPageInput, reviewRoundInput } from '../editor/review-form';
import { labelWithUnit } from '../worksheet/fields';
import { RELOAD_WORKSHEET_ROWS_PER_PAGE } from '../worksheet/template';
import { BatchExports } from './BatchExports';
import { BatchField, BatchFields } from './BatchField';
import { BatchForm, type BatchFormTexts, useEditedBatch } from './BatchForm';
import { BatchPages, type RoundProps } from './BatchPages';
import { ReviewCell } from './ReviewCell';
import { StatisticsTable } from './StatisticsTable';
import { reloadingStyles as styles } from './styles';

/**
 * The tests find the save button by these words, so a new wording has to be changed there, too.
 */
const TEXTS: BatchFormTexts = {
  saving: 'SAVING REVIEW…',
  unsaved: 'SAVE REVIEW OFFLINE',
  saved: 'REVIEW SAVED OFFLINE',
  conflict:
    'A newer saved batch arrived. Your review edits are retained and saving is blocked until you reload it.',
  close: 'CLOSE BATCH REVIEW',
};

/**
 * The editor is a store that holds the batch and how far it is saved. Its owner passes it in, so
 * closing the review through onClose doesn't by itself decide what becomes of the edits.
 */
interface ReloadBatchReviewProps {
  editor: BatchEditor;
  onClose: () => void;
}

/** What was read from a photographed form, to be confirmed value by value. */
export function ReloadBatchReview({ editor, onClose }: ReloadBatchReviewProps) {
  // The selector takes the template and not the whole batch, so a store change that leaves the
  // template object alone doesn't draw this frame again.
  const { layout } = useStore(editor, ({ batch }) => batch.template);
  return (
    <BatchForm
      editor={editor}
      header={REVIEW_HEADER}
      onClose={onClose}
      placeholder="Handwritten value"
      texts={TEXTS}
    >
      <View style={styles.stack}>
        <Text style={[textStyles.eyebrow, textStyles.eyebrowOnLight]}>PHOTO / HANDWRITING REVIEW</Text>
        <Text accessibilityRole="header" style={textStyles.cardTitle}>
          Verify one complete batch
        </Text>
        <Text style={textStyles.cardBody}>
          The source text is retained. AI values affect the statistics only after you approve or correct them.
          Nothing here automatically changes the ballistic calculator.
        </Text>
        <Summary />
        <BatchFields inputs={REVIEW_HEADER} />
        {layout === 'basic_summary' ? (
          <BatchCells />
        ) : (
          <BatchPages headOf={sheetHead} inputOf={reviewPageInput} Round={ReviewRound} />
        )}
        <StatisticsTable
          deviation="SAMPLE SD"
          nameOf={labelWithUnit}
          note="N / average / sample SD / extreme spread / minimum / maximum. Only approved or corrected numeric values are included."
          title="Verified numeric statistics"
        />
        <BatchExports
          labels={{ pdf: 'EXPORT PDF REPORT', workbook: 'EXPORT SPREADSHEET', share: 'SHARE REPORT' }}
        />
      </View>
    </BatchForm>
  );
}

/**
 * Has to stand inside BatchForm, since it asks useEditedBatch for the editor instead of getting it
 * as a prop.
 */
function Summary() {
  const { editor } = useEditedBatch();
  const isDirty = useStore(editor, ({ save }) => save.dirty);
  const { displayNumber, aggregate, pages } = useStore(editor, ({ batch }) => batch);
  return (
    <>
      <Text aria-live="polite" style={isDirty ? styles.unsaved : styles.saved}>
        {isDirty ? 'UNSAVED REVIEW CHANGES' : 'REVIEW SAVED OFFLINE'}
      </Text>
      <View style={styles.figures}>
        <Figure label="APP BATCH" value={displayNumber} />
        <Figure label="REVIEWED ROUNDS" value={aggregate.measuredRoundCount} />
        <Figure label="SHEETS" value={pages.length} />
      </View>
    </>
  );
}

const Figure = ({ label, value }: { label: string; value: string | number }) => (
  <View>
    <Text style={styles.figure}>{value}</Text>
    <Text style={textStyles.cardMeta}>{label}</Text>
  </View>
);

/**
 * A place of null marks a value of the whole batch. ReviewRound passes the sheet and row of its
 * round to the same cell instead.
 */
function BatchCells() {
  const { fields } = useStore(useEditedBatch().editor, ({ batch }) => batch.template);
  return (
    <>
      <Text accessibilityRole="header" style={styles.subheading}>
        Basic batch measurements
      </Text>
      <Text style={textStyles.smallMuted}>
        Use this for one batch-level value per selected measurement. It is separate from the per-round
        statistics.
      </Text>
      {fields.map((field) => (
        <ReviewCell field={field} key={field.key} place={null} />
      ))}
    </>
  );
}

/**
 * A sheet with exactly the fixed number of rows is called a worksheet, any other number is told as
 * it is: 30 rows give “30 imported rows”. The 12 in the text is written out and has to be changed
 * along with the constant.
 */
const sheetHead = ({ pageIndex, rows }: ReloadWorksheetPage) => ({
  title: `Sheet ${pageIndex}`,
  note:
    rows.length === RELOAD_WORKSHEET_ROWS_PER_PAGE
      ? 'Fixed 12-row worksheet'
      : `${rows.length} imported rows`,
});

/** A round of which nothing was read stays closed: a sheet is seldom full. */
function ReviewRound({ place, fields }: RoundProps) {
  const { editor } = useEditedBatch();
  // Looked at once, when the round is first drawn, and through getState, so that the round doesn't
  // subscribe to the batch for this. Nothing sets it back to false: a round whose values are
  // emptied later stays open under the hands of whoever is typing.
  const [isOpen, setOpen] = useState(() => !isRoundBlank(editor.getState().batch, place));
  // Keeps the same input object for as long as the place is the same, so BatchField doesn't get a
  // new one at each drawing.
  const input = useMemo(() => reviewRoundInput(place), [place]);
  const title = `ROUND ${place.rowIndex + 1}`;
  return (
    <View style={styles.round}>
      <Text accessibilityRole="header" style={styles.roundTitle}>
        {title}
      </Text>
      {isOpen ? (
        <>
          <BatchField input={input} />
          {fields.map((field) => (
            <ReviewCell field={field} key={field.key} place={place} />
          ))}
        </>
      ) : (
        <Button
          accessibilityLabel={`Enter values for ${title}`}
          label="NOTHING READ · ENTER VALUES"
          onPress={() => setOpen(true)}
          variant="ghost"
        />
      )}
    </View>
  );
}
