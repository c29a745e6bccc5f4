import { createStore } from 'zustand/vanilla';
import { ask, type Question } from '../../core/asking';
import { createBusy } from '../../core/busy';
import type { Core } from '../../core/core';
import type { DocumentChange } from '../../document/document-store';
import type { LocalData } from '../../document/local-data';
import { errorText } from '../../shared/error-text';
import { nowAfter, nowIso } from '../../shared/times';
import type { PendingPhotoCapture } from './capture';
import type { EvidenceConfidence, EvidenceUse } from './evidence/evidence';
import { type TakeResult, withReviewFinished } from './finish-review';
import type { PixelPoint } from './homography';
import { earlierMarks, hasResult, openDraft, openReview } from './open-review';
import { CLEAR_DESK, type PhotoDesk } from './photo-desk';
import { isInUse } from './photo-tie';
import { type ResolvedSheet, withNewReview, withResolvedPhoto } from './resolve-photo';
import { isUntouched, type TargetPhotoReviewDraft } from './review/draft';
import { type ReviewStep, reduceTargetPhotoReview } from './review/reduce';
import { type AnnotationTool, stepOfTool } from './tools';
import { createWaitingPhoto } from './waiting-photo';
import type { TargetPhotoWorkspace } from './workspace/workspace';

const DELETE_REVIEW: Question = {
  title: 'Delete this review?',
  message: 'What you marked on the photo is deleted with it. Results that were saved before stay.',
  confirm: 'DELETE REVIEW',
  isDestructive: true,
};

const FINISHED: Readonly<Record<EvidenceUse | 'without_result', string>> = {
  record_only: 'Immutable photo evidence saved as RECORD ONLY.',
  without_result: 'Immutable photo evidence saved as RECORD ONLY. Its shot still has no result.',
  calibration_candidate: 'Photo evidence and confirmed DOPE saved as a CALIBRATION CANDIDATE.',
};

