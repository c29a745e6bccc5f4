import { Text, View } from 'react-native';
import { useCore, useDocument, useSubject } from '../../../core/core-context';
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
import type { PhotographedShot } from '../photographed-shot';
import { measuredTexts, roleNote, shotLine } from '../review-texts';
import { createTargetPhotos } from '../target-photos';
import type { TargetPhotoWorkspace } from '../workspace/workspace';
import { useFinalize } from './use-finalize';
import { findSheetCode } from './use-sheet-code';

const SHOWN = 5;

const OUTDATED = {
  other:
    'This measurement doesn’t count: another result of the shot reached the server first. IMMUTABLE DOPE HISTORY shows both.',
  corrected:
    'The result of this shot was corrected since, and this measurement doesn’t count any more. IMMUTABLE DOPE HISTORY shows both.',
  putAway:
    'The DOPE record of this shot is in Trash or in the archive: this measurement doesn’t count while it is there.',
};

const RECORD_ONLY = 'Kept as a record, as you chose: its shot still has no result.';

interface EvidenceHistoryProps {
  workspace: TargetPhotoWorkspace;
  results: PhotoResults;
  /** What stands above has changed. */
  onReopened: () => void;
  /** The photo is under review again, with all that was marked on it: its result could not be saved yet. */
  onResultDue: () => void;
}

type Evidence = TargetPhotoWorkspace['evidenceRecords'][number];

export const evidenceTitle = ({ targetId, evidenceUse }: Evidence): string =>
  `${targetId} · ${inWords(evidenceUse)}`;

/** The newest evidence, and the way to another look at its photo. */
export function EvidenceHistory({
  workspace: { evidenceRecords, originals },
  results,
  onReopened,
  onResultDue,
}: EvidenceHistoryProps) {
  const photos = useSubject(createTargetPhotos);
  const finalizeReview = useFinalize(results);
  const { documents, platform } = useCore();
  const { codeScanner } = platform;
  const settings = useDocument((document) => document.settings);
  const calibration = useDocument((document) => document.calibration);
  const originalOf = ({ photoId }: Evidence) => originals.find(({ id }) => id === photoId);
  function reviewAgain(photoId: string) {
    photos.reviewAgain(photoId);
    onReopened();
  }
  /** What is doubtful about its marks was answered when it was kept as a record. */
  async function giveResult({ photoId, confidence }: Evidence) {
    photos.reviewAgain(photoId);
    photos.takeOverMarks();
    const open = openReview(documents.latest(), photos.getState().reviewId);
    const isGiven = open && (await finalizeReview(open, { use: 'calibration_candidate', confidence }));
    if (isGiven) onReopened();
    else onResultDue();
  }
  async function enterByHand(shot: PhotographedShot, evidence: Evidence) {
    const original = originalOf(evidence);
    const code = original && (await findSheetCode(codeScanner, original));
    const { fiducials } = evidence.annotations;
    const signs = original && signDoubt(original.target, fiducials, code ?? null);
    results.enter?.(shot.id, knownGroup(evidence, areMarksWrong(signs)));
  }
  if (evidenceRecords.length === 0) return null;
  return (
    <>
      <Text accessibilityRole="header" style={textStyles.cardTitle}>
        Immutable target-photo evidence
      </Text>
      {evidenceRecords
        .slice(-SHOWN)
        .reverse()
        .map((evidence) => {
          const [shownId = ''] = evidence.shotEventIds;
          const shotId = results.shotNow?.(shownId) ?? shownId;
          const shot = calibration.shotEvents.find(({ id }) => id === shotId);
          const isRecord = evidence.evidenceUse === 'record_only';
          const openShot = isRecord && shot && !hasResult(calibration, shot) ? shot : undefined;
          const original = originalOf(evidence);
          const target = original?.target;
          const signs = original?.codePlace
            ? signDoubt(original.target, evidence.annotations.fiducials, original.codePlace)
            : null;
          const isMeasured = evidence.eligibility.calibrationEligible && !areMarksWrong(signs);
          const ofResult =
            shot && !isRecord ? standingOf(evidence, shotId, calibration.dopeObservations) : 'result';
          const isPutAway = ofResult === 'result' && shot && results.isPutAway?.(shot.id);
          const standing = isPutAway ? 'putAway' : ofResult;
          const isOutdated = standing !== 'result';
          const role = shot && !isRecord && roleNote(shot, target);
          const note = isOutdated ? OUTDATED[standing] : role;
          const { group, annotations: marks } = evidence;
          const otherRounds = shot && results.otherRounds?.(shot.id);
          const settled = shot && results.settled?.(shot.id);
          const atZero = shot && results.atZero?.(shot.id);
          const next = shot && results.next?.(shot.id);
          const told = { otherRounds, settled, atZero, next, isOutdated };
          const measured = group && { target, marks, signs, group, shot, ...told };
          const texts = measured && measuredTexts(measured, settings);
          return (
            <View key={evidence.id} style={cardStyles.recordCard}>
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
                <Button label="GIVE THE SHOT THIS RESULT" onPress={() => void giveResult(evidence)} />
              )}
              {openShot && !isMeasured && results.enter && (
                <Button label="ENTER RESULT" onPress={() => void enterByHand(openShot, evidence)} />
              )}
              <Button
                label="REVIEW ORIGINAL AGAIN"
                onPress={() => reviewAgain(evidence.photoId)}
                variant="secondary"
              />
            </View>
          );
        })}
    </>
  );
}
