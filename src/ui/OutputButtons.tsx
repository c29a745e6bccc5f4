import type { ReactNode } from 'react';
import { View } from 'react-native';
import { Button, buttonStyles } from './Button';
import { LdButton } from './strong/LdButton';
import { loadDevelopmentCommonStyles as common } from './strong/styles';

export interface OutputButtonLook {
  label: string;
  /** Stands in its place while the document is made. */
  meanwhile?: string;
  isPrimary?: boolean;
}

interface OutputButtonsProps<Look extends OutputButtonLook> {
  buttons: readonly Look[];
  onPress: (button: Look) => void;
  disabled?: boolean;
  /** The button that says that the app is at work. */
  working?: Look;
  /** On a dark page. */
  onStrong?: boolean;
  /** Further buttons of the row. */
  children?: ReactNode;
}

/** The ways in which a document leaves the app, side by side. */
export function OutputButtons<Look extends OutputButtonLook>({
  buttons,
  onPress,
  disabled = false,
  working,
  onStrong = false,
  children,
}: OutputButtonsProps<Look>) {
  return (
    <View style={onStrong ? common.row : buttonStyles.buttonRow}>
      {buttons.map((button) => {
        const { label, meanwhile = label, isPrimary = false } = button;
        const props = {
          disabled,
          label: button === working ? meanwhile : label,
          onPress: () => onPress(button),
        };
        return onStrong ? (
          <LdButton key={label} primary={isPrimary} {...props} />
        ) : (
          <Button
            key={label}
            style={buttonStyles.buttonGrow}
            variant={isPrimary ? 'primary' : 'secondary'}
            {...props}
          />
        );
      })}
      {children}
    </View>
  );
}
