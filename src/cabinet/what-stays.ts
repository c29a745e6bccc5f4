import { withResultAfterAll } from '../calibration/shots/entry/after-all';
import { findItem } from '../document/items/items';
import { type PersonalItemRef, personalItemLabel } from '../document/items/kinds';
import type { LocalData } from '../document/local-data';
import { dependenciesFor, isInDevelopment } from '../records/dependencies';
import { membersOf } from '../shared/stored-values';
import { listed } from '../shared/words';
import type { LifecyclePlan } from './lifecycle-plans';

const IN_RUNS =
  'Velocities that were added to a run in LOAD DEVELOPMENT stay there, and count until you take them back out of the run.';

/** What still counts without the sessions that measured it: whoever puts one away because it was wrong has to know. */
export function whatStays(document: LocalData, targets: readonly PersonalItemRef[]): string[] {
  const sessions = targets.filter(({ kind }) => kind === 'chronographSession');
  const loads = sessions.flatMap((session) =>
    dependenciesFor(document, session).flatMap(({ item, label }) => (item.kind === 'load' ? label : [])),
  );
  return [
    ...(sessions.some((session) => isInDevelopment(findItem(document, session)!)) ? [IN_RUNS] : []),
    ...(loads.length > 0 ? [`What was applied of it stays in ${listed([...new Set(loads)])}.`] : []),
  ];
}

/** What counts again once these are restored, though somebody has called it a mistake: in Trash, nothing tells it from the others. */
export function whatReturns(
  document: LocalData,
  plans: readonly Pick<LifecyclePlan, 'target' | 'nextState'>[],
): string[] {
  return plans.flatMap(({ target: { kind, id }, nextState }) => {
    const isMistake =
      kind === 'dopeRecord' && nextState === 'active' && withResultAfterAll(document, id) !== document;
    const label = isMistake && personalItemLabel(kind, membersOf(findItem(document, { kind, id })), document);
    return label
      ? `The shot of “${label}” was recorded by mistake, so its result doesn’t count. Once it is restored, that changes your clicks again. If you have recorded the same shots once more, they count twice then.`
      : [];
  });
}
