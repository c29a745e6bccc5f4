import { createStore } from 'zustand/vanilla';
import type { Notice } from '../../core/asking';
import { createBusy } from '../../core/busy';
import type { Core } from '../../core/core';
import { perform } from '../../core/long-action';
import type { DocumentChange } from '../../document/document-store';
import type { LocalData } from '../../document/local-data';
import type { PhotoSource } from '../../platform/photos';
import { errorText } from '../../shared/error-text';
import { nowIso } from '../../shared/times';
import { createTargets } from '../targets';
import { capturePhoto, type PendingPhotoCapture } from './capture';
import type { EvidenceConfidence, EvidenceUse } from './evidence/evidence';
import { type AppendDopeObservation, withReviewFinished } from './finish-review';
import type { PixelPoint } from './homography';
import { openDraft, openReview } from './open-review';
import type { PhotographedShot } from './photographed-shot';
import {
  createManualTargetResolution,
  qrResolutionFromLookup,
  resolveTargetQrPayload,
  type TargetResolution,
} from './qr-resolution';
import { withNewReview, withResolvedPhoto } from './resolve-photo';
import { isUntouched } from './review/draft';
import { type ReviewStep, reduceTargetPhotoReview } from './review/reduce';
import {
  createTargetPhotoTargetLink,
  type TargetLink,
  targetPhotoTargetLinkKey,
  withLinks,
} from './target-link';
import { type AnnotationTool, stepOfTool } from './tools';
import type { TargetPhotoWorkspace } from './workspace/workspace';

interface PhotoDesk {
  /** A photo is being taken or kept. */
  isBusy: boolean;
  status: string;
  pending: PendingPhotoCapture | null;
  /** The review that was opened; none: the newest one. */
  reviewId: string;
  tool: AnnotationTool;
}

const CLEAR_DESK: PhotoDesk = {
  isBusy: false,
  status: 'Choose or photograph the completed printed target.',
  pending: null,
  reviewId: '',
  tool: 'none',
};

const UNRESOLVED = {
  ambiguous: 'That QR matches more than one retained target. Choose the printed target manually.',
  unmatched: "That QR is valid but is not in this account's retained target list.",
};

const FINISHED: Readonly<Record<EvidenceUse, string>> = {
  record_only: 'Immutable photo evidence saved as RECORD ONLY.',
  calibration_candidate: 'Photo evidence and confirmed DOPE saved as a CALIBRATION CANDIDATE.',
};

