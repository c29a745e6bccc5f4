import { isSameContent } from '../../../shared/same-content';
import { textOf } from '../../../shared/stored-values';
import { compareText } from '../../../shared/text-order';
import { bareName } from '../../../shared/words';
import type { DevelopmentRevision, DevelopmentStep, DevelopmentTestPoint } from '../records/plan-types';
import type { DevelopmentQuantity } from '../values/quantity';
import { named } from './plan-powders';
import { isOnePowder, type PowderNames } from './powder';
import { sameSteps } from './revision-words';
import { roundCharges } from './round-charge';
import { roundLengths } from './round-lengths';

// Every change of a plan is another revision. It ends the results of a step only where its rounds become others: what was shot can be
// judged by another rule at any time.

interface Test {
  revision: DevelopmentRevision;
  step: DevelopmentStep;
}

const exact = (quantity: DevelopmentQuantity | null): string =>
  quantity ? `${quantity.canonicalDecimal || quantity.enteredText} ${quantity.unit}` : '';

const valueAt = ({ quantity, value }: DevelopmentTestPoint): string =>
  exact(quantity) || textOf(value).trim();

/** What a step tries, and what differs between its rounds. */
const trialOf = ({ step }: Test) => [
  step.kind,
  step.variable,
  textOf(step.customVariable).trim(),
  step.testPoints.map(valueAt),
];

/** What else each round is made of. */
const roundsOf = ({ revision, step }: Test) =>
  roundCharges(revision, step).map(({ point, powder, charge }) => {
    const { primer, brass } = revision.fixedRecipe;
    const lengths = Object.values(roundLengths(revision, step, point)).map(exact);
    return {
      powder: named(powder),
      charge: exact(charge),
      known: [bareName(primer), bareName(brass), ...lengths],
    };
  });

/** Whoever completes a recipe loads no other rounds. */
const isSameOrOpen = (one: string, other = ''): boolean => !one || !other || one === other;

/** In whichever order they are fired. */
const pointsByValue = ({ revision, step }: Test): Test => ({
  revision,
  step: { ...step, testPoints: [...step.testPoints].sort((a, b) => compareText(valueAt(a), valueAt(b))) },
});

function isSameTest(planned: Test, shot: Test, names?: PowderNames): boolean {
  const [one, other] = [pointsByValue(planned), pointsByValue(shot)];
  if (!isSameContent(trialOf(one), trialOf(other))) return false;
  const others = roundsOf(other);
  return roundsOf(one).every(({ powder, charge, known }, i) => {
    const same = others[i]!;
    return (
      charge === same.charge &&
      isOnePowder(powder, same.powder, names) &&
      known.every((each, place) => isSameOrOpen(each, same.known[place]))
    );
  });
}

/** The step of a revision that another one's results count for; undefined where they count for none. */
export function stepTestedAs(
  revision: DevelopmentRevision,
  tested: Test,
  names?: PowderNames,
): DevelopmentStep | undefined {
  const place = sameSteps(revision.steps, tested.revision.steps).indexOf(tested.step);
  const step = revision.steps[place];
  return step && isSameTest({ revision, step }, tested, names) ? step : undefined;
}
