/*
 * Shows one finished measurement of a photo, and works out on each render how it stands to the
 * result of its shot. That standing decides the note, and together with the kind of evidence it
 * decides which buttons appear. The buttons either put the photo under review again or hand the
 * measured group to the caller's result entry. The card stores nothing itself: it reads the
 * documents, and changes go through the photo subject, the finalizing hook and the callbacks in
 * the results.
 */
import { Text, View } from 'react-native';
import { useCore, useDocument, useSubject } from '../../../core/core-context';
import type { LocalData } from '../../../document/local-data';
import { clickTextOf } from '../../../records/rifle/scope-click';
import { localTimeText } from '../../../shared/times';
import { counted, inWords } from '../../../shared/words';
import { Button } from '../../../ui/Button';
import { cardStyles } from '../../../ui/styles/card';
import { textStyles } from '../../../ui/styles/text';
import { areMarksWrong, signDoubt } from '../corner-signs';
import { standingOf } from '../evidence/dope-observation';
import { knownGroup } from '../evidence/known-group';
import type { PhotoResults } from '../finish-review';
import { hasResult, openReview } from '../open-review';
import type { TargetPhotoOriginal } from '../photo-original';
import { isMistake } from '../photo-tie';
import type { PhotographedShot } from '../photographed-shot';
import { measuredTexts, roleNote, shotLine } from '../review-texts';
import { createTargetPhotos } from '../target-photos';
import type { TargetPhotoWorkspace } from '../workspace/workspace';
import { useFinalize } from './use-finalize';
import { findSheetCodes, knownCodes } from './use-sheet-codes';

/**
 * Keyed by every standing except 'result', which needs no excuse. A new standing needs its text
 * here.
 */
const OUTDATED = {
  other:
    'This measurement doesn’t count: another result of the shot reached the server first. IMMUTABLE DOPE HISTORY shows both.',
  corrected:
    'The result of this shot was corrected since, and this measurement doesn’t count any more. IMMUTABLE DOPE HISTORY shows both.',
  laterLook:
    'The shot has another result, and this measurement doesn’t count. If this one is right, correct the result by it.',
  putAway:
    'The DOPE record of this shot is in Trash or in the archive: this measurement doesn’t count while it is there.',
};

const RECORD_ONLY = 'Kept as a record, as you chose: its shot still has no result.';

type Evidence = TargetPhotoWorkspace['evidenceRecords'][number];

export const evidenceTitle = ({ targetId, evidenceUse }: Evidence): string =>
  `${targetId} · ${inWords(evidenceUse)}`;

/** Whether a later look at the photo has measured its shot otherwise than the result that counts. */
function saysOtherwise(
  calibration: LocalData['calibration'],
  shot: PhotographedShot,
  evidence: Evidence,
  areCornersWrong: boolean,
): boolean {
  // All four must hold: the shot has a result, it isn't marked as a mistake, this photo gives a
  // centre to correct by, and the counting result is another one. Without a centre there would be
  // nothing to offer in its place.
  return (
    hasResult(calibration, shot) &&
    !isMistake(calibration, shot.id) &&
    !!knownGroup(evidence, areCornersWrong)?.centre &&
    standingOf(evidence, shot.id, calibration.dopeObservations) === 'other'
  );
}

export interface EvidenceCardProps {
  evidence: Evidence;
  /**
   * May be undefined: then there are no codes to compare the corner signs with, and the marks are
   * not held to be wrong.
   */
  original: TargetPhotoOriginal | undefined;
  results: PhotoResults;
  /** What stands above has changed. */
  onReopened: () => void;
  /** The photo is under review again, with all that was marked on it: its result could not be saved yet. */
  onResultDue: () => void;
}

