import { useRef, useState } from 'react';
import type { GestureResponderEvent, GestureResponderHandlers } from 'react-native';
import type { PlanePoint } from '../homography';
import { shareOfMovement } from '../photo-frame';
import type { AnnotationTool } from '../tools';

/** A point that a finger is about to mark, in pixels of the photo. */
export interface Marking {
  tool: AnnotationTool;
  pixel: PlanePoint;
}

interface MarkingRules {
  /** What a touch begins with; null when it marks nothing. */
  begin(event: GestureResponderEvent): Marking | null;
  /** Where the point is after the finger took it along, by so many units of the screen. */
  moved(pixel: PlanePoint, dx: number, dy: number): PlanePoint;
  end(marking: Marking): void;
}

const fingerOf = ({ nativeEvent: { pageX, pageY, timestamp } }: GestureResponderEvent) => ({
  x: pageX,
  y: pageY,
  atMs: timestamp,
});

/** Follows the finger from its touch to its release. */
export function useMarking({ begin, moved, end }: MarkingRules) {
  const [marking, setMarking] = useState<Marking | null>(null);
  // A release may come before the last movement is drawn.
  const held = useRef<{ marking: Marking; finger: ReturnType<typeof fingerOf> } | null>(null);

  function hold(next: Marking | null, event: GestureResponderEvent) {
    held.current = next && { marking: next, finger: fingerOf(event) };
    setMarking(next);
  }

  const handlers: GestureResponderHandlers = {
    // The page would scroll away beneath the finger.
    onResponderTerminationRequest: () => false,
    onResponderGrant: (event) => hold(begin(event), event),
    onResponderMove(event) {
      if (!held.current) return;
      const { marking: last, finger } = held.current;
      const { x, y, atMs } = fingerOf(event);
      const [dx, dy] = [x - finger.x, y - finger.y];
      const share = shareOfMovement(Math.hypot(dx, dy), atMs - finger.atMs);
      hold({ ...last, pixel: moved(last.pixel, dx * share, dy * share) }, event);
    },
    onResponderRelease(event) {
      const last = held.current?.marking;
      hold(null, event);
      if (last) end(last);
    },
    onResponderTerminate: (event) => hold(null, event),
  };
  return { marking, handlers };
}
