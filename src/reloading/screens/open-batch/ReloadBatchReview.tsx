/*
 * Draws the page on which the values read from a form are compared with its photo and judged.
 * Reviewed wraps the whole page and provides, by context, the list of values to check and the
 * value at hand; the photo, that list and the rounds stand beneath it. BatchForm supplies the
 * editor to the parts inside it, and the template's layout decides between a single table for the
 * batch and a card per sheet. Judgements change the editor's batch at once, but the list to check
 * follows only when the batch is settled.
 */
import { type ReactNode, useMemo, useState } from 'react';
import { Text, View } from 'react-native';
import { useStore } from 'zustand';
import { createStore } from 'zustand/vanilla';
import { FullPage } from '../../../ui/FullPage';
import { FormPage } from '../../../ui/form/FormPage';
import { cardStyles } from '../../../ui/styles/card';
import { textStyles } from '../../../ui/styles/text';
import type { ReloadWorksheetPage } from '../../batch/batch-types';
import { nameOfBatch } from '../../book/card-texts';
import type { BatchEditor } from '../../editor/batch-editor';
import { REVIEW_HEADER, REVIEW_REFERENCES, valueToUse } from '../../editor/review-form';
import { valuesToCheck } from '../../photo/to-check';
import { labelWithUnit } from '../../worksheet/fields';
import { RELOAD_WORKSHEET_ROWS_PER_PAGE } from '../../worksheet/template';
import { reloadingStyles as styles } from '../styles';
import { BatchExports } from './BatchExports';
import { BatchFields } from './BatchFields';
import { BatchForm, type BatchFormTexts, useEditedBatch } from './BatchForm';
import { BatchPages } from './BatchPages';
import { ReviewRounds, ReviewTable } from './ReviewRounds';
import { ReviewContext, type ValueAtHand } from './review-context';
import { SheetPhoto } from './SheetPhoto';
import { StatisticsTable } from './StatisticsTable';
import { TakeSheetOut } from './TakeSheetOut';
import { ToCheck } from './ToCheck';

const TEXTS: BatchFormTexts = {
  saving: 'SAVING REVIEW…',
  unsaved: 'SAVE REVIEW OFFLINE',
  saved: 'REVIEW SAVED OFFLINE',
  close: 'CLOSE BATCH REVIEW',
};

interface ReloadBatchReviewProps {
  editor: BatchEditor;
  onClose: () => void;
}

/** What was read from a photographed form, beside its photo: the doubtful values first, the clear ones together. */
export function ReloadBatchReview({ editor, onClose }: ReloadBatchReviewProps) {
  const { layout } = useStore(editor, ({ batch }) => batch.template);
  const name = useStore(editor, ({ batch }) => nameOfBatch(batch));
  // Reviewed has to enclose the photo as well as the form for both to reach the same context.
  // SheetPhoto stands outside BatchForm and therefore gets the editor as a prop.
  return (
    <Reviewed editor={editor}>
      <FullPage label={`Review ${name}`} onBack={onClose}>
        <SheetPhoto editor={editor} />
        <FormPage>
          <BatchForm
            editor={editor}
            header={REVIEW_HEADER}
            onClose={onClose}
            placeholder="Handwritten value"
            references={REVIEW_REFERENCES}
            texts={TEXTS}
            valueInput={valueToUse}
          >
            <View style={[cardStyles.recordCard, styles.stack]}>
              <View>
                <Text style={[textStyles.eyebrow, textStyles.eyebrowOnLight]}>
                  PHOTO / HANDWRITING REVIEW
                </Text>
                <Text accessibilityRole="header" style={textStyles.cardTitle}>
                  Verify one complete batch
                </Text>
              </View>
              <ToCheck />
              {layout === 'basic_summary' ? (
                <BatchValues />
              ) : (
                <BatchPages headOf={sheetHead} inputOf={REVIEW_REFERENCES.ofPage} Rounds={ReviewRounds} />
              )}
              <Text style={textStyles.cardBody}>
                The source text is retained. AI values affect the statistics only after you approve or correct
                them. Nothing here automatically changes the ballistic calculator.
              </Text>
              <Summary />
              <BatchFields inputs={REVIEW_HEADER} />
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
        </FormPage>
      </FullPage>
    </Reviewed>
  );
}

/** Holds what there is to check. Nothing moves beneath a finger: that is settled anew only when the batch is saved, or goes to another load. */
function Reviewed({ editor, children }: { editor: BatchEditor; children: ReactNode }) {
  // The batch from which the list to check is drawn up. It lags behind the editor while there are
  // unsaved changes.
  const [basis, setBasis] = useState(() => editor.getState().batch);
  // With unsaved changes and the same load the selector returns the old basis, so typing neither
  // redraws this component nor shortens the list. Once dirty is false or the load differs, it
  // returns the batch as it now stands.
  const settled = useStore(editor, ({ batch, save }) =>
    save.dirty && batch.loadId === basis.loadId ? basis : batch,
  );
  // Set while drawing, so the children do not first appear with the old list. In the next pass the
  // selector returns this same batch, which ends the repetition.
  if (settled !== basis) setBasis(settled);
  const known = useStore(editor, editor.known);
  const toCheck = useMemo(() => valuesToCheck(basis, known), [basis, known]);
  // Made once and kept for as long as the review is open; it starts at the first value to check,
  // or at null if there is none. A list drawn up later does not move it. As a store of its own it
  // lets a touch redraw those who subscribe to it, and not the whole review.
  const [atHand] = useState(() =>
    createStore<ValueAtHand | null>(() => {
      const [first] = toCheck;
      return first ? { place: first.place, fieldKey: first.field.key } : null;
    }),
  );
  // Memoized because a new object here would redraw everything that reads the context. The set
  // answers quickly whether a given value is on the list.
  const review = useMemo(
    () => ({ toCheck, keysToCheck: new Set(toCheck.map(({ key }) => key)), atHand }),
    [toCheck, atHand],
  );
  return <ReviewContext value={review}>{children}</ReviewContext>;
}

function Summary() {
  const { editor } = useEditedBatch();
  const isDirty = useStore(editor, ({ save }) => save.dirty);
  // These figures come from the live batch, not from the basis that Reviewed holds back.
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
 * The basic layout has no cards per sheet, so the button to take the sheet out stands here, for
 * page 1.
 */
function BatchValues() {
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
      <ReviewTable fields={fields} places={WHOLE_BATCH} />
      <TakeSheetOut pageIndex={1} />
    </>
  );
}

/**
 * The null is the place of the batch as a whole: ReviewTable draws one line for it, without a
 * number column. Kept outside the component so that the array stays the same between drawings.
 */
const WHOLE_BATCH = [null];

/**
 * A page whose row count differs from the worksheet's came from elsewhere, and its note gives its
 * own count: 20 rows read "20 imported rows". The 12 in the other note is plain text and does not
 * follow the constant.
 */
const sheetHead = ({ pageIndex, rows }: ReloadWorksheetPage) => ({
  title: `Sheet ${pageIndex}`,
  note:
    rows.length === RELOAD_WORKSHEET_ROWS_PER_PAGE
      ? 'Fixed 12-row worksheet'
      : `${rows.length} imported rows`,
});
