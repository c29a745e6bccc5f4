/*
 * Draws a setting as one line: its name and a note on the left, a switch on the right. The line as
 * well as the switch reports a press through `onChange`. Neither keeps a state: the caller has to
 * hand the new `value` back, or the switch stays as it was.
 */
import { Platform, StyleSheet, Switch, Text, View } from 'react-native';
import { keepsItsPresses, pressArea } from './press-area';
import { textStyles } from './styles/text';
import { outdoorColors as colors } from './theme';

interface ToggleLineProps {
  /**
   * Also names the switch for screen readers, since the visible text stands outside it.
   */
  label: string;
  note: string;
  value: boolean;
  /**
   * Gets the value that is wanted, not the present one: a press on a line that is on calls it with
   * false.
   */
  onChange: (value: boolean) => void;
  disabled?: boolean;
}

/** The browser's switch takes the thumb's colour when on from a property of its own. */
const browserThumb = { activeThumbColor: colors.textOnStrong };

export function ToggleLine({ label, note, value, onChange, disabled = false }: ToggleLineProps) {
  // `disabled` has to be checked here as well: the switch's own property doesn't stop a press on
  // the rest of the line.
  return (
    <View style={styles.toggleLine} {...pressArea(() => !disabled && onChange(!value))}>
      <View style={styles.toggleCopy}>
        <Text style={textStyles.cardTitle}>{label}</Text>
        <Text style={textStyles.smallMuted}>{note}</Text>
      </View>
      <View {...keepsItsPresses}>
        <Switch
          {...browserThumb}
          accessibilityLabel={label}
          disabled={disabled}
          onValueChange={onChange}
          style={[styles.toggleSwitch, disabled && styles.toggleSwitchDisabled]}
          thumbColor={colors.textOnStrong}
          trackColor={{ false: colors.border, true: colors.primary }}
          value={value}
        />
      </View>
    </View>
  );
}

/**
 * `flex: 1` on the copy lets a long note wrap in the room that the switch leaves, instead of
 * pushing it out of the line.
 */
const styles = StyleSheet.create({
  toggleLine: {
    alignItems: 'center',
    borderTopColor: colors.surfaceRaised,
    borderTopWidth: 1,
    flexDirection: 'row',
    gap: 14,
    minHeight: 56,
    paddingTop: 12,
  },
  toggleCopy: { flex: 1, gap: 2 },
  /** The phone's switch has its own size; the browser's is too small for a finger. */
  toggleSwitch: Platform.select({ web: { height: 28, width: 56 }, default: {} }),
  toggleSwitchDisabled: { opacity: 0.45 },
});
