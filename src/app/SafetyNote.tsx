import { Text } from 'react-native';
import { styles } from '../ui/styles';

export const SafetyNote = () => (
  <Text style={styles.disclaimer}>
    TallowVane provides a deterministic firing estimate. Confirm new distances against observed impacts and
    follow all firearm safety rules.
  </Text>
);
