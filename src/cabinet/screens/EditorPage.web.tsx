import { Modal, View } from 'react-native';
import type { EditorPageProps } from './EditorPage';
import { editorStyles } from './editor-styles';

/** The browser's modal takes Escape only after its own animation, so it has none. */
export function EditorPage({ label, onBack, children }: EditorPageProps) {
  return (
    <Modal accessibilityLabel={label} animationType="none" onRequestClose={onBack} visible>
      <View style={editorStyles.page}>{children}</View>
    </Modal>
  );
}
