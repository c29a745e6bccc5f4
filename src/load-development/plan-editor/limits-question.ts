import type { Question } from '../../core/asking';
import { isSamePowder, limitsText, powderText } from '../model/plans/published-limits';
import type { DevelopmentRevision } from '../model/records/plan-types';
import type { RevisionContent } from './editing-state';

/** Limits are published for one powder. Another one takes them over only when the owner says so. */
export function limitsQuestion(
  { fixedRecipe: before, safetyEnvelope: known }: DevelopmentRevision,
  { fixedRecipe, safetyEnvelope }: RevisionContent,
): Question | null {
  const maximum = safetyEnvelope.publishedMaxCharge?.canonicalDecimal;
  const isKept = maximum !== undefined && maximum === known.publishedMaxCharge?.canonicalDecimal;
  if (!isKept || !fixedRecipe.powderName.trim() || isSamePowder(before, fixedRecipe)) return null;
  const powder = powderText(fixedRecipe);
  const origin = before.powderName.trim() ? `for ${powderText(before)}` : 'before a powder was named';
  return {
    title: `Do the limits hold for ${powder}?`,
    message: `The limits ${limitsText(safetyEnvelope)} were entered ${origin}. Every powder has published limits of its own: look them up for ${powder}.`,
    confirm: 'THEY HOLD',
    cancel: 'CHANGE THEM',
    // Pressed out of habit, it would let charges of another powder through.
    isDestructive: true,
  };
}
