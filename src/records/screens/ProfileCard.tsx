/*
 * Draws one saved profile as a card: its name, the details that the caller passes as children, and
 * buttons to use and to edit it. isActive changes the look of the card and the label of the first
 * button, but doesn't disable it, so onUse has to cope with a profile that is active already.
 */
import type { ReactNode } from 'react';
import { View } from 'react-native';
import { Button, buttonStyles } from '../../ui/Button';
import { cardStyles } from '../../ui/styles/card';
import { textStyles } from '../../ui/styles/text';
import { Title } from '../../ui/Title';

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
    <View style={[cardStyles.recordCard, isActive && cardStyles.recordCardActive]}>
      <Title style={textStyles.cardTitle}>{name}</Title>
      {children}
      <View style={buttonStyles.buttonRow}>
        <Button
          label={isActive ? 'ACTIVE' : useLabel}
          onPress={onUse}
          style={buttonStyles.buttonGrow}
          variant="secondary"
        />
        <Button label="EDIT" onPress={onEdit} style={buttonStyles.buttonGrow} variant="ghost" />
      </View>
    </View>
  );
}
