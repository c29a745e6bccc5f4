import { Text, View } from 'react-native';
import { ProvenanceBadge } from '../../ui/ProvenanceBadge';
import type { ChronographSession } from '../chronograph-session';
import { provenValues } from '../forms/load-provenance';
import type { LoadProfile } from '../record-types';
import { recordStyles } from './styles';

interface LoadProvenanceSummaryProps {
  load: LoadProfile;
  sessions: readonly ChronographSession[];
}

/** Where a load's ballistic values come from, each beside its value. */
export function LoadProvenanceSummary({ load, sessions }: LoadProvenanceSummaryProps) {
  return (
    <View style={recordStyles.provenanceStack}>
      {provenValues(load, sessions).map(({ field, text, provenance }) => (
        <View key={field} style={recordStyles.provenRow}>
          <Text style={recordStyles.provenValue}>{text}</Text>
          <View style={recordStyles.provenBadge}>
            <ProvenanceBadge compact provenance={provenance} />
          </View>
        </View>
      ))}
    </View>
  );
}