/** What was measured on a photo, whether it counts, and the ways on from it. */
export function EvidenceCard({ evidence, original, results, onReopened, onResultDue }: EvidenceCardProps) {
  const photos = useSubject(createTargetPhotos);
  const finalizeReview = useFinalize(results);
  const { documents, platform } = useCore();
  const settings = useDocument((document) => document.settings);
  const calibration = useDocument((document) => document.calibration);
  function reviewAgain() {
    photos.reviewAgain(evidence.photoId);
    onReopened();
  }
  /** What is doubtful about its marks was answered when it was kept as a record. */
  async function giveResult() {
    // The order matters: the photo must be under review before its marks can be taken over, and
    // the review is opened after both.
    photos.reviewAgain(evidence.photoId);
    photos.takeOverMarks();
    // Read afresh from the stores, since the values of this render date from before the two calls
    // above.
    const open = openReview(documents.latest(), photos.getState().reviewId);
    const finish = { use: 'calibration_candidate', confidence: evidence.confidence } as const;
    // No open review counts like a failed save: both leave the photo under review and report that
    // its result is still due.
    const isGiven = open && (await finalizeReview(open, finish));
    if (isGiven) onReopened();
    else onResultDue();
  }
  async function enterByHand(shot: PhotographedShot) {
    // Searches the photo for its codes and waits for them, whereas the render makes do with those
    // already known. The signs are therefore judged anew before the group is handed over.
    const codes = original && (await findSheetCodes(platform.codeScanner, original));
    const signs = codes && signDoubt(original.target, evidence.annotations, codes);
    results.enter?.(shot.id, knownGroup(evidence, areMarksWrong(signs)));
  }
  const [shownId = ''] = evidence.shotEventIds;
  // The card follows one shot, the first of the evidence, and the caller may name another id that
  // now stands for it.
  const shotId = results.shotNow?.(shownId) ?? shownId;
  const shot = calibration.shotEvents.find(({ id }) => id === shotId);
  const isRecord = evidence.evidenceUse === 'record_only';
  // A record whose shot has no result yet. This alone brings up the buttons that give it one.
  const openShot = isRecord && shot && !hasResult(calibration, shot) ? shot : undefined;
  const target = original?.target;
  const codes = original && knownCodes(original);
  const signs = codes && signDoubt(original.target, evidence.annotations, codes);
  // Decides between the two ways to a result: a measured one is taken over from the photo, any
  // other is entered by hand.
  const isMeasured = evidence.eligibility.calibrationEligible && !areMarksWrong(signs);
  // A record, or evidence whose shot isn't found, is treated as 'result' here, so it gets no
  // outdated note from this step.
  const ofResult = shot && !isRecord ? standingOf(evidence, shotId, calibration.dopeObservations) : 'result';
  const isPutAway = ofResult === 'result' && shot && results.isPutAway?.(shot.id);
  const mayCorrect =
    isRecord && !isPutAway && !!shot && saysOtherwise(calibration, shot, evidence, areMarksWrong(signs));
  const ofRecord = mayCorrect ? 'laterLook' : ofResult;
  // Put away comes before a later look, and that before the standing found above. Take a record
  // whose shot has another result: it starts as 'result', becomes 'laterLook' once it may correct,
  // and so shows that note with the correct button. If the shot is put away, it may not correct
  // and the note says so instead.
  const standing = isPutAway ? 'putAway' : ofRecord;
  const isOutdated = standing !== 'result';
  const otherRounds = shot && results.otherRounds?.(shot.id);
  const role = shot && !isRecord && roleNote(shot, target, otherRounds);
  // The reason for not counting takes the place of the note on the shot's role; the two are not
  // shown together.
  const note = isOutdated ? OUTDATED[standing] : role;
  const { group, annotations: marks } = evidence;
  const settled = shot && results.settled?.(shot.id);
  const atZero = shot && results.atZero?.(shot.id);
  const next = shot && results.next?.(shot.id);
  const told = { otherRounds, settled, atZero, next, isOutdated };
  // Without a group there is nothing measured, and the card goes without the measured lines and
  // their warning.
  const measured = group && { target, marks, signs, group, shot, ...told };
  const texts = measured && measuredTexts(measured, settings);
  return (
    <View style={cardStyles.recordCard}>
      <Text style={textStyles.cardBody}>{evidenceTitle(evidence)}</Text>
      {shot && <Text style={textStyles.cardMeta}>{shotLine(shot, settings)}</Text>}
      <Text style={textStyles.cardMeta}>
        {group && `${counted(group.shotCount, 'shot')} · `}
        {shot && `${clickTextOf(shot.snapshot.rifle)} clicks · `}
        {localTimeText(evidence.finalizedAt)}
      </Text>
      {texts?.lines.map((line) => (
        <Text key={line} style={textStyles.cardMeta}>
          {line}
        </Text>
      ))}
      {texts?.warning && <Text style={textStyles.smallMuted}>{texts.warning}</Text>}
      {note && <Text style={textStyles.smallMuted}>{note}</Text>}
      {openShot && <Text style={textStyles.cardBody}>{RECORD_ONLY}</Text>}
      {openShot && isMeasured && (
        <Button label="GIVE THE SHOT THIS RESULT" onPress={() => void giveResult()} />
      )}
      {openShot && !isMeasured && results.enter && (
        <Button label="ENTER RESULT" onPress={() => void enterByHand(openShot)} />
      )}
      {mayCorrect && results.enter && (
        <Button
          label="CORRECT THE RESULT BY THIS"
          onPress={() => void enterByHand(shot)}
          variant="secondary"
        />
      )}
      <Button label="REVIEW ORIGINAL AGAIN" onPress={reviewAgain} variant="secondary" />
    </View>
  );
}
