/*
 * Lets the owner go through the rows proposed from a range record, correct them, approve or reject
 * them, and apply the approved ones to the run. The typed texts and the state of the rows live in
 * the intakeDesk store; the form reaches them through an access object, and this component itself
 * holds only which row is open. After each decision the next undecided row opens, and when there
 * is none the form's bar comes into view. Rows that are already in the run or settled elsewhere
 * count as closed.
 */
import { useMemo, useState } from 'react';
import { StyleSheet, Text, View } from 'react-native';
import { useCore } from '../../../core/core-context';
import type { ShownOutcome } from '../../../core/use-outcome';
import { toldAside } from '../../../records/charges/counted-as';
import { MovablePhoto } from '../../../reloading/screens/MovablePhoto';
import { useShownPhoto } from '../../../targets/photos/screens/use-shown-photo';
import { FewAtFirst } from '../../../ui/FewAtFirst';
import { Form, useFormState, useStoredForm } from '../../../ui/form/Form';
import { useFormPage } from '../../../ui/form/FormPage';
import { fieldProblem, judgeField } from '../../../ui/form/fields';
import type { FormTextsAccess } from '../../../ui/form/form-state';
import { shownText } from '../../../ui/form/typed-texts';
import { QuietLine } from '../../../ui/QuietLine';
import { LdButton } from '../../../ui/strong/LdButton';
import { LdChoices } from '../../../ui/strong/LdChoices';
import { LdCard, LdNotice } from '../../../ui/strong/panels';
import { loadDevelopmentCommonStyles as common } from '../../../ui/strong/styles';
import { type IntakeField, intakeFieldKey, intakeFields, rowSizeDoubt } from '../../intake/fields';
import { misreadIn } from '../../intake/misread';
import { isInRun, rowsToApply, runWithShots } from '../../intake/review';
import { isRowSettled, settledOfIntake, settledText } from '../../intake/rounds-in-runs';
import { countedRounds } from '../../model/plans/counted-rounds';
import { roundsAt } from '../../model/plans/round-charge';
import type { ControlledIntake, IntakeRow, QuarantineItem } from '../../model/records/intake-types';
import type { DevelopmentRun } from '../../model/records/run-types';
import { roundsAsHeld } from '../../model/runs/held-charge';
import { runNameAmong } from '../../workflow/run-names';
import { useBench, useWorkbench, useWorkbenchState } from '../bench-context';
import { useChosenUnits } from '../chosen-units';
import { Fold } from '../Fold';
import { usePointName } from '../point-name';
import { usePlannedPowder } from '../written-words';
import { IntakeRowPart } from './IntakeRowPart';

interface IntakeReviewProps {
  intake: ControlledIntake;
  run: DevelopmentRun;
  isBusy: boolean;
  outcome: ShownOutcome;
}

/**
 * The same name is given to the form and to the page, which must match for showForm to find it.
 */
const FORM = 'intake';

const sourceNote = ({ sourceFileName, sourceSha256, parser }: ControlledIntake): string =>
  `SOURCE: ${sourceFileName} · SHA-256 ${sourceSha256 ?? 'unavailable'}. Parser: ${parser.detectedFormat}.`;

const RAW_STAYS = 'Raw values stay unchanged when you correct a proposal.';

/**
 * The row number is left out when there is none: with row 4 the text begins "QUARANTINED ROW 4:",
 * without it "QUARANTINED:".
 */
const noticeOf = ({ sourceRowNumber, reason, raw }: QuarantineItem): string =>
  `QUARANTINED${sourceRowNumber ? ` ROW ${sourceRowNumber}` : ''}: ${reason} Raw: ${raw}`;

