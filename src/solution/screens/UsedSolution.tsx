import { StyleSheet, Text, View } from 'react-native';
import { Button } from '../../ui/Button';
import { Field } from '../../ui/Field';
import { textStyles } from '../../ui/styles/text';
import { strong } from '../../ui/styles/type';
import { outdoorColors as colors } from '../../ui/theme';
import type { DialTexts } from '../used-solution';
import { solutionCardStyles } from './card-styles';

export interface UsedSolutionProps {
  dial: DialTexts;
  onEnterDial: (change: Partial<DialTexts>) => void;
  onUsed: () => void;
}

const DIALS = [
  ['elevation', 'Actual elevation dial'],
  ['wind', 'Actual wind dial'],
] as const;

/** Asks for the dial that was really set, and keeps the solution as fired. */
export function UsedSolution({
  canBeUsed,
  dial,
  onEnterDial,
  onUsed,
}: UsedSolutionProps & { canBeUsed: boolean }) {
  return (
    <View style={styles.box}>
      <Text accessibilityRole="header" style={styles.title}>
        I USED THIS SOLUTION
      </Text>
      <Text style={textStyles.smallMutedOnDark}>
        Enter the actual initial turret dials, then preserve this exact calculation before moving to another
        target. Positive elevation is UP; positive wind is RIGHT.
      </Text>
      {DIALS.map(([turret, label]) => (
        <Field
          isNumber
          key={turret}
          label={label}
          onChangeText={(text) => onEnterDial({ [turret]: text })}
          onStrong
          suffix="signed clicks"
          value={dial[turret]}
        />
      ))}
      <Button
        disabled={!canBeUsed}
        label="I USED / SHOT THIS SOLUTION"
        onPress={onUsed}
        style={!canBeUsed && solutionCardStyles.disabledOnDark}
      />
    </View>
  );
}

const styles = StyleSheet.create({
  box: { borderColor: colors.borderOnStrong, borderRadius: 12, borderWidth: 1, gap: 12, padding: 14 },
  title: { ...strong(14, 0.8), color: colors.accentOnStrong },
});
