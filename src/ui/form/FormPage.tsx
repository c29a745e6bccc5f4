import { createContext, type ReactNode, type Ref, use, useImperativeHandle, useRef, useState } from 'react';
import { Dimensions, ScrollView, View } from 'react-native';
import { useStore } from 'zustand';
import { ignoreSecondTap } from '../../shared/second-tap';
import { pageStyles } from '../styles/page';
import { useEvent } from '../use-event';
import { useKeyboardShown } from '../use-keyboard-shown';
import { createFormDock, type Extent, type FormDock, visibleHeight } from './form-dock';
import { SaveBar } from './SaveBar';

export interface FormPageState {
  dock: FormDock;
  /** Shows a part of the page from its top on. */
  scrollTo(part: View, animated?: boolean): void;
  /**
   * Shows all of a part, and as much of what stands above it, from `head` on, as there is room for. It stays so
   * until the user's next move, whatever comes and goes above it and around the page: a keyboard, a message.
   */
  showWhole(part: View, head: View): void;
  /** A field that was just touched stays beneath its finger, whatever opens above it, until the user's next move. */
  holdStill(field: View): void;
  /** The same as `scrollTo` for a field, unless it can be seen with what may be said beneath it. */
  reveal(field: View): void;
  /**
   * The same for a part that was just opened in the lower half of the screen and doesn't end there: a short one is seen whole, with
   * the buttons of its form, a long one from its top on. It stays so until the user's next move.
   */
  showOpened(part: View): void;
  /** For a finger that the page doesn't feel by itself: what this gives takes the page along to the finger's place. */
  grab(fromY: number): (toY: number) => void;
  /** A form stands here, until the function that this gives is called. */
  addForm(name: string, view: View): () => void;
  /** Shows a form from its top on; false when none of that name is on the page. */
  showForm(name: string): boolean;
}

const PageContext = createContext<FormPageState | null>(null);

/** The page that a form scrolls with; null for one that stands by itself. */
export const useFormPage = (): FormPageState | null => use(PageContext);

/** What stays free above a part that is scrolled into view. */
const SPACE_ABOVE = 14;
/** Two lines of a message. */
const SPACE_BELOW = 44;
const FOLLOWED_EVERY_MS = 100;

export interface FormPageHandle {
  /** For a page that has just come. */
  scrollToTop(): void;
}

interface FormPageProps {
  children: ReactNode;
  ref?: Ref<FormPageHandle>;
}

