/*
 * Draws a page's heading block: an optional small line, the title as a header for screen readers,
 * and a text beneath. Only the title has a limit on how far the phone's type size enlarges it; the
 * other two follow that setting.
 */
import { StyleSheet, Text, View } from 'react-native';
import { textStyles } from './styles/text';
import { body, title as titleType } from './styles/type';
import { Title } from './Title';
import { outdoorColors as colors } from './theme';

/** With larger type a long word would be cut on a small phone. */
const LARGEST_TITLE = 1.2;

interface PageIntroProps {
  eyebrow?: string;
  title: string;
  body: string;
}

/** What a page is for. */
export function PageIntro({ eyebrow, title, body: text }: PageIntroProps) {
  // The `body` prop goes by `text` in here, because `body` is also the imported type style.
  return (
    <View style={styles.pageIntro}>
      {eyebrow !== undefined && <Text style={textStyles.eyebrow}>{eyebrow}</Text>}
      <Title accessibilityRole="header" maxFontSizeMultiplier={LARGEST_TITLE} style={styles.pageTitle}>
        {title}
      </Title>
      <Text style={styles.pageBody}>{text}</Text>
    </View>
  );
}

const styles = StyleSheet.create({
  pageIntro: { backgroundColor: colors.nav, borderRadius: 17, gap: 8, padding: 18 },
  pageTitle: { ...titleType(27, 32), color: colors.textOnStrong },
  pageBody: { ...body(15, 21), color: colors.textOnStrongMuted },
});
