import { createDefaultSettings } from '../document/settings';
import { stringDoubt } from '../records/plausible/plausible-string';
import { inChosenUnits } from '../shared/units-in-text';
import type { DoubtAnswer } from '../ui/form/fields';
import { typedVelocities, unitOfList, velocityListProblem, withOtherUnit } from './velocity-lists';

/** What looks like a slip in a typed list, beside each other and what was recorded with them; in the unit of the list. */
export function listDoubt(list: string, recordedFps?: readonly number[]): string | undefined {
  const message = stringDoubt(typedVelocities(list), recordedFps)?.message;
  return message && inChosenUnits(message, { ...createDefaultSettings(), velocityUnit: unitOfList(list) });
}

/** Nothing in it is refused, and nothing asked about. */
const isSound = (list: string): boolean =>
  typedVelocities(list).length > 0 && !velocityListProblem(list) && !listDoubt(list);

/** The same list in the other unit for velocities, where nothing else makes sense of it. */
export function inOtherUnit(list: string): DoubtAnswer | undefined {
  const enters = withOtherUnit(list);
  const unit = unitOfList(enters) === 'fps' ? 'FEET' : 'METRES';
  return !isSound(list) && isSound(enters) ? { label: `THEY ARE ${unit} PER SECOND`, enters } : undefined;
}
