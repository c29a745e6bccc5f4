/*
 * Shows the record sheet of a run for editing, with its saved history below. Unsaved text lives in
 * the bench's sheet store and not in these components: fields send their changes to the store, and
 * the sheet is drawn from its draft or, failing that, from the saved record. Saving and discarding
 * need a draft, while the export needs a saved record and no draft, so a file never leaves out
 * edits that are on the screen. The three share one outcome, so one cannot be started while
 * another is under way.
 */
import { Text, View } from 'react-native';
import { useStore } from 'zustand';
import { useOutcome } from '../../../core/use-outcome';
import { errorText } from '../../../shared/error-text';
import { AS_DATE } from '../../../ui/form/typed-date';
import { QuietLine } from '../../../ui/QuietLine';
import { LdButton } from '../../../ui/strong/LdButton';
import { LdChoices } from '../../../ui/strong/LdChoices';
import { LdInput } from '../../../ui/strong/LdInput';
import { LdOutcome } from '../../../ui/strong/LdOutcome';
import { loadDevelopmentCommonStyles as common } from '../../../ui/strong/styles';
import {
  groupSizeProblem,
  MANUAL_MEASUREMENT_UNITS,
  MANUAL_VELOCITY_UNITS,
  type ManualResultRecord,
  type ManualResultRow,
  manualResultHistory,
  type SavedManualRecord,
  shootingDateProblem,
  shotCountProblem,
} from '../../capture/manual-record';
import type { DevelopmentPointResult, DevelopmentRun } from '../../model/records/run-types';
import type { Places } from '../../workbench/place';
import { WordsToChange } from '../../workbench/writes/require-done';
import { useBench, useIsLocked } from '../bench-context';
import { Fold } from '../Fold';
import { usePointName } from '../point-name';
import { type ToldBeside, useWrittenWords } from '../written-words';
import { SheetHistory } from './SheetHistory';

const AS_ENTERED =
  'Optional as-entered record sheet. Blank means not recorded; zero stays zero. Velocity data is optional. This sheet does not calculate statistics or update the existing run measurements.';
const WHAT_COUNTS =
  'This is your sheet, word for word. The analysis goes by what stands at the test points above: enter groups and velocities there.';
/**
 * Serves both as the general failure text of the outcome and as the fallback when an error from
 * saving has no words of its own.
 */
const UNCONFIRMED = 'The record could not be confirmed.';
const NO_CONVERSION = 'Recorded group unit — changing this label does not convert the entered value.';

/**
 * The units are shown exactly as they are stored, without a translation into other words.
 */
const asTyped = (unit: string) => unit;

/** What somebody wrote on the range, word for word. */
export function RecordSheet({ place }: { place: Places['run'] }) {
  const { run, snapshot } = place;
  const { recordSheets } = useBench();
  const history = manualResultHistory(snapshot.evidence, run);
  // Any draft counts as unsaved, even one whose text equals what was saved: it is its presence
  // that is tested, not its content.
  const isDirty = useStore(recordSheets, ({ draft }) => draft !== null);
  const saved = history.length > 0 ? `${history.length} saved` : 'Nothing recorded yet';
  return (
    <Fold summary={isDirty ? `${saved} · unsaved text` : saved} title="MANUAL RECORDS & COMMENTS">
      <OpenSheet latest={history[0]} run={run} />
      <SheetHistory history={history} />
    </Fold>
  );
}

interface OpenSheetProps {
  run: DevelopmentRun;
  /**
   * The first of the history, undefined until something was saved.
   */
  latest: SavedManualRecord | undefined;
}

