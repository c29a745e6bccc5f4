/*
 * Draws the form in which a batch is typed straight into the app. ReloadBatchEntry hands the
 * editor, the inputs and the button texts to BatchForm, and the parts inside get the editor back
 * through useEditedBatch, so they have to stand beneath that form. The layout of the batch's
 * template decides whether one set of values is asked for or pages of rounds. Typed values and
 * added pages land in the one editor, from which the save state and the notes are drawn.
 */
import { useMemo } from 'react';
import { Text, View } from 'react-native';
import { useStore } from 'zustand';
import { ignoreSecondTap } from '../../../shared/second-tap';
import { Button } from '../../../ui/Button';
import { QuietLine } from '../../../ui/QuietLine';
import { textStyles } from '../../../ui/styles/text';
import { Title } from '../../../ui/Title';
import { unlikeRounds } from '../../batch/charge';
import { appendManualReloadRoundsPage } from '../../batch/manual-entry';
import type { BatchEditor } from '../../editor/batch-editor';
import { ENTRY_HEADER, ENTRY_REFERENCES, entryValueInput, roundsOfPage } from '../../editor/entry-form';
import { type RoundPlace, roundNumber } from '../../editor/inputs';
import type { ReloadWorksheetLayout } from '../../worksheet/template';
import { reloadingStyles as styles } from '../styles';
import { BatchExports } from './BatchExports';
import { BatchFields } from './BatchFields';
import {
  BatchForm,
  type BatchFormTexts,
  useEditedBatch,
  useIsLocked,
  useIsNew,
  useIsUnsaved,
} from './BatchForm';
import { BatchPages, type RoundsProps } from './BatchPages';
import { StatisticsTable } from './StatisticsTable';

const TEXTS: BatchFormTexts = {
  saving: 'SAVING BATCH OFFLINE',
  unsaved: 'SAVE BATCH OFFLINE',
  saved: 'BATCH SAVED OFFLINE',
  close: 'CLOSE SAVED BATCH',
  saveAndClose: 'SAVE AND CLOSE',
};

/**
 * The Record type asks for an entry per layout: a layout added to the template type does not
 * compile until it has its texts here.
 */
const LAYOUTS: Readonly<Record<ReloadWorksheetLayout, { name: string; title: string; note: string }>> = {
  basic_summary: {
    name: 'BASIC BATCH',
    title: 'Fill in one batch',
    note: "Typed values are recorded as manual evidence and feed this batch's reports.",
  },
  individual_rounds: {
    name: 'INDIVIDUAL ROUNDS',
    title: 'Fill in each round',
    note: "Typed values are recorded as manual evidence and feed this batch's reports and statistics.",
  },
};

interface ReloadBatchEntryProps {
  editor: BatchEditor;
  onClose: () => void;
}

/** Fills a batch without paper. */
export function ReloadBatchEntry({ editor, onClose }: ReloadBatchEntryProps) {
  const { layout } = useStore(editor, ({ batch }) => batch.template);
  const { name, title, note } = LAYOUTS[layout];
  return (
    <BatchForm
      editor={editor}
      header={ENTRY_HEADER}
      nextOpensPages
      onClose={onClose}
      placeholder="Enter in app"
      references={ENTRY_REFERENCES}
      texts={TEXTS}
      valueInput={entryValueInput}
    >
      <View style={styles.stack}>
        <Text style={[textStyles.eyebrow, textStyles.eyebrowOnLight]}>ENTER IN APP / {name}</Text>
        <Title accessibilityRole="header" style={textStyles.cardTitle}>
          {title}
        </Title>
        <QuietLine
          texts={[
            `Fill the list, then use SAVE BATCH OFFLINE. ${note} Printing or scanning a form is optional.`,
          ]}
        />
        <SaveState />
        <BatchFields inputs={ENTRY_HEADER} />
        <MeasuredCharge />
        {layout === 'basic_summary' ? <BatchValues /> : <RoundValues />}
        <Exports />
      </View>
    </BatchForm>
  );
}

/**
 * Draws nothing while unlikeRounds has nothing to say. Because the selector returns a text, typing
 * redraws this note only when its wording changes.
 */
function MeasuredCharge() {
  const text = useStore(useEditedBatch().editor, ({ batch }) => unlikeRounds(batch));
  return text === '' ? null : <Text style={textStyles.cardBody}>{text}</Text>;
}

