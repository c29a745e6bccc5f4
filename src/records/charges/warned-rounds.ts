import { createStore } from 'zustand/vanilla';
import type { DocumentChange } from '../../document/document-store';
import { isPersonalItemVisible } from '../../document/items/lifecycle';
import type { LocalData } from '../../document/local-data';
import { weighed } from '../../shared/units';
import { maximumNotice } from './charge-doubts';
import { knownCharge } from './known-charge';
import { publishedIn } from './published/published-charges';

/** A line for each record that holds more than a maximum. */
export type WarnedIn = (document: LocalData) => readonly string[];

/** Of the subjects that hold rounds, beside the loads. */
export type WarnedRounds = Record<'batches' | 'runs', WarnedIn>;

/** A maximum belongs to rounds of several subjects: each tells here which of its own are warned of. */
export const createWarnedRounds = () =>
  createStore<WarnedRounds>(() => ({ batches: () => [], runs: () => [] }));

const warnedLoads: WarnedIn = ({ loads, publishedCharges }) =>
  loads
    .filter(
      (load) =>
        isPersonalItemVisible(load) &&
        maximumNotice(load.powderChargeGrains, knownCharge(load, publishedCharges)) !== '',
    )
    .map(({ name, powderChargeGrains: grains }) => `The load “${name}”: ${weighed(grains)}`);

/** Of what nobody is warned any more once this has changed what is published. */
export function unwarnedBy(
  change: DocumentChange,
  document: LocalData,
  { batches, runs }: WarnedRounds,
): string[] {
  const changed = change(document);
  const after = { ...changed, publishedCharges: publishedIn(changed.publishedCharges, changed) };
  return [warnedLoads, batches, runs].flatMap((warnedIn) => {
    const left = warnedIn(after);
    return warnedIn(document).filter((line) => !left.includes(line));
  });
}
