import { useState } from 'react';
import { Pressable, Text, View } from 'react-native';
import { useStore } from 'zustand';
import { firingContext } from '../ballistics/firing-context';
import { styles } from '../ui/styles';
import { useRoot } from './root-context';
import { ActiveProfile } from './tabs/SolutionTab';

/** Beside the records and settings: which rifle and load they concern, and the way to change them. */
export function ActiveSetupBar() {
  const { documents } = useRoot();
  const { activeRifle, activeLoad } = useStore(documents, ({ document }) => firingContext(document));
  const [open, setOpen] = useState(false);
  const names = [activeRifle?.name ?? 'No rifle selected', activeLoad?.name].filter(Boolean);
  return (
    <View style={styles.activeProfileGarage}>
      <Pressable
        accessibilityLabel="Show or hide active setup"
        accessibilityRole="button"
        aria-expanded={open}
        onPress={() => setOpen(!open)}
        style={styles.activeProfileGarageToggle}
      >
        <View style={styles.activeProfileGarageCopy}>
          <Text style={styles.activeProfileGarageLabel}>ACTIVE SETUP</Text>
          <Text numberOfLines={1} style={styles.activeProfileGarageSummary}>
            {names.join(' · ')}
          </Text>
        </View>
        <Text style={styles.activeProfileGarageAction}>{open ? 'HIDE' : 'OPEN'}</Text>
      </Pressable>
      {open && <ActiveProfile presentation="bar" />}
    </View>
  );
}
