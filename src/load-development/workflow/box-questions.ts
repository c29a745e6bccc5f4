import type { Question } from '../../core/asking';
import {
  boxText,
  chargeLine,
  chargesText,
  inEachRound,
  isDummy,
  type RoundCharge,
} from '../model/plans/round-charge';
import type { DevelopmentStep } from '../model/records/plan-types';
import type { DevelopmentBatch, DevelopmentRun } from '../model/records/run-types';
import { asLoaded } from '../model/runs/held-charge';
import { grainsOf } from '../model/values/quantity';
import type { RevisionAtHand } from './limits';
import { aboveMaximum, roundsByNow } from './loaded-boxes';
import { lotAsked } from './powder-as-lot';

// What is asked before boxes count as loaded. The button that confirms them says what they hold, and what is noted there is asked about when
// it is saved.

export interface Asked {
  question: Question;
  /** What the account keeps once it is answered. A warning is given at each box. */
  answers: readonly string[];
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
  const asCount = chargeAsCount(round, box, rounds);
  return [asCount ? { question: asCount, answers: [] } : [], lotAsked(lot, round, place) ?? []].flat();
}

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

/** Before boxes count as loaded, however many at once: each is a line of one question. */
export function boxesQuestion(
  place: RevisionAtHand & { step: DevelopmentStep | null; run?: Pick<DevelopmentRun, 'results'> },
  boxes: readonly LoadedBox[],
): { question: Question; answers: string[] } | null {
  const { step } = place;
  if (!step) return null;
  const rounds = asLoaded(roundsByNow(place, step), place.run?.results ?? []);
  const filled = boxes.flatMap((said) => {
    const round = rounds.find(({ point }) => point.id === said.box.testPointId);
    return round && said.rounds !== 0 ? { round, said } : [];
  });
  const asked = filled.flatMap(({ round, said }) =>
    askedAtBox({ ...place, step }, round, said).map(({ question, answers }) => {
      const message = boxes.length === 1 ? question.message : `${boxText(round)}: ${question.message}`;
      return { answers, question: { ...question, message } };
    }),
  );
  const [first, ...others] = asked;
  if (!first) return null;
  const answers = asked.flatMap((each) => each.answers);
  if (others.length === 0) return { question: first.question, answers };
  const loaded = filled.map(({ round }) => round);
  const held = chargesText(loaded);
  return {
    answers,
    question: {
      title: `Is it ${inEachRound(held, loaded)}?`,
      message: asked.map(({ question }) => question.message).join('\n\n'),
      confirm: `YES, ${held.toUpperCase()}`,
      cancel: 'DON’T CONFIRM',
      isDestructive: true,
      isCancelFirst: true,
    },
  };
}
