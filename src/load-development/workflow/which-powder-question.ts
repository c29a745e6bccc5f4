import { isAboveMaximum } from '../../records/charges/known-charge';
import { powderByNow, saidWords } from '../../records/charges/maximum-in-words';
import { isSold } from '../../records/charges/names/made-powders';
import { distinctPowders, powderQuestion } from '../../records/charges/names/powder-question';
import { namesNothing, whichPowder } from '../../records/charges/names/which-powder';
import { withoutQuotes } from '../../records/charges/names/words-of-name';
import { isPublishedFor } from '../../records/charges/published/counting-maxima';
import { otherLinesOfBook } from '../../records/charges/published/other-lines';
import type { PublishedCharge } from '../../records/charges/published/published-charges';
import { publishedInRifle } from '../../records/charges/published/rifle-maxima';
import { listed } from '../../shared/words';
import type { KeptAnswer } from '../../ui/form/fields';
import { named, type PowderPlan } from '../model/plans/plan-powders';
import type { DevelopmentRevision } from '../model/records/plan-types';
import { type Maximum, maximaIn, type PlanAtHand, profileOf } from './plan-words';
import { kinFor } from './powder-kin';
import { isForBulletOf } from './rounds-of-plans';
import { publishedBy } from './said-maxima';

/** A dialog has three buttons, and one of them says that it is another powder. */
const MOST_ASKED = 2;

export interface WhichPowderQuestion extends Pick<Maximum, 'maximum'> {
  message: string;
  /** One that keeps nothing leads back to the plan, where the powder gets its name. */
  answers: readonly KeptAnswer[];
}

export const WRITES_NAME: KeptAnswer = { label: 'NO, I’LL WRITE ITS NAME', keeps: [] };

/**
 * Whoever writes “H435O” for H4350, or calls their tin of Varget "green pot", finds no maximum for that in any book: one that they enter may
 * be another powder's. Asks what the cabinet asks of a load, as long as a plan's maximum is above that of a powder which the name may mean;
 * once of all such names.
 */
export function whichPowderQuestion(
  { plan, snapshot }: PlanAtHand,
  content: PowderPlan & Pick<DevelopmentRevision, 'title'>,
  publishedCharges: readonly PublishedCharge[],
): WhichPowderQuestion | undefined {
  const profile = profileOf({ plan, snapshot });
  if (!profile) return undefined;
  const { title } = content;
  const entered = maximaIn(content).map((each) => ({
    ...publishedBy({ ...each, plan, profile, title }, snapshot),
    maximum: each.maximum,
  }));
  const kinOf = (one: string, other: string) => kinFor(snapshot)(named(one), named(other));
  const isPlanned = (powder: string) => entered.some((own) => kinOf(own.powder, powder) === 'same');
  const others = publishedInRifle(publishedCharges, profile.rifle.id).filter(
    (said) =>
      said.planId !== plan.id &&
      isPublishedFor(profile.rifle.id, profile.rifle.calibre ?? '')(said) &&
      isForBulletOf(said, profile),
  );
  const known = [...entered, ...others].filter(({ powder }) => powder !== '');

  /** What a name may mean. One that looks like a powder's is no nickname for anything else. */
  function perhapsMeant(name: string): PublishedCharge[] {
    if (namesNothing(name)) return [];
    const ofKin = (kin: string) => known.filter(({ powder }) => kinOf(name, powder) === kin);
    const alike = ofKin('alike');
    const isPowders = isSold(name) || [...alike, ...ofKin('apart')].some(({ powder }) => isSold(powder));
    const isOther = otherLinesOfBook(publishedCharges, whichPowder(name));
    // Whoever compares two powders has both before them.
    const isOpen = (said: PublishedCharge) => !isPlanned(said.powder) && !isOther(said);
    return isPowders ? alike : [...alike, ...ofKin('unheard').filter(isOpen)];
  }

  const open = entered.flatMap(({ powder, mostGrains, maximum }) => {
    const lower = perhapsMeant(powder)
      .filter((said) => isAboveMaximum(mostGrains, said.mostGrains))
      .sort((a, b) => a.mostGrains - b.mostGrains);
    const [lowest] = lower;
    // Several plans may give a maximum for one of them.
    const powders = lower.map(powderByNow);
    return lowest ? { powder, powders, lowest, maximum } : [];
  });
  const [first, ...more] = open;
  if (!first) return undefined;
  const { maximum } = first;
  const questions = open.map(({ powder, powders }) => powderQuestion(powder, powders));
  if (more.length === 0 && distinctPowders(first.powders).length <= MOST_ASKED) {
    const { message, answers } = questions[0]!;
    // One powder has one maximum in a plan, as soon as it has one name there.
    const isTwice = first.powders.some((known) => isPlanned(known.powder));
    return {
      message: `${saidWords(first.lowest)} ${message}`,
      answers: isTwice ? [WRITES_NAME, answers.at(-1)!] : answers,
      maximum,
    };
  }
  const told = open.map(
    ({ powder, powders }) => `“${withoutQuotes(powder)}”: ${listed(distinctPowders(powders))}`,
  );
  return {
    message: `Less than in this plan is published for powders that your names may mean:\n${told.join('\n')}\nIs each of your names for another powder?`,
    answers: [
      WRITES_NAME,
      { label: 'YES, ALL ARE OTHERS', keeps: questions.flatMap(({ answers }) => answers.at(-1)!.keeps) },
    ],
    maximum,
  };
}