/** A page of forms and what belongs to them. The save button of the form in view is docked beneath it. */
export function FormPage({ children, ref }: FormPageProps) {
  const scroll = useRef<ScrollView>(null);
  const frame = useRef<View>(null);
  const content = useRef<View>(null);
  const foot = useRef<View>(null);
  const [dock] = useState(createFormDock);
  const [forms] = useState(() => new Map<string, View>());
  /** Brings back to its place what has to stay there. */
  const keep = useRef(() => {});
  const letGo = () => {
    keep.current = () => {};
  };
  /** What `bring` has measured moves the page only while that part still has to stay: the user may have been taken elsewhere meanwhile. */
  function keepBy(bring: (moveTo: (y: number) => void) => void): void {
    const again = () =>
      bring((y) => {
        if (keep.current === again) scroll.current?.scrollTo({ y, animated: false });
      });
    keep.current = again;
  }
  const scrolledByHand = {
    onStartShouldSetResponderCapture() {
      letGo();
      return false;
    },
    /** In a browser: a mouse scrolls without a press. */
    onWheel: letGo,
  };
  useImperativeHandle(ref, () => ({
    scrollToTop() {
      ignoreSecondTap();
      letGo();
      scroll.current?.scrollTo({ y: 0, animated: false });
    },
  }));

  const follow = useEvent(async () => {
    if (!frame.current || !foot.current || forms.size === 0) return;
    // The bar counts as page: if its coming hid the form that it is for, it would come and go without end.
    const [{ top }, { bottom }] = await Promise.all([placeOf(frame.current), placeOf(foot.current)]);
    const page = { top, bottom };
    const heights = await Promise.all(
      [...forms].map(async ([name, view]) => [name, visibleHeight(await placeOf(view), page)] as const),
    );
    dock.seen(Object.fromEntries(heights));
  });

  function settle() {
    follow();
    keep.current();
  }

  function scrollTo(part: View, animated = true) {
    letGo();
    if (!content.current) return;
    part.measureLayout(content.current, (_left, top) =>
      scroll.current?.scrollTo({ y: top - SPACE_ABOVE, animated }),
    );
  }

  async function bringWhole(part: View, head: View, moveTo: (y: number) => void) {
    if (!frame.current || !content.current) return;
    const [seen, all, from, whole] = await Promise.all([
      placeOf(frame.current),
      placeOf(content.current),
      placeOf(head),
      placeOf(part),
    ]);
    const fromHead = from.top - SPACE_ABOVE;
    const untilWhole = whole.bottom + SPACE_ABOVE - (seen.bottom - seen.top);
    const top = Math.min(Math.max(fromHead, untilWhole), whole.top);
    moveTo(top - all.top);
  }

  async function bringOpened(part: View, moveTo: (y: number) => void) {
    if (!frame.current || !content.current) return;
    const [seen, all, place] = await Promise.all([
      placeOf(frame.current),
      placeOf(content.current),
      placeOf(part),
    ]);
    const isLow = place.top > (seen.top + seen.bottom) / 2;
    const hidden = place.bottom + SPACE_ABOVE - seen.bottom;
    if (!isLow || hidden <= 0) return;
    const further = Math.min(hidden, place.top - SPACE_ABOVE - seen.top);
    moveTo(seen.top - all.top + further);
  }

  /** Null for what isn't drawn just now. */
  async function topIn(page: View, part: View): Promise<number | null> {
    const [all, own] = await Promise.all([placeOf(page), placeOf(part)]);
    return own.bottom > own.top ? own.top - all.top : null;
  }

  function holdStill(field: View) {
    const page = content.current;
    if (!page) return;
    let known = topIn(page, field);
    keepBy(async (moveTo) => {
      const before = known;
      known = topIn(page, field).then((top) => top ?? before);
      const [from, to] = await Promise.all([before, known]);
      const scrolled = frame.current && (await topIn(page, frame.current));
      if (from === null || to === null || scrolled === null || from === to) return;
      moveTo(scrolled + to - from);
    });
  }

  function grab(fromY: number) {
    let scrolled: number | null = null;
    if (frame.current && content.current) {
      topIn(content.current, frame.current).then((top) => {
        scrolled = top;
      });
    }
    return (toY: number) => {
      if (scrolled !== null) scroll.current?.scrollTo({ y: scrolled + fromY - toY, animated: false });
    };
  }

  const [page] = useState<FormPageState>(() => ({
    dock,
    scrollTo,
    showWhole(part, head) {
      keepBy((moveTo) => bringWhole(part, head, moveTo));
      keep.current();
    },
    showOpened(part) {
      keepBy((moveTo) => bringOpened(part, moveTo));
      keep.current();
    },
    holdStill,
    grab,
    async reveal(field) {
      if (!frame.current) return;
      const [seen, place] = await Promise.all([placeOf(frame.current), placeOf(field)]);
      const isSeen = place.top >= seen.top && place.bottom + SPACE_BELOW <= seen.bottom;
      if (!isSeen) scrollTo(field, false);
    },
    addForm(name, view) {
      forms.set(name, view);
      follow();
      return () => {
        forms.delete(name);
        dock.remove(name);
      };
    },
    showForm(name) {
      const form = forms.get(name);
      if (form) scrollTo(form);
      return form !== undefined;
    },
  }));

  return (
    <PageContext value={page}>
      <View ref={frame} style={pageStyles.flex}>
        <ScrollView
          keyboardShouldPersistTaps="handled"
          onContentSizeChange={settle}
          onLayout={settle}
          onScroll={follow}
          ref={scroll}
          scrollEventThrottle={FOLLOWED_EVERY_MS}
          style={pageStyles.content}
        >
          <View ref={content} style={pageStyles.contentInner} {...scrolledByHand}>
            {children}
          </View>
        </ScrollView>
      </View>
      <View collapsable={false} ref={foot}>
        <DockedBar dock={dock} />
      </View>
    </PageContext>
  );
}

/** On a lower screen the keyboard leaves no room for more than the form. */
const ROOMY_HEIGHT = 700;

function DockedBar({ dock }: { dock: FormDock }) {
  const bar = useStore(dock, ({ bars, docked }) => (docked === null ? undefined : bars[docked]));
  const isCrowded = useKeyboardShown() && Dimensions.get('window').height < ROOMY_HEIGHT;
  return bar && !isCrowded ? <SaveBar {...bar} /> : null;
}

const placeOf = (view: View): Promise<Extent> =>
  new Promise((resolve) =>
    view.measureInWindow((_left, top, _width, height) => resolve({ top, bottom: top + height })),
  );
