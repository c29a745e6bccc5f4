import { Text, View } from 'react-native';
import { useDocument } from '../../core/core-context';
import { isRecord, textOf } from '../../shared/stored-values';
import { Section } from '../../ui/Section';
import { textStyles } from '../../ui/styles/text';
import { importStyles as styles } from './styles';

const LISTED = 12;

/** The latest readings of Bluetooth devices, as they came. */
export function DeviceSamples() {
  const captures = useDocument((document) => document.deviceCaptures);
  return (
    <Section accent="blue" eyebrow="RAW NOTIFICATIONS" title="Captured device samples">
      <Text style={textStyles.cardBody}>
        {captures.length} sample(s) retained. The latest 500 are stored offline and synchronized when
        connected.
      </Text>
      {captures
        .slice(-LISTED)
        .reverse()
        .filter(isRecord)
        .map(({ id, deviceName, characteristicUuid, valueBase64 }) => (
          <View key={textOf(id)} style={styles.sample}>
            <Text style={styles.sampleName}>{textOf(deviceName)}</Text>
            <Text style={styles.deviceId}>
              {textOf(characteristicUuid).slice(0, 12)} | {textOf(valueBase64).slice(0, 36)}
            </Text>
          </View>
        ))}
    </Section>
  );
}