/** What a range record seems to say, row by row, and what nobody could read in it. */
export function IntakeReview({ intake, run, isBusy, outcome }: IntakeReviewProps) {
  const labelOf = usePointLabels(run);
  const { intakeDesk } = useBench();
  const snapshot = useWorkbenchState((state) => state.snapshot);
  const units = useChosenUnits();
  const { velocityUnit: unit } = units;
  const { rows, quarantine, source } = intake;
  // Worked out once for each intake and snapshot, as every row, the status and the list of waiting
  // rows all ask for it.
  const settled = useMemo(() => settledOfIntake(intake, snapshot), [intake, snapshot]);
  const isClosed = (row: IntakeRow) => isInRun(run, intake, row) || isRowSettled(intake, row, settled);
  // Reads the rows from the store and not from the props: right after an approval the props still
  // show the row as unreviewed, and the same row would open again.
  const nextRow = () => {
    const waits = (row: IntakeRow) => row.review === 'unreviewed' && !isClosed(row);
    return intakeDesk.getState().intake?.rows.find(waits)?.id ?? null;
  };
  // The function itself is passed, so React calls it for the first render only. Later the open row
  // changes through choose alone, and new props don't move the owner to another row.
  const [openId, choose] = useState(nextRow);
  const page = useFormPage();

  // To be called after the decision has reached the store, since nextRow looks there.
  function goOn() {
    const next = nextRow();
    choose(next);
    // Its button stands beneath the page while the form is in view.
    if (next === null) page?.showForm(FORM);
  }

  const { navigation } = useCore();
  /** A session of many charges, which the app shares out elsewhere. */
  const isSession =
    ['garmin_csv', 'labradar_legacy_csv'].includes(intake.parser.id) && run.results.length > 1;
  const { rounds } = usePlannedPowder();
  // The functions ask the store each time they are called, so typing doesn't make a new access
  // object; only another desk, unit, run or set of rounds does. Without an intake the texts are
  // empty and the order has no fields.
  const access = useMemo((): FormTextsAccess<IntakeField> => {
    const textOf = (field: IntakeField) => {
      const { intake: current, typed } = intakeDesk.getState();
      return current ? shownText(current, typed, field) : '';
    };
    return {
      subscribe: intakeDesk.subscribe,
      textOf,
      enter: intakeDesk.enter,
      problemOf: (field) => fieldProblem(field, textOf(field)),
      // The field's own rules come first. Only when they have nothing to say is the value weighed
      // against the run, so one field never tells two things at once.
      judge(field, text = textOf(field)) {
        const { intake: current } = intakeDesk.getState();
        return (
          judgeField(field, text, undefined, false) ??
          (current ? rowSizeDoubt(current, field.key, run) : undefined)
        );
      },
      // Finds the row by the key of its notes; for the key of any other field no row matches and
      // nothing is told.
      countedAt({ key }) {
        const row = intakeDesk.getState().intake?.rows.find((each) => intakeFieldKey(each, 'notes') === key);
        return row && toldAside(countedRounds(roundsAt(roundsAsHeld(rounds, run.results), row.testPointId)));
      },
      // The fields of all rows one after another, in the order of the rows, whichever of them is
      // open.
      order: () =>
        (intakeDesk.getState().intake?.rows ?? []).flatMap((row) =>
          intakeFields(row, 1, unit).map(({ key }) => key),
        ),
    };
  }, [intakeDesk, unit, run, rounds]);
  const form = useStoredForm(
    { name: FORM, onStrong: true, readOnly: isBusy, onStoodBy: useWorkbench().standBy, units },
    access,
  );

  /** Whether rows can enter the run as they stand; else the first that can't opens, and says why. */
  function check(toCheck: readonly IntakeRow[]): boolean {
    // Gathers the problems of all the rows given, but opens only the first row that has one. If
    // rows 2 and 3 of three have problems, row 2 opens, the guide gets those of both, and the
    // answer is false. The guide is called with an empty list as well when nothing is wrong.
    const problems = toCheck.flatMap((row) =>
      intakeFields(row, 1, unit).flatMap((field) => {
        const problem = form.guide.unanswered(form.textOf(field), form.judge?.(field));
        return problem ? [{ row, problem }] : [];
      }),
    );
    if (problems[0]) choose(problems[0].row.id);
    form.guide.show(problems.map(({ problem }) => problem));
    return problems.length === 0;
  }

  const heldBy = (row: IntakeRow) => {
    // Their times tell these rounds from others that were just as fast.
    if (intake.measured) return undefined;
    // Looks through the whole snapshot, so that the owner learns which run already has these
    // shots.
    const holder = runWithShots(snapshot, row);
    return holder && runNameAmong(holder, snapshot);
  };
  // One element for two places: above the rows while none is open, and inside the row parts. It is
  // false for any source other than a target photo.
  const photo = source === 'target_photo' && <SourcePhoto uri={intake.sourceUri} />;
  const waiting = rowsToApply(intake, run, settled);
  // Stricter than nothing but milder than check: only values with a real problem are listed here
  // and switch the button off, while doubts are raised when it is pressed. The row's real place is
  // passed because the full names appear in the status.
  const unread = waiting.flatMap((row) =>
    intakeFields(row, rows.indexOf(row) + 1, unit).filter((field) => access.problemOf?.(field)),
  );
  // The test for rows comes first because every is true for an empty list, which would otherwise
  // claim that all rows are in the run. It also makes sure that there is a first row to take the
  // settled text from. With three rows of which two wait, the text begins "2 of 3 rows approved".
  const status = [
    rows.length > 0 &&
      (rows.every((row) => isInRun(run, intake, row))
        ? 'All rows are in the run.'
        : rows.every(isClosed)
          ? settledText(intake, rows[0]!, settled)
          : `${waiting.length} of ${rows.length} rows approved and not yet in the run.`),
    unread.length > 0 && `Correct or reject first: ${unread.map(({ fullName }) => fullName).join('; ')}`,
  ];
  return (
    <Form
      bar={{
        save: {
          label: 'APPLY REVIEWED ROWS TO RUN',
          disabled: isBusy || waiting.length === 0 || unread.length > 0,
          // The waiting rows are checked once more at the press, since an enabled button says only
          // that their values can be read, not that no question about them is open.
          onPress: () => {
            if (check(waiting)) void outcome.run('Apply controlled intake', intakeDesk.apply);
          },
        },
        status: status.filter(Boolean).join('\n'),
      }}
      form={form}
    >
      <View style={{ gap: 11 }}>
        <QuietLine onStrong texts={[RAW_STAYS, sourceNote(intake)]} />
        {openId === null && photo}
        {quarantine.length > 0 && (
          <Fold
            startsOpen={rows.length === 0}
            summary="What isn’t proposed, and why"
            title={`PUT ASIDE · ${quarantine.length}`}
          >
            <FewAtFirst few={3} items={quarantine}>
              {(item) => <LdNotice key={item.id}>{noticeOf(item)}</LdNotice>}
            </FewAtFirst>
            {isSession && rows.length === 0 && (
              <LdButton
                label="OPEN THE IMPORT PAGE"
                onPress={() => navigation.goTo({ tab: 'import' })}
                primary
              />
            )}
            <ManualRows isBusy={isBusy} onAdded={choose} run={run} />
          </Fold>
        )}
        <FewAtFirst items={rows}>
          {(row, i) => (
            <IntakeRowPart
              isInRun={isInRun(run, intake, row)}
              isOpen={row.id === openId}
              isSettled={isRowSettled(intake, row, settled)}
              heldBy={heldBy(row)}
              key={row.id}
              label={labelOf(row.testPointId)}
              settled={settledText(intake, row, settled)}
              misreadFps={misreadIn(intake, row)}
              onApprove={() => {
                // Only this row is checked, so trouble in another one doesn't hold it up. If the
                // check fails, the row stays open and undecided.
                if (!check([row])) return;
                intakeDesk.approve(row);
                goOn();
              }}
              onMove={(pointId) => intakeDesk.move(row, pointId)}
              onReject={() =>
                void outcome.run('Reject row', async () => {
                  // Awaited before going on, so that the rejected row no longer counts as
                  // undecided. If rejecting fails, the next row isn't opened and the outcome tells
                  // why.
                  const said = await intakeDesk.reject(row);
                  goOn();
                  return said;
                })
              }
              onToggle={() => choose(row.id === openId ? null : row.id)}
              place={i + 1}
              points={run.results}
              row={row}
            >
              {photo}
            </IntakeRowPart>
          )}
        </FewAtFirst>
      </View>
    </Form>
  );
}

