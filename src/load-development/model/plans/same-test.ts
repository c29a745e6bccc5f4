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

/** What differs between the rounds of a step. */
const variedIn = ({ step }: Test) => [step.variable, textOf(step.customVariable).trim()];

const trialOf = (test: Test) => [test.step.kind, ...variedIn(test), test.step.testPoints.map(valueAt)];

/** What else each round is made of. */
const roundsOf = ({ revision, step }: Test) =>
  roundCharges(revision, step).map(({ point, powder, mayHold }) => {
    const { primer, brass } = revision.fixedRecipe;
    const lengths = Object.values(roundLengths(revision, step, point)).map(exact);
    return {
      powder: named(powder),
      charge: exact(mayHold),
      known: [bareName(primer), bareName(brass), ...lengths],
    };
  });

type Round = ReturnType<typeof roundsOf>[number];

/** Whoever completes a recipe loads no other rounds. */
const isSameOrOpen = (one: string, other = ''): boolean => !one || !other || one === other;

const isSameRound = (one: Round, other: Round, names?: PowderNames): boolean =>
  one.charge === other.charge &&
  isOnePowder(one.powder, other.powder, names) &&
  one.known.every((each, place) => isSameOrOpen(each, other.known[place]));

/** In whichever order they are fired. */
const pointsByValue = ({ revision, step }: Test): Test => ({
  revision,
  step: { ...step, testPoints: [...step.testPoints].sort((a, b) => compareText(valueAt(a), valueAt(b))) },
});

function isSameTest(planned: Test, shot: Test, names?: PowderNames): boolean {
  const [one, other] = [pointsByValue(planned), pointsByValue(shot)];
  if (!isSameContent(trialOf(one), trialOf(other))) return false;
  const others = roundsOf(other);
  return roundsOf(one).every((round, i) => isSameRound(round, others[i]!, names));
}

/** The test points of a step that get the very rounds that were loaded for one of another revision. */
export function pointsLoadedAs(
  planned: Test,
  loaded: Test,
  pointId: string,
  names?: PowderNames,
): DevelopmentTestPoint[] {
  const place = loaded.step.testPoints.findIndex(({ id }) => id === pointId);
  const point = loaded.step.testPoints[place];
  if (!point || !isSameContent(variedIn(planned), variedIn(loaded))) return [];
  const round = roundsOf(loaded)[place]!;
  const rounds = roundsOf(planned);
  return planned.step.testPoints.filter(
    (each, i) => valueAt(each) === valueAt(point) && isSameRound(rounds[i]!, round, names),
  );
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
