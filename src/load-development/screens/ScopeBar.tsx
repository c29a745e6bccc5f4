/*
 * Shows the rifle and bullet of the open profile as one line that unfolds into their full names
 * and a button to change them. Whether it is unfolded is local state, while the change itself is a
 * route of the workbench and has to pass the check for unsaved inputs first.
 */
import { useState } from 'react';
import { StyleSheet, Text, View } from 'react-native';
import { useCore } from '../../core/core-context';
import { SetupLine } from '../../solution/screens/SetupLine';
import { LdButton } from '../../ui/strong/LdButton';
import { loadDevelopmentCommonStyles as common } from '../../ui/strong/styles';
import { bulletName } from '../model/plans/workspace';
import type { RifleProjectileProfile } from '../model/records/plan-types';
import { SCOPE_ROUTE } from '../workbench/route/route';
import { useBench } from './bench-context';

const UNSAVED = 'Save or confirm your current inputs before changing workspace.';

/** Which rifle and bullet all this is about; a press shows them whole, and the way to others. */
export function ScopeBar({ profile: { rifle, projectile } }: { profile: RifleProjectileProfile }) {
  const { alert } = useCore();
  const { workbench, isPending } = useBench();
  const [isOpen, setIsOpen] = useState(false);

  // Pending inputs are asked about at the moment of the press, so what was typed after the last
  // drawing counts too. If there are some, the alert is all that happens and the route stays;
  // otherwise the workbench goes to the scope page.
  function change() {
    if (isPending()) alert('Keep your changes', UNSAVED);
    else workbench.goTo(SCOPE_ROUTE);
  }

  return (
    <SetupLine
      accessibilityLabel="Show or hide selected rifle and projectile"
      action={isOpen ? 'HIDE' : 'OPEN'}
      expanded={isOpen}
      label="RIFLE / PROJECTILE"
      loadName={bulletName(projectile)}
      onPress={() => setIsOpen(!isOpen)}
      rifleName={rifle.name}
    >
      {isOpen && (
        <View style={styles.whole}>
          <Text style={common.text}>{rifle.name}</Text>
          <Text style={common.text}>{bulletName(projectile)}</Text>
          <LdButton compact label="CHANGE RIFLE / PROJECTILE" onPress={change} />
        </View>
      )}
    </SetupLine>
  );
}

const styles = StyleSheet.create({ whole: { gap: 8, paddingBottom: 12 } });
