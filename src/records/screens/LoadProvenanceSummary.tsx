import { View } from 'react-native';
import { ProvenanceBadge } from '../../ui/ProvenanceBadge';
import { styles } from '../../ui/styles';
import type { ChronographSession } from '../chronograph-session';
import { resolveLoadProfileProvenance } from '../provenance';
import type { LoadProfile } from '../record-types';

interface LoadProvenanceSummaryProps {
  load: LoadProfile;
  sessions: readonly ChronographSession[];
}

/** Where a load's three ballistic values come from, in a line each. */
export function LoadProvenanceSummary({ load, sessions }: LoadProvenanceSummaryProps) {
  const { muzzleVelocity, workingG7, publishedG7 } = resolveLoadProfileProvenance(load, sessions);
  return (
    <View style={styles.provenanceStack}>
      <ProvenanceBadge compact provenance={muzzleVelocity} />
      <ProvenanceBadge compact provenance={workingG7} />
      <ProvenanceBadge compact provenance={publishedG7} />
    </View>
  );
}
