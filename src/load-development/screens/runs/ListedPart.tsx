import { type ComponentProps, useEffect, useRef } from 'react';
import { View } from 'react-native';
import { useFormPage } from '../../../ui/form/FormPage';
import { FoldedPart } from '../Fold';

/** One of a list of which one is open at a time. The one above made room: the page follows to where this one begins. */
export function ListedPart(part: ComponentProps<typeof FoldedPart>) {
  const { isOpen } = part;
  const page = useFormPage();
  const view = useRef<View>(null);
  const wasOpen = useRef(isOpen);
  useEffect(() => {
    if (isOpen && !wasOpen.current && view.current) page?.scrollTo(view.current, false);
    wasOpen.current = isOpen;
  }, [isOpen, page]);
  return (
    <View ref={view}>
      <FoldedPart {...part} />
    </View>
  );
}
