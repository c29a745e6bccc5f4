import { Text, View } from 'react-native';
import type { LocalData } from '../../document/local-data';
import { bcText, measuredVelocityText } from '../../shared/units';
import { ProvenanceBadge } from '../../ui/ProvenanceBadge';
import { provenValues } from '../forms/load-provenance';
import type { LoadProfile, RifleProfile } from '../record-types';
import type { DevelopedVelocity } from '../velocity/retold-velocities';
import { recordStyles } from './styles';

interface LoadProvenanceSummaryProps {
  load: LoadProfile;
  rifle: RifleProfile | undefined;
  document: LocalData;
  developed: DevelopedVelocity | undefined;
  /** What solutions use in place of the load's own coefficient. */
  calibratedBcG7: number | null;
}

/** Where a load's ballistic values come from, each beside its value. */
export function LoadProvenanceSummary({
  load,
  rifle,
  document,
  developed,
  calibratedBcG7,
}: LoadProvenanceSummaryProps) {
  const texts = {
    velocity: measuredVelocityText(load.muzzleVelocityFps, document.settings),
    bc: `G7 ${bcText(load.bcG7)}`,
    publishedBc: `Ref. G7 ${bcText(load.publishedBcG7)}`,
  };
  return (
    <View style={recordStyles.provenanceStack}>
      {provenValues(load, document, rifle, developed).map(({ field, provenance }) => (
        <ProvenValue badge={provenance.badge} key={field} text={texts[field]} />
      ))}
      {calibratedBcG7 !== null && (
        <ProvenValue badge="APPLIED CALIBRATION · USED FOR SOLUTIONS" text={`G7 ${bcText(calibratedBcG7)}`} />
      )}
    </View>
  );
}

const ProvenValue = ({ text, badge }: { text: string; badge: string }) => (
  <View style={recordStyles.provenRow}>
    <Text style={recordStyles.provenValue}>{text}</Text>
    <View style={recordStyles.provenBadge}>
      <ProvenanceBadge compact provenance={{ badge, detail: '' }} />
    </View>
  </View>
);
