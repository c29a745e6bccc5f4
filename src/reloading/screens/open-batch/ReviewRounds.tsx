/*
 * Draws the read values as a table like the sheet's, for the rounds of one page or for the batch
 * as a whole. Touching a value opens its ReviewCell beneath the line, unless it is on the list to
 * check: then the form's guide is sent to it there. Each line remembers for itself what it has
 * open, while the values, the guide's questions and the value at hand are shared through the
 * editor, the form and the review context. Values that were read clearly can be approved together
 * below the table.
 */
import { memo, type ReactNode, useMemo, useState } from 'react';
import { Text, View, type ViewStyle } from 'react-native';
import { useStore } from 'zustand';
import { readNumber } from '../../../shared/numbers';
import { textOf } from '../../../shared/stored-values';
import { Button } from '../../../ui/Button';
import { useFormState } from '../../../ui/form/Form';
import { FormInput } from '../../../ui/form/FormInput';
import { Pressable } from '../../../ui/Pressable';
import { textStyles } from '../../../ui/styles/text';
import { isCounted, isRead, type ReloadCell } from '../../batch/cell';
import {
  type CellPlace,
  cellAt,
  otherNumberOnSheet,
  placeKey,
  type RoundPlace,
  roundNumber,
} from '../../editor/inputs';
import { REVIEW_REFERENCES, reviewBadge, reviewValueInputs } from '../../editor/review-form';
import { approveValues, clearValues } from '../../photo/to-check';
import { labelWithUnit, type ReloadWorksheetField } from '../../worksheet/fields';
import { reloadingStyles as styles } from '../styles';
import { useEditedBatch, useIsLocked } from './BatchForm';
import type { RoundsProps } from './BatchPages';
import { ReviewCell } from './ReviewCell';
import { useReview } from './review-context';
import { TakeSheetOut } from './TakeSheetOut';

/** The rounds of a sheet as they stand on the paper. A sheet is seldom full: the blank ones come when asked for. */
export function ReviewRounds({ places, fields }: RoundsProps) {
  const { editor } = useEditedBatch();
  // Chosen once, when the sheet is first drawn: rounds with at least one value read. A round whose
  // values are cleared later therefore does not vanish from under the finger.
  const [shown, setShown] = useState(() => {
    const { batch } = editor.getState();
    // A field without a cell at this place adds nothing to the list.
    const cellsOf = (place: RoundPlace) => fields.flatMap(({ key }) => cellAt(batch, place, key) ?? []);
    return places.filter((place) => cellsOf(place).some(isRead));
  });
  // With 12 places and 5 shown the button offers 7. It then shows them all, the count becomes 0
  // and the button goes.
  const blankCount = places.length - shown.length;
  return (
    <>
      <ReviewTable fields={fields} places={shown} />
      {blankCount > 0 && (
        <Button
          label={`SHOW BLANK ROUNDS (${blankCount})`}
          onPress={() => setShown([...places])}
          variant="ghost"
        />
      )}
      {places[0] && <TakeSheetOut pageIndex={places[0].pageIndex} />}
    </>
  );
}

interface ReviewTableProps {
  /** One without a place holds the values of the batch as a whole. */
  places: readonly CellPlace[];
  fields: readonly ReloadWorksheetField[];
}

/** Values beneath their headings: compared with the photo at a glance, and approved together. */
export function ReviewTable({ places, fields }: ReviewTableProps) {
  // Without places neither the headings nor the button for clear values is drawn.
  if (places.length === 0) return null;
  return (
    <>
      <View>
        <Columns fields={fields} lead={places[0] && <Text style={styles.readHeading}>NO.</Text>}>
          {(field) => <Text style={styles.readHeading}>{labelWithUnit(field)}</Text>}
        </Columns>
        {places.map((place) => (
          <Line fields={fields} key={place?.rowIndex ?? 'batch'} place={place} />
        ))}
      </View>
      <ClearValues pageIndex={places[0]?.pageIndex} />
    </>
  );
}

