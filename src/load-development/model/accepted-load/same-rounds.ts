import type { LoadProfile } from '../../../records/record-types';
import { textOf } from '../../../shared/stored-values';
import { bareName } from '../../../shared/words';
import { enteredAt } from '../plans/point-words';
import { isNameOf, type PowderNames } from '../plans/powder';
import type { AcceptedLoad } from '../records/outcome-types';
import type { DevelopmentRevision, DevelopmentStep, DevelopmentTestPoint } from '../records/plan-types';
import { newest } from '../values/newest';
import { type DevelopmentQuantity, grainsOf } from '../values/quantity';
import { isOtherByNow } from './cabinet-load';
import { type TestedRecipe, testedRecipe } from './tested-recipe';

// Whether rounds are those of a load, however their parts and charge were typed, and wherever they were tested. Another lot makes no
// other load: its shots tell how fast the load is by now.

interface Known {
  acceptedLoads: readonly AcceptedLoad[];
  powders?: PowderNames;
}

const recipeOf = ({ recipe, provenance }: AcceptedLoad): TestedRecipe => ({
  ...recipe,
  point: provenance.testPointSnapshot,
  powder: recipe.powder.label,
  primer: textOf(recipe.primer?.label),
  brass: textOf(recipe.brass?.label),
});

const exact = (quantity: DevelopmentQuantity | null): string =>
  quantity ? `${quantity.canonicalDecimal} ${quantity.unit}` : '';

const enteredOf = (point: DevelopmentTestPoint | null): string =>
  point && textOf(point.value).trim() ? enteredAt(point) : '';

/** What was set besides the parts, the charge and the lengths, such as a tuner. */
function setBeside({ point, ...parts }: TestedRecipe): string {
  const isMeasured = point?.quantity && point.quantity.semantic !== 'custom';
  const entered = isMeasured ? '' : bareName(enteredOf(point));
  return [parts.powder, parts.primer, parts.brass].map(bareName).includes(entered) ? '' : entered;
}

/** A confirmation without a value of its own repeats whatever was chosen. */
const repeatsAny = ({ point }: TestedRecipe): boolean => point !== null && enteredOf(point) === '';

/** Whether rounds are made as those of a load, or as others that were chosen for one. */
export function isSameRound(load: TestedRecipe, rounds: TestedRecipe, powders?: PowderNames): boolean {
  const [charge, other] = [load.powderCharge, rounds.powderCharge];
  return (
    charge !== null &&
    other !== null &&
    grainsOf(charge) === grainsOf(other) &&
    isNameOf(load.powder, rounds.powder, powders) &&
    (['coal', 'cbto', 'jump'] as const).every((length) => exact(load[length]) === exact(rounds[length])) &&
    (['primer', 'brass'] as const).every(
      (part) => !load[part] || !rounds[part] || bareName(load[part]) === bareName(rounds[part]),
    ) &&
    (repeatsAny(rounds) || setBeside(load) === setBeside(rounds))
  );
}

const loadOfRounds = (rounds: TestedRecipe, profileId: string, { acceptedLoads, powders }: Known) =>
  newest(
    acceptedLoads.filter(
      (load) => load.rifleProjectileProfileId === profileId && isSameRound(recipeOf(load), rounds, powders),
    ),
  );

/** A load that was accepted earlier, of which this is one more. One that has another recipe in the cabinet by now isn't. */
export const twinOf = (
  load: AcceptedLoad,
  { acceptedLoads, powders }: Known,
  inCabinet: readonly LoadProfile[],
): AcceptedLoad | null =>
  loadOfRounds(recipeOf(load), load.rifleProjectileProfileId, {
    acceptedLoads: acceptedLoads.filter((each) => !isOtherByNow(each, inCabinet)),
    powders,
  });

interface ConfirmedLoad {
  testPointId: string;
  load: AcceptedLoad;
}

/** The loads whose very rounds a step shoots once more, each with its test point there. */
export function confirmedLoads(
  revision: DevelopmentRevision,
  step: DevelopmentStep,
  { acceptedLoads, powders }: Known,
): ConfirmedLoad[] {
  if (step.kind !== 'confirmation' && step.kind !== 'large_sample') return [];
  const ofOtherSteps = acceptedLoads.filter(({ provenance }) =>
    step.testPoints.every(({ id }) => id !== provenance.testPointId),
  );
  return step.testPoints.flatMap((point) => {
    const load = loadOfRounds(testedRecipe(revision, step, point), revision.rifleProjectileProfileId, {
      acceptedLoads: ofOtherSteps,
      powders,
    });
    return load ? [{ testPointId: point.id, load }] : [];
  });
}
