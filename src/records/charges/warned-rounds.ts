import { createStore } from 'zustand/vanilla';
import { isPersonalItemVisible } from '../../document/items/lifecycle';
import type { LocalData } from '../../document/local-data';
import { weighed } from '../../shared/units';
import { maximumNotice } from './charge-doubts';
import { knownCharge, type Recipe } from './known-charge';
import { withOtherMaximum } from './published/entered-maximum';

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

/** Of what nobody is warned any more once the maximum that was entered for these rounds is raised to this, or taken back. */
export function warnedOnlyByBook(
  rounds: Recipe,
  document: LocalData,
  { batches, runs }: WarnedRounds,
  raisedTo = 0,
): string[] {
  const publishedCharges = withOtherMaximum(rounds, document.publishedCharges, raisedTo);
  return [warnedLoads, batches, runs].flatMap((warnedIn) => {
    const left = warnedIn({ ...document, publishedCharges });
    return warnedIn(document).filter((line) => !left.includes(line));
  });
}