/** What becomes of a photo, from the camera to the evidence. */
export function createTargetPhotos({ documents, navigation, session, platform, subject }: Core) {
  const { dialogs, timers } = platform;
  const { inUse } = subject(createTargets);
  const desk = createStore<PhotoDesk>(() => CLEAR_DESK);
  const busy = createBusy();
  busy.subscribe((doing) => desk.setState({ isBusy: doing !== null }));
  session.onAccountChange(() => {
    busy.drop();
    desk.setState(CLEAR_DESK);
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

  const targetInUse = () => createTargetPhotoTargetLink(inUse.getState());

  /** Every sheet that a photo may show. */
  const knownTargets = () =>
    withLinks(documents.latest().targetPhotoWorkspace.printedTargets, [targetInUse()]);

  const newestReview = () => documents.latest().targetPhotoWorkspace.drafts.at(-1)?.id ?? '';

  function keepResolved(target: TargetLink, targetResolution: TargetResolution, at: string): boolean {
    const { pending } = desk.getState();
    if (!pending) return false;
    const isKept = changeWorkspace(
      'Target resolution failed',
      'The target/photo link could not be saved.',
      (workspace) => withResolvedPhoto(workspace, pending, { target, targetResolution, at }),
    );
    if (isKept) {
      desk.setState({
        pending: null,
        tool: 'none',
        reviewId: newestReview(),
        status: `Target ${target.targetId} linked to historical shot ${pending.shotEventId}.`,
      });
    }
    return isKept;
  }

  /** Confirms or corrects something in the open review. */
  function review(step: ReviewStep): void {
    const open = openDraft(documents.latest(), desk.getState().reviewId);
    if (!open) return;
    // A review that a sync brings must not take this one's place.
    desk.setState({ reviewId: open.id });
    changeWorkspace('Photo review not changed', 'Check the entered value.', (workspace) => {
      const reviewed = reduceTargetPhotoReview(open, { ...step, at: nowIso() });
      return { ...workspace, drafts: workspace.drafts.map((draft) => (draft === open ? reviewed : draft)) };
    });
  }

  return {
    ...desk,
    knownTargets,
    review,

    /** The sheet that the shot was fired at; the one in use while that one isn't known. */
    targetOfShot: (targetId: string): TargetLink =>
      knownTargets().find((link) => link.targetId === targetId) ?? targetInUse(),

    async capture(source: PhotoSource, shot: PhotographedShot | undefined): Promise<void> {
      if (!shot) {
        refuse('Historical solution required', 'Select a pending I USED / SHOT THIS SOLUTION row first.');
        return;
      }
      const action = {
        doing: 'Keeping the photo…',
        failure: { title: 'Target photo failed', message: 'The target photo could not be retained.' },
      };
      const tell = (failure: Notice) => {
        desk.setState({ status: failure.message });
        dialogs.show(failure);
      };
      const pending = await perform({ busy, timers, tell }, action, () =>
        capturePhoto(platform, source, shot),
      );
      const status = `Original copied privately and SHA-256 recorded. Resolve target ${shot.targetId}.`;
      if (pending) desk.setState({ pending, status });
    },

    /** Ties the photo to the sheet whose code was read from it; true once its review is open. */
    resolveQr(payload: string): boolean {
      const lookup = resolveTargetQrPayload(payload, knownTargets());
      if (lookup.status === 'resolved') {
        const at = nowIso();
        return keepResolved(lookup.target, qrResolutionFromLookup(lookup, at), at);
      }
      refuse('QR not resolved', lookup.status === 'invalid' ? lookup.reason : UNRESOLVED[lookup.status]);
      return false;
    },

    /** The same for a sheet whose printed id the user has read on the paper. */
    confirmTarget(linkKey: string, typedId: string, rawPayload: string): boolean {
      const target = knownTargets().find((link) => targetPhotoTargetLinkKey(link) === linkKey);
      if (!target) {
        refuse('Target required', 'Choose the exact printed target first.');
        return false;
      }
      if (typedId.trim().toUpperCase() !== target.targetId) {
        refuse('Target ID does not match', `Enter the printed ID exactly: ${target.targetId}`);
        return false;
      }
      const resolvedAt = nowIso();
      const reason = 'User inspected the paper and explicitly confirmed the printed TallowVane target ID.';
      const resolution = createManualTargetResolution(target, { rawPayload, reason, resolvedAt });
      return keepResolved(target, resolution, resolvedAt);
    },

    openReview: (reviewId: string) => desk.setState({ reviewId, tool: 'none' }),
    takeTool: (tool: AnnotationTool) => desk.setState({ tool }),

    /** Marks a point of the photo. Further shots can be marked at once. */
    mark(tool: AnnotationTool, pixel: PixelPoint): void {
      const step = stepOfTool(tool, pixel);
      if (step) review(step);
      if (tool !== 'shot') desk.setState({ tool: 'none' });
    },

    /** True once the review has become evidence. */
    finalize(
      evidenceUse: EvidenceUse,
      confidence: EvidenceConfidence,
      appendDopeObservation: AppendDopeObservation,
    ): boolean {
      const open = openReview(documents.latest(), desk.getState().reviewId);
      if (!open) return false;
      const finish = { evidenceUse, confidence, at: nowIso(), appendDopeObservation };
      const isFinished = change(
        'Photo evidence not finalized',
        'Review the blockers below.',
        (document) => withReviewFinished(document, open, finish),
        documents.commit,
      );
      if (isFinished) desk.setState({ reviewId: '', tool: 'none', status: FINISHED[evidenceUse] });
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
