import type { Question } from '../../core/asking';
import { answerTo } from '../../records/called-right';
import { isAboveMost, saidMost } from '../../records/charges/most-for-rounds';
import { aboveNotedText, notedBelow, notedFor } from '../../records/charges/notes/noted-below';
import type { PowderPlan } from '../model/plans/plan-powders';
import { powderText } from '../model/plans/powder';
import { chargeLine, chargesText, type RoundCharge, roundCharges } from '../model/plans/round-charge';
import { grainsOf } from '../model/values/quantity';
import { chargePlaceKey } from '../plan-editor/fields';
import { pointKey } from '../plan-editor/points';
import { type Maximum, type PlanAtHand, profileOf } from './plan-words';
import { knownOfRounds } from './published-by-plans';

// Rounds may hold more than their owner has noted as the most, anywhere in the cabinet.

interface AboveNoted {
  round: RoundCharge;
  message: string;
  answer: string;
  /** By which button the round’s charge stands all the same. */
  kept?: string;
}

type Planned = PlanAtHand & { revision: PowderPlan };

/** Gives what is noted against a round's charge, as far as these answers leave it open. */
function notedAgainst(place: Planned) {
  const own = profileOf(place);
  const { notedMaxima: maxima = [] } = place.snapshot;
  if (!own || maxima.length === 0) return () => undefined;
  const { of } = knownOfRounds(own, place.snapshot, place.revision);
  return ({ charge, powder }: RoundCharge, answers: readonly string[]) =>
    charge
      ? notedBelow(grainsOf(charge), { maxima, answers, of: { ...of, recipe: { ...of.recipe, powder } } })
      : undefined;
}

/** Says what was noted as less than an entered maximum. Charges that are above that, too, are asked about by themselves. */
export function notedBelowMaximum(
  place: PlanAtHand,
  content: PowderPlan,
  { powder, maximum }: Maximum,
): string | undefined {
  const own = profileOf(place);
  const { notedMaxima: maxima = [], answers } = place.snapshot;
  if (!own || maxima.length === 0 || aboveNotedQuestion(place, content)) return undefined;
  const { of } = knownOfRounds(own, place.snapshot, content);
  const known = { maxima, answers, of: { ...of, recipe: { ...of.recipe, powder: powderText(powder) } } };
  const grains = grainsOf(maximum);
  const less = notedFor(known, grains).find((most) => isAboveMost(grains, most, known));
  return less && `${saidMost(less)}.`;
}

/** Somebody may note a lower maximum once the plan is ready: what stands beside its rounds then, wherever they are shown or printed. */
export function notedWarnings(place: Planned): (round: RoundCharge) => { warning: string } | undefined {
  const against = notedAgainst(place);
  const { answers = [] } = place.snapshot;
  return (round) => {
    const warning = aboveNotedText(against(round, answers));
    return warning ? { warning } : undefined;
  };
}

/** All that is noted against charges. Whoever stands by the greatest one stands by less, and at the plan for its boxes, too. */
export function aboveNoted(place: Planned, rounds: readonly RoundCharge[]): AboveNoted[] {
  const against = notedAgainst(place);
  const { answers = [] } = place.snapshot;
  const above: AboveNoted[] = [];
  const charged = rounds
    .filter(({ charge }) => charge)
    .sort((a, b) => grainsOf(b.charge!) - grainsOf(a.charge!));
  for (const round of charged) {
    for (;;) {
      const below = against(round, [...answers, ...above.map(({ answer }) => answer)]);
      const message = below?.ofCharge ?? below?.message;
      if (!below || !message || above.some((each) => each.message === message)) break;
      above.push({ round, message, answer: answerTo(message, below.words), kept: below.kept });
    }
  }
  return above;
}

/** Asked once of a plan, before anything is printed or loaded by it. `mendAt`: where its greatest charge stands. */
export function aboveNotedQuestion(
  place: PlanAtHand,
  content: PowderPlan,
): { question: Question; mendAt: string; answers: string[] } | null {
  const rounds = content.steps.flatMap((step) =>
    roundCharges(content, step).map((round) => ({ ...round, step })),
  );
  const above = aboveNoted({ ...place, revision: content }, rounds);
  const [first] = above;
  if (!first) return null;
  const { point, by } = first.round;
  const step = rounds.find((round) => round.point === point)!.step;
  // Several powders are told one by one: together they would read as all of them in one case.
  const [kept, ...others] = new Set(above.map((each) => each.kept));
  const isOnePowder = new Set(above.map(({ round }) => round.powder)).size === 1;
  return {
    question: {
      title: isOnePowder ? `Load ${chargesText(above.map(({ round }) => round))}?` : 'Load each as planned?',
      message: above
        .map(({ round, message }) => (isOnePowder ? message : `${chargeLine(round)}: ${message}`))
        .join('\n\n'),
      confirm: kept && others.length === 0 ? kept : 'ALL ARE RIGHT, ABOVE WHAT I NOTED',
      cancel: 'CHANGE IT',
      isDestructive: true,
      isCancelFirst: true,
    },
    mendAt: by === 'value' ? pointKey(point.id, 'value') : chargePlaceKey(step.id),
    answers: above.map(({ answer }) => answer),
  };
}
