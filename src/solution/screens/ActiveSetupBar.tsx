import { StyleSheet, View } from 'react-native';
import { useStore } from 'zustand';
import { useCore, useDocument } from '../../core/core-context';
import { nameAmong } from '../../records/names/name-among';
import { Pressable } from '../../ui/Pressable';
import { outdoorColors as colors, outdoorLayout } from '../../ui/theme';
import { firingContext } from '../firing-context';
import { ChargeCaution } from './ChargeCaution';
import { SetupAction, SetupLine } from './SetupLine';
import { ActiveProfile } from './SolutionTab';

const TOGGLE = 'Show or hide active setup';

/** Beside the records and settings: which rifle and load they concern, and the way to change them. */
export function ActiveSetupBar() {
  const { navigation } = useCore();
  const { activeRifle, activeLoad, visibleRifles: rifles, visibleLoads: loads } = useDocument(firingContext);
  const settings = useDocument((document) => document.settings);
  const open = useStore(navigation, (state) => state.activeSetupOpen);
  const toggle = () => navigation.setActiveSetupOpen(!open);
  if (!open) {
    return (
      <SetupLine
        accessibilityLabel={TOGGLE}
        action="OPEN"
        expanded={false}
        label="ACTIVE SETUP"
        loadName={activeLoad && nameAmong('load', activeLoad, { loads, settings })}
        onPress={toggle}
        rifleName={activeRifle && nameAmong('rifle', activeRifle, { rifles, settings })}
      >
        <ChargeCaution onStrong />
      </SetupLine>
    );
  }
  // The names stand there once, and the page keeps its room.
  return (
    <View style={styles.open}>
      <View style={styles.profile}>
        <ActiveProfile presentation="bar" />
      </View>
      <Pressable
        accessibilityLabel={TOGGLE}
        accessibilityRole="button"
        aria-expanded
        onPress={toggle}
        style={styles.hide}
      >
        <SetupAction text="HIDE" />
      </Pressable>
    </View>
  );
}

const styles = StyleSheet.create({
  open: { backgroundColor: colors.surfaceStrong, flexDirection: 'row' },
  profile: { flex: 1 },
  hide: {
    alignItems: 'center',
    borderBottomWidth: 1,
    borderColor: colors.border,
    borderLeftWidth: 1,
    justifyContent: 'center',
    minWidth: outdoorLayout.minimumTouchTarget,
    paddingHorizontal: 12,
  },
});
