import { findItem } from '../document/items/items';
import type { PersonalItemRef } from '../document/items/kinds';
import type { LocalData } from '../document/local-data';
import { dependenciesFor, isInDevelopment } from '../records/dependencies';
import { listed } from '../shared/words';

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
