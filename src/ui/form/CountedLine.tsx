import { useState } from 'react';
import { StyleSheet, Text, View } from 'react-native';
import { Button } from '../Button';
import { Pressable } from '../Pressable';
import { textStyles } from '../styles/text';
import { strong } from '../styles/type';
import { outdoorColors as colors, outdoorLayout } from '../theme';
import type { Counted, KeptAnswer } from './fields';

interface CountedLineProps {
  counted: Counted;
  /** On a dark page. */
  onStrong?: boolean;
  /** Without it, what counts is only told. */
  onSay?: (answer: KeptAnswer) => void;
}

/** What counts beside somebody's own words: said quietly where nothing hangs on it, with a way to say otherwise. */
export function CountedLine({ counted, onStrong, onSay }: CountedLineProps) {
  const { message, stress, otherwise } = counted;
  const [isAnswering, setIsAnswering] = useState(false);
  const { label = '', answers = [] } = (onSay && otherwise) || {};
  const [only, ...others] = answers;
  const quiet = onStrong ? textStyles.smallMutedOnDark : textStyles.smallMuted;
  function say(answer: KeptAnswer) {
    setIsAnswering(false);
    onSay?.(answer);
  }
  return (
    <View style={styles.beneath}>
      <Text style={[quiet, stress && (onStrong ? STRESSED_ON_DARK : STRESSED)[stress], styles.message]}>
        {message}
      </Text>
      {isAnswering ? (
        <>
          {answers.map((answer) => (
            <Button
              compact
              key={answer.label}
              label={answer.label}
              onPress={() => say(answer)}
              variant="ghost"
            />
          ))}
          <Button compact label="THAT IS RIGHT" onPress={() => setIsAnswering(false)} variant="ghost" />
        </>
      ) : (
        only && (
          <Pressable
            accessibilityLabel={label}
            accessibilityRole="button"
            onPress={() => (others.length === 0 ? say(only) : setIsAnswering(true))}
            style={styles.otherwise}
          >
            <Text style={[quiet, styles.link]}>{label}</Text>
          </Pressable>
        )
      )}
    </View>
  );
}

const styles = StyleSheet.create({
  beneath: { alignItems: 'center', flexDirection: 'row', flexWrap: 'wrap', gap: 8, marginTop: 6 },
  message: { flexBasis: 200, flexGrow: 1, flexShrink: 1 },
  /** No question waits here: it looks like none. */
  otherwise: { justifyContent: 'center', marginVertical: -8, minHeight: outdoorLayout.minimumTouchTarget },
  link: { textDecorationLine: 'underline' },
});

const STRESSED = StyleSheet.create({
  clear: { ...strong(14, 0, '700'), color: colors.text },
  strong: { ...strong(15, 0, '700'), color: colors.warningText },
});
const STRESSED_ON_DARK = StyleSheet.create({
  clear: { ...STRESSED.clear, color: colors.textOnStrong },
  strong: { ...STRESSED.strong, color: colors.warningOnStrong },
});
