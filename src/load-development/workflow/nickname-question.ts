import { isPublishedFor } from '../../records/charges/counting-maxima';
import { isAboveMaximum, powderInPlan, saidWords } from '../../records/charges/known-charge';
import { isSold } from '../../records/charges/made-powders';
import { powderQuestion, saidOfNames } from '../../records/charges/powder-question';
import type { PublishedCharge } from '../../records/charges/published-charges';
import { whichPowder } from '../../records/charges/which-powder';
import { named, type PowderPlan, publishedIn } from '../model/plans/plan-powders';
import { isOnePowder } from '../model/plans/powder';
import type { DevelopmentRevision } from '../model/records/plan-types';
import { type Maximum, maximaIn, type PlanAtHand, profileOf } from './plan-words';
import { isForBulletOf, publishedBy } from './published-by-plans';

/** A dialog has three buttons, and one of them says that it is another powder. */
const MOST_ASKED = 2;

/**
 * Whoever calls their tin of Varget "green pot" finds no maximum for that in any book: one that they enter may be another powder's. Asks what
 * the cabinet asks of a load, as long as a plan's maximum is above that of a powder which the name may mean.
 */
export function nicknameQuestion(
  { plan, snapshot }: PlanAtHand,
  content: PowderPlan & Pick<DevelopmentRevision, 'title'>,
  publishedCharges: readonly PublishedCharge[],
): (ReturnType<typeof powderQuestion> & Pick<Maximum, 'maximum'>) | undefined {
  const profile = profileOf({ plan, snapshot });
  if (!profile) return undefined;
  // Whoever compares two powders has both before them.
  const isCompared = ({ powder }: PublishedCharge) =>
    publishedIn(content).some((own) => isOnePowder(own.powder, named(powder), snapshot.powders));
  const others = publishedCharges.filter(
    (said) =>
      isPublishedFor(profile.rifle.id, profile.rifle.calibre ?? '')(said) &&
      isForBulletOf(said, profile) &&
      !isCompared(said),
  );
  for (const entered of maximaIn(content)) {
    const { powder, mostGrains } = publishedBy({ ...entered, plan, profile, title: content.title }, snapshot);
    const kinOf = whichPowder(powder);
    const lower = others
      .filter(
        (said) =>
          !isSold(powder) &&
          isAboveMaximum(mostGrains, said.mostGrains) &&
          kinOf({ ...said, saidOfNames: saidOfNames(said, snapshot.answers ?? []) }) === 'unheard',
      )
      .sort((a, b) => a.mostGrains - b.mostGrains);
    const [lowest] = lower;
    if (!lowest) continue;
    // Several plans may give a maximum for one of them.
    const powders = [...new Set(lower.map(powderInPlan))].slice(0, MOST_ASKED);
    const asked = powderQuestion(powder, powders);
    return { ...asked, message: `${saidWords(lowest)} ${asked.message}`, maximum: entered.maximum };
  }
  return undefined;
}
