import { Text, View } from 'react-native';
import { styles } from './styles';

interface StatProps {
  label: string;
  value: string;
  note?: string;
}

export function Stat({ label, value, note }: StatProps) {
  return (
    <View style={styles.stat}>
      <Text style={styles.statLabel}>{label}</Text>
      <Text style={styles.statValue}>{value}</Text>
      {note ? <Text style={styles.statNote}>{note}</Text> : null}
    </View>
  );
}