/** What a gloved finger still tells apart; more columns take a second line. */
const MOST_COLUMNS = 6;

interface ColumnsProps {
  fields: readonly ReloadWorksheetField[];
  lead: ReactNode;
  children: (field: ReloadWorksheetField) => ReactNode;
}

function Columns({ fields, lead, children }: ColumnsProps) {
  // Fields are spread evenly instead of filling the first line. 8 fields need ceil(8 / 6) = 2
  // lines, so ceil(8 / 2) = 4 stand in a line at 25% each; 7 fields give 4 and 3 at the same
  // width. Headings and values both go through here, which keeps them aligned.
  const lines = Math.ceil(fields.length / MOST_COLUMNS);
  const width = `${100 / Math.ceil(fields.length / lines)}%` as const;
  return (
    <View style={styles.readLine}>
      {lead && <View style={styles.readNumber}>{lead}</View>}
      <View style={styles.readValues}>
        {fields.map((field) => (
          <View key={field.key} style={{ width }}>
            {children(field)}
          </View>
        ))}
      </View>
    </View>
  );
}

/**
 * Stands in a line's open state beside the keys of fields, so no field may have this text as its
 * key.
 */
const NUMBER = 'the handwritten number';

/** A round. Touching one of its values opens that value beneath it. */
const Line = memo(function Line({ place, fields }: { place: CellPlace; fields: ReviewTableProps['fields'] }) {
  const { editor } = useEditedBatch();
  const { keysToCheck, atHand } = useReview();
  const form = useFormState();
  const { guide } = form;
  // Holds the key of the open field, NUMBER for the handwritten round number, or null. One value
  // at a time is open in a line.
  const [open, setOpen] = useState<string | null>(null);
  // True for a value on the list to check. Such a value is opened there and not in the line, so
  // that it does not get two cells.
  const isAbove = (fieldKey: string) => keysToCheck.has(placeKey(place, fieldKey));
  const wanted = useStore(guide, (state) => fields.find(({ key }) => placeKey(place, key) === state.wanted));
  // Opens the field that the guide points at, while drawing. The comparison with open stops the
  // repetition.
  if (wanted && wanted.key !== open && !isAbove(wanted.key)) setOpen(wanted.key);
  const number = useStore(
    editor,
    ({ batch }) => place && batch.pages[place.pageIndex - 1]?.rows[place.rowIndex]?.handwrittenRoundNumber,
  );

  // A null place has no number, and a missing page or row gives undefined, which is turned into
  // null here. The mark appears beside the round's number only if there is something to show.
  const onSheet = place && otherNumberOnSheet(roundNumber(place), number ?? null);
  // Undefined while nothing or the round number is open, so no ReviewCell is drawn then.
  const opened = fields.find(({ key }) => key === open);
  function touch(fieldKey: string) {
    // The open value's input may be about to go, so the form leaves it first, while a question
    // about it can still be raised.
    if (opened) form.leave(reviewValueInputs(opened, place).value);
    atHand.setState({ place, fieldKey }, true);
    // A value on the list to check is shown there by the guide. Any other opens beneath its line,
    // and a second touch closes it.
    if (isAbove(fieldKey)) guide.goTo(placeKey(place, fieldKey));
    else setOpen(open === fieldKey ? null : fieldKey);
  }
  return (
    <>
      <Columns
        fields={fields}
        lead={
          place && (
            <Pressable
              accessibilityLabel={`Handwritten number of round ${roundNumber(place)}`}
              accessibilityRole="button"
              onPress={() => setOpen(open === NUMBER ? null : NUMBER)}
              style={[styles.readCell, styles.readLead]}
            >
              <Text style={styles.readRound}>{roundNumber(place)}</Text>
              {!!onSheet && <Text style={styles.readMark}>“{onSheet}”</Text>}
            </Pressable>
          )
        }
      >
        {(field) => (
          <ReadValue
            field={field}
            isDoubtful={isAbove(field.key)}
            isOpen={field === opened}
            onTouch={() => touch(field.key)}
            place={place}
          />
        )}
      </Columns>
      {open !== null && (
        <View style={styles.readOpened}>
          {open === NUMBER && place && <RoundNumber place={place} />}
          {opened && <ReviewCell field={opened} onJudged={() => setOpen(null)} place={place} />}
        </View>
      )}
    </>
  );
});

