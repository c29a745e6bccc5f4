import { answerTo } from '../../records/called-right';
import { isCalledLikeOther } from '../../records/charges/names/lot-of-other';
import { powderKinship } from '../../records/charges/names/powder-names';
import { namedDoubt } from '../../records/charges/words';
import { factOf } from '../../records/plausible/left-over';
import { isSameLot } from '../model/analysis/one-lot';
import { powderText } from '../model/plans/powder';
import type { RoundCharge } from '../model/plans/round-charge';
import type { Asked } from './box-questions';
import { knownBeside } from './kept-words';
import { profileOf, type RevisionAtHand } from './plan-words';
import { knownOfRounds, powdersOfPlans } from './published-for-plans';

// A box whose powder lot is another powder's, by its name or by the plans: its charge was planned for this one.

/** “88”, as it stands on the tin, with the name of the powder that has this lot in a plan, where that is only another one. */
function namedLot(lot: string, powder: string, { snapshot }: RevisionAtHand) {
  const name = lot.trim();
  const owners = snapshot.revisions
    .filter(({ fixedRecipe }) => name && isSameLot(fixedRecipe.powderLot, name))
    .map(({ fixedRecipe }) => powderText(fixedRecipe));
  const [other] = owners;
  return other && owners.every((owner) => powderKinship(owner, powder) === 'other')
    ? { name: `${other} ${name}`, other }
    : { name, other: name };
}

/** A lot by the name of another powder, and why the charge is too much for that; empty where it has no lower maximum. */
function lotOfOther(lot: string, round: RoundCharge, place: RevisionAtHand) {
  const { snapshot, revision } = place;
  const { name, other } = namedLot(lot, round.powder, place);
  const powders = [...powdersOfPlans(snapshot), ...(snapshot.powdersInUse ?? [])];
  if (!isCalledLikeOther(name, round.powder, powders)) return undefined;
  const own = profileOf(place);
  const known = own && knownOfRounds(own, snapshot, revision);
  const doubt = known && namedDoubt(name, knownBeside(name, [round], round.point.id, known));
  return { name, other, tooMuch: doubt ? factOf(doubt) : '' };
}

/** Why the charge is too much for the powder that a lot is called by; empty where it is called by none, or that has no lower maximum. */
export const tooMuchForLot = (...given: Parameters<typeof lotOfOther>): string =>
  lotOfOther(...given)?.tooMuch ?? '';

/** Asked before a box is confirmed that would bear the names of two powders: once, unless the other one has a lower maximum. */
export function lotAsked(lot: string, round: RoundCharge, place: RevisionAtHand): Asked | undefined {
  const { powder } = round;
  const found = lotOfOther(lot, round, place);
  if (!found) return undefined;
  const { name, other: heldPowder, tooMuch } = found;
  const title = `Is “${name}” a lot of ${powder}?`;
  if (!tooMuch && place.snapshot.answers?.includes(answerTo(title, name))) return undefined;
  const question = {
    title,
    message: `${tooMuch}\n“${name}” reads like another powder. The plan gives these rounds ${powder}.`.trim(),
    confirm: `YES, A LOT OF ${powder.toUpperCase()}`,
    cancel: 'DON’T CONFIRM',
    isDestructive: true,
    isCancelFirst: true,
  };
  return {
    question,
    answers: tooMuch ? [] : [answerTo(title, name)],
    instead: { pointIds: [round.point.id], held: { heldPowder } },
  };
}