/** What becomes of a photo, from the camera to the evidence. */
export function createTargetPhotos(core: Core) {
  const { documents, navigation, session, platform } = core;
  const { dialogs, files } = platform;
  const desk = createStore<PhotoDesk>(() => CLEAR_DESK);
  const busy = createBusy();
  const waiting = createWaitingPhoto(core, { desk, busy, beginReview });
  desk.setState({ pending: waiting.kept() });
  busy.subscribe((doing) => desk.setState({ isBusy: doing !== null }));
  session.onAccountChange(() => {
    busy.drop();
    desk.setState({ ...CLEAR_DESK, pending: waiting.kept() });
  });
  // Whoever comes back has the next shot to photograph, and must not read that it is saved already.
  navigation.subscribe(({ tab }, before) => {
    const { status } = desk.getState();
    if (tab !== before.tab && Object.values(FINISHED).includes(status)) {
      desk.setState({ status: CLEAR_DESK.status });
    }
  });

  const refuse = (title: string, message: string) => dialogs.show({ title, message });

  /** Stores a change; one that fails is told and changes nothing. */
  function change(
    title: string,
    otherwise: string,
    changed: (document: LocalData) => LocalData,
    store: (change: DocumentChange) => unknown = documents.update,
  ): boolean {
    const before = documents.latest();
    try {
      const after = changed(before);
      store(() => after);
    } catch (error) {
      refuse(title, errorText(error, otherwise));
    }
    return documents.latest() !== before;
  }

  const changeWorkspace = (
    title: string,
    otherwise: string,
    changed: (workspace: TargetPhotoWorkspace) => TargetPhotoWorkspace,
  ) =>
    change(title, otherwise, (document) => ({
      ...document,
      targetPhotoWorkspace: changed(document.targetPhotoWorkspace),
    }));

  const newestReview = () => documents.latest().targetPhotoWorkspace.drafts.at(-1)?.id ?? '';

  function beginReview(photo: PendingPhotoCapture, sheet: ResolvedSheet): boolean {
    const isBegun = changeWorkspace(
      'Target resolution failed',
      'The target/photo link could not be saved.',
      (workspace) => withResolvedPhoto(workspace, photo, sheet),
    );
    if (isBegun) desk.setState({ tool: 'none', reviewId: newestReview() });
    return isBegun;
  }

  function changeReview(
    changed: (
      open: TargetPhotoReviewDraft,
      workspace: TargetPhotoWorkspace,
      at: string,
    ) => TargetPhotoReviewDraft,
  ): void {
    const open = openDraft(documents.latest(), desk.getState().reviewId);
    if (!open) return;
    // A review that a sync brings must not take this one's place.
    desk.setState({ reviewId: open.id });
    changeWorkspace('Photo review not changed', 'Check the entered value.', (workspace) => {
      const reviewed = changed(open, workspace, nowAfter(open.updatedAt));
      return { ...workspace, drafts: workspace.drafts.map((draft) => (draft === open ? reviewed : draft)) };
    });
  }

  /** Confirms or corrects something in the open review. */
  const review = (step: ReviewStep) =>
    changeReview((open, _, at) => reduceTargetPhotoReview(open, { ...step, at }));

  return {
    ...desk,
    ...waiting.actions,
    review,

    /** Ends the open review without a result; `then` follows. The photo goes, too, unless something else was measured on it. */
    deleteReview(then?: () => void): void {
      const open = openDraft(documents.latest(), desk.getState().reviewId);
      if (!open) return;
      const remove = () => {
        changeWorkspace('Photo review not changed', 'The review could not be deleted.', (workspace) => ({
          ...workspace,
          drafts: workspace.drafts.filter(({ id }) => id !== open.id),
        }));
        desk.setState({ reviewId: '', tool: 'none', status: CLEAR_DESK.status });
        const { targetPhotoWorkspace: workspace } = documents.latest();
        const photo = workspace.originals.find(({ id }) => id === open.photoId);
        then?.();
        if (photo && !isInUse(workspace, photo.id)) void files.delete(photo.originalUri).catch(() => {});
      };
      if (isUntouched(open)) remove();
      else ask(dialogs, DELETE_REVIEW, remove);
    },

    /** A new review of a photo goes on from what was confirmed on it before, so that one mark can be corrected. */
    takeOverMarks: () =>
      changeReview((open, workspace, updatedAt) => ({
        ...open,
        ...earlierMarks(workspace, open),
        updatedAt,
      })),

    openReview: (reviewId: string) => desk.setState({ reviewId, tool: 'none' }),
    takeTool: (tool: AnnotationTool) => desk.setState({ tool }),

    /** Marks a point of the photo. Further shots can be marked at once, also after one of them was dragged, or marked without a tool. */
    mark(tool: AnnotationTool, pixel: PixelPoint): void {
      const step = stepOfTool(tool, pixel);
      if (step) review(step);
      if (tool === 'shot') desk.setState({ tool });
      else if (tool === desk.getState().tool) desk.setState({ tool: 'none' });
    },

    /** True once the review has become evidence. */
    finalize(
      evidenceUse: EvidenceUse,
      confidence: EvidenceConfidence,
      takeResult: TakeResult,
      wasCalm?: boolean,
    ): boolean {
      const open = openReview(documents.latest(), desk.getState().reviewId);
      if (!open) return false;
      // Evidence that is older than its draft would not end the review on the owner's other phones.
      const at = nowAfter(open.draft.updatedAt);
      const finish = { evidenceUse, confidence, at, takeResult, wasCalm };
      const isFinished = change(
        'Photo evidence not finalized',
        'Review the blockers below.',
        (document) => withReviewFinished(document, open, finish),
        documents.commit,
      );
      const isOpen = evidenceUse === 'record_only' && !hasResult(documents.latest().calibration, open.shot);
      const status = FINISHED[isOpen ? 'without_result' : evidenceUse];
      if (isFinished) desk.setState({ reviewId: '', tool: 'none', status });
      return isFinished;
    },

    /** Begins anew with a photo; the evidence stays. Pressed twice, it is still one new review. */
    reviewAgain(photoId: string): void {
      const { drafts } = documents.latest().targetPhotoWorkspace;
      const begun = drafts.find((draft) => draft.photoId === photoId && isUntouched(draft));
      if (!begun) {
        changeWorkspace('Photo review not changed', 'The photo could not be opened.', (workspace) =>
          withNewReview(workspace, photoId, nowIso()),
        );
      }
      desk.setState({ reviewId: begun?.id ?? newestReview(), tool: 'none' });
    },
  };
}
