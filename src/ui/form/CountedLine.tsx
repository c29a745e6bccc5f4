import { useState } from 'react';
import { StyleSheet, Text, View } from 'react-native';
import { Button } from '../Button';
import { textStyles } from '../styles/text';
import type { Counted, KeptAnswer } from './fields';

interface CountedLineProps {
  counted: Counted;
  /** On a dark page. */
  onStrong?: boolean;
  onSay: (answer: KeptAnswer) => void;
}

/** What counts beside somebody's own words: said quietly, with a way to say otherwise. */
export function CountedLine({ counted: { message, unlike, answers }, onStrong, onSay }: CountedLineProps) {
  const [isAnswering, setIsAnswering] = useState(false);
  const [only, ...others] = answers;
  function say(answer: KeptAnswer) {
    setIsAnswering(false);
    onSay(answer);
  }
  return (
    <View style={styles.beneath}>
      <Text style={[onStrong ? textStyles.smallMutedOnDark : textStyles.smallMuted, styles.message]}>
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
        <Button
          compact
          label={unlike}
          onPress={() => (only && others.length === 0 ? say(only) : setIsAnswering(true))}
          variant="ghost"
        />
      )}
    </View>
  );
}

const styles = StyleSheet.create({
  beneath: { alignItems: 'center', flexDirection: 'row', flexWrap: 'wrap', gap: 8, marginTop: 6 },
  message: { flexBasis: 200, flexGrow: 1, flexShrink: 1 },
});
