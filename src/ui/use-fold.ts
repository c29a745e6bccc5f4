import { useState } from 'react';
import { usePaneShown } from './PersistentRecordPane';

/**
 * A part of the page that opens as soon as there is something to do in it. What came of that stays in sight until the
 * user has been elsewhere; what they opened or closed themselves stays so.
 */
export function useFold(isDue: boolean): [isOpen: boolean, toggle: () => void] {
  const shown = usePaneShown();
  const [fold, setFold] = useState({ isOpen: isDue, isChosen: false, isDue, shown });
  if (fold.isDue !== isDue || fold.shown !== shown) {
    const isNewlyDue = isDue && !fold.isDue;
    const isOver = shown && !fold.shown && !isDue && !fold.isChosen;
    setFold({
      isOpen: isNewlyDue || (fold.isOpen && !isOver),
      isChosen: fold.isChosen && !isNewlyDue,
      isDue,
      shown,
    });
  }
  return [fold.isOpen, () => setFold((now) => ({ ...now, isOpen: !now.isOpen, isChosen: true }))];
}
