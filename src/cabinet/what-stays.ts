import type { PersonalItemRef } from '../document/items/kinds';
import type { LocalData } from '../document/local-data';
import { listed } from '../shared/words';
import { dependenciesFor } from './dependencies';
import { namedElsewhere } from './named-elsewhere';

/** The kinds whose values a load may have taken over. */
const GIVING = ['chronographSession', 'load'];

/** What still counts without these records: whoever puts one away because it was wrong has to know. */
export function whatStays(document: LocalData, targets: readonly PersonalItemRef[]): string[] {
  const named = new Set(targets.flatMap((target) => namedElsewhere(document, target)));
  const kept = [...named].flatMap(({ what, without }) => (without ? [] : what));
  const loads = targets
    .filter(({ kind }) => GIVING.includes(kind))
    .flatMap((target) =>
      dependenciesFor(document, target).flatMap(({ item, label }) => (item.kind === 'load' ? label : [])),
    );
  return [
    ...[...named].flatMap(({ without }) => without ?? []),
    ...(loads.length > 0 ? [`What was applied of it stays in ${listed([...new Set(loads)])}.`] : []),
    ...(kept.length > 0 ? [`Kept all the same: ${listed(kept)}.`] : []),
  ];
}
