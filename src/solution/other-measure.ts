import { CLOCK_FACE } from '../ballistics/condition-fields';
import type { Condition } from '../ballistics/firing-solution-inputs';
import type { DocumentSettings } from '../document/local-data';
import type { Doubt } from '../ui/form/fields';
import { altitudeNote } from './altitude-typed';

/** Digits, and what stands between them: a slip, and no other measure. */
const NUMBER = /^[\d\s.,:h-]*$/i;

/** What is said where somebody typed another measure than a condition is asked in: an altitude, or a direction by the compass. */
export function otherMeasure(
  condition: string,
  typed: string,
  settings: Pick<DocumentSettings, 'pressureUnit'>,
): Doubt | undefined {
  const isDirection = condition === ('windFromClock' satisfies Condition) && !NUMBER.test(typed);
  return isDirection
    ? { message: `“${typed.trim()}” can’t be read as an hour. ${CLOCK_FACE}` }
    : altitudeNote(condition, typed, settings);
}
