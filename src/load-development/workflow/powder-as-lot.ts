import { answerTo } from '../../records/called-right';
import { isCalledLikeOther } from '../../records/charges/names/lot-of-other';
import { powderKinship } from '../../records/charges/names/powder-names';
import type { OpenNote } from '../../records/charges/open-notes';
import { namedDoubt } from '../../records/charges/words';
import { factOf } from '../../records/plausible/left-over';
import { remembered, rememberedText } from '../../shared/remembered';
import { testedLots } from '../model/accepted-load/tested-recipe';
import { isSameLot } from '../model/analysis/one-lot';
import { powderText } from '../model/plans/powder';
import type { RoundCharge } from '../model/plans/round-charge';
import type { Asked } from './box-questions';
import { knownBeside } from './kept-words';
import { type Plans, profileOf, type RevisionAtHand } from './plan-words';
import { knownOfRounds, powdersOfPlans } from './published-for-plans';

// A box whose powder lot is another powder's, by its name or by the plans: its charge was planned for this one.

/**
 * By which powder's name a lot is called beside another one: “Brimley 7”, or “88” with the name of the powder that has this lot in a plan, where
 * that is only another one. Each round of years is asked for it.
 */
const lotsOfOthers = remembered((snapshot: Plans) => {
  const powders = [...powdersOfPlans(snapshot), ...(snapshot.powdersInUse ?? [])];
  return rememberedText((lot) => {
    const name = lot.trim();
    const owners = snapshot.revisions
      .filter(({ fixedRecipe }) => name && isSameLot(fixedRecipe.powderLot, name))
      .map(({ fixedRecipe }) => powderText(fixedRecipe));
    return rememberedText((powder) => {
      const [other] = owners;
      const isOthers = other && owners.every((owner) => powderKinship(owner, powder) === 'other');
      const named = isOthers ? { name: `${other} ${name}`, other } : { name, other: name };
      return isCalledLikeOther(named.name, powder, powders) ? named : undefined;
    });
  });
});

/** The same of the lot in a round, and what there is to ask where the charge is too much for that powder. */
function lotOfOther(lot: string, round: RoundCharge, place: RevisionAtHand) {
  const { snapshot, revision } = place;
  const named = lotsOfOthers(snapshot)(lot)(round.powder);
  const own = named && profileOf(place);
  const known = own && knownOfRounds(own, snapshot, revision);
  const doubt = known && namedDoubt(named.name, knownBeside(named.name, [round], round.point.id, known));
  return named && { ...named, doubt };
}

/** Of the plan's own powder, where nobody has named another one at the box. */
const plannedLot = ({ powder }: RoundCharge, { revision }: RevisionAtHand): string =>
  testedLots(revision, { ...revision.fixedRecipe, powder }).powderLotId;

const isAnswered = ({ snapshot }: RevisionAtHand, message: string, name: string): boolean =>
  snapshot.answers?.includes(answerTo(message, name)) === true;

/** Whether the plan's own lot reads like another powder than its own: hardly any does, and each run of years is asked. */
export const isPlannedLotOfOther = ({ revision, snapshot }: Omit<RevisionAtHand, 'plan'>): boolean =>
  lotsOfOthers(snapshot)(revision.fixedRecipe.powderLot)(powderText(revision.fixedRecipe)) !== undefined;

/** As a note on these rounds, which may hold that powder: until their owner has answered, nobody is to fire them. */
export function openLot(
  saidAtBox: string | undefined,
  round: RoundCharge,
  place: RevisionAtHand,
): OpenNote | undefined {
  const lot = saidAtBox || plannedLot(round, place);
  const { name, other: heldPowder, doubt } = (lot && lotOfOther(lot, round, place)) || {};
  if (!name || !doubt || isAnswered(place, doubt.message, name)) return undefined;
  return { words: name, message: doubt.message, kept: doubt.kept, held: { heldPowder }, isLot: true };
}

/** Asked before a box is confirmed that would bear the names of two powders: once, and again where the other one has a lower maximum. */
export function lotAsked(lot: string, round: RoundCharge, place: RevisionAtHand): Asked | undefined {
  const { powder } = round;
  const found = lotOfOther(lot || plannedLot(round, place), round, place);
  // What the plan calls its lot was asked there.
  if (!found || (!lot && !found.doubt)) return undefined;
  const { name, other: heldPowder, doubt } = found;
  const title = `Is “${name}” a lot of ${powder}?`;
  const asked = doubt?.message ?? title;
  if (isAnswered(place, asked, name)) return undefined;
  const question = {
    title,
    message:
      `${doubt ? factOf(doubt) : ''}\n“${name}” reads like another powder. The plan gives these rounds ${powder}.`.trim(),
    confirm: `YES, A LOT OF ${powder.toUpperCase()}`,
    cancel: 'DON’T CONFIRM',
    isDestructive: true,
    isCancelFirst: true,
  };
  return {
    question,
    answers: [answerTo(asked, name)],
    instead: { pointIds: [round.point.id], held: { heldPowder } },
  };
}
