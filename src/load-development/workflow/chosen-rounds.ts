import type { Question } from '../../core/asking';
import { listed } from '../../shared/words';
import { isSameRound } from '../model/accepted-load/same-rounds';
import { selectedAcceptedRecipeValues, testedRecipe } from '../model/accepted-load/tested-recipe';
import { isOfFormerBarrel } from '../model/accepted-load/velocity-since';
import { shotsPerGroup } from '../model/analysis/comparable';
import { runsCountedIn } from '../model/analysis/counted-in';
import type { KnownOfRounds } from '../model/analysis/counted-together';
import { standingSelection } from '../model/analysis/decisions';
import { distanceOf } from '../model/analysis/input';
import { isSameLot } from '../model/analysis/one-lot';
import { holdsResults } from '../model/analysis/run-evidence';
import { type ToldPoint, toldByNow, toldPoints } from '../model/analysis/told-velocities';
import { named } from '../model/plans/plan-powders';
import { isOnePowder } from '../model/plans/powder';
import { isMore } from '../model/plans/published-limits';
import { recipeCharge } from '../model/plans/recipe-charge';
import { roundCharges } from '../model/plans/round-charge';
import { depthTestBefore } from '../model/plans/round-lengths';
import { getsRecipeCharge } from '../model/plans/same-charge';
import type { DevelopmentAnalysis } from '../model/records/outcome-types';
import {
  CONFIRMING_KINDS,
  type DevelopmentRevision,
  type DevelopmentStep,
} from '../model/records/plan-types';
import type { LoadDevelopmentSnapshot } from '../model/records/snapshot';
import { newest } from '../model/values/newest';
import { chargeText, type DevelopmentQuantity, grainsOf } from '../model/values/quantity';
import { chargePlaceKey } from '../plan-editor/fields';
import { runsCountedFor, stepCountedFor } from './counting-runs';
import { lotMeasuredAt } from './loaded-lots';
import type { Plans } from './plan-words';
import { countingInstead } from './published-for-plans';

// What the owner has chosen of a plan's results is what its later steps go on with.

type Results = Pick<LoadDevelopmentSnapshot, 'analyses' | 'decisions' | 'revisions'>;

/** The rounds that were chosen in these analyses, each with when that was. */
const choicesIn = (analyses: readonly DevelopmentAnalysis[], { decisions, revisions }: Results) =>
  analyses.flatMap((analysis) => {
    const chosen = standingSelection(analysis, decisions);
    const revision = revisions.find(({ id }) => id === chosen?.revisionId);
    return chosen && revision
      ? {
          createdAt: chosen.createdAt,
          analysis,
          rounds: selectedAcceptedRecipeValues(analysis, revision, chosen.candidateId),
        }
      : [];
  });

/** What the owner last chose where the plan has varied how deep bullets sit; undefined where that is no single length. */
export function chosenDepth(
  results: Results,
  { planId, steps }: { planId: string; steps: readonly DevelopmentStep[] },
  step: DevelopmentStep,
): DevelopmentQuantity | undefined {
  const test = depthTestBefore({ steps }, step);
  const ofTest = results.analyses.filter((each) => each.planId === planId && each.stepId === test?.id);
  const quantity = newest(choicesIn(ofTest, results))?.rounds.point?.quantity;
  return quantity && quantity.semantic !== 'custom' ? quantity : undefined;
}

export interface ChosenRounds {
  /** What they had shown by then. */
  analysed: ToldPoint;
  /** What the same shots say now: one may have been mistyped. */
  byNow: ToldPoint;
  /** How far away they were shot. */
  distanceM: number | null;
  /** As far as they were counted. */
  shotsPerGroup: number | null;
  isOfFormerBarrel?: boolean;
  /** Of their powder, where the confirmed ones have another one. */
  otherLot?: string;
  /** Of the confirmed ones. */
  lot?: string;
}

interface Confirmation {
  revision: DevelopmentRevision;
  step: DevelopmentStep;
  analysis: DevelopmentAnalysis | null;
}

/**
 * What the owner knew of the rounds that a test point shoots once more, when they chose them in another step. The plan may have gone on to
 * choose others since, with the same charge.
 */
export function chosenBefore(
  results: Results &
    Pick<Plans, 'powders'> &
    Pick<LoadDevelopmentSnapshot, 'runs' | 'dispositions'> &
    KnownOfRounds,
  { revision, step, analysis: confirming }: Confirmation,
  testPointId: string,
): ChosenRounds | undefined {
  const { runs, dispositions, analyses } = results;
  const confirmed = step.testPoints.find(({ id }) => id === testPointId) ?? null;
  const shot = testedRecipe(revision, step, confirmed);
  const lot = confirming ? lotMeasuredAt(confirming, testPointId, results) : '';
  const others = analyses.filter((each) => each.planId === revision.planId && each.stepId !== step.id);
  const choices = choicesIn(others, results)
    .filter(({ rounds }) => isSameRound(rounds, shot, results.powders))
    .map((choice) => {
      const itsLot = lotMeasuredAt(choice.analysis, choice.rounds.point?.id ?? '', results);
      return { ...choice, otherLot: lot && itsLot && !isSameLot(lot, itsLot) ? itsLot : '' };
    });
  const last = newest(choices.filter(({ otherLot }) => !otherLot)) ?? newest(choices);
  if (!last) return undefined;
  const { analysis, otherLot } = last;
  const pointId = last.rounds.point?.id;
  const analysed = toldPoints(analysis, runs, dispositions).find((each) => each.testPointId === pointId);
  const { point: byNow } = toldByNow(pointId, analysis, results);
  if (!analysed || !byNow) return undefined;
  const counted = runsCountedIn(analysis, runs, dispositions);
  return {
    analysed,
    byNow,
    distanceM: distanceOf(counted),
    shotsPerGroup: shotsPerGroup(counted, analysed.testPointId),
    isOfFormerBarrel: isOfFormerBarrel(analysis, results),
    otherLot,
    lot,
  };
}

