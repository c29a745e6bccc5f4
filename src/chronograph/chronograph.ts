import { type Actor, calibrationActorId } from '../calibration/ledger/step';
import { ask as askFirst, type Notice, type Question } from '../core/asking';
import { createBusy } from '../core/busy';
import { dialogsInChosenUnits } from '../core/chosen-units';
import type { Core } from '../core/core';
import { perform } from '../core/long-action';
import { type Attempt, type Step, takeStep } from '../core/steps';
import { createUnsavedForms } from '../core/unsaved-forms';
import type { LocalData } from '../document/local-data';
import { createWaysOut } from '../paper/ways-out';
import { createFormRequests } from '../records/form-requests';
import { withLoadBack } from '../records/put-away';
import type { FromBox } from '../records/rounds/boxes';
import { nowIso } from '../shared/times';
import { applyQuestion, saveAgainQuestion } from './import/apply-question';
import { archivedQuestion } from './import/destinations';
import { type ChronographImportDraft, createChronographImport, misreadPlaces } from './import/import-file';
import { unfittedAirQuestion } from './import/round-air';
import { type SaveMode, saveImport } from './import/save-import';
import { createReportFiles } from './report/report-files';
import type { LabradarReportModel } from './report/report-model';
import type { LoadedAs } from './session/apply-doubts';
import { applyAction, revertAction } from './session/calibration-actions';
import type {
  CalibrationMetric,
  ChronographCalibrationEvent,
  EvidenceSession,
} from './session/evidence-session';
import { createFiredCharges } from './session/fired-charges';
import { boxAction, moveAction } from './session/move-session';
import {
  findSession,
  type SessionAction,
  type SessionAttempt,
  type SessionStep,
  withSessionStep,
} from './session/session-step';
import { createWaitingRuns, type WaitingRun } from './session/waiting-runs';

/** A pending import, as far as its rounds tell of the run that they were loaded for. */
export function asSession({
  analysis,
  targetLoadId,
  importedAt,
  ...draft
}: ChronographImportDraft): EvidenceSession {
  const session: Partial<EvidenceSession> = {
    ...draft,
    ...analysis,
    loadId: targetLoadId ?? '',
    createdAt: importedAt,
  };
  return session as EvidenceSession;
}

/** With the way to where the rounds are shared out to their charges. They must be saved for that. */
const withSharing = (
  question: Question,
  { ladder }: LoadedAs,
  saved: () => string | undefined,
): Question => ({
  ...question,
  another: ladder && {
    label: 'SHARE THEM OUT',
    onPress() {
      const sessionId = saved();
      if (sessionId) ladder.open(sessionId);
    },
  },
});

export type ReportExport = 'print' | 'pdf' | 'xlsx';

