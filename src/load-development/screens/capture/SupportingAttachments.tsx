/*
 * Keeps PDFs and images with a run for the record, apart from its results. The form gathers an
 * optional title, date, notes and test points, then hands them to the bench's attachments, which
 * lets the owner choose files and saves them. A save that is still pending turns the choosing
 * button into a retry. What has been saved comes back through the snapshot, from which the list
 * below the form and the summary of the fold are made.
 */
import { useState } from 'react';
import { Text, View } from 'react-native';
import { useStore } from 'zustand';
import { useDraft } from '../../../core/core-context';
import { useOutcome } from '../../../core/use-outcome';
import { errorText } from '../../../shared/error-text';
import { AS_DATE } from '../../../ui/form/typed-date';
import { QuietLine } from '../../../ui/QuietLine';
import { LdButton } from '../../../ui/strong/LdButton';
import { LdChip } from '../../../ui/strong/LdChip';
import { LdInput } from '../../../ui/strong/LdInput';
import { LdOutcome } from '../../../ui/strong/LdOutcome';
import { loadDevelopmentCommonStyles as common } from '../../../ui/strong/styles';
import { isSupportingAttachment, readShootingDate } from '../../capture/attachments';
import type { Places } from '../../workbench/place';
import { useBench, useIsLocked } from '../bench-context';
import { Fold } from '../Fold';
import { usePointName } from '../point-name';
import { useWrittenWords } from '../written-words';
import { SavedAttachments } from './SavedAttachments';

const EXPLANATION =
  'Choose existing PDFs or images for this exact run. A test-point link is optional and is your explicit note only—not QR, target, or shooting verification. Originals are copied privately, byte-hashed, and kept out of analysis.';
const POINTS =
  'Select any number of points for the same attachment, or leave all unselected for run-only. It is saved once, never duplicated per point.';

/**
 * The date that is read is thrown away; only whether reading fails matters here. Undefined alone
 * means that nothing is wrong. The error's text could be empty, so the button compares with
 * undefined instead of testing for a truthy text.
 */
function dateProblem(typed: string): string | undefined {
  try {
    readShootingDate(typed);
    return undefined;
  } catch (error) {
    return errorText(error, '');
  }
}

/** Files that belong to a run without telling any of its results. */
export function SupportingAttachments({ place: { run, snapshot } }: { place: Places['run'] }) {
  // The snapshot holds evidence of other runs and of other kinds too, so both conditions are
  // needed.
  const saved = snapshot.evidence.filter(
    (evidence) => evidence.runId === run.id && isSupportingAttachment(evidence),
  );
  return (
    <Fold
      summary={
        saved.length > 0
          ? `${saved.length} kept with this run`
          : 'Range logs, scans and photos as PDF or image'
      }
      title="SUPPORTING ATTACHMENTS · RECORDKEEPING ONLY"
    >
      <AttachmentForm place={{ run, snapshot }} />
      <SavedAttachments attachments={saved} />
    </Fold>
  );
}

