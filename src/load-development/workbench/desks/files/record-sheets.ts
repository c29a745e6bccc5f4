/*
 * Keeps the hand-written result sheet of one run as a small store: a draft as long as it differs
 * from the saved record, and the evidence envelope of a save whose end is open. `follow` turns the
 * store to the run that lies open and brings back what was kept for it; `edit`, `discard` and
 * `save` then work on that draft. It has to run after another run is opened, because those three
 * take the draft from the store without comparing its run. A save goes through the workbench as a
 * new evidence record that names the one it supersedes.
 */
import { createStore } from 'zustand/vanilla';
import type { HearFirst } from '../../../../core/other-phones';
import type { UnsavedForms } from '../../../../core/unsaved-forms';
import type { DocumentSettings } from '../../../../document/local-data';
import type { WaysOut } from '../../../../paper/ways-out';
import { isSameContent } from '../../../../shared/same-content';
import { utf8Bytes } from '../../../../shared/sha256';
import { membersOf } from '../../../../shared/stored-values';
import {
  blankManualResultRecord,
  createManualResultEvidence,
  type ManualResultRecord,
  manualResultCsv,
  manualResultHistory,
  type SavedManualRecord,
  validateManualResultRecord,
  writtenIn,
} from '../../../capture/manual-record';
import type { EvidenceEnvelope } from '../../../model/records/evidence-types';
import type { DevelopmentRun } from '../../../model/records/run-types';
import { timeAfter } from '../../../model/values/newest';
import { pointNames } from '../../../run-editor/points';
import { namesOfRun } from '../../../workflow/loaded-boxes';
import { requirePlace } from '../../place';
import type { Workbench } from '../../workbench';
import { requireDone } from '../../writes/require-done';

interface SheetState {
  runId: string;
  /** What is written and not saved; null when the sheet is as it was saved. */
  draft: ManualResultRecord | null;
  /** The save whose end nobody knows: the same text goes out as the same record again. */
  attempt: EvidenceEnvelope | null;
}

const EMPTY: SheetState = { runId: '', draft: null, attempt: null };

const NEWER =
  'A newer recorded copy has arrived. Your text is retained. Review saved history before discarding or replacing your draft.';

interface SheetPorts {
  workbench: Workbench;
  /** Keeps what is written when the app ends before it is saved. */
  unsaved: UnsavedForms;
  hearFirst: HearFirst;
  paper: Pick<WaysOut, 'keepFile' | 'outputOf'>;
  settings: () => Pick<DocumentSettings, 'velocityUnit'>;
}

/** The sheet that is filled in by hand for the run that lies open. Every save adds a record; none is changed. */
export function createRecordSheets({ workbench, unsaved, hearFirst, paper, settings }: SheetPorts) {
  const store = createStore<SheetState>(() => EMPTY);
  const { getState, setState } = store;
  const formName = (runId: string) => `development-sheet.v1 ${runId}`;

  // The state is read back after the change, so a change of one member still keeps both under the
  // run's name. With a null draft, null is kept in place of the whole form, the attempt included.
  function put(change: Partial<SheetState>): void {
    setState(change);
    const { runId, draft, attempt } = getState();
    unsaved.keep(formName(runId), draft && { draft, attempt });
  }

  const historyOf = (run: DevelopmentRun) => manualResultHistory(workbench.getState().snapshot.evidence, run);

  /** What the sheet shows where nothing was written since. */
  function savedRecord(run: DevelopmentRun): ManualResultRecord {
    // The first entry of the history counts as the latest. Its id goes along in
    // `supersedesEvidenceId`, by which `save` later tells whether the draft was begun from the
    // newest record.
    const [latest] = historyOf(run);
    const { revision } = workbench.place();
    const record =
      latest?.record ?? blankManualResultRecord(run, revision ? pointNames(revision) : undefined);
    return {
      ...writtenIn(settings().velocityUnit === 'mps' ? 'm/s' : 'fps', record),
      supersedesEvidenceId: latest?.evidence.id ?? null,
    };
  }

  function follow(): void {
    const { run, snapshot } = workbench.place();
    if (!run) return;
    if (run.id !== getState().runId) {
      // What was never kept for this run becomes null here, so nothing of the former run's draft
      // stays in the store. `setState` is enough, since what was just read needn't be kept again.
      const { draft = null, attempt = null } = membersOf(unsaved.read(formName(run.id)));
      setState({ runId: run.id, draft, attempt } as SheetState);
    }
    const { draft, attempt } = getState();
    // It was saved after all.
    const isSaved = attempt !== null && snapshot.evidence.some(({ id }) => id === attempt.id);
    // The draft goes only while it still equals what the attempt carried. Text changed after that
    // save began stays as a draft.
    if (isSaved && isSameContent(draft, attempt.payload)) put({ draft: null, attempt: null });
  }

  async function keepCsv(run: DevelopmentRun, { evidence, record }: SavedManualRecord) {
    await hearFirst();
    // The snapshot is read after the wait, so names that arrived with the news are in the file.
    const names = namesOfRun(run, workbench.getState().snapshot) ?? new Map();
    return paper.keepFile({
      fileName: `manual-results-${evidence.id}.csv`,
      mediaType: 'text/csv',
      bytes: utf8Bytes(manualResultCsv(run, record, evidence, names)),
    });
  }
  const csv = paper.outputOf(keepCsv, 'Export recorded results');

  return {
    ...store,
    follow,
    savedRecord,

    edit(change: (record: ManualResultRecord) => ManualResultRecord): void {
      const { run } = requirePlace('run', workbench.place());
      const saved = savedRecord(run);
      const draft = change(getState().draft ?? saved);
      // Text that is changed back to what was saved leaves no draft, and so no unsaved form
      // either.
      put({ draft: isSameContent(draft, saved) ? null : draft });
    },

    discard: (): void => put({ draft: null, attempt: null }),

    async save(): Promise<string> {
      const { run } = requirePlace('run', workbench.place());
      const { draft, attempt } = getState();
      if (!draft) return '';
      validateManualResultRecord(draft, run);
      const [newest] = historyOf(run);
      // Say the draft began from record A and an attempt B went out. A or B as the newest lets the
      // save go on; a record C stops it, and the draft stays. Without any history there is nothing
      // to be newer.
      const isNewer = newest && ![draft.supersedesEvidenceId, attempt?.id].includes(newest.evidence.id);
      if (isNewer) throw new Error(NEWER);
      const record = { ...draft, supersedesEvidenceId: newest?.evidence.id ?? null };
      // The comparison includes `supersedesEvidenceId`. An equal record reuses the envelope with
      // its id, so a second try doesn't add a second record; changed text gets a new envelope.
      const isRetry = attempt !== null && isSameContent(record, attempt.payload);
      const now = timeAfter(newest ? [newest.evidence] : []);
      const evidence = isRetry ? attempt : createManualResultEvidence(run, record, now);
      // Kept before the write begins: if the write fails or the app ends meanwhile, the next save
      // or `follow` still knows the id that went out.
      put({ attempt: evidence });
      await requireDone(workbench, workbench.do.recordEvidence(evidence));
      // Another run may have been opened during the write, and clearing then would drop that run's
      // draft. `follow` clears this one when its run is opened again and the evidence is there.
      if (getState().runId === run.id) put({ draft: null, attempt: null });
      return 'Manual record saved on this device. Server sync is separate. No measurements were calculated or applied to analysis.';
    },

    async exportCsv(run: DevelopmentRun, saved: SavedManualRecord): Promise<string> {
      await csv.share(run, saved);
      return 'The export share sheet closed. This does not confirm that a destination saved the file.';
    },
  };
}
