import type { LocalData } from '../../document/local-data';
import { type NotedOfCharge, notedOfCharge } from '../../records/charges/charge-doubts';
import { NOTHING_KNOWN, remarksIn } from '../../records/charges/known-charge';
import { notedBefore } from '../../reloading/batch/noted-before';
import { grouped } from '../../shared/grouped';
import type { PowderPlan } from '../model/plans/plan-powders';
import { roundCharges } from '../model/plans/round-charge';
import type { DevelopmentStep } from '../model/records/plan-types';
import { grainsOf } from '../model/values/quantity';
import { type PlanAtHand, profileOf } from './plan-words';
import { roundsOf } from './rounds-of-plans';

export type NotesOfRounds = Pick<
  LocalData,
  'loads' | 'reloadBatches' | 'formerRecords' | 'components' | 'publishedCharges'
>;

/**
 * What their owner has noted of as much powder as these steps get, or less, outside of this plan: at boxes, loads and in other plans. What tells
 * of too much pressure is a warning, all else is read in passing.
 */
export function notedElsewhere(
  place: PlanAtHand,
  planned: PowderPlan,
  steps: readonly DevelopmentStep[],
  document: NotesOfRounds,
): NotedOfCharge {
  const profile = profileOf(place);
  const rounds = steps
    .flatMap((step) => roundCharges(planned, step))
    .flatMap(({ powder, mayHold }) => (powder && mayHold ? { powder, grains: grainsOf(mayHold) } : []));
  const ofOtherPlans = document.publishedCharges.filter(({ planId }) => planId !== place.plan.id);
  const noted = [...grouped(profile ? rounds : [], ({ powder }) => powder)].map(([powder, alike]) => {
    const grains = Math.max(...alike.map((round) => round.grains));
    const recipe = { ...roundsOf(profile!, place.snapshot), powder, powderChargeGrains: grains };
    const remarks = [...notedBefore(recipe, document), ...remarksIn(recipe, ofOtherPlans)];
    return notedOfCharge(grains, { ...NOTHING_KNOWN, remarks });
  });
  return {
    pressing: noted.flatMap(({ pressing }) => pressing),
    others: noted.flatMap(({ others }) => others),
  };
}
