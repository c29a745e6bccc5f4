/*
 * Scrolls its children and shows a line beneath them as long as more than a sliver is still out of
 * sight. Layout, content size and scroll position arrive in separate events; each goes through
 * `look`, which merges it with the others and decides anew.
 */
import { type ReactNode, useRef, useState } from 'react';
import { ScrollView, type StyleProp, StyleSheet, Text, View, type ViewStyle } from 'react-native';
import { strong } from './styles/type';
import { outdoorColors as colors } from './theme';

interface LongWordsProps {
  style?: StyleProp<ViewStyle>;
  children: ReactNode;
}

/** Words that may be longer than their place. Cut off between two lines, they would pass for the whole text. */
export function LongWords({ style, children }: LongWordsProps) {
  // Kept in a ref, so that scrolling draws the component again only when `goesOn` flips.
  const seen = useRef({ top: 0, height: 0, wholeHeight: 0 });
  const [goesOn, setGoesOn] = useState(false);
  function look(changed: Partial<typeof seen.current>): void {
    seen.current = { ...seen.current, ...changed };
    const { top, height, wholeHeight } = seen.current;
    // Zero height means not laid out yet. With 500 of content in 200 of height, 300 remain at the
    // top; at 299.5 only 0.5 does, and the line goes, since fractions may never add up exactly.
    setGoesOn(height > 0 && wholeHeight - height - top > 1);
  }
  return (
    <View style={[styles.place, style]}>
      <ScrollView
        onContentSizeChange={(_, wholeHeight) => look({ wholeHeight })}
        onLayout={({ nativeEvent: { layout } }) => look({ height: layout.height })}
        onScroll={({ nativeEvent: { contentOffset } }) => look({ top: contentOffset.y })}
        scrollEventThrottle={16}
      >
        {children}
      </ScrollView>
      {goesOn && (
        <Text aria-hidden style={styles.more}>
          Scroll to read on ▼
        </Text>
      )}
    </View>
  );
}

const styles = StyleSheet.create({
  place: { flexShrink: 1 },
  more: {
    ...strong(12, 0.45, '700'),
    borderTopColor: colors.border,
    borderTopWidth: 1,
    color: colors.accent,
    paddingTop: 4,
    textAlign: 'center',
  },
});
