import type { ComponentProps } from 'react';
import { View } from 'react-native';
import { FoldedPart } from '../Fold';
import { useBroughtIntoView } from '../use-brought-into-view';

/** One of a list of which one is open at a time. The one above made room: the page follows to where this one begins. */
export function ListedPart(part: ComponentProps<typeof FoldedPart>) {
  const view = useBroughtIntoView(part.isOpen, { animated: false });
  return (
    <View ref={view}>
      <FoldedPart {...part} />
    </View>
  );
}
