import { Text, View } from 'react-native';
import { useStore } from 'zustand';
import { useSubject } from '../../core/core-context';
import type { ChronographSource } from '../../records/velocity/chronograph-session';
import { Button, type ButtonVariant } from '../../ui/Button';
import { cardStyles } from '../../ui/styles/card';
import { textStyles } from '../../ui/styles/text';
import { createChronograph } from '../chronograph';
import { importStyles as styles } from './styles';

interface ImportSource {
  source: ChronographSource;
  heading: string;
  text: string;
  /** What else it reads. */
  also?: string;
  label: string;
  variant: ButtonVariant;
}

const SOURCES: readonly ImportSource[] = [
  {
    source: 'labradar',
    heading: 'LABRADAR LEGACY (ORANGE UNIT) — REPORT/TRACK ZIP/CSV',
    text: 'Import a verified Report/Track ZIP or legacy Report CSV. LabRadar LX remains locked until a genuine LX export or documented vendor Bluetooth protocol is available.',
    label: 'IMPORT LEGACY REPORT/TRACK ZIP / CSV',
    variant: 'primary',
  },
  {
    source: 'garmin',
    heading: 'GARMIN XERO C1 PRO',
    text: 'Import one original ShotView session CSV. Summary rows are checked but never counted as shots. Garmin supplies muzzle velocity only, so no G7 is calculated.',
    also: 'Another chronograph’s CSV file can be read here, too, if it numbers its shots.',
    label: 'IMPORT GARMIN CSV',
    variant: 'secondary',
  },
];

/** A card for each device that the app reads files of. */
export function ImportSources() {
  const { importChronograph } = useSubject(createChronograph);
  return SOURCES.map(({ source, heading, text, also, label, variant }) => (
    <View key={source} style={cardStyles.recordCard}>
      <Text style={styles.brand}>{heading}</Text>
      <Text style={textStyles.smallMuted}>{text}</Text>
      {also && <Text style={textStyles.smallMuted}>{also}</Text>}
      <Button label={label} onPress={() => importChronograph(source)} variant={variant} />
      <Reading from={source} />
    </View>
  ));
}

/** The file being read, beneath the button that asked for it: a phone takes some seconds for a long series. */
function Reading({ from }: { from: ChronographSource }) {
  const chronograph = useSubject(createChronograph);
  const reading = useStore(chronograph.import, (state) => state.reading);
  if (reading?.source !== from) return null;
  const percent = Math.round(reading.done * 100);
  return (
    <>
      <Text style={textStyles.cardMeta}>
        READING {reading.fileName} · {percent} %
      </Text>
      <View
        accessibilityLabel={`Reading ${reading.fileName}`}
        aria-valuemax={100}
        aria-valuemin={0}
        aria-valuenow={percent}
        role="progressbar"
        style={styles.progress}
      >
        <View style={[styles.progressDone, { width: `${percent}%` }]} />
      </View>
      <Button label="CANCEL" onPress={chronograph.cancelImport} variant="ghost" />
    </>
  );
}
