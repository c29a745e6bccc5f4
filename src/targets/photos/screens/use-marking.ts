import { useRef, useState } from 'react';
import type { GestureResponderEvent, GestureResponderHandlers } from 'react-native';
import { type Finger, isBounce, isSwipe, isTap, shareOfMovement } from '../finger';
import type { PixelPoint } from '../homography';
import type { AnnotationTool } from '../tools';

/** A point that a finger is about to mark, in pixels of the photo. */
export interface Marking {
  tool: AnnotationTool;
  pixel: PixelPoint;
  /** What a mere tap marks there, where a mark that stands already would go along with the finger. */
  tapped?: Marking;
}

interface MarkingRules {
  /** What a touch begins with; null beside the photo. */
  begin(event: GestureResponderEvent): Marking | null;
  /** Where the point is after the finger took it along, by so many units of the screen. */
  moved(pixel: PixelPoint, dx: number, dy: number): PixelPoint;
  end(marking: Marking): void;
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

/** Follows the finger from its touch to its release. */
export function useMarking({ begin, moved, end, miss, grabPage }: MarkingRules) {
  const [marking, setMarking] = useState<Marking | null>(null);
  // A release may come before the last movement is drawn.
  const touch = useRef<Touch | null>(null);
  const released = useRef<Finger | null>(null);
  const pullPage = useRef<ReturnType<typeof grabPage> | null>(null);

  function follow(next: Touch | null) {
    touch.current = next;
    setMarking(next?.marking ?? null);
  }

  const handlers: GestureResponderHandlers = {
    // The page would scroll away beneath the finger.
    onResponderTerminationRequest: () => false,
    onResponderGrant(event) {
      const finger = fingerOf(event);
      pullPage.current = null;
      const isMeant = !released.current || !isBounce(released.current, finger);
      follow(isMeant ? { began: finger, last: finger, marking: begin(event) } : null);
      // Unless it hears this, Android's page takes a moving finger away.
      return true;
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
      const tapped = done && isTap(done.began, released.current) && done.marking?.tapped;
      if (done?.marking) end(tapped || done.marking);
      else if (done) miss();
    },
    onResponderTerminate: () => follow(null),
  };
  return { marking, handlers };
}
