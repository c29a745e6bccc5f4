import { Switch, Text, View } from 'react-native';
import { keepsItsPresses, pressArea } from './press-area';
import { styles } from './styles';
import { outdoorColors } from './theme';

interface ToggleLineProps {
  label: string;
  note: string;
  value: boolean;
  onChange: (value: boolean) => void;
  disabled?: boolean;
}

/** The browser's switch takes the thumb's colour when on from a property of its own. */
const browserThumb = { activeThumbColor: outdoorColors.textOnStrong };

export function ToggleLine({ label, note, value, onChange, disabled = false }: ToggleLineProps) {
  return (
    <View style={styles.toggleLine} {...pressArea(() => !disabled && onChange(!value))}>
      <View style={styles.toggleCopy}>
        <Text style={styles.cardTitle}>{label}</Text>
        <Text style={styles.smallMuted}>{note}</Text>
      </View>
      <View {...keepsItsPresses}>
        <Switch
          {...browserThumb}
          accessibilityLabel={label}
          disabled={disabled}
          onValueChange={onChange}
          style={[styles.toggleSwitch, disabled && styles.toggleSwitchDisabled]}
          thumbColor={outdoorColors.textOnStrong}
          trackColor={{ false: outdoorColors.border, true: outdoorColors.primary }}
          value={value}
        />
      </View>
    </View>
  );
}
