import { LdNotice } from '../../../ui/strong/panels';
import { withPowderByNow } from '../../model/plans/powder';
import { recipeCharge, withRecipeCharge } from '../../model/plans/recipe-charge';
import { revisionDifferences, revisionName, sameSteps } from '../../model/plans/revision-words';
import { getsRecipeCharge } from '../../model/plans/same-charge';
import { areAllConfirmed } from '../../model/runs/reload-batches';
import { currentInstead, type Places } from '../../workbench/place';
import { noticeOfWords } from '../../workflow/loaded-boxes';
import { OtherMaxima } from '../OtherMaxima';
import type { PlaceProps } from '../place-props';

/** What the plan's current revision says otherwise of the run's charges: its owner may have put these aside. */
function sinceThen(place: Places['run']): string {
  const { revision, step, snapshot } = place;
  const current = currentInstead(place);
  if (!step || !current) return '';
  // The run's own step in its place among the others: so it keeps its number.
  const since = sameSteps(revision.steps, current.steps);
  const steps = revision.steps.flatMap((each, i) => (each.id === step.id ? (since[i] ?? []) : each));
  // Where each test point has its own, the recipe's charge is that of other steps.
  const fixedRecipe = getsRecipeCharge(step)
    ? current.fixedRecipe
    : withRecipeCharge(current.fixedRecipe, recipeCharge(revision.fixedRecipe));
  const differences = revisionDifferences(
    withPowderByNow(revision, snapshot.powders),
    withPowderByNow({ ...current, fixedRecipe, steps }, snapshot.powders),
  );
  if (differences.length === 0) return '';
  return [
    `This run is loaded as ${revisionName(revision, current)} of its plan says. By now ${revisionName(current, revision)} counts:`,
    ...differences.map(({ label, one, other }) => `• ${label}: ${other}, here ${one}`),
  ].join('\n');
}

/** Warns whoever gets a run ready, until all of its rounds are loaded. */
export function ChargesSince({ place }: PlaceProps<'run'>) {
  const batches = place.snapshot.developmentBatches.filter(({ runId }) => runId === place.run.id);
  const { step } = place;
  if (areAllConfirmed(batches)) return null;
  const notices = [step ? noticeOfWords(place, [step]) : '', sinceThen(place)];
  return (
    <>
      {notices.filter(Boolean).map((notice) => (
        <LdNotice key={notice} warning>
          {notice}
        </LdNotice>
      ))}
      <OtherMaxima onStrong place={place} />
    </>
  );
}