/** What the IMPORT tab does. */
export function createChronograph(core: Core) {
  const { documents, session, platform, askServer } = core;
  const { clock, timers, documentPicker, files } = platform;
  const dialogs = dialogsInChosenUnits(core);
  const reports = createReportFiles(
    createWaysOut({ ...platform, askServer }, 'report'),
    () => documents.latest().settings,
  );
  const exporting = createBusy();
  const firedCharges = core.subject(createFiredCharges);
  const waitingRuns = core.subject(createWaitingRuns);
  const { store, endImport, cancel, open, ...pending } = createChronographImport({
    documents,
    documentPicker,
    files,
    dialogs,
    timers,
    monotonicMs: clock.monotonicMs,
    unsaved: core.subject(createUnsavedForms),
  });
  // What one account imported must not end in the record of the next.
  session.onAccountChange(() => {
    open();
    exporting.drop();
  });

  const withWayOn = (notice: Notice, next: SessionStep['next']): Step['notice'] =>
    next
      ? {
          ...notice,
          buttons: [
            { label: 'NOT NOW', look: 'cancel' },
            { label: next.label, onPress: () => core.subject(createFormRequests).open(next.request) },
          ],
        }
      : notice;

  /** True once the phone's storage holds what the action left. */
  const take = (attempt: (document: LocalData, actor: Actor) => SessionAttempt): boolean =>
    takeStep({ documents, dialogs }, (latest): Attempt<Step> => {
      const taken = attempt(latest, { actorId: calibrationActorId(latest), at: nowIso() });
      return taken.refusal
        ? taken
        : {
            document: withSessionStep(latest, taken),
            notice: taken.notice && withWayOn(taken.notice, taken.next),
          };
    }) !== null;

  const ask = ({ question, attempt }: SessionAction) => askFirst(dialogs, question, () => take(attempt));

  /** Whoever has said from which box rounds came has said that they are of no ladder. */
  const mayBeOfLadder = ({ fromBox = 'unknown' }: EvidenceSession) => fromBox === 'unknown';

  const loadedAs = (session: EvidenceSession): LoadedAs => ({
    firedGrains: firedCharges.of(session),
    ladder: waitingRuns
      .getState()
      .runsFor(session)
      .find(({ hasSeveralCharges }) => hasSeveralCharges && mayBeOfLadder(session)),
  });

  function confirmApplySaved(sessionId: string, metric: CalibrationMetric): void {
    const latest = documents.latest();
    const session = metric === 'mean_v0' ? findSession(latest, sessionId) : undefined;
    const known = session ? loadedAs(session) : {};
    const action = applyAction(latest, sessionId, metric, known);
    if (action.refusal) dialogs.show(action.refusal);
    else ask({ ...action, question: withSharing(action.question, known, () => sessionId) });
  }

  /** True once it is stored. */
  function save(draft: ChronographImportDraft, mode: SaveMode): boolean {
    const isPending = store.getState().draft === draft;
    const isSaved = isPending && take((document, actor) => saveImport(document, draft, mode, actor));
    if (isSaved) endImport();
    return isSaved;
  }

  /** A new session stands first. */
  const savedAs = (draft: ChronographImportDraft): string | undefined =>
    save(draft, 'record_only') ? documents.latest().chronographSessions[0]?.id : undefined;

  /** Nothing that was typed goes with the import unasked. */
  function withoutOtherAir(mode: SaveMode, goOn: (draft: ChronographImportDraft) => void): void {
    const { draft } = store.getState();
    const question = draft && unfittedAirQuestion(draft, mode);
    if (question) askFirst(dialogs, question, () => goOn(draft));
    else if (draft) goOn(draft);
  }

  /** Asks before the pending import is saved together with a change of its load. */
  const confirmApply = (mode: Exclude<SaveMode, 'record_only'>): void =>
    withoutOtherAir(mode, (draft) => applyPending(draft, mode));

  function applyPending(draft: ChronographImportDraft, mode: Exclude<SaveMode, 'record_only'>): void {
    const isMean = mode === 'apply_mean_velocity';
    const known = isMean ? loadedAs(asSession(draft)) : {};
    const question = applyQuestion(documents.latest(), draft, mode, known);
    if (!question) return;
    const misread = isMean ? misreadPlaces(draft) : [];
    function leaveOut() {
      for (const place of misread) pending.countRound(place, false);
      const { draft: left } = store.getState();
      if (left) applyPending(left, mode);
    }
    const asked =
      misread.length > 0
        ? { ...question, another: { label: 'LEAVE IT OUT', onPress: leaveOut } }
        : withSharing(question, known, () => savedAs(draft));
    askFirst(dialogs, asked, () => save(draft, mode));
  }

  /** Rounds that are saved already are saved once more only where their owner says so. */
  function unlessSaved(draft: ChronographImportDraft, goOn: () => void): void {
    const question = saveAgainQuestion(documents.latest(), draft);
    if (question) askFirst(dialogs, question, goOn);
    else goOn();
  }

  /** What rounds were shot with may be in the archive by now. */
  function withLoadInUse(loadId: string, goOn: () => void): void {
    const question = archivedQuestion(documents.latest(), loadId);
    if (question) askFirst(dialogs, question, () => documents.commit(withLoadBack(loadId)) && goOn());
    else goOn();
  }

  return {
    /** The file being read, and the import that waits for its review. */
    import: store,
    cancelImport: cancel,
    ...pending,
    chooseLoad: (loadId: string) => withLoadInUse(loadId, () => pending.chooseLoad(loadId)),

    /** As a record only. */
    saveChronographImport(): void {
      withoutOtherAir('record_only', (draft) => unlessSaved(draft, () => void save(draft, 'record_only')));
    },

    /** Saves it, and leads to where its rounds are shared out to the charges of a run. */
    shareImportOut(run: WaitingRun): void {
      withoutOtherAir('record_only', (draft) =>
        unlessSaved(draft, () => {
          const sessionId = savedAs(draft);
          if (sessionId) run.open(sessionId);
        }),
      );
    },

    confirmApply,

    /** For `linkAction` and `unlinkAction`: asks, then does it to the newest record. */
    ask,

    /** The kind of report that is being made. */
    exporting,

    /** Ends when the report has left the app, or when its failure was told. */
    exportReport(kind: ReportExport, model: LabradarReportModel): Promise<unknown> {
      const run = {
        print: reports.printLabradarReport,
        pdf: reports.shareLabradarReportPdf,
        xlsx: reports.shareLabradarReportXlsx,
      };
      const failure = { title: 'Chronograph report failed', message: 'The report could not be created.' };
      return perform<unknown>({ busy: exporting, timers, tell: dialogs.show }, { doing: kind, failure }, () =>
        run[kind](model),
      );
    },

    confirmApplySavedChronographCalibration: confirmApplySaved,

    confirmRevert(sessionId: string, applied: ChronographCalibrationEvent): void {
      ask(revertAction(documents.latest(), sessionId, applied));
    },

    /** Of the rounds of a saved session. */
    correctBox(sessionId: string, fromBox: FromBox): void {
      const { question, attempt } = boxAction(documents.latest(), sessionId, fromBox);
      if (question) ask({ question, attempt });
      else take(attempt);
    },

    /** To the load that they were shot with, and their velocity as well where it was in the wrong one. */
    moveRounds(sessionId: string, loadId: string): void {
      withLoadInUse(loadId, () => {
        const move = moveAction(documents.latest(), sessionId, loadId);
        if (!move) return;
        askFirst(dialogs, move.question, () => {
          if (take(move.attempt) && move.isVelocityWanted) confirmApplySaved(move.sessionId, 'mean_v0');
        });
      });
    },
  };
}
