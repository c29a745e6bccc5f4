import { Text } from 'react-native';
import { textStyles } from '../../../ui/styles/text';
import type { TargetPhotoWorkspace } from '../workspace/workspace';
import { EvidenceCard, type EvidenceCardProps } from './EvidenceCard';

const SHOWN = 5;

interface EvidenceHistoryProps extends Omit<EvidenceCardProps, 'evidence' | 'original'> {
  workspace: TargetPhotoWorkspace;
}

/** The newest evidence, and the way to another look at its photo. */
export function EvidenceHistory({
  workspace: { evidenceRecords, originals },
  ...card
}: EvidenceHistoryProps) {
  if (evidenceRecords.length === 0) return null;
  return (
    <>
      <Text accessibilityRole="header" style={textStyles.cardTitle}>
        Immutable target-photo evidence
      </Text>
      {evidenceRecords
        .slice(-SHOWN)
        .reverse()
        .map((evidence) => (
          <EvidenceCard
            {...card}
            evidence={evidence}
            key={evidence.id}
            original={originals.find(({ id }) => id === evidence.photoId)}
          />
        ))}
    </>
  );
}
