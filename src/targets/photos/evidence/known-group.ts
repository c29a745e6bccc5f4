import { soundScale } from '../print-scale';
import type { GroupMeasurement } from '../review/draft';
import type { EvidenceConfidence, TargetPhotoEvidence } from './evidence';

/** A measured group, for whoever enters the result of its shot by hand. */
export interface KnownGroup extends Pick<GroupMeasurement, 'shotCount' | 'centre'> {
  size: Pick<GroupMeasurement, 'extremeSpreadMm' | 'meanRadiusMm'> | null;
  confidence: EvidenceConfidence;
}

/** What a ruler has measured on the paper is known without the photo, too. Wrong corners tell nothing else, nor does a wrong scale. */
export function knownGroup(
  { group, annotations, confidence }: Pick<TargetPhotoEvidence, 'group' | 'annotations' | 'confidence'>,
  areCornersWrong: boolean,
): KnownGroup | null {
  const { manualGroupMeasurement: byRuler, printScale } = annotations;
  const areMarksWrong = areCornersWrong || (printScale !== null && !soundScale(printScale));
  if (byRuler && (areMarksWrong || !group?.centre)) {
    const { shotCount, centre, extremeSpreadMm, meanRadiusMm } = byRuler;
    return { shotCount, centre, size: { extremeSpreadMm, meanRadiusMm }, confidence };
  }
  return group && !areMarksWrong ? { ...group, confidence } : null;
}