interface ChosenCharge {
  charge: DevelopmentQuantity;
  createdAt: string;
}

/**
 * The charge of the rounds that the owner last chose in the plan; undefined once its recipe has another powder, or less is published, be it in
 * another plan or their book: buttons propose it.
 */
export function chosenCharge(
  results: Results & Plans,
  planId: string,
  { fixedRecipe, safetyEnvelope }: Pick<DevelopmentRevision, 'fixedRecipe' | 'safetyEnvelope'>,
): ChosenCharge | undefined {
  const ofPlan = results.analyses.filter((each) => each.planId === planId);
  const last = newest(choicesIn(ofPlan, results).filter(({ rounds }) => rounds.powderCharge));
  const charge = last?.rounds.powderCharge;
  if (!charge || !isOnePowder(named(last.rounds.powder), fixedRecipe, results.powders)) return undefined;
  const plan = results.plans.find(({ id }) => id === planId);
  const own = safetyEnvelope.publishedMaxCharge;
  const instead = plan && countingInstead({ plan, snapshot: results }, fixedRecipe, own);
  const maximum = instead?.maximum ?? own;
  return maximum && isMore(charge, maximum) ? undefined : { charge, createdAt: last.createdAt };
}

/** The step with which the plan goes on once rounds of this one were chosen: the next that nothing was shot of. */
export function stepAfterChoice(
  snapshot: Results &
    Pick<Plans, 'revisions' | 'powders'> &
    Pick<LoadDevelopmentSnapshot, 'runs' | 'dispositions'>,
  tested: { revision: DevelopmentRevision; step: DevelopmentStep },
  current: DevelopmentRevision,
): DevelopmentStep | undefined {
  const { id: revisionId, planId } = tested.revision;
  const { id: stepId } = tested.step;
  const ofStep = snapshot.analyses.filter((each) => each.revisionId === revisionId && each.stepId === stepId);
  if (choicesIn(ofStep, snapshot).length === 0) return undefined;
  const own = stepCountedFor({ planId, revisionId, stepId }, current, snapshot);
  const place = current.steps.findIndex(({ id }) => id === own);
  const runsOf = runsCountedFor(current, snapshot);
  return place < 0
    ? undefined
    : current.steps
        .slice(place + 1)
        .find(({ id }) => !runsOf(id).some((run) => holdsResults(run, snapshot.dispositions)));
}

/** The chosen charge of a ladder that no step of the plan shoots by itself. */
export function chargeToConfirm(
  results: Results & Plans,
  tested: Pick<DevelopmentStep, 'variable'>,
  current: DevelopmentRevision,
): DevelopmentQuantity | undefined {
  const charge = chosenCharge(results, current.planId, current)?.charge;
  if (!charge || tested.variable !== 'powder_charge_grains') return undefined;
  const isPlanned = current.steps.some(
    (step) =>
      CONFIRMING_KINDS.includes(step.kind) &&
      roundCharges(current, step).some(
        (round) => round.charge && grainsOf(round.charge) === grainsOf(charge),
      ),
  );
  return isPlanned ? undefined : charge;
}

/** The recipe's charge and the chosen one, where the rounds of the step would still get the former. */
export function otherThanChosen(
  results: Results & Plans,
  revision: DevelopmentRevision,
  step: DevelopmentStep,
): { charge: DevelopmentQuantity; chosen: DevelopmentQuantity } | undefined {
  const charge = recipeCharge(revision.fixedRecipe);
  const chosen = chosenCharge(results, revision.planId, revision)?.charge;
  return getsRecipeCharge(step) && charge && chosen && grainsOf(charge) !== grainsOf(chosen)
    ? { charge, chosen }
    : undefined;
}

/** Asked once of a recipe that goes on with another charge than the chosen one: two digits are soon swapped. */
export function otherChargeQuestion(
  results: Results & Plans,
  before: Pick<DevelopmentRevision, 'planId' | 'fixedRecipe' | 'createdAt'>,
  content: Pick<DevelopmentRevision, 'fixedRecipe' | 'safetyEnvelope' | 'steps'>,
): { question: Question; mendAt: string } | null {
  const charge = recipeCharge(content.fixedRecipe);
  const chosen = chosenCharge(results, before.planId, content);
  const steps = content.steps.filter(getsRecipeCharge);
  if (!charge || !chosen || !steps[0] || grainsOf(charge) === grainsOf(chosen.charge)) return null;
  const known = recipeCharge(before.fixedRecipe);
  const isSaid = known && grainsOf(known) === grainsOf(charge) && chosen.createdAt < before.createdAt;
  if (isSaid) return null;
  const [typed, wanted] = [charge, chosen.charge].map((each) => chargeText(each));
  return {
    question: {
      title: `You chose ${wanted}. Load ${typed}?`,
      message: `${wanted} is what you chose of this plan’s results. The rounds of ${listed(steps.map(({ name }) => `“${name}”`))} would get ${typed}.`,
      confirm: `YES, LOAD ${typed!.toUpperCase()}`,
      cancel: 'CHANGE IT',
      isDestructive: true,
      isCancelFirst: true,
    },
    mendAt: chargePlaceKey(steps[0].id),
  };
}