/**
 * A point that the run doesn't have is told by its bare id, so a row that points elsewhere still
 * gets a label.
 */
function usePointLabels({ results }: DevelopmentRun): (testPointId: string) => string {
  const nameOf = usePointName();
  return (id) => {
    const result = results.find(({ testPointId }) => testPointId === id);
    return result ? nameOf(result) : id;
  };
}

/** What the owner copies the values from. */
function SourcePhoto({ uri }: { uri: string }) {
  // Nothing is shown until there is an address. The uri serves as the key, so another photo starts
  // with a fresh view instead of keeping how the last one was moved.
  const address = useShownPhoto(uri);
  return address ? (
    <View style={styles.photo}>
      <MovablePhoto address={address} key={uri} />
    </View>
  ) : null;
}

interface ManualRowsProps {
  run: DevelopmentRun;
  isBusy: boolean;
  onAdded: (rowId: string) => void;
}

/**
 * Must stand inside the Form, because it takes the guide from the form around it.
 */
function ManualRows({ run, isBusy, onAdded }: ManualRowsProps) {
  const labelOf = usePointLabels(run);
  const { intakeDesk } = useBench();
  const { guide } = useFormState();
  // Stays chosen after a row was added, so several rows for the same point can follow one another.
  const [pointId, choosePoint] = useState('');

  // The row is opened before the guide is sent to its velocities, the first thing to type. The new
  // row's id and field key come from what addRow returns, not from a later render.
  function add() {
    const row = intakeDesk.addRow(pointId);
    onAdded(row.id);
    guide.goTo(intakeFieldKey(row, 'velocitiesFps'));
  }
  return (
    <LdCard>
      <Text style={common.subheading}>MANUAL TRANSCRIPTION FROM RETAINED SOURCE</Text>
      <Text style={common.text}>
        Select the exact frozen test point, add a blank row, type what you can read from the attached
        form/photo, then approve it. The original remains quarantined and retained for comparison.
      </Text>
      <LdChoices
        disabled={isBusy}
        labelOf={labelOf}
        onChoose={choosePoint}
        options={run.results.map(({ testPointId }) => testPointId)}
        value={pointId}
      />
      <LdButton disabled={isBusy || pointId === ''} label="ADD MANUAL RESULT ROW" onPress={add} />
    </LdCard>
  );
}

/**
 * The height is fixed and the overflow is cut off, so a photo that is moved or enlarged doesn't
 * cover the fields around it.
 */
const styles = StyleSheet.create({ photo: { borderRadius: 10, height: 200, overflow: 'hidden' } });
