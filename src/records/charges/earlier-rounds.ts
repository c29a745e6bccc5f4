import type { LocalData, StoredRecord } from '../../document/local-data';
import { checksum } from '../../shared/checksum';
import { grouped } from '../../shared/grouped';
import { rememberedFor } from '../../shared/remembered';
import { membersOf, textOf } from '../../shared/stored-values';
import { bareName } from '../../shared/words';
import { toldByPlans } from './published/published-charges';

export type Earlier = Pick<LocalData, 'loads' | 'publishedCharges' | 'reloadBatches'>;

/** Whoever has said what is in a batch may have written that in place of the label, which its load had. */
const labelsOf = (batch: StoredRecord): string[] => {
  const { powder, loadSaid } = membersOf(batch);
  return [...new Set([powder, membersOf(loadSaid).powder].map(textOf))];
};

/** Loads, batches and plans alike: rounds of each may lie in a box. */
const recordsByPowder = rememberedFor(
  ['loads', 'publishedCharges', 'reloadBatches'],
  ({ loads, publishedCharges, reloadBatches }: Earlier) =>
    grouped(
      [
        ...loads.map(({ id, powder }) => ({ id, powder: textOf(powder) })),
        ...reloadBatches.flatMap((batch) => labelsOf(batch).map((powder) => ({ id: batch.id, powder }))),
        ...toldByPlans(publishedCharges).map(({ planId, powder }) => ({ id: planId, powder })),
      ],
      ({ powder }) => bareName(powder),
    ),
);

/**
 * What stands for all earlier records that call their powder so, but for the load or plan that new rounds are of: the next rounds make another one of
 * it. Empty where there are none.
 */
export function earlierRounds(powder: string, document: Earlier, ownId: string): string {
  const ids = (recordsByPowder(document).get(bareName(powder)) ?? []).map(({ id }) => id);
  const others = [...new Set(ids)].filter((id) => id !== ownId).sort();
  return powder === '' || others.length === 0 ? '' : checksum(others.join());
}
