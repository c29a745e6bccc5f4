import { useLayoutEffect } from 'react';
import { StyleSheet, Text, View } from 'react-native';
import { ignoreSecondTap } from '../../../shared/second-tap';
import { Button, buttonStyles } from '../../../ui/Button';
import { textStyles } from '../../../ui/styles/text';
import { outdoorColors as colors } from '../../../ui/theme';
import { type AnnotationTool, subjectOf } from '../tools';

interface AskedPointProps {
  tool: AnnotationTool;
  /** The point is in the upper part of the photo: the question leaves it in sight. */
  isHigh: boolean;
  onYes: () => void;
  onNo: () => void;
}

/** Over the photo, once somebody has touched it without a tool: a point counts when they say what it is. */
export function AskedPoint({ tool, isHigh, onYes, onNo }: AskedPointProps) {
  useLayoutEffect(() => ignoreSecondTap(), []);
  return (
    <View style={[styles.question, isHigh ? styles.low : styles.beneathLoupe]}>
      <Text accessibilityRole="alert" style={textStyles.cardBody}>
        Is the red cross on {subjectOf(tool)}? If it is off, touch the photo again.
      </Text>
      <View style={buttonStyles.buttonRow}>
        <Button label="NO" onPress={onNo} style={buttonStyles.buttonGrow} variant="ghost" />
        <Button label="YES, MARK IT" onPress={onYes} style={buttonStyles.buttonGrow} />
      </View>
    </View>
  );
}

const styles = StyleSheet.create({
  question: {
    backgroundColor: colors.surface,
    borderColor: colors.text,
    borderRadius: 12,
    borderWidth: 1,
    gap: 8,
    left: 8,
    padding: 10,
    position: 'absolute',
    right: 8,
  },
  low: { bottom: 8 },
  beneathLoupe: { top: 156 },
});
