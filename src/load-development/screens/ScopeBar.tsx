import { useState } from 'react';
import { Pressable, StyleSheet, Text, View } from 'react-native';
import { LdButton } from '../../ui/strong/LdButton';
import { loadDevelopmentCommonStyles as common } from '../../ui/strong/styles';
import { outdoorColors as colors } from '../../ui/theme';
import type { RifleProjectileProfile } from '../model/records/plan-types';
import { SCOPE_ROUTE } from '../workbench/route';
import { useWorkbench } from './bench-context';
import { projectileName } from './names';

/** Which rifle and bullet all this is about; a press shows them whole, and the way to others. */
export function ScopeBar({ profile: { rifle, projectile } }: { profile: RifleProjectileProfile }) {
  const { goTo } = useWorkbench();
  const [isOpen, setIsOpen] = useState(false);
  return (
    <View style={styles.bar}>
      <Pressable
        accessibilityLabel="Show or hide selected rifle and projectile"
        accessibilityRole="button"
        aria-expanded={isOpen}
        onPress={() => setIsOpen(!isOpen)}
        style={styles.toggle}
      >
        <View style={styles.summary}>
          <Text style={common.accent}>RIFLE / PROJECTILE</Text>
          <Text
            numberOfLines={1}
            style={common.subheading}
          >{`${rifle.name} · ${projectileName(projectile)}`}</Text>
        </View>
        <Text style={common.accent}>{isOpen ? 'HIDE' : 'OPEN'}</Text>
      </Pressable>
      {isOpen && (
        <>
          <Text style={common.text}>{rifle.name}</Text>
          <Text style={common.text}>{projectileName(projectile)}</Text>
          <LdButton compact label="CHANGE RIFLE / PROJECTILE" onPress={() => goTo(SCOPE_ROUTE)} />
        </>
      )}
    </View>
  );
}

const styles = StyleSheet.create({
  bar: { backgroundColor: colors.nav, borderRadius: 12, gap: 8, paddingHorizontal: 14, paddingVertical: 6 },
  toggle: { alignItems: 'center', flexDirection: 'row', gap: 10, minHeight: 48 },
  summary: { flex: 1, gap: 2 },
});
