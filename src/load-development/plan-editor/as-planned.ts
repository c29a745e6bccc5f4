import type { Question } from '../../core/asking';
import { type PowderPlan, publishedIn } from '../model/plans/plan-powders';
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

/**
 * Asked once of all that was written anew, unless that was `answered` with another question: does each round get the charge that the
 * plan gives it? `mendAt`: where that stands.
 */
export function asPlannedQuestion(
  before: PowderPlan,
  content: PowderPlan,
  answered: readonly string[] = [],
): { question: Question; mendAt: string } | null {
  const known = new Set([...notesIn(before).map(({ text }) => text), ...answered]);
  const written = notesIn(content).filter(({ text }) => !known.has(text));
  const isPublished = publishedIn(content).some(({ limits }) => limits.publishedMaxCharge);
  if (written.length === 0 || !isPublished) return null;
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
