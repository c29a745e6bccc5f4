import type { ScrollView, View } from 'react-native';

interface Scrolled {
  scroll: Pick<ScrollView, 'scrollTo'>;
  /** The view around the scrolled content, whose top is the top of what is visible. */
  frame: Pick<View, 'measureInWindow'>;
  /** How far the content is scrolled now. */
  offsetY: number;
}

/** Scrolls until the section begins at the top of what is visible. */
export function scrollToSection({ scroll, frame, offsetY }: Scrolled, section: View): void {
  frame.measureInWindow((_frameLeft, frameTop) =>
    section.measureInWindow((_left, top) =>
      scroll.scrollTo({ y: Math.max(0, offsetY + top - frameTop), animated: true }),
    ),
  );
}
