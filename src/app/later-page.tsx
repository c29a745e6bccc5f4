import { Text, View } from 'react-native';
import { styles } from '../ui/styles';

/** The page of a subject that comes in a later version: it says so. */
export const laterPage = (title: string, sentence: string) => () => (
  <View style={styles.pageIntro}>
    <Text accessibilityRole="header" style={styles.pageTitle}>
      {title}
    </Text>
    <Text style={styles.pageBody}>{sentence}</Text>
  </View>
);
