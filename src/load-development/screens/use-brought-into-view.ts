import { useShownAnew } from '../../ui/form/use-shown-anew';

interface Way {
  animated?: boolean;
  /** The user is busy elsewhere on the page. */
  isHeld?: boolean;
}

/** Takes the page to a part of it that has something new to show. */
export const useBroughtIntoView = (shown: string | boolean, { animated = true, isHeld = false }: Way = {}) =>
  useShownAnew(shown, (page, part) => {
    if (shown && !isHeld) page.scrollTo(part, animated);
  });
