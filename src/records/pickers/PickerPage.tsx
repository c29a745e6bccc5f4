import type { ReactNode } from 'react';
import { Modal, Platform, View } from 'react-native';
import { pickerStyles } from './styles';

/** In the browser a modal takes Escape only once its animation is over. */
const animationType = Platform.OS === 'web' ? 'none' : 'slide';

interface PickerPageProps {
  /** Its name for screen readers. */
  label: string;
  /** The back button and Escape. */
  onBack: () => void;
  children: ReactNode;
}

/** A page of its own over the record screen. */
export function PickerPage({ label, onBack, children }: PickerPageProps) {
  return (
    <Modal accessibilityLabel={label} animationType={animationType} onRequestClose={onBack} visible>
      <View style={pickerStyles.page}>{children}</View>
    </Modal>
  );
}
