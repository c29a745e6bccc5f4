import type { RefObject } from 'react';
import type { View } from 'react-native';
import { useShownAnew } from './use-shown-anew';

/** Brings a part of the page into view with what there is room for above it, from `head` on. */
export const useShownWhole = (shown: string | undefined, head?: RefObject<View | null>) =>
  useShownAnew(shown, (page, part) => {
    if (head?.current) page.showWhole(part, head.current);
  });
