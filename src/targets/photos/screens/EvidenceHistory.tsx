import { Text, View } from 'react-native';
import { useSubject } from '../../../core/core-context';
import { Button } from '../../../ui/Button';
import { cardStyles } from '../../../ui/styles/card';
import { textStyles } from '../../../ui/styles/text';
import { spelledOut } from '../review-texts';
import { createTargetPhotos } from '../target-photos';
import type { TargetPhotoWorkspace } from '../workspace/workspace';

const SHOWN = 5;

interface EvidenceHistoryProps extends Pick<TargetPhotoWorkspace, 'evidenceRecords'> {
  onReopened: () => void;
}

/** The newest evidence, and the way to another look at its photo. */
export function EvidenceHistory({ evidenceRecords, onReopened }: EvidenceHistoryProps) {
  const photos = useSubject(createTargetPhotos);
  function reviewAgain(photoId: string) {
    photos.reviewAgain(photoId);
    onReopened();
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
        .map(({ id, photoId, targetId, evidenceUse, group, finalizedAt }) => (
          <View key={id} style={cardStyles.recordCard}>
            <Text style={textStyles.cardBody}>
              {targetId} · {spelledOut(evidenceUse)}
            </Text>
            <Text style={textStyles.cardMeta}>
              {group?.shotCount ?? 0} shots · {new Date(finalizedAt).toLocaleString()}
            </Text>
            <Button label="REVIEW ORIGINAL AGAIN" onPress={() => reviewAgain(photoId)} variant="secondary" />
          </View>
        ))}
    </>
  );
}
