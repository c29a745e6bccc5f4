import { useRef, useState } from 'react';
import type { GestureResponderEvent, GestureResponderHandlers } from 'react-native';
import { type Finger, isBounce, isHeld, isSwipe, isTap, shareOfMovement } from '../finger';
import type { PixelPoint } from '../homography';
import type { AnnotationTool } from '../tools';

/** A point that a finger is about to mark, in pixels of the photo. */
export interface Marking {
  tool: AnnotationTool;
  pixel: PixelPoint;
  /** What a mere tap marks there, where a mark that stands already would go along with the finger. */
  tapped?: Marking;
  /**
   * No tool says what is meant. What comes next is at hand: a finger that rests marks it. All else is asked about, and until then the page
   * scrolls with the finger.
   */
  guess?: 'at hand' | 'asked';
}

interface MarkingRules {
  /** What a touch begins with; null beside the photo. */
  begin(event: GestureResponderEvent): Marking | null;
  /** Where the point is after the finger took it along, by so many units of the screen. */
  moved(pixel: PixelPoint, dx: number, dy: number): PixelPoint;
  end(marking: Marking): void;
  /** Somebody touched a point without saying what it is. */
  ask(marking: Marking): void;
  /** Somebody tapped beside the photo. */
  miss(): void;
  /** The page around the photo doesn't feel the finger, but can be taken along from where it touched. */
  grabPage(fromY: number): (toY: number) => void;
}

interface Touch {
  began: Finger;
  last: Finger;
  marking: Marking | null;
}

const fingerOf = ({ nativeEvent: { pageX, pageY, timestamp } }: GestureResponderEvent): Finger => ({
  x: pageX,
  y: pageY,
  atMs: timestamp,
});

/** Nothing tells yet that the finger is to mark anything. */
const isPassing = (touch: Touch | null): boolean => touch?.marking?.guess === 'asked';

/** Follows the finger from its touch to its release. */
export function useMarking({ begin, moved, end, ask, miss, grabPage }: MarkingRules) {
  const [marking, setMarking] = useState<Marking | null>(null);
  // A release may come before the last movement is drawn.
  const touch = useRef<Touch | null>(null);
  const released = useRef<Finger | null>(null);
  const pullPage = useRef<ReturnType<typeof grabPage> | null>(null);

  function follow(next: Touch | null) {
    touch.current = next;
    setMarking(isPassing(next) ? null : (next?.marking ?? null));
  }

  const handlers: GestureResponderHandlers = {
    // The page would scroll away beneath the finger that marks.
    onResponderTerminationRequest: () => isPassing(touch.current),
    onResponderGrant(event) {
      const finger = fingerOf(event);
      pullPage.current = null;
      const isMeant = !released.current || !isBounce(released.current, finger);
      follow(isMeant ? { began: finger, last: finger, marking: begin(event) } : null);
      // Unless it hears this, Android's page takes a moving finger away.
      return !isPassing(touch.current);
    },
    onResponderMove(event) {
      const finger = fingerOf(event);
      pullPage.current?.(finger.y);
      if (!touch.current) return;
      const { began, last, marking: before } = touch.current;
      if (isSwipe(began, finger)) {
        follow(null);
        pullPage.current = grabPage(began.y);
      } else if (before) {
        const share = shareOfMovement(last, finger);
        const pixel = moved(before.pixel, (finger.x - last.x) * share, (finger.y - last.y) * share);
        follow({ began, last: finger, marking: { ...before, pixel } });
      }
    },
    onResponderRelease(event) {
      const done = touch.current;
      released.current = fingerOf(event);
      follow(null);
      if (!done) return;
      const { began, marking: last } = done;
      const meant = (isTap(began, released.current) && last?.tapped) || last;
      const isSaid = !meant?.guess || (meant.guess === 'at hand' && isHeld(began, released.current));
      if (!meant) miss();
      else if (isSaid) end(meant);
      else ask(meant);
    },
    onResponderTerminate: () => follow(null),
  };
  return { marking, handlers };
}
