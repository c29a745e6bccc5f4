import type { Question } from '../../core/asking';
import { type Held, nobodyKnows } from '../../records/charges/held-rounds';
import { hasMaximum } from '../model/plans/plan-powders';
import {
  boxText,
  chargeLine,
  chargesText,
  heldText,
  inEachRound,
  isDummy,
  type RoundCharge,
} from '../model/plans/round-charge';
import type { DevelopmentStep } from '../model/records/plan-types';
import type { DevelopmentBatch, DevelopmentRun } from '../model/records/run-types';
import { grainsOf } from '../model/values/quantity';
import { aboveMaximum, roundsByNow } from './loaded-boxes';
import type { RevisionAtHand } from './plan-words';
import { lotAsked } from './powder-as-lot';

// What is asked before boxes count as loaded. The button that confirms them says what they hold, and what is noted there is asked about when
// it is saved.

export interface Asked {
  question: Question;
  /** What the account keeps once it is answered. A warning is given at each box. */
  answers: readonly string[];
  /** Where neither answer is true: the rounds of these test points, or of some, hold something else. */
  instead?: { pointIds: readonly string[]; held: Held };
}

type Box = Pick<DevelopmentBatch, 'testPointId'> & Partial<Pick<DevelopmentBatch, 'intendedRounds'>>;

/** What is confirmed of a box. */
export interface LoadedBox {
  box: Box;
  rounds: number;
  /** Of their powder, where it is another one than planned. */
  lot?: string;
}

/** The button that confirms boxes says what they hold, whatever is noted there in whichever language. */
export function withCharges(label: string, rounds: readonly RoundCharge[]): string {
  const charges = chargesText(rounds);
  return charges ? `${label}: ${inEachRound(charges, rounds).toUpperCase()}` : label;
}

/** Its rounds may hold more than is published by now. No question hides another one. */
function askedAtBox(
  place: RevisionAtHand & { step: DevelopmentStep },
  round: RoundCharge,
  { box, rounds, lot = '' }: LoadedBox,
): Asked[] {
  const above = aboveMaximum(round);
  if (above) {
    const question = {
      title: `Were these rounds loaded with ${`${above.held} ${round.powder}`.trim()}?`,
      message: `By now ${above.most} is the most that is published. If they aren’t loaded yet, don’t load them. If they are, don’t fire them: take them apart.`,
      confirm: 'LOADED, NOT TO BE FIRED',
      cancel: 'DON’T CONFIRM',
      isDestructive: true,
      isCancelFirst: true,
    };
    return [{ question, answers: [] }];
  }
  if (round.instead?.isUnknown) return [{ question: UNKNOWN, answers: [] }];
  if (round.instead?.isOtherPowder && !hasMaximum(round.limits))
    return [{ question: unpublished(round), answers: [] }];
  const asCount = chargeAsCount(round, box, rounds);
  return [asCount ? { question: asCount, answers: [] } : [], lotAsked(lot, round, place) ?? []].flat();
}

const UNKNOWN: Question = {
  title: 'Are these rounds loaded?',
  message: `${nobodyKnows('them')} If they aren’t loaded yet, don’t load them so. If they are, don’t fire them: take them apart.`,
  confirm: 'LOADED, NOT TO BE FIRED',
  cancel: 'DON’T CONFIRM',
  isDestructive: true,
  isCancelFirst: true,
};

/** The charge was planned for another powder, and nothing here says what this one takes. */
const unpublished = (round: RoundCharge): Question => ({
  title: `How much ${round.powder} is published?`,
  message: `No maximum of ${round.powder} is known here for these rounds, and they hold ${heldText(round)}, which was planned for another powder. Look it up before you fire any of them: if less is published, take them apart.`,
  confirm: 'LOADED, NOT TO BE FIRED YET',
  cancel: 'DON’T CONFIRM',
  isDestructive: true,
  isCancelFirst: true,
});

/** Whoever loads a few rounds more or less than planned counts them. */
const MOST_TIMES_PLANNED = 2;
/** A charge that somebody has in mind for a box is near the planned one. */
const NEAR_CHARGE = 0.2;

/** The number of rounds is the only one that is typed at a box: a charge there would be in no record, and held to nothing. */
function chargeAsCount(round: RoundCharge, { intendedRounds = 0 }: Box, rounds: number) {
  const planned = round.mayHold && !isDummy(round) ? grainsOf(round.mayHold) : 0;
  const isCharge = planned > 0 && Math.abs(rounds / planned - 1) <= NEAR_CHARGE;
  if (!isCharge || intendedRounds === 0 || rounds <= MOST_TIMES_PLANNED * intendedRounds) return null;
  return {
    title: `Are there ${rounds} rounds in this box?`,
    message: `${intendedRounds} are planned, and ${rounds} reads like a powder charge. The plan gives these rounds ${chargeLine(round)}: if they hold something else, take them apart, or plan a test point for them.`,
    confirm: `YES, ${rounds} ROUNDS`,
    cancel: 'DON’T CONFIRM',
    isDestructive: true,
    isCancelFirst: true,
  };
}

const ONE_BY_ONE = 'Where a box holds another powder, confirm it by itself.';

/** Before boxes count as loaded, however many at once: each is a line of one question. */
export function boxesQuestion(
  place: RevisionAtHand & { step: DevelopmentStep | null; run?: Pick<DevelopmentRun, 'results'> },
  boxes: readonly LoadedBox[],
): Asked | null {
  const { step } = place;
  if (!step) return null;
  const rounds = roundsByNow(place, step, place.run?.results);
  const filled = boxes.flatMap((said) => {
    const round = rounds.find(({ point }) => point.id === said.box.testPointId);
    return round && said.rounds !== 0 ? { round, said } : [];
  });
  const asked = filled.flatMap(({ round, said }) =>
    askedAtBox({ ...place, step }, round, said).map(({ question, ...each }) => {
      const message = boxes.length === 1 ? question.message : `${boxText(round)}: ${question.message}`;
      return { ...each, question: { ...question, message } };
    }),
  );
  const [first, ...others] = asked;
  if (!first) return null;
  const answers = asked.flatMap((each) => each.answers);
  if (others.length === 0) return first;
  const loaded = filled.map(({ round }) => round);
  const held = chargesText(loaded);
  return {
    answers,
    question: {
      title: `Is it ${inEachRound(held, loaded)}?`,
      message: [
        ...asked.map(({ question }) => question.message),
        ...(asked.some(({ instead }) => instead) ? [ONE_BY_ONE] : []),
      ].join('\n\n'),
      confirm: `YES, ${held.toUpperCase()}`,
      cancel: 'DON’T CONFIRM',
      isDestructive: true,
      isCancelFirst: true,
    },
  };
}
