import { isAboveMaximum, powderInPlan, saidWords } from '../../records/charges/known-charge';
import { isSold } from '../../records/charges/names/made-powders';
import { withoutQuotes } from '../../records/charges/names/powder-names';
import { powderQuestion, saidOfNames } from '../../records/charges/names/powder-question';
import { whichPowder } from '../../records/charges/names/which-powder';
import { isPublishedFor } from '../../records/charges/published/counting-maxima';
import type { PublishedCharge } from '../../records/charges/published/published-charges';
import { listed } from '../../shared/words';
import type { KeptAnswer } from '../../ui/form/fields';
import { named, type PowderPlan, publishedIn } from '../model/plans/plan-powders';
import { isOnePowder } from '../model/plans/powder';
import type { DevelopmentRevision } from '../model/records/plan-types';
import { type Maximum, maximaIn, type PlanAtHand, profileOf } from './plan-words';
import { isForBulletOf, publishedBy } from './published-by-plans';

/** A dialog has three buttons, and one of them says that it is another powder. */
const MOST_ASKED = 2;

interface NicknameQuestion extends Pick<Maximum, 'maximum'> {
  message: string;
  /** One that keeps nothing leads back to the plan, where the powder gets its name. */
  answers: readonly KeptAnswer[];
}

/**
 * Whoever calls their tin of Varget "green pot" finds no maximum for that in any book: one that they enter may be another powder's. Asks what
 * the cabinet asks of a load, as long as a plan's maximum is above that of a powder which the name may mean; once of all such names.
 */
export function nicknameQuestion(
  { plan, snapshot }: PlanAtHand,
  content: PowderPlan & Pick<DevelopmentRevision, 'title'>,
  publishedCharges: readonly PublishedCharge[],
): NicknameQuestion | undefined {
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
  const open = maximaIn(content).flatMap((entered) => {
    const { powder, mostGrains } = publishedBy({ ...entered, plan, profile, title: content.title }, snapshot);
    if (isSold(powder)) return [];
    const kinOf = whichPowder(powder);
    const lower = others
      .filter(
        (said) =>
          isAboveMaximum(mostGrains, said.mostGrains) &&
          kinOf({ ...said, saidOfNames: saidOfNames(said, snapshot.answers ?? []) }) === 'unheard',
      )
      .sort((a, b) => a.mostGrains - b.mostGrains);
    const [lowest] = lower;
    // Several plans may give a maximum for one of them.
    const powders = [...new Set(lower.map(powderInPlan))];
    return lowest ? { powder, powders, lowest, maximum: entered.maximum } : [];
  });
  const [first, ...more] = open;
  if (!first) return undefined;
  const { maximum } = first;
  const questions = open.map(({ powder, powders }) => powderQuestion(powder, powders));
  if (more.length === 0 && first.powders.length <= MOST_ASKED) {
    const { message, answers } = questions[0]!;
    return { message: `${saidWords(first.lowest)} ${message}`, answers, maximum };
  }
  const told = open.map(({ powder, powders }) => `“${withoutQuotes(powder)}”: ${listed(powders)}`);
  return {
    message: `Less is published for these powders than this plan gives for names that no maker uses:\n${told.join('\n')}\nIs each of your names for another powder?`,
    answers: [
      { label: 'NO, I’LL WRITE ITS NAME', keeps: [] },
      { label: 'YES, ALL ARE OTHERS', keeps: questions.flatMap(({ answers }) => answers.at(-1)!.keeps) },
    ],
    maximum,
  };
}
