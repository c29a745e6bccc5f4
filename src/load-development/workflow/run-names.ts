import { rememberedBeside } from '../../shared/remembered';
import { textOf } from '../../shared/stored-values';
import { dayText, localDateOnly, localTimeText } from '../../shared/times';
import { isSound } from '../kinds/record-members';
import { named, powdersOfStep } from '../model/plans/plan-powders';
import { isOnePowder, withPowderByNow } from '../model/plans/powder';
import { RECIPE_TEXTS, type RecipeText } from '../model/plans/recipe-parts';
import type { DevelopmentRevision } from '../model/records/plan-types';
import type { DevelopmentRun } from '../model/records/run-types';
import type { LoadDevelopmentSnapshot } from '../model/records/snapshot';
import type { Plans } from './plan-words';

type Runs = Pick<Plans, 'revisions' | 'powders'> & Pick<LoadDevelopmentSnapshot, 'runs'>;

const powderOf = rememberedBeside<Runs, DevelopmentRun, string>(
  ['revisions', 'powders'],
  ({ revisions, powders }, { revisionId, stepId }) => {
    const planned = revisions.find((revision) => revision.id === revisionId && isSound(revision));
    return planned ? powdersOfStep(withPowderByNow(planned, powders), stepId) : '';
  },
);

const dayOf = ({ createdAt }: DevelopmentRun): string => localDateOnly(new Date(createdAt));

/** When a run was begun, as far as it takes to tell it from these. */
function begunAmong(run: DevelopmentRun, others: readonly DevelopmentRun[]): string {
  const day = dayOf(run);
  const isOfOneDay = others.some((other) => dayOf(other) === day);
  return `begun ${(isOfOneDay ? localTimeText : dayText)(run.createdAt)}`;
}

/** In this order, after the powder: a lot matters only where its part is the same. */
const PARTS = RECIPE_TEXTS.filter(([member]) => member !== 'powderManufacturer' && member !== 'powderName');

type Recipe = Pick<DevelopmentRevision, 'fixedRecipe'>;

/**
 * What a run is called. Where others have the same name, what was loaded tells it from them: the same test is often shot with several
 * powders or primers. Each revision counts its runs anew, so those with one recipe are told apart by when they were begun. Below a recipe,
 * parts that are others than `above` are told in any case.
 */
export function runNameAmong(run: DevelopmentRun, snapshot: Runs, above?: Recipe): string {
  const namesakes = snapshot.runs.filter(
    ({ id, label, rifleProjectileProfileId }) =>
      id !== run.id && label === run.label && rifleProjectileProfileId === run.rifleProjectileProfileId,
  );
  if (namesakes.length === 0 && !above) return run.label;
  const powder = powderOf(snapshot, run);
  const isOther = (other: DevelopmentRun) =>
    !isOnePowder(named(powder), named(powderOf(snapshot, other)), snapshot.powders);
  let alike = powder ? namesakes.filter((other) => !isOther(other)) : namesakes;
  const told = alike.length < namesakes.length ? [powder] : [];
  const partIn = (recipe: Recipe | undefined, member: RecipeText) =>
    textOf(recipe?.fixedRecipe?.[member]).trim();
  const partOf = ({ revisionId }: DevelopmentRun, member: RecipeText) =>
    partIn(
      snapshot.revisions.find(({ id }) => id === revisionId),
      member,
    );
  for (const [member, name] of PARTS) {
    const own = partOf(run, member);
    const same = alike.filter((other) => partOf(other, member) === own);
    const stated = partIn(above, member);
    // Whoever completes a recipe loads no other rounds.
    const isOtherThanStated = own !== '' && stated !== '' && own !== stated;
    if (same.length < alike.length || isOtherThanStated) told.push(`${name} ${own || 'not in its plan'}`);
    alike = same;
  }
  return [run.label, ...told, ...(alike.length > 0 ? [begunAmong(run, alike)] : [])].join(' · ');
}

/** The same for documents, which know the runs of one revision only. */
export const runsByName = (
  runs: readonly DevelopmentRun[],
  snapshot: Runs,
  above?: Recipe,
): DevelopmentRun[] =>
  runs.map((run) => {
    const label = runNameAmong(run, snapshot, above);
    return label === run.label ? run : { ...run, label };
  });
