import type { DevelopmentStep, FiringOrder } from '../records/plan-types';
import { chargeText } from '../values/quantity';
import { alongLadder, type Setting } from './point-order';
import { isByTheApp } from './point-words';

// The points of a step stand in the order in which they are fired. Bench, paper and chronograph follow the list, and its order is told by it.

/** The points as an order has them. Those that are no numbers, such as primers, stay as they were planned. */
export function inDirection<Point extends Setting>(
  points: readonly Point[],
  order: FiringOrder,
): readonly Point[] {
  if (order === 'ascending') return alongLadder(points);
  return order === 'descending' ? [...alongLadder([...points].reverse())].reverse() : points;
}

/** What the order of these points is truly called. Every plan begins with "ascending", whichever way its points run. */
export function firingOrderOf(points: readonly Setting[], said: FiringOrder): FiringOrder {
  const isSo = (order: FiringOrder) => inDirection(points, order).every((point, i) => point === points[i]);
  if (isSo(said)) return said;
  return said === 'ascending' && isSo('descending') ? 'descending' : 'custom';
}

type Fired = Pick<DevelopmentStep, 'variable' | 'firingOrder' | 'testPoints'>;

function arranged<Step extends Fired>(step: Step, order: FiringOrder): Step {
  const points = inDirection(step.testPoints, order);
  if (points.every((point, i) => point === step.testPoints[i])) return step;
  const testPoints = points.map((point, place) => ({
    ...point,
    order: place,
    label: isByTheApp(point.label) ? `Point ${place + 1}` : point.label,
  }));
  return { ...step, testPoints };
}

/** Whoever chooses an order sees the points in it. */
export const firedIn = <Step extends Fired>(step: Step, firingOrder: FiringOrder): Step =>
  arranged({ ...step, firingOrder }, firingOrder);

/**
 * The step as it is saved. Nobody works up a load from its highest charge unless they have said so; depths and all else are fired as
 * they were written.
 */
export function inFiringOrder<Step extends Fired>(step: Step): Step {
  const { variable, firingOrder: said, testPoints } = step;
  if (said === 'descending') return arranged(step, said);
  if (variable === 'powder_charge_grains' && ['ascending', 'round_robin'].includes(said)) {
    return arranged(step, 'ascending');
  }
  const firingOrder = firingOrderOf(testPoints, said);
  return firingOrder === said ? step : { ...step, firingOrder };
}

const MIXED =
  'RANDOMIZED: fire the rounds as each run says under FIRE IN THIS ORDER. The range form has the order of the first run.';

/** What whoever loads or fires a step must know of its order; empty where that of the list is all there is to it. */
export function orderNotice({ variable, firingOrder: said, testPoints }: Fired): string {
  const isUp = inDirection(testPoints, 'ascending').every((point, i) => point === testPoints[i]);
  const isMixed = said === 'randomized' && testPoints.length > 1;
  if (variable !== 'powder_charge_grains' || (isUp && !isMixed)) return isMixed ? MIXED : '';
  const order = isMixed ? 'all mixed' : testPoints.map(({ quantity }) => chargeText(quantity)).join(', ');
  const notWorkedUp = `These charges are not fired from the lowest up, but ${order}. Load and fire them so only if the highest one has already proved safe in this rifle.`;
  return isMixed ? `${notWorkedUp} ${MIXED}` : notWorkedUp;
}
