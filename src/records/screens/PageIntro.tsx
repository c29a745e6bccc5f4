/*
 * Draws the head of a page from three strings, an eyebrow, a title and a body, and tells screen
 * readers that the title is a header.
 */
import { Text, View } from 'react-native';
import { styles } from '../../ui/styles';

interface PageIntroProps {
  eyebrow: string;
  title: string;
  body: string;
}

/** What a page of records is for. */
export function PageIntro({ eyebrow, title, body }: PageIntroProps) {
  return (
    <View style={styles.pageIntro}>
      <Text style={styles.eyebrow}>{eyebrow}</Text>
      <Text accessibilityRole="header" style={styles.pageTitle}>
        {title}
      </Text>
      <Text style={styles.pageBody}>{body}</Text>
    </View>
  );
}
