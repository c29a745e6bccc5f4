import type { MissingClicks } from '../../ballistics/missing-at-zero';
import type { Question } from '../../core/asking';
import type { LocalData } from '../../document/local-data';
import { makeId } from '../../shared/ids';
import { type DopeObservationInput, targetPhotoEvidenceToDopeObservation } from './evidence/dope-observation';
import {
  type EvidenceConfidence,
  type EvidenceUse,
  finalizeTargetPhotoEvidence,
  type TargetPhotoEvidence,
} from './evidence/evidence';
import type { TargetPhotoGroup } from './evidence/group';
import type { KnownGroup } from './evidence/known-group';
import { conditionsOf, type OpenReview } from './open-review';
import type { TargetLink } from './target-link';

/** The calibration's own way to take in a result, with all that is kept of it; fails with a sentence. */
export type TakeResult = (document: LocalData, input: DopeObservationInput) => LocalData;

/** What becomes of the results that photos give, beside those that are typed. */
export interface PhotoResults {
  take: TakeResult;
  /** Asked first, where something was typed for the shot that the photo doesn't show. */
  questions?: (shotEventId: string, group: TargetPhotoGroup) => readonly Question[];
  /** How a shot is known by now that was noted anew: what its photo shows goes along. */
  shotNow?: (shotEventId: string) => string;
  /** How many shots were typed for it; null where nobody has said so. */
  fired?: (shotEventId: string) => number | null;
  /** Leads to where the result of a shot is typed or corrected, with what was measured of it. */
  enter?: (shotEventId: string, known: KnownGroup | null) => void;
  /** Why the photo of a shot tells nothing of its load: other rounds were shot, as is typed or saved of them. Empty where they were its own. */
  otherRounds?: (shotEventId: string) => string;
  /** What counts in place of what the photo of a shot asks for at the zero, by what was shot or said there besides; empty while that counts. */
  settled?: (shotEventId: string) => string;
  /** What the saved result of a shot says of the zero, with all that its shooter answered; undefined before it is saved. */
  atZero?: (shotEventId: string) => MissingClicks | undefined;
  /** What the result of a shot away from the zero asks for, beside all others; before it is saved, where that will be told. */
  next?: (shotEventId: string) => string;
  /** Whether the owner has put away what the shot had shown. */
  isPutAway?: (shotEventId: string) => boolean;
  /** How a shot is noted at the sheet on its photo, which gives its new id; null where it can't have gone there. */
  noteAtSheet?: (shotEventId: string, sheet: TargetLink) => (() => string | null) | null;
  /** The result is stored. */
  onTaken?: (shotEventId: string) => void;
}

/** For whoever sees on a photo that the result of its shot is wrong. */
export const WAY_TO_CORRECT =
  'If this one is right, save it so, and then press CORRECT THE RESULT BY THIS under it.';

interface Finish {
  evidenceUse: EvidenceUse;
  confidence: EvidenceConfidence;
  at: string;
  takeResult: TakeResult;
  /** No wind blew from a side, where none was entered. */
  wasCalm?: boolean;
}

/** Turns a review into evidence and, for a calibration, into the result of its shot. */
export function withReviewFinished(
  document: LocalData,
  { draft, original, shot }: OpenReview,
  { evidenceUse, confidence, at, takeResult, wasCalm }: Finish,
): LocalData {
  const evidence = finalizeTargetPhotoEvidence({
    ...conditionsOf(shot),
    id: makeId('target-evidence'),
    finalizedAt: at,
    evidenceUse,
    confidence,
    original,
    review: draft,
  });
  const { targetPhotoWorkspace: workspace, calibration } = document;
  const finished = {
    ...document,
    targetPhotoWorkspace: {
      ...workspace,
      drafts: workspace.drafts.filter(({ id }) => id !== draft.id),
      evidenceRecords: [...workspace.evidenceRecords, evidence],
    },
  };
  return evidenceUse === 'calibration_candidate'
    ? takeResult(finished, { ...resultOf(evidence, shot.id, calibration), wasCalm })
    : finished;
}

function resultOf(
  evidence: TargetPhotoEvidence,
  shotEventId: string,
  { dopeObservations }: LocalData['calibration'],
): DopeObservationInput {
  if (!evidence.group?.centre) throw new Error('A calibration candidate needs a confirmed group centre.');
  if (dopeObservations.some((observation) => observation.shotEventId === shotEventId)) {
    throw new Error(
      `This historical shot already has a DOPE observation. Save this photo as RECORD ONLY. ${WAY_TO_CORRECT}`,
    );
  }
  return targetPhotoEvidenceToDopeObservation({
    evidence,
    observationId: makeId('observation'),
    shotEventId,
    observedAt: evidence.finalizedAt,
  });
}
