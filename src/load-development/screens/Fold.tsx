import { type ReactNode, useState } from 'react';
import { StyleSheet, Text, View } from 'react-native';
import { useOpeningPress } from '../../ui/form/use-opening-press';
import { Pressable } from '../../ui/Pressable';
import { loadDevelopmentCommonStyles as common } from '../../ui/strong/styles';
import { outdoorColors as colors } from '../../ui/theme';

/** With larger type a long word would be cut beside what a press does. */
const LARGEST_TITLE = 1.7;

interface PartProps {
  title: string;
  /** What is inside, in a few words. */
  summary?: string;
  /** Stays in sight, open or not. */
  notice?: ReactNode;
  children: ReactNode;
}

/** A part of a long dark page that is one line until somebody wants it. */
export function Fold({ startsOpen = false, ...part }: PartProps & { startsOpen?: boolean }) {
  const [isOpen, setIsOpen] = useState(startsOpen);
  return <FoldedPart {...part} isOpen={isOpen} onToggle={() => setIsOpen(!isOpen)} />;
}

interface FoldedPartProps extends PartProps {
  isOpen: boolean;
  onToggle: () => void;
}

/** The same where the page decides what is open. */
export function FoldedPart({ title, summary, notice, isOpen, onToggle, children }: FoldedPartProps) {
  const { part, press } = useOpeningPress(isOpen, onToggle);
  return (
    <View ref={part} style={styles.fold}>
      <Pressable
        accessibilityLabel={`${isOpen ? 'Hide' : 'Show'} ${title}`}
        accessibilityRole="button"
        aria-expanded={isOpen}
        onPress={press}
        style={({ pressed }) => [styles.head, pressed && styles.pressed]}
      >
        <View style={styles.copy}>
          <Text maxFontSizeMultiplier={LARGEST_TITLE} style={common.subheading}>
            {title}
          </Text>
          {summary ? (
            <Text numberOfLines={3} style={common.muted}>
              {summary}
            </Text>
          ) : null}
        </View>
        <Text style={common.accent}>{isOpen ? 'HIDE' : 'OPEN'}</Text>
      </Pressable>
      {notice}
      {isOpen && <View style={styles.body}>{children}</View>}
    </View>
  );
}

const styles = StyleSheet.create({
  fold: {
    backgroundColor: colors.surfaceStrongRaised,
    borderColor: colors.borderOnStrong,
    borderRadius: 12,
    borderWidth: 1,
    gap: 8,
    padding: 12,
    paddingVertical: 4,
  },
  head: { alignItems: 'center', flexDirection: 'row', gap: 10, minHeight: 48, paddingVertical: 6 },
  pressed: { opacity: 0.7 },
  copy: { flex: 1, gap: 2 },
  body: { gap: 12, paddingBottom: 10 },
});
