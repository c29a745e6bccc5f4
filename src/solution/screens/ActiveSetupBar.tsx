import { Pressable, Text, View } from 'react-native';
import { useStore } from 'zustand';
import { useCore, useDocument } from '../../core/core-context';
import { styles } from '../../ui/styles';
import { firingContext } from '../firing-context';
import { ActiveProfile } from './SolutionTab';

/** Beside the records and settings: which rifle and load they concern, and the way to change them. */
export function ActiveSetupBar() {
  const { navigation } = useCore();
  const { activeRifle, activeLoad } = useDocument(firingContext);
  const open = useStore(navigation, (state) => state.activeSetupOpen);
  const names = [activeRifle?.name ?? 'No rifle selected', activeLoad?.name].filter(Boolean);
  return (
    <>
      <View style={styles.activeProfileGarage}>
        <Pressable
          accessibilityLabel="Show or hide active setup"
          accessibilityRole="button"
          aria-expanded={open}
          onPress={() => navigation.setActiveSetupOpen(!open)}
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
      </View>
      {open && <ActiveProfile presentation="bar" />}
    </>
  );
}
