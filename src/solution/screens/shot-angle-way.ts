import { createContext, type RefObject, use, useRef, useState } from 'react';
import type { View } from 'react-native';
import { useDocument } from '../../core/core-context';
import type { Focusable } from '../../ui/Field';
import { useFormPage } from '../../ui/form/FormPage';
import { useEvent } from '../../ui/use-event';

/** An angle belongs to one target as the distance does, but its field stands far below: whoever tells of it leads there. */
const WayContext = createContext<(() => void) | null>(null);
export const ShotAngleWay = WayContext.Provider;

/** Null where the field isn't on the page. */
export const useWayToShotAngle = () => use(WayContext);

/** The end of the way. */
export interface ShotAnglePlace {
  section: RefObject<View | null>;
  field: RefObject<Focusable | null>;
  /** Somebody came from above, and needs a way back: the next clicks come into view by themselves. */
  isVisited: boolean;
}

export function useShotAnglePlace(): { place: ShotAnglePlace; go: () => void } {
  const page = useFormPage();
  const section = useRef<View>(null);
  const field = useRef<Focusable>(null);
  const solvedAt = useDocument(({ lastSolution }) => lastSolution?.calculatedAt ?? '');
  const [visitedSince, setVisitedSince] = useState<string | null>(null);
  const go = useEvent(() => {
    setVisitedSince(solvedAt);
    field.current?.focus();
    if (section.current) page?.reveal(section.current);
  });
  return { place: { section, field, isVisited: visitedSince === solvedAt }, go };
}
