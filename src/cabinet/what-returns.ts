import { withResultAfterAll } from '../calibration/shots/entry/after-all';
import { isCountedTwice } from '../chronograph/same-rounds';
import type { EvidenceSession } from '../chronograph/session/evidence-session';
import { setupText } from '../chronograph/session/session-setup';
import { findItem } from '../document/items/items';
import { type PersonalItemRef, personalItemLabel } from '../document/items/kinds';
import { isPersonalItemVisible } from '../document/items/lifecycle';
import type { LocalData } from '../document/local-data';
import { membersOf } from '../shared/stored-values';
import type { LifecyclePlan } from './lifecycle-plans';

type Returning = Pick<LifecyclePlan, 'target' | 'nextState'>;

/** What counts again, or twice, once these are restored: in Trash, nothing tells it from the others. */
export function whatReturns(document: LocalData, plans: readonly Returning[]): string[] {
  const returning = plans.flatMap(({ target, nextState }) => (nextState === 'active' ? target : []));
  return [...mistakesAmong(document, returning), ...roundsTwice(document, returning)];
}

const quoted = (document: LocalData, target: PersonalItemRef): string =>
  `“${personalItemLabel(target.kind, membersOf(findItem(document, target)), document)}”`;

/** Results that somebody has called a mistake. */
const mistakesAmong = (document: LocalData, targets: readonly PersonalItemRef[]): string[] =>
  targets
    .filter(({ kind, id }) => kind === 'dopeRecord' && withResultAfterAll(document, id) !== document)
    .map(
      (target) =>
        `The shot of ${quoted(document, target)} was recorded by mistake, so its result doesn’t count. Once it is restored, that changes your clicks again. If you have recorded the same shots once more, they count twice then.`,
    );

/** Sessions whose rounds stand elsewhere by now, as after they were moved to the load that had fired them. */
function roundsTwice(document: LocalData, targets: readonly PersonalItemRef[]): string[] {
  const sessions = document.chronographSessions as EvidenceSession[];
  const returning = targets.filter(({ kind }) => kind === 'chronographSession');
  const there = sessions.filter(isPersonalItemVisible);
  return returning.flatMap((target) => {
    const session = sessions.find(({ id }) => id === target.id)!;
    const twin = there.find((other) => other !== session && isCountedTwice(other, session));
    there.push(session);
    return twin
      ? `${quoted(document, target)} has rounds that are in your record already: ${setupText(twin, document)}. Once it is restored, they stand there twice.`
      : [];
  });
}
