import type { PublishedCharge, ToldMaximum } from '../../records/charges/published/published-charges';
import { isNamed } from '../model/plans/powder';
import { grainsOf } from '../model/values/quantity';
import { type LastWord, lastWords, type Plans, revisionsOf } from './plan-words';
import { isOneFor } from './powder-kin';
import { mayBeForRoundsOf } from './rounds-of-plans';
import { everOverruled, heardFor, heldTo, isOverruled, publishedBy } from './said-maxima';

// What plans say of published maxima, for all that is held to it outside of them. What holds for their own rounds, published-for-plans.ts tells.

/** What another phone's version of a plan says ends once the plan's owner has compared it with the one that counts. */
const isSettled = (word: LastWord, snapshot: Plans): boolean =>
  word.isAside === true &&
  lastWords(snapshot).some(
    (own) =>
      !own.isAside &&
      own.plan.id === word.plan.id &&
      isOneFor(snapshot)(own.powder, word.powder) &&
      isOverruled({ plan: word.plan, snapshot }, word, grainsOf(own.maximum), own.powder),
  );

const standingWords = (snapshot: Plans): LastWord[] =>
  lastWords(snapshot).filter((word) => !isSettled(word, snapshot));

/** What each plan says by now of its powders' maxima, or said last, and which others its owner has compared with that. */
export const publishedChargesIn = (snapshot: Plans): PublishedCharge[] =>
  standingWords(snapshot)
    .filter((word) => !isNamedSince(word, snapshot))
    .map((word) => {
      const overrules = overruledByWord(word, snapshot);
      return {
        ...publishedBy(word, snapshot),
        ...(overrules.length > 0 && { overrules }),
      };
    });

function overruledByWord({ plan, powder, maximum, profile, isAside }: LastWord, snapshot: Plans): string[] {
  if (isAside || everOverruled(snapshot.revisions).size === 0) return [];
  const most = grainsOf(maximum);
  return heldTo(heardFor(snapshot)(profile.rifle.id))
    .filter(
      (each) =>
        each.said.planId !== plan.id &&
        grainsOf(each.maximum) < most &&
        isOneFor(snapshot)(powder, each.powder) &&
        mayBeForRoundsOf(each.said, profile, snapshot) &&
        isOverruled({ plan, snapshot }, each, most, powder),
    )
    .map(({ id }) => id);
}

/** What was entered before a plan named its powder was said of the one that it has now. */
function isNamedSince({ plan, powder, isAside }: LastWord, { revisions }: Plans): boolean {
  const [current] = revisionsOf(revisions)(plan);
  return !isAside && !isNamed(powder) && current !== undefined && isNamed(current.fixedRecipe);
}

/** What is saved of that, for the other phones. */
export function maximaToTell({ begun: _, ...saved }: Plans): ToldMaximum[] {
  const revisions = new Map(saved.revisions.map((revision) => [revision.id, revision]));
  return standingWords(saved).flatMap((word) => {
    const revision = revisions.get(word.revisionId);
    const { id, revisionId } = word;
    return revision ? { ...publishedBy(word, saved), id, revisionId, updatedAt: revision.createdAt } : [];
  });
}
