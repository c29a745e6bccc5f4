import { Text } from 'react-native';
import { styles } from './styles';

export function Empty({ text }: { text: string }) {
  return <Text style={styles.empty}>{text}</Text>;
}