/**
 * Two flags make four texts. A new batch reads NOTHING ENTERED YET until it is changed and NOT
 * SAVED YET after that; a stored one goes between SAVED OFFLINE and UNSAVED CHANGES. The saved
 * colour needs both flags to be false, so a new, untouched batch already has the unsaved look.
 */
function SaveState() {
  const { editor } = useEditedBatch();
  const isNew = useIsNew();
  const isDirty = useStore(editor, ({ save }) => save.dirty);
  const number = useStore(editor, ({ batch }) => batch.displayNumber);
  return (
    <Text aria-live="polite" style={isNew || isDirty ? styles.unsaved : styles.saved}>
      {isDirty
        ? isNew
          ? 'NOT SAVED YET'
          : 'UNSAVED CHANGES'
        : isNew
          ? 'NOTHING ENTERED YET'
          : 'SAVED OFFLINE'}{' '}
      · {number}
    </Text>
  );
}

function BatchValues() {
  const { fields } = useStore(useEditedBatch().editor, ({ batch }) => batch.template);
  // A null place means the batch as a whole, where EntryRound passes the place of its round. The
  // inputs are built again only when the template's fields change.
  const inputs = useMemo(() => fields.map((field) => entryValueInput(field, null)), [fields]);
  return (
    <>
      <Text accessibilityRole="header" style={styles.subheading}>
        SELECTED BATCH MEASUREMENTS
      </Text>
      <Text style={textStyles.smallMuted}>
        Every field selected on the previous screen is directly fillable here.
      </Text>
      <BatchFields inputs={inputs} />
    </>
  );
}

function RoundValues() {
  const { editor } = useEditedBatch();
  const isLocked = useIsLocked();
  function addPage() {
    // The new page's head comes to lie beneath the finger.
    ignoreSecondTap();
    // The longer batch raises the page count that BatchPages follows, and the new page's card
    // starts open there.
    editor.change((batch) => appendManualReloadRoundsPage(batch));
  }
  return (
    <>
      <Text accessibilityRole="header" style={styles.subheading}>
        PER-ROUND VALUES
      </Text>
      <QuietLine
        texts={[
          'Each page contains 12 app-entry rows. Add another page whenever you need more rounds; exports include every page and every row.',
        ]}
      />
      <View style={styles.stack}>
        <BatchPages
          headOf={(page) => {
            const [first, last] = roundsOfPage(page);
            return { title: `ROUNDS ${first}–${last}` };
          }}
          inputOf={ENTRY_REFERENCES.ofPage}
          Rounds={EntryRounds}
        />
        <Button disabled={isLocked} label="ADD ANOTHER 12 ROUNDS" onPress={addPage} />
      </View>
      <StatisticsTable
        deviation="SD"
        nameOf={({ label }) => label}
        note="N / average / sample SD / extreme spread / minimum / maximum."
        title="LIVE MANUAL-ENTRY STATISTICS"
      />
    </>
  );
}

/**
 * Kept outside RoundValues on purpose: a component made anew at each drawing would be a new type
 * to React, which would then throw away the rows with their inputs and focus. The row index is
 * enough as a key because the places handed in belong to one page.
 */
const EntryRounds = ({ places, fields }: RoundsProps) =>
  places.map((place) => <EntryRound fields={fields} key={place.rowIndex} place={place} />);

function EntryRound({ place, fields }: Pick<RoundsProps, 'fields'> & { place: RoundPlace }) {
  // The round's own reference comes first, then its values in the order of the template. The list
  // is kept as long as place is the same object, which PageCard sees to by memoizing its places.
  const inputs = useMemo(
    () => [ENTRY_REFERENCES.ofRound(place), ...fields.map((field) => entryValueInput(field, place))],
    [place, fields],
  );
  return (
    <View style={styles.round}>
      <Text accessibilityRole="header" style={styles.roundTitle}>
        ROUND {roundNumber(place)}
      </Text>
      <BatchFields inputs={inputs} />
    </View>
  );
}

/**
 * The reminder comes and goes with the unsaved state, while the export buttons are drawn either
 * way.
 */
function Exports() {
  return (
    <>
      {useIsUnsaved() && (
        <Text style={textStyles.cardBody}>
          Save the batch before exporting so the PDF and XLSX use this complete list.
        </Text>
      )}
      <BatchExports
        labels={{ pdf: 'SAVE COMPLETE PDF', workbook: 'SHARE COMPLETE XLSX', share: 'SHARE PDF' }}
      />
    </>
  );
}
