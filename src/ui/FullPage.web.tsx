import { Modal, View } from 'react-native';
import type { FullPageProps } from './FullPage';
import { pageStyles } from './styles/page';

/** The browser's modal takes Escape only after its own animation, so it has none. */
export function FullPage({ label, onBack, children }: FullPageProps) {
  return (
    <Modal accessibilityLabel={label} animationType="none" onRequestClose={onBack} visible>
      <View style={pageStyles.app}>{children}</View>
    </Modal>
  );
}
