/*
 * Turns an open review into evidence after a row of questions, each awaited before the next.
 * Nothing is finalized until all are answered, so a refusal returns false and leaves the review
 * open. Only a `calibration_candidate` is asked about missed paper, typed groups and wind.
 */
import { isConfirmed, type Question } from '../../../core/asking';
import { dialogsInChosenUnits } from '../../../core/chosen-units';
import { useCore, useSubject } from '../../../core/core-context';
import { missedPaperQuestion, windQuestion } from '../before-save';
import type { EvidenceConfidence, EvidenceUse } from '../evidence/evidence';
import type { PhotoResults } from '../finish-review';
import { type OpenReview, reviewResult } from '../open-review';
import { createTargetPhotos } from '../target-photos';

interface Finish {
  use: EvidenceUse;
  confidence: EvidenceConfidence;
  /** What is doubtful about the marks. */
  questions?: readonly Question[];
}

/** Makes evidence of a review, once its shooter has answered what only they know; false where the review stays open. */
export function useFinalize(results: PhotoResults) {
  const core = useCore();
  const photos = useSubject(createTargetPhotos);
  return async (open: OpenReview, { use, confidence, questions = [] }: Finish): Promise<boolean> => {
    const dialogs = dialogsInChosenUnits(core);
    const isResult = use === 'calibration_candidate';
    const result = reviewResult(open);
    // `false` for a mere record or a failed measurement, which leaves nothing to compare with
    // typed groups.
    const group = isResult && !('failure' in result) && result.group;
    const besideTyped = (group && results.questions?.(open.shot.id, group)) || [];
    const missed = isResult ? missedPaperQuestion(open, results.fired?.(open.shot.id) ?? null) : null;
    for (const question of [...questions, ...(missed ? [missed] : []), ...besideTyped]) {
      if (!(await isConfirmed(dialogs, question))) return false;
    }
    const wind = isResult ? windQuestion(open) : null;
    // A no doesn't stop here: it is passed on as `false`, while `undefined` means that nobody was
    // asked.
    const wasCalm = wind ? await isConfirmed(dialogs, wind) : undefined;
    // Must succeed before `onTaken` hears of the shot.
    if (!photos.finalize(use, confidence, results.take, wasCalm)) return false;
    if (isResult) results.onTaken?.(open.shot.id);
    return true;
  };
}
