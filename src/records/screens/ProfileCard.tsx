import type { ReactNode } from 'react';
import { Text, View } from 'react-native';
import { Button } from '../../ui/Button';
import { styles } from '../../ui/styles';

interface ProfileCardProps {
  name: string;
  isActive: boolean;
  /** Makes the profile the active one, such as "USE RIFLE". */
  useLabel: string;
  onUse: () => void;
  onEdit: () => void;
  children: ReactNode;
}

/** A saved rifle or load in its list. */
export function ProfileCard({ name, isActive, useLabel, onUse, onEdit, children }: ProfileCardProps) {
  return (
    <View style={[styles.recordCard, isActive && styles.recordCardActive]}>
      <Text style={styles.cardTitle}>{name}</Text>
      {children}
      <View style={styles.buttonRow}>
        <Button
          label={isActive ? 'ACTIVE' : useLabel}
          onPress={onUse}
          style={styles.buttonGrow}
          variant="secondary"
        />
        <Button label="EDIT" onPress={onEdit} style={styles.buttonGrow} variant="ghost" />
      </View>
    </View>
  );
}