function RoundNumber({ place }: { place: RoundPlace }) {
  // Kept between drawings, so that the form sees the same input for as long as the place is the
  // same.
  const input = useMemo(() => REVIEW_REFERENCES.ofRound(place), [place]);
  return <FormInput field={input} />;
}

interface ReadValueProps {
  field: ReloadWorksheetField;
  place: CellPlace;
  /** It is compared by itself. */
  isDoubtful: boolean;
  isOpen: boolean;
  onTouch: () => void;
}

/**
 * Subscribes to its own cell and to whether the guide has a problem with it, so a judgement
 * elsewhere need not redraw it.
 */
function ReadValue({ field, place, isDoubtful, isOpen, onTouch }: ReadValueProps) {
  const cell = useStore(useEditedBatch().editor, ({ batch }) => cellAt(batch, place, field.key));
  const isAsked = useStore(
    useFormState().guide,
    ({ problems }) => problems[placeKey(place, field.key)] !== undefined,
  );
  // The column keeps its width, so the values after a missing cell stay beneath their headings.
  if (!cell) return null;
  const text = textAsWritten(cell);
  // An open question goes before the cell's state: even a value that already counts shows the
  // question mark until the question is settled.
  const { look, mark } = isAsked ? DOUBTFUL : lookOf(cell, isDoubtful);
  const round = place ? `, round ${roundNumber(place)}` : '';
  return (
    <Pressable
      accessibilityLabel={`${field.label}${round}: ${text || 'nothing'}, ${reviewBadge(cell)}`}
      accessibilityRole="button"
      aria-expanded={isOpen}
      onPress={onTouch}
      style={[styles.readCell, look, isOpen && styles.readOpen]}
    >
      <Text numberOfLines={field.kind === 'text' ? 2 : 1} style={styles.readText}>
        {text || '–'}
      </Text>
      {!!mark && <Text style={styles.readMark}>{mark}</Text>}
    </Pressable>
  );
}

/** "165.0" is compared more easily with the sheet than the 165 that it stands for. */
const textAsWritten = ({ raw, proposed }: ReloadCell): string =>
  raw !== null && readNumber(raw) === proposed ? raw : textOf(proposed);

/** A value's state, by colour and by mark. */
function lookOf(cell: ReloadCell, isDoubtful: boolean): { look?: ViewStyle; mark?: string } {
  if (cell.review === 'rejected') return { look: styles.readRejected, mark: '✕' };
  if (isCounted(cell)) return { look: styles.readCounted, mark: '✓' };
  return isDoubtful ? DOUBTFUL : {};
}

const DOUBTFUL = { look: styles.readDoubtful, mark: '?' };

/**
 * Gets no page index for the batch as a whole, whose place is null.
 */
function ClearValues({ pageIndex }: { pageIndex: number | undefined }) {
  const { editor } = useEditedBatch();
  const { keysToCheck } = useReview();
  const isLocked = useIsLocked();
  // Serves the label and hides the button at 0. The press draws up the list again from the batch
  // as it then stands, so what is approved does not depend on the last drawing. Values on the list
  // to check are handed along to be kept out.
  const count = useStore(editor, ({ batch }) => clearValues(batch, pageIndex, keysToCheck).length);
  if (count === 0) return null;
  return (
    <>
      <Text style={textStyles.smallMuted}>
        The values without a mark were read clearly. Compare them with the photo; touch one to correct it.
      </Text>
      <Button
        disabled={isLocked}
        label={count === 1 ? 'APPROVE 1 CLEAR VALUE' : `APPROVE ${count} CLEAR VALUES`}
        onPress={() =>
          editor.change((batch) => approveValues(batch, clearValues(batch, pageIndex, keysToCheck)))
        }
        variant="success"
      />
    </>
  );
}
