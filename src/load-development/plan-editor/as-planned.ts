import type { Question } from '../../core/asking';
import { isAnsweredBy, isKept } from '../../records/charges/notes/answered-notes';
import { mayTellOfCharge, tellsOfCharge } from '../../records/charges/notes/told-of-charge';
import { listed } from '../../shared/words';
import { answersOfHeld, questionOfHeld } from '../model/plans/held-question';
import { type PowderPlan, publishedIn } from '../model/plans/plan-powders';
import { powderText } from '../model/plans/powder';
import { chargeLine, type RoundCharge, roundCharges } from '../model/plans/round-charge';
import { chargeText } from '../model/values/quantity';
import { isProposed } from '../templates/proposed-words';
import { pointTextKey, stepFields } from './step-fields';

// No rule reads all that people write of powder, and what they write in a plan is printed with its charges.

interface Written {
  text: string;
  key: string;
  /** The rounds at which it stands. */
  rounds: readonly RoundCharge[];
}

const notesIn = (plan: PowderPlan): Written[] =>
  plan.steps
    .flatMap((step) => {
      const rounds = roundCharges(plan, step);
      const ofPoints = rounds.map((round) => ({
        text: round.point.notes.trim(),
        key: pointTextKey(round.point.id, 'notes'),
        rounds: [round],
      }));
      return [
        { text: step.instructions.trim(), key: stepFields(step.id).instructions.key, rounds },
        ...ofPoints,
      ];
    })
    .filter(({ text }) => text !== '' && !isProposed(text));

const hasMaximum = (plan: PowderPlan): boolean =>
  publishedIn(plan).some(({ limits }) => limits.publishedMaxCharge);

/** "41.36 gr N 555" */
const maximaIn = (plan: PowderPlan): string[] => [
  ...new Set(
    publishedIn(plan).flatMap(({ powder, limits: { publishedMaxCharge: most } }) =>
      most ? `${chargeText(most)} ${powderText(powder)}`.trim() : [],
    ),
  ),
];

const chargesIn = (plan: PowderPlan): string[] =>
  plan.steps.flatMap((step) => roundCharges(plan, step).map((round) => chargeLine(round)));

/** As what the account keeps that its owner has answered for these notes beside the plan's charges: they may stand at a box, too. */
export const answersOfNotes = (plan: PowderPlan, answered: readonly string[]): string[] =>
  notesIn(plan)
    .filter(({ text }) => answered.includes(text))
    .flatMap(({ text, rounds }) => answersOfHeld(text, rounds));

/**
 * Asked once of all that was written anew and may tell of other charges: does each round get the charge that the plan gives it? `answered`:
 * by another question, or anywhere else in the account. `mendAt`: where the words stand.
 */
export function asPlannedQuestion(
  before: PowderPlan,
  content: PowderPlan,
  answered: readonly string[] = [],
  answers: readonly string[] = [],
): { question: Question; mendAt: string; answers: string[] } | null {
  if (!hasMaximum(content)) return null;
  const stood = notesIn(before).map(({ text }) => text);
  const known = new Set([...stood, ...answered]);
  const chargesBefore = hasMaximum(before) ? chargesIn(before) : [];
  const isOfSameRounds = chargesIn(content).every((charge) => chargesBefore.includes(charge));
  const formerly = [...answered, ...(isOfSameRounds ? stood : [])];
  const powders = publishedIn(content).map(({ powder }) => powderText(powder));
  const hints = (words: string) => mayTellOfCharge(words, powders);
  const tells = (words: string) => tellsOfCharge(words, powders);
  const written = notesIn(content).filter(({ text, rounds }) => {
    const isAnswered = (former: string) => isAnsweredBy(former, text, hints, tells);
    return (
      hints(text) &&
      !known.has(text) &&
      !formerly.some(isAnswered) &&
      !isKept(questionOfHeld(rounds), answers, isAnswered)
    );
  });
  if (written.length === 0) return null;
  const quoted = new Set(written.map(({ text }) => `“${text}”`));
  return {
    question: {
      title: 'Is each round loaded with the charge of its test point, and no more?',
      message: `You wrote:\n${[...quoted].join('\n')}\n\nThe most that is published: ${listed(maximaIn(content))}.`,
      confirm: 'YES, NO MORE THAN THAT',
      cancel: 'CHANGE THE WORDS',
    },
    mendAt: written[0]!.key,
    answers: written.flatMap(({ text, rounds }) => answersOfHeld(text, rounds)),
  };
}
