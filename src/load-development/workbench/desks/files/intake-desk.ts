/*
 * Turns a picked range file or photo into rows for review and writes the approved ones into the
 * open run. The store holds one record, for one run, with the texts typed into it; edits go
 * through `put`, which also keeps them as an unsaved form, and `follow` loads that form when
 * another run opens. `choose` reads the file and hands it to `open`, the review methods change the
 * rows, and `apply` keeps the source before it writes. `follow` has to have seen the run first,
 * since `open` turns away a record for another run than the store's.
 */
import { createStore } from 'zustand/vanilla';
import { isConfirmed, type Question } from '../../../../core/asking';
import type { FitPhotoPorts } from '../../../../core/fit-photo';
import {
  dropPickedCopy,
  keepContent,
  type PickedFilePorts,
  readPickedFile,
} from '../../../../core/picked-file';
import type { UnsavedForms } from '../../../../core/unsaved-forms';
import type { DocumentPicker, PickedDocument } from '../../../../platform/document-picker';
import type { Files } from '../../../../platform/files';
import { safeFileName } from '../../../../shared/file-name';
import { listOf, membersOf } from '../../../../shared/stored-values';
import { byKey, type TypedText, type TypedTexts, withTyped } from '../../../../ui/form/typed-texts';
import { SUPPORTING_ATTACHMENT_MAX_BYTES } from '../../../capture/attachments';
import type { IntakeField } from '../../../intake/fields';
import { createBuiltInDevelopmentIntakeProposal, INTAKE_LIMIT_BYTES } from '../../../intake/range-file';
import {
  appendManualDevelopmentIntakeRow,
  moveIntakeRow,
  reviewDevelopmentIntakeRow,
  rowsToApply,
} from '../../../intake/review';
import { settledOfIntake } from '../../../intake/rounds-in-runs';
import { intakeIn } from '../../../model/evidence/intake-in';
import { runWithout, takenBackShots } from '../../../model/evidence/taken-back';
import type { ControlledIntake, IntakeRow } from '../../../model/records/intake-types';
import type { DevelopmentRun } from '../../../model/records/run-types';
import { newest } from '../../../model/values/newest';
import { otherPowderAt } from '../../../workflow/loaded-boxes';
import { requirePlace } from '../../place';
import { requireDone } from '../../writes/require-done';
import { type PhotographedTargetPorts, whoseTarget } from '../targets/photographed-target';
import { fitDocument, ONLY_HERE } from './server-size';

export interface IntakeDeskState {
  /** The run that the intake is for. */
  runId: string;
  intake: ControlledIntake | null;
  /**
   * The texts as they were typed, beside the values read from them: '12.x' gives no number but
   * must still stand in its field.
   */
  typed: TypedTexts;
}

const EMPTY: IntakeDeskState = { runId: '', intake: null, typed: new Map() };

/** The chronographs' files come under many types. */
const MEDIA_TYPES = [
  'application/pdf',
  'image/*',
  'text/csv',
  'application/json',
  'application/zip',
  'text/plain',
  '*/*',
];
const LIMIT = {
  bytes: INTAKE_LIMIT_BYTES,
  refusal: 'Controlled load-development intake is limited to 25 MB per source file.',
};
/**
 * Part of the path of each kept source. Under another name `apply` would not find an earlier copy
 * and would write a second one.
 */
const FOLDER = 'quenlark-load-development-sources';

const REPLACE: Question = {
  title: 'Put the open record away?',
  message: 'Rows that you approved or corrected in it have not entered the run yet.',
  confirm: 'OPEN THE NEW FILE',
  cancel: 'KEEP THE OPEN ONE',
  isDestructive: true,
};

interface IntakeDeskPorts extends PickedFilePorts, FitPhotoPorts, PhotographedTargetPorts {
  /** Keeps the review when the app ends before it is applied. */
  unsaved: UnsavedForms;
  documentPicker: DocumentPicker;
  files: Files;
}

