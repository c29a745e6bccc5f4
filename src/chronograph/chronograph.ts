import { ask as askFirst } from '../calibration/ledger-steps';
import { actorNow } from '../calibration/step';
import type { Core } from '../core/core';
import { createRetainedPdfs } from '../paper/retained-pdf';
import { errorText } from '../shared/error-text';
import { applyQuestion } from './import/apply-question';
import { createChronographImport } from './import/import-file';
import { type SaveMode, saveImport } from './import/save-import';
import { createReportFiles } from './report/report-files';
import type { LabradarReportModel } from './report/report-model';
import { applyAction } from './session/calibration-actions';
import type { CalibrationMetric } from './session/evidence-session';
import { type SessionAction, type SessionAttempt, withSessionStep } from './session/session-step';

export type ReportExport = 'print' | 'pdf' | 'xlsx';

/** What the IMPORT tab does. */
export function createChronograph(core: Core) {
  const { documents, session, platform, askServer } = core;
  const { dialogs, clock, timers, documentPicker, files, sharing } = platform;
  const paper = createRetainedPdfs({ ...platform, askServer }, 'report');
  const reports = createReportFiles({ paper, files, sharing });
  const { store, discard, cancel, ...pending } = createChronographImport({
    documents,
    documentPicker,
    files,
    dialogs,
    timers,
    monotonicMs: clock.monotonicMs,
  });
  // What one account imported must not end in the record of the next.
  session.subscribe(({ verifiedAccountId }, before) => {
    if (verifiedAccountId === before.verifiedAccountId) return;
    cancel();
    discard();
  });

  /** True once the phone's storage holds what the action left. */
  function take(attempt: SessionAttempt): boolean {
    if (attempt.refusal) {
      dialogs.show(attempt.refusal);
      return false;
    }
    const isStored = documents.commit((document) => withSessionStep(document, attempt));
    if (isStored && attempt.notice) dialogs.show(attempt.notice);
    return isStored;
  }

  const ask = ({ question, attempt }: SessionAction) =>
    askFirst(dialogs, question, () => {
      const document = documents.latest();
      take(attempt(document, actorNow(document)));
    });

  function saveChronographImport(mode: SaveMode): void {
    const { draft } = store.getState();
    const document = documents.latest();
    if (draft && take(saveImport(document, draft, mode, actorNow(document)))) discard();
  }

  return {
    /** The file being read, and the import that waits for its review. */
    import: store,
    discard,
    cancelImport: cancel,
    ...pending,
    saveChronographImport,

    /** Asks before the pending import is saved together with a change of its load. */
    confirmApply(mode: Exclude<SaveMode, 'record_only'>): void {
      const { draft } = store.getState();
      const question = draft && applyQuestion(documents.latest(), draft, mode);
      if (!question) return;
      askFirst(dialogs, question, () => {
        if (store.getState().draft === draft) saveChronographImport(mode);
      });
    },

    /** For `linkAction`, `unlinkAction` and `revertAction`: asks, then does it to the newest record. */
    ask,

    /** Ends when the report has left the app, or when its failure was told. */
    async exportReport(kind: ReportExport, model: LabradarReportModel): Promise<void> {
      const run = {
        print: reports.printLabradarReport,
        pdf: reports.shareLabradarReportPdf,
        xlsx: reports.shareLabradarReportXlsx,
      };
      // The panel says first that it is at work: a long series keeps the phone busy for a second.
      await new Promise<void>((resolve) => {
        timers.after(0, resolve);
      });
      try {
        await run[kind](model);
      } catch (error) {
        const message = errorText(error, 'The report could not be created.');
        dialogs.show({ title: 'Chronograph report failed', message });
      }
    },

    confirmApplySavedChronographCalibration(sessionId: string, metric: CalibrationMetric): void {
      const action = applyAction(documents.latest(), sessionId, metric);
      if (action.refusal) dialogs.show(action.refusal);
      else ask(action);
    },
  };
}
