import { indexedEntities } from '../document/items/indexed-items';
import type { SettleChoices } from '../document/join/join-fields';
import { joinLists } from '../document/join/join-lists';
import { copyOf, keepBoth, type Preferred } from '../document/join/keep-both';
import { contentMark, markOf } from '../document/join/lineage';
import { joinRecordCopies } from '../document/join/record-copies';
import type { Sides } from '../document/join/sides';
import type { StoredRecord } from '../document/local-data';
import { areComparable } from '../records/join/settle-load';
import { settleNames } from '../records/join/settle-names';
import { membersOf, numberOr } from '../shared/stored-values';
import {
  BATCH_FIELDS,
  type BatchFacts,
  batchOfFacts,
  chargeIn,
  factsOfBoth,
  tellTheSame,
} from './batch/batch-facts';

/** Somebody may load by either version: the lower charge harms nobody. */
const lowerCharge: Preferred<BatchFacts> = (contested, local, remote) => {
  if (!areComparable(local, remote)) return undefined;
  for (const field of contested) {
    const [own, others] = [local, remote].map((facts) => numberOr(chargeIn(facts, field), 0));
    if (own! > 0 && others! > 0 && own !== others) return own! < others! ? 'local' : 'remote';
  }
  return undefined;
};

const settleBatchNames = settleNames<BatchFacts>(BATCH_FIELDS);

/** A pressure sign came with the charge that its writer knew, whatever the other phone has said of that since. */
const withNotesOfCharge: SettleChoices<BatchFacts> = (choices, local, remote) => {
  const { side, met } = choices.get('notes') ?? {};
  const writers = met ? [local, remote] : side ? [{ local, remote }[side]] : [];
  const charges = [local, remote].map((facts) => numberOr(facts.powderChargeGrains, 0));
  const known = writers.map((facts) => numberOr(facts.powderChargeGrains, 0)).filter((grains) => grains > 0);
  const least = Math.min(...known);
  if (known.length === 0 || least >= Math.max(...charges)) return choices;
  const notes = membersOf(met ?? writers[0]).notes;
  const notedWith = { notes, powderChargeGrains: least };
  return new Map([...choices, ['notedWith', { side: 'local', isContested: false, met: { notedWith } }]]);
};

const settleBatch: SettleChoices<BatchFacts> = (choices, ...sides) =>
  withNotesOfCharge(settleBatchNames(choices, ...sides), ...sides);

/**
 * What two phones have said of one batch is put together as long as it agrees. What was loaded into a cartridge isn't
 * decided by a clock: of two accounts that contradict each other, one becomes a record of its own, marked as a copy.
 */
export function joinReloadBatches(sides: Sides<StoredRecord[]>): StoredRecord[] {
  const known = [
    indexedEntities(sides.local, 'Local reload batches'),
    indexedEntities(sides.remote, 'Remote reload batches'),
  ];
  const copies: StoredRecord[] = [];
  const joinedBatches = joinLists<StoredRecord>((own, others, changedBy) =>
    joinRecordCopies(own, others, changedBy, () => {
      const [local, remote] = factsOfBoth(own, others);
      const { joined, other } = keepBoth(BATCH_FIELDS, local, remote, changedBy, lowerCharge, settleBatch);
      if (other && !tellTheSame(joined, other)) {
        const marks = [own, others].map(contentMark).sort();
        copies.push(copyOf(batchOfFacts(other), markOf(marks[0]!, marks[1])));
      }
      if (joined === local) return own;
      return joined === remote ? others : batchOfFacts(joined);
    }),
  )(sides);
  const newCopies = copies.filter(({ id }) => !known.some((items) => items.has(id)));
  return newCopies.length > 0 ? [...joinedBatches, ...newCopies] : joinedBatches;
}
