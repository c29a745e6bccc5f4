import { isSameContent } from '../../../shared/same-content';
import { membersOf } from '../../../shared/stored-values';
import type { AcceptedLoad } from '../records/outcome-types';
import { wordsOf } from './members';

// Two phones can accept the load of one decision before they have met. It is one load, however its owner put it on each.

/** A component or measure of a recipe as it counts at the bench. */
function asLoaded(member: unknown): unknown {
  const { label, enteredText, ...exact } = membersOf(member);
  if (typeof label === 'string') return wordsOf(label);
  return enteredText === undefined ? member : exact;
}

function partsOf(recipe: unknown): object {
  const { notes, ...parts } = membersOf(recipe);
  return Object.fromEntries(Object.entries(parts).map(([name, part]) => [name, asLoaded(part)]));
}

/** Also for a recipe out of the cabinet, which can be of any form. */
export const isSameRecipe = (one: unknown, other: unknown): boolean =>
  isSameContent(partsOf(one), partsOf(other));

function lineageOf({ name, recipe, provenance, createdAt, contentFingerprint, ...ids }: AcceptedLoad) {
  const { userInterpretation, comments, acceptedAt, ...lineage } = provenance;
  return { ...ids, ...lineage };
}

export const isSameLoad = (one: AcceptedLoad, other: AcceptedLoad): boolean =>
  isSameRecipe(one.recipe, other.recipe) && isSameContent(lineageOf(one), lineageOf(other));
