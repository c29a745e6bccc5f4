import { type ComponentProps, useEffect } from 'react';
import { View } from 'react-native';
import { afterPress } from '../../../ui/after-press';
import { useFormState } from '../../../ui/form/Form';
import { FoldedPart } from '../Fold';
import { useBroughtIntoView } from '../use-brought-into-view';

/** One of a list of which one is open at a time. The one above made room: the page follows to where this one begins. */
export function ListedPart(part: ComponentProps<typeof FoldedPart>) {
  const view = useBroughtIntoView(part.isOpen, { animated: false });
  const { review } = useFormState();
  // What was typed there before the app ended is asked about once it is in sight.
  useEffect(() => {
    if (part.isOpen) afterPress(review);
  }, [part.isOpen, review]);
  return (
    <View ref={view}>
      <FoldedPart {...part} />
    </View>
  );
}
