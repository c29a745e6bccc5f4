/*
 * Shows the page's children in an overlay that fills the browser window's page style, without safe
 * areas or keyboard handling.
 */
import { View } from 'react-native';
import type { FullPageProps } from './FullPage';
import { Overlay } from './Overlay';
import { pageStyles } from './styles/page';

export function FullPage({ label, onBack, children }: FullPageProps) {
  return (
    <Overlay accessibilityLabel={label} onRequestClose={onBack}>
      <View style={pageStyles.app}>{children}</View>
    </Overlay>
  );
}
