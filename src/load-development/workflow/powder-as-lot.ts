import { answerTo } from '../../records/called-right';
import { isSold } from '../../records/charges/names/made-powders';
import { otherPowderIn, partsOfName, powderKinship } from '../../records/charges/names/powder-names';
import { isKept } from '../../records/charges/notes/answered-notes';
import { namedDoubt } from '../../records/charges/words-doubts';
import { factOf } from '../../records/plausible/left-over';
import type { RoundCharge } from '../model/plans/round-charge';
import type { Asked } from './box-questions';
import { asOfRounds, knownBeside } from './kept-words';
import type { RevisionAtHand } from './limits';
import { profileOf } from './plan-words';
import { knownOfRounds, powdersOfPlans } from './published-by-plans';

// Whoever opens another tin at the bench writes what stands on it into the field for its lot. That may be the name of another powder, and
// the charge was planned for this one.

const wordsOf = (name: string): string[] => partsOfName(name).filter((part) => /^\p{L}+$/u.test(part));

/** "Kestrel 160" beside Kestrel 150: the maker's name stands before no lot of another one's number. */
const isOfOneMaker = (lot: string, powder: string): boolean =>
  wordsOf(powder).some((word) => wordsOf(lot).includes(word));

const namesOther = (lot: string, powder: string, { snapshot }: RevisionAtHand): boolean =>
  powder !== '' &&
  /\p{L}/u.test(lot) &&
  (((isSold(lot) || isOfOneMaker(lot, powder)) && powderKinship(lot, powder) === 'other') ||
    otherPowderIn(lot, [powder], [...powdersOfPlans(snapshot), ...(snapshot.powdersInUse ?? [])]) !==
      undefined);

/** Why the charge is too much for the powder that a lot is called by; empty where it is called by none, or that has no lower maximum. */
export function tooMuchForLot(lot: string, round: RoundCharge, place: RevisionAtHand): string {
  const own = profileOf(place);
  if (!own || !namesOther(lot.trim(), round.powder, place)) return '';
  const known = asOfRounds(knownOfRounds(own, place.snapshot, place.revision));
  const doubt = namedDoubt(lot, knownBeside(lot, [round], round.point.id, known, true));
  return doubt ? factOf(doubt) : '';
}

/** Asked before a box is confirmed that would bear the names of two powders: once, unless the other one has a lower maximum. */
export function lotAsked(lot: string, round: RoundCharge, place: RevisionAtHand): Asked | undefined {
  const [name, { powder }] = [lot.trim(), round];
  if (!namesOther(name, powder, place)) return undefined;
  const title = `Is “${name}” a lot of ${powder}?`;
  const tooMuch = tooMuchForLot(lot, round, place);
  if (!tooMuch && isKept(title, place.snapshot.answers, () => true)) return undefined;
  const question = {
    title,
    message:
      `${tooMuch}\n“${name}” reads like another powder. The plan gives these rounds ${powder}: if they hold ${name}, take them apart, or plan test points for that.`.trim(),
    confirm: `YES, A LOT OF ${powder.toUpperCase()}`,
    cancel: 'DON’T CONFIRM',
    isDestructive: true,
    isCancelFirst: true,
  };
  return { question, notes: [], answers: tooMuch ? [] : [answerTo(title, name)] };
}
