import type { Question } from '../../core/asking';
import { isAnsweredBy, isHarmless } from '../../records/charges/answered-notes';
import { mayTellOfCharge } from '../../records/charges/noted-rounds';
import { type PowderPlan, publishedIn } from '../model/plans/plan-powders';
import { powderText } from '../model/plans/powder';
import { chargeLine, roundCharges } from '../model/plans/round-charge';
import { isProposed } from '../templates/proposed-words';
import { pointTextKey, stepFields } from './step-fields';

// No rule reads all that people write of powder, and what they write in a plan is printed with its charges.

interface Written {
  text: string;
  key: string;
}

const notesIn = ({ steps }: PowderPlan): Written[] =>
  steps
    .flatMap(({ id, instructions, testPoints }) => [
      { text: instructions.trim(), key: stepFields(id).instructions.key },
      ...testPoints.map((point) => ({ text: point.notes.trim(), key: pointTextKey(point.id, 'notes') })),
    ])
    .filter(({ text }) => text !== '' && !isProposed(text));

const hasMaximum = (plan: PowderPlan): boolean =>
  publishedIn(plan).some(({ limits }) => limits.publishedMaxCharge);

const chargesIn = (plan: PowderPlan): string[] =>
  plan.steps.flatMap((step) => roundCharges(plan, step).map((round) => chargeLine(round)));

/**
 * Asked once of all that was written anew, unless that was `answered` with another question, or nothing in it hints at other rounds than
 * those that the plan's owner was asked about: does each round get the charge that the
 * plan gives it? `mendAt`: where that stands.
 */
export function asPlannedQuestion(
  before: PowderPlan,
  content: PowderPlan,
  answered: readonly string[] = [],
): { question: Question; mendAt: string } | null {
  if (!hasMaximum(content)) return null;
  const stood = notesIn(before).map(({ text }) => text);
  const known = new Set([...stood, ...answered]);
  const chargesBefore = hasMaximum(before) ? chargesIn(before) : [];
  const isOfSameRounds = chargesIn(content).every((charge) => chargesBefore.includes(charge));
  const formerly = [...answered, ...(isOfSameRounds ? stood : [])].filter((text) => !isHarmless(text));
  const powders = publishedIn(content).map(({ powder }) => powderText(powder));
  const hints = (words: string) => mayTellOfCharge(words, powders);
  const written = notesIn(content).filter(
    ({ text }) =>
      !known.has(text) && !isHarmless(text) && !formerly.some((former) => isAnsweredBy(former, text, hints)),
  );
  if (written.length === 0) return null;
  const quoted = new Set(written.map(({ text }) => `“${text}”`));
  return {
    question: {
      title: 'Is each round loaded with the charge of this plan?',
      message: `You wrote:\n${[...quoted].join('\n')}`,
      confirm: 'YES, AS PLANNED',
      cancel: 'CHANGE THE WORDS',
    },
    mendAt: written[0]!.key,
  };
}