/** Where a completed range record is reviewed before its rows enter the run that lies open. */
export function createIntakeDesk(ports: IntakeDeskPorts) {
  const { workbench, unsaved, documentPicker, dialogs, files, sha256 } = ports;
  const store = createStore<IntakeDeskState>(() => EMPTY);
  const { getState, setState } = store;
  // One form for each run, so that a review begun in one does not overwrite that of another.
  const formName = (runId: string) => `development-intake.v1 ${runId}`;

  // Reads the state back after setting it, so a partial change is kept together with what it left
  // alone. The map of texts is stored as a list, from which `follow` builds it again.
  function put(change: Partial<IntakeDeskState>): void {
    setState(change);
    const { runId, intake, typed } = getState();
    unsaved.keep(formName(runId), intake && { intake, typed: [...typed.values()] });
  }

  const edit = (change: (intake: ControlledIntake) => ControlledIntake): void => {
    const { intake } = getState();
    if (intake) put({ intake: change(intake) });
  };

  /** The record as it was left, when it was applied or when the app ended. */
  function follow(): void {
    const { run } = workbench.place();
    // Called at changes of the workbench, this mostly has nothing to do. Loading again for the
    // same run would lose an applied record, which stays in the store after its form was cleared.
    if (!run || run.id === getState().runId) return;
    const kept = membersOf(unsaved.read(formName(run.id)));
    // What was kept is cast, not checked, beyond this: a record that names another run is left out
    // below.
    const intake = kept.intake as ControlledIntake | undefined;
    setState({
      runId: run.id,
      intake: intake?.runId === run.id ? intake : null,
      typed: byKey(listOf(kept.typed) as TypedText[]),
    });
  }

  /** Whoever picks a file again finds what they said of it: its rows never enter the run twice. */
  function knownIntake(run: DevelopmentRun, hash: string): ControlledIntake | null {
    const { intake } = getState();
    // The open record goes first because it may hold edits that no evidence has yet.
    if (intake?.sourceSha256 === hash) return intake;
    const { evidence } = workbench.getState().snapshot;
    // Applying one file in two goes leaves two records with the same hash; the newest has the last
    // word on its rows.
    const saved = newest(
      evidence.filter((each) => each.runId === run.id && intakeIn(each)?.sourceSha256 === hash),
    );
    return saved && intakeIn(saved);
  }

  async function read({ uri, name, mediaType }: PickedDocument, run: DevelopmentRun) {
    const { bytes, sha256: hash } = await readPickedFile({ files, sha256 }, uri, LIMIT);
    const known = knownIntake(run, hash);
    // Id, rows and reviews stay as they were. Only the address changes, since the earlier copy may
    // be gone and `apply` reads from this one.
    if (known) return { ...known, sourceUri: uri };
    const source = {
      uri,
      fileName: name,
      mimeType: mediaType,
      byteLength: bytes.length,
      sha256: hash,
      bytes,
    };
    const place = requirePlace('run', workbench.place());
    const { firingOrder } = place.step ?? {};
    // Lets the reader of the file ask, for a powder name and a test point, whether the rounds
    // there have another powder; the rows' warnings come from this.
    const powderInstead = (name: string, testPointId: string) => otherPowderAt(place, name, testPointId);
    return createBuiltInDevelopmentIntakeProposal({ run, source, firingOrder, powderInstead });
  }

  /** Without the shots that were taken back: their rows can enter it again. */
  function openRun(): DevelopmentRun {
    const { run, snapshot } = requirePlace('run', workbench.place());
    return runWithout(run, takenBackShots(snapshot.dispositions));
  }

  /** Another phone, or the other way in, may have brought its rounds meanwhile. */
  const waitingIn = (intake: ControlledIntake): readonly IntakeRow[] =>
    rowsToApply(intake, openRun(), settledOfIntake(intake, workbench.getState().snapshot));

  /** False when the owner, or another run by now, wants the record that is open. */
  async function open(next: ControlledIntake): Promise<boolean> {
    const { intake, typed } = getState();
    // The same file picked again: no question is asked, and the half-typed texts stay.
    const isSame = intake?.id === next.id;
    const isWaiting = intake !== null && !isSame && waitingIn(intake).length > 0;
    const isWanted = !isWaiting || (await isConfirmed(dialogs, REPLACE));
    // The question takes time, and another run may have opened meanwhile. The run is therefore
    // read from the store again instead of from the state taken above.
    if (!isWanted || next.runId !== getState().runId) {
      await dropPickedCopy({ files }, next.sourceUri);
      return false;
    }
    // Texts belong to the fields of their record, so another record starts with none.
    put({ intake: next, typed: isSame ? typed : new Map() });
    // Dropped once the store points to the new copy. With equal addresses this would remove the
    // very file that `apply` needs.
    if (intake && intake.sourceUri !== next.sourceUri) await dropPickedCopy({ files }, intake.sourceUri);
    return true;
  }

  return {
    ...store,
    follow,
    open,

    /** Says what came of it; nothing when the owner picked no file. */
    async choose(): Promise<string> {
      // Taken before the picker opens. Should the owner change runs while choosing, `open` sees
      // that the record is for another one and turns it away.
      const run = openRun();
      const [picked] = (await documentPicker.pick({ mediaTypes: MEDIA_TYPES })) ?? [];
      if (!picked) return '';
      try {
        const file = await fitDocument(ports, picked);
        // No refusal: a file above the attachment limit but within the intake's own is taken in,
        // and the answer gets a remark added.
        const isLarge = (await files.info(file.uri)).size > SUPPORTING_ATTACHMENT_MAX_BYTES;
        const intake = await read(file, run);
        const isPhoto = intake.source === 'target_photo' && intake !== getState().intake;
        // Asked before `open`, so an unwanted photo doesn't touch the record that lies open.
        if (isPhoto && (await whoseTarget(ports, file.uri, run)) === 'unwanted') {
          await dropPickedCopy({ files }, file.uri);
          return '';
        }
        // `open` has dropped the picked copy itself when it says no.
        if (!(await open(intake))) return '';
        return `Open controlled intake completed.${isLarge ? ONLY_HERE : ''}`;
      } catch (error) {
        await dropPickedCopy({ files }, picked.uri);
        throw error;
      }
    },

    enter(field: IntakeField, text: string): void {
      const { intake, typed } = getState();
      if (!intake) return;
      const entered = field.enter(intake, text);
      // Value and text go into the store and the form in one step, so a restart can't find one
      // without the other.
      put({ intake: entered, typed: withTyped(typed, entered, field, text) });
    },

    // A corrected row keeps that mark when it is approved, so the record still shows that its
    // values differ from the file.
    approve: (row: IntakeRow): void =>
      edit((intake) =>
        reviewDevelopmentIntakeRow(intake, row.id, row.review === 'corrected' ? 'corrected' : 'approved'),
      ),
    async reject(row: IntakeRow): Promise<string> {
      // What the row says of the powder is written into the run first. If that is refused, the
      // error leaves here and the row is not marked as rejected.
      if (row.proposed.notes) await requireDone(workbench, workbench.do.keepPowderOfRow(row));
      edit((intake) => reviewDevelopmentIntakeRow(intake, row.id, 'rejected'));
      return '';
    },
    move: (row: IntakeRow, testPointId: string): void =>
      edit((intake) => moveIntakeRow(intake, row.id, testPointId)),
    /** Gives the row, to be typed into. */
    addRow(testPointId: string): IntakeRow {
      const { intake } = getState();
      // Throws where the other edits do nothing, because the caller is promised a row.
      if (!intake) throw new Error('No controlled intake draft open.');
      const next = appendManualDevelopmentIntakeRow({ intake, run: openRun(), testPointId });
      put({ intake: next });
      // The new row is appended, so it is the last one.
      return next.rows.at(-1)!;
    },

    /** The source is kept first: no value stands in the run without what it was read from. */
    async apply(): Promise<string> {
      const { intake } = getState();
      // Counted before the write, because afterwards these rows no longer wait. Zero ends the
      // call, which makes a second press harmless.
      const count = intake ? waitingIn(intake).length : 0;
      if (!intake || count === 0) return '';
      // A source that can't be read becomes null and gets the same answer as one whose hash has
      // changed: choose it again.
      const content = await readPickedFile({ files, sha256 }, intake.sourceUri).catch(() => null);
      if (!content || content.sha256 !== intake.sourceSha256) {
        throw new Error(
          'The reviewed controlled-intake source bytes are no longer available. Choose the source again.',
        );
      }
      // The hash in the name gives the same content with the same file name the same path, so a
      // later apply meets its earlier copy.
      const place = { folder: FOLDER, name: safeFileName(`${content.sha256}-${intake.sourceFileName}`) };
      // Has to be asked before `keepContent`, after which the file exists in any case. It decides
      // whether a failed save may delete the file: a copy from before belongs to an earlier
      // record.
      const wasKept = (await files.info(`${files.documents}${place.folder}/${place.name}`)).exists;
      const { uri } = await keepContent({ files }, content, place);
      // Both addresses now lead to the kept copy, so rows approved later can be applied after the
      // picked copy is gone.
      const applied = { ...intake, sourceUri: uri, durableOriginalUri: uri };
      try {
        await requireDone(workbench, workbench.do.applyIntake(applied));
      } catch (error) {
        // While nobody knows how the save ended, the run may need its source.
        if (!wasKept && !workbench.getState().readback) await files.delete(uri).catch(() => {});
        throw error;
      }
      // Set directly and not through `put`, which would keep the applied record as an unsaved form
      // again. If the owner has moved to another run, its state is left alone.
      if (getState().runId === intake.runId) setState({ intake: applied });
      // Named after the record's own run, not the store's, so the right form is cleared even when
      // another run has opened during the save.
      unsaved.keep(formName(intake.runId), null);
      await dropPickedCopy({ files }, intake.sourceUri);
      return `Applied ${count} reviewed row${count === 1 ? '' : 's'}. Raw source and rejected/unreviewed rows were preserved.`;
    },
  };
}