function AttachmentForm({ place: { run, snapshot } }: { place: Pick<Places['run'], 'run' | 'snapshot'> }) {
  const nameOf = usePointName();
  const { attachments } = useBench();
  const isLocked = useIsLocked();
  const outcome = useOutcome('Files were not selected. No attachment was saved from a cancelled picker.');
  const pending = useStore(attachments, (state) => state.pending);
  // The run's id is part of each key, so words begun for one run don't turn up in the form of
  // another.
  const [title, setTitle] = useDraft(`attachment-title ${run.id}`);
  const [shootingDate, setShootingDate] = useDraft(`attachment-date ${run.id}`);
  const [notes, setNotes] = useDraft(`attachment-notes ${run.id}`);
  // Plain state, unlike the three drafts above: the chosen points are gone once the form is
  // unmounted.
  const [testPointIds, setPoints] = useState<readonly string[]>([]);
  const isOff = isLocked || outcome.doing !== null;
  // Pending may outlast the save itself, so the snapshot has the last word: once it holds evidence
  // with the pending id, the form offers choosing again. A pending save of another run doesn't
  // count here.
  const isWaiting = pending?.runId === run.id && !snapshot.evidence.some(({ id }) => id === pending.id);
  // The field keeps what was typed, while this reading of it is both checked and saved, so the two
  // can't differ.
  const readDate = AS_DATE.read(shootingDate);
  // A wrong date blocks the choosing of files. A mere doubt about the date is shown in the same
  // place, but blocks nothing, and it shows only when there is no wrong date.
  const wrongDate = dateProblem(readDate);
  const { toldBeside, mayKeep } = useWrittenWords();

  // Empties the points as well as the words, since a chosen point alone is enough to bring up the
  // discard button.
  function discard() {
    for (const set of [setTitle, setShootingDate, setNotes]) set('');
    setPoints([]);
  }

  async function choose(): Promise<string> {
    // Asked before any file is chosen: when the words may not be kept, nothing has been copied yet
    // and the draft stays as it was.
    if (!(await mayKeep(title, notes))) return '';
    const answer = await attachments.choose(run, { title, shootingDate: readDate, notes, testPointIds });
    if (!answer) return '';
    // Thrown so that the outcome tells it as a failure. This comes before the draft is emptied, so
    // the words stay in the form even if some of the files were saved.
    if (!answer.isWhole) throw new Error(answer.text);
    // What was written for a file that was kept before isn't recorded anywhere yet.
    if (answer.saved > 0) discard();
    return answer.text;
  }

  async function retry(): Promise<string> {
    // Takes nothing from the form, as it repeats the save that is pending. The draft is emptied
    // only after it succeeds; an error leaves here first and the words remain.
    const answer = await attachments.retry();
    discard();
    return answer;
  }

  const doing = 'Copying originals and awaiting each save';
  return (
    <>
      <QuietLine onStrong texts={[EXPLANATION]} />
      <LdInput
        disabled={isOff}
        {...toldBeside(title)}
        label="TITLE (OPTIONAL)"
        onChangeText={setTitle}
        placeholder="e.g. Range log"
        value={title}
      />
      <LdInput
        disabled={isOff}
        error={wrongDate ?? AS_DATE.doubt(shootingDate)?.message}
        label="SHOOTING DATE (OPTIONAL)"
        onChangeText={setShootingDate}
        placeholder="YYYY-MM-DD"
        value={shootingDate}
      />
      <LdInput
        disabled={isOff}
        {...toldBeside(notes)}
        label="NOTES (OPTIONAL)"
        multiline
        onChangeText={setNotes}
        placeholder="Recordkeeping notes only"
        value={notes}
      />
      <Text style={common.accent}>OPTIONAL TEST-POINT ASSOCIATIONS — MANUAL, NOT VERIFIED</Text>
      <QuietLine onStrong texts={[POINTS]} />
      <View style={common.row}>
        {run.results.map((result) => {
          const { testPointId: id } = result;
          // A second tap takes the point out again: with a and b chosen, tapping a leaves b, and
          // tapping c gives a, b, c. Each tap makes a new array, without which React wouldn't
          // render the change.
          const isChosen = testPointIds.includes(id);
          return (
            <LdChip
              disabled={isOff}
              key={id}
              label={nameOf(result)}
              onPress={() =>
                setPoints(isChosen ? testPointIds.filter((each) => each !== id) : [...testPointIds, id])
              }
              selected={isChosen}
            />
          );
        })}
      </View>
      {isWaiting ? (
        <LdButton
          accessibilityLabel="Retry same supporting attachment save"
          disabled={isOff}
          label="RETRY SAME SAVE"
          onPress={() => void outcome.run(doing, retry)}
          primary
        />
      ) : (
        <LdButton
          accessibilityLabel="Choose supporting PDF or image attachments"
          disabled={isOff || wrongDate !== undefined}
          label="CHOOSE PDFS OR IMAGES"
          onPress={() => void outcome.run(doing, choose)}
          primary
        />
      )}
      {[title, shootingDate, notes, ...testPointIds].some((text) => text.trim()) && (
        <LdButton
          accessibilityLabel="Discard supporting attachment draft"
          compact
          disabled={isOff}
          label="DISCARD DRAFT"
          onPress={discard}
        />
      )}
      <LdOutcome {...outcome} />
    </>
  );
}