function OpenSheet({ run, latest }: OpenSheetProps) {
  const { recordSheets } = useBench();
  const isLocked = useIsLocked();
  const outcome = useOutcome(UNCONFIRMED);
  const draft = useStore(recordSheets, (state) => state.draft);
  // The draft goes first, so that leaving the screen and coming back does not hide unsaved text as
  // long as the store holds it.
  const record = draft ?? recordSheets.savedRecord(run);
  // Turns off fields as well as buttons: text typed during a save might otherwise miss it.
  const isOff = isLocked || outcome.doing !== null;
  /** The words leave the app as they are, in a table that has no other charge. */
  const { toldBeside } = useWrittenWords();

  // Gives the text that the outcome shows. Pressing the button is possible only with a draft, and
  // a failure leaves through the outcome and not through the fields.
  async function save(): Promise<string> {
    // `save` takes no argument and goes by what the store holds, so the date must be put there in
    // its read form first. Done afterwards, the record would keep the date as it was typed.
    line('shootingDate').onChangeText(AS_DATE.read(record.shootingDate));
    try {
      return await recordSheets.save();
    } catch (error) {
      // Words that need changing are not treated as a failed save: the outcome gets an empty text,
      // without the advice to look at the history.
      if (error instanceof WordsToChange) return '';
      // A failure may come after the record was written, hence the advice to look before trying
      // again.
      throw new Error(
        `${errorText(error, UNCONFIRMED)} Check saved history before repeating; unchanged retries reuse the same record identity.`,
      );
    }
  }

  // The props that the three fields of the sheet have in common. They are spread first in the JSX,
  // so that a field can add its label and error.
  const line = (member: 'title' | 'shootingDate' | 'notes') => ({
    disabled: isOff,
    value: record[member],
    // Changes the record that the store hands over, not the one drawn last. Two edits in quick
    // succession therefore do not undo each other.
    onChangeText: (text: string) => recordSheets.edit((current) => ({ ...current, [member]: text })),
  });

  return (
    <>
      <Text style={common.text}>{WHAT_COUNTS}</Text>
      <QuietLine onStrong texts={[AS_ENTERED]} />
      <LdInput {...line('title')} label="Record title" {...toldBeside(record.title)} />
      <LdInput
        {...line('shootingDate')}
        error={
          shootingDateProblem(AS_DATE.read(record.shootingDate)) ??
          AS_DATE.doubt(record.shootingDate)?.message
        }
        label="Shooting date (optional YYYY-MM-DD)"
      />
      <LdInput {...line('notes')} label="Overall comments" multiline {...toldBeside(record.notes)} />
      {record.rows.map((row, i) => (
        <SheetRow
          isOff={isOff}
          key={row.testPointId}
          toldBeside={(words) => toldBeside(words, row.testPointId)}
          result={run.results.find(({ testPointId }) => testPointId === row.testPointId)!}
          place={i + 1}
          row={row}
        />
      ))}
      <LdButton
        disabled={isOff || !draft}
        label={draft ? 'SAVE MANUAL RECORD' : latest ? 'MANUAL RECORD SAVED' : 'NO MANUAL RECORD YET'}
        onPress={() => void outcome.run('Mutable', save)}
        primary
      />
      <View style={common.row}>
        <LdButton
          disabled={isOff || !draft}
          label="DISCARD UNSAVED EDITS"
          onPress={() =>
            void outcome.run('Mutable', async () => {
              // The text returned here becomes the outcome. Only the draft is dropped, after which
              // the sheet shows the saved record again.
              recordSheets.discard();
              return 'Unsaved edits discarded. Saved history was not changed.';
            })
          }
        />
        <LdButton
          disabled={isOff || draft !== null || !latest}
          label="EXPORT SAVED CSV"
          onPress={() => latest && void outcome.run('Mutable', () => recordSheets.exportCsv(run, latest))}
        />
      </View>
      <LdOutcome {...outcome} />
    </>
  );
}

interface SheetRowProps {
  row: ManualResultRow;
  /**
   * Looked up by the row's `testPointId` and asserted to exist, so a sheet may only have rows for
   * points that the run has results for.
   */
  result: DevelopmentPointResult;
  /** From 1. */
  place: number;
  isOff: boolean;
  /** What there is to say of the owner's own words. */
  toldBeside: ToldBeside;
}

/**
 * One point of the sheet, folded up under a short account of what was written. It keeps no state
 * of its own: a change goes to the store and comes back as a new `row`.
 */
function SheetRow({ row, result, place, isOff, toldBeside }: SheetRowProps) {
  const nameOf = usePointName();
  const { recordSheets } = useBench();

  // Replaces the members named in `change` in the row of this point and passes the other rows on
  // untouched. The row is found by its id and not by its position. Choosing a unit goes this way
  // too and leaves the entered number alone.
  const enter = (change: Partial<ManualResultRow>) =>
    recordSheets.edit((record: ManualResultRecord) => ({
      ...record,
      rows: record.rows.map((each) => (each.testPointId === row.testPointId ? { ...each, ...change } : each)),
    }));
  // Covers the text members only; the two units are set through `enter` by their choices.
  const line = (member: 'label' | 'shotCount' | 'groupSize' | 'velocities' | 'assessment' | 'notes') => ({
    disabled: isOff,
    value: row[member],
    onChangeText: (text: string) => enter({ [member]: text }),
  });

  // These are texts, not numbers, so "0" counts as written and gives "0 shots", while an empty
  // field drops out. "1" gives "1 shot" and "5" gives "5 shots". The unit appears only next to a
  // group size, because on its own it would look like an entry. With neither filled in, the
  // summary says "Not recorded", even if there are velocities or comments.
  const written = [
    row.shotCount && `${row.shotCount} ${row.shotCount.trim() === '1' ? 'shot' : 'shots'}`,
    row.groupSize && `${row.groupSize} ${row.measurementUnit}`,
  ];
  return (
    <Fold
      summary={written.filter(Boolean).join(' · ') || 'Not recorded'}
      title={`POINT ${place} · ${nameOf(result)}`}
    >
      <LdInput {...line('label')} label={`Point ${place} user label`} {...toldBeside(row.label)} />
      <LdInput
        {...line('shotCount')}
        error={shotCountProblem(row.shotCount)}
        label="Recorded shot count (optional)"
        numeric
      />
      <LdInput
        {...line('groupSize')}
        error={groupSizeProblem(row.groupSize)}
        label="Recorded group size (optional)"
        numeric
      />
      <Text style={common.muted}>{NO_CONVERSION}</Text>
      <LdChoices
        disabled={isOff}
        labelOf={asTyped}
        onChoose={(measurementUnit) => enter({ measurementUnit })}
        options={MANUAL_MEASUREMENT_UNITS}
        value={row.measurementUnit}
      />
      <LdInput {...line('velocities')} label="Recorded velocities (optional, as entered)" multiline />
      <LdChoices
        disabled={isOff}
        labelOf={asTyped}
        onChoose={(velocityUnit) => enter({ velocityUnit })}
        options={MANUAL_VELOCITY_UNITS}
        value={row.velocityUnit}
      />
      <LdInput {...line('assessment')} label="My assessment (my own words)" {...toldBeside(row.assessment)} />
      <LdInput {...line('notes')} label="Point comments" multiline {...toldBeside(row.notes)} />
    </Fold>
  );
}
