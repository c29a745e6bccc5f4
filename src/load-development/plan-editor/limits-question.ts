import type { Question } from '../../core/asking';
import { powderKinship } from '../../records/charges/names/powder-names';
import { hotterPrimerText, mayBeHotter } from '../../records/charges/other-primer';
import { named } from '../model/plans/plan-powders';
import { isNamed, powderText } from '../model/plans/powder';
import { limitsText } from '../model/plans/published-limits';
import type { DevelopmentRevision } from '../model/records/plan-types';
import type { RevisionContent } from './editing-state';

/**
 * Limits are published for one powder, and for the primer that the book names. Another one takes them over only when the owner says so; those that were entered before any had a
 * name are of the first. `enteredFor` is the powder that stood there when the maximum was entered, if that was since the revision.
 */
export function limitsQuestion(
  {
    fixedRecipe: recipeBefore,
    safetyEnvelope: known,
  }: Pick<DevelopmentRevision, 'fixedRecipe' | 'safetyEnvelope'>,
  { fixedRecipe, safetyEnvelope }: RevisionContent,
  enteredFor = '',
): Question | null {
  const maximum = safetyEnvelope.publishedMaxCharge?.canonicalDecimal;
  if (maximum === undefined || !isNamed(fixedRecipe)) return null;
  const isKept = maximum === known.publishedMaxCharge?.canonicalDecimal;
  if (!isKept && !enteredFor) return null;
  const before = isKept ? recipeBefore : named(enteredFor);
  const powder = powderText(fixedRecipe);
  const asked = (part: string, message: string): Question => ({
    title: `Do the limits hold for ${part}?`,
    message,
    confirm: 'THEY HOLD',
    cancel: 'CHANGE THEM',
    // Pressed out of habit, it would let charges of another powder through.
    isDestructive: true,
    isCancelFirst: true,
  });
  if (isNamed(before) && powderKinship(powderText(before), powder) !== 'same') {
    return asked(
      powder,
      `The limits ${limitsText(safetyEnvelope)} were entered for ${powderText(before)}. Every powder has published limits of its own: look them up for ${powder}.`,
    );
  }
  const [primer, primerBefore] = [fixedRecipe.primer, recipeBefore.primer];
  return isKept && mayBeHotter(primer, primerBefore)
    ? asked(
        primer.trim(),
        `${hotterPrimerText(primer, primerBefore)} Compare ${limitsText(safetyEnvelope)} with yours.`,
      )
    : null;
}
