import type { PublishedCharge } from '../../records/charges/published/published-charges';
import { publishedInRifle } from '../../records/charges/published/rifle-maxima';
import { statementOf } from '../../records/charges/published/statement-of';
import { remembered, rememberedText } from '../../shared/remembered';
import { listOf, textOf } from '../../shared/stored-values';
import { named } from '../model/plans/plan-powders';
import { isNamed, isOnePowder, type Powder, powderText } from '../model/plans/powder';
import { chargeOfGrains, grainsOf } from '../model/values/quantity';
import {
  type LastWord,
  lastWords,
  type Maximum,
  maximaIn,
  ownLineOf,
  type PlanAtHand,
  type Plans,
} from './plan-words';
import { isOneFor } from './powder-kin';
import { roundsOf } from './rounds-of-plans';

// What was said of published maxima, by the plans here and elsewhere, and which of it their owner has compared with a higher one.

/** A maximum that plans are held to. */
export interface Held extends Maximum {
  /** By which the owner's answer knows it. */
  id: string;
  said: PublishedCharge;
  isAside?: boolean;
}

const heardWord = (said: PublishedCharge): Held => ({
  id: statementOf(said),
  isAside: said.revisionId !== undefined,
  powder: named(said.powder),
  maximum: chargeOfGrains(said.mostGrains),
  said,
});

/** What a plan says of one powder, as the cabinet is told. */
export function publishedBy(
  word: Pick<LastWord, 'plan' | 'title' | 'profile' | 'isUnsaved' | keyof Maximum> &
    Partial<Pick<LastWord, 'id'>>,
  snapshot: Plans,
): PublishedCharge {
  const { id, plan, title, powder, maximum, profile, isUnsaved } = word;
  // Its cartridge, powder or bullet may have got another name since: it was looked up for what they were called then.
  const looked = plan.lookedUp?.find(
    (each) =>
      each.mostGrains >= grainsOf(maximum) && isOnePowder(named(each.powder), powder, snapshot.powders),
  );
  const rifle = looked ? { ...profile.rifle, calibre: looked.cartridge } : profile.rifle;
  const { projectile } = snapshot.profiles.find((stored) => stored.id === profile.id) ?? profile;
  return {
    ...(id && { id }),
    planId: plan.id,
    plan: title,
    ...roundsOf({ ...profile, rifle, projectile }, snapshot),
    ...(looked && { bullet: looked.bullet, bulletWeightGrains: looked.bulletWeightGrains }),
    powder: looked?.powder ?? powderText(powder),
    mostGrains: grainsOf(maximum),
    ...(isUnsaved && { isUnsaved }),
  };
}

/** All that this phone's plans say, and what is heard of others. */
export const heldTo = remembered((snapshot: Plans): Held[] => [
  ...lastWords(snapshot).map((word) => ({ ...word, said: publishedBy(word, snapshot) })),
  ...(snapshot.elsewhere ?? []).map(heardWord),
]);

const NOTHING_HEARD: readonly PublishedCharge[] = [];

/** Plans with what is heard elsewhere as their rifle is held to it: a book may give that more than others. */
export const heardFor = remembered((snapshot: Plans) =>
  rememberedText((rifleId): Plans => {
    const { elsewhere = NOTHING_HEARD } = snapshot;
    const ofRifle = publishedInRifle(elsewhere, rifleId);
    return ofRifle === elsewhere ? snapshot : { ...snapshot, elsewhere: ofRifle };
  }),
);

export const everOverruled = remembered(
  (revisions: Plans['revisions']) =>
    new Set(revisions.flatMap(({ overrules }) => listOf(overrules).map(textOf))),
);

/**
 * Whether the owner has compared a plan's maximum, `most`, with another one's word. That was said of these two numbers: once either of them
 * has changed, it is to be said anew. Said of a powder without a name, it says nothing of `own` that has one.
 */
export function isOverruled(
  { plan, snapshot }: PlanAtHand,
  { id, powder }: Pick<Held, 'id' | 'powder'>,
  most: number,
  own: Powder,
): boolean {
  if (!everOverruled(snapshot.revisions).has(id)) return false;
  for (const revision of ownLineOf(plan, snapshot.revisions)) {
    const compared = maximaIn(revision).filter((each) => isOneFor(snapshot)(each.powder, powder));
    if (compared.length === 0) continue;
    const same = compared.filter(({ maximum }) => grainsOf(maximum) === most);
    if (same.length === 0) return false;
    const isMeant = same.some((each) => isNamed(each.powder) || !isNamed(own));
    if (isMeant && listOf(revision.overrules).map(textOf).includes(id)) return true;
  }
  return false;
}
