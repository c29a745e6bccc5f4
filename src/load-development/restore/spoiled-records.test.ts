/*
 * Spoils one member of one sent record at a time and restores a phone from the result. Each case
 * goes the whole way, from the reply through the checks into an empty database and out again, and
 * must still give the plan, both revisions and only whole records.
 */
import { expect, test } from 'vitest';
import { atOnce } from '../../shared/in-turns';
import { knownProfile, toldOf } from '../commands/testing/history';
import { COLLECTIONS } from '../kinds/kinds';
import { isWhole } from '../kinds/record-members';
import { developmentFingerprint } from '../model/values/fingerprint';
import { createLoadDevelopmentRepository } from '../store/repository';
import { emptyDatabase } from '../store/testing/open-store';
import { wholePlan } from './derived/testing/whole-plan';
import { ownerRestoreOf, prepareCanonicalAndroidSnapshot } from './owner-workspace';
import { cabinetOf, OWNER, replyOf, sentWhole } from './testing/owner-reply';

const { records } = wholePlan();
const sent = sentWhole({ profiles: [knownProfile], ...records });
const told = toldOf(records);

/**
 * `atOnce` runs the steps without pauses. The snapshot is read back from the repository, so a
 * record that passes the checks but can't be stored or loaded counts as a loss too.
 */
async function restoredPhone(commands: typeof sent) {
  const workspaces = atOnce(prepareCanonicalAndroidSnapshot(replyOf(cabinetOf(commands)), OWNER));
  const { snapshot, receipts } = atOnce(ownerRestoreOf(workspaces, new Map()));
  const repository = await createLoadDevelopmentRepository(emptyDatabase(), OWNER);
  await repository.restoreCanonicalOwnerSnapshotAtomic(snapshot, receipts);
  return repository.loadSnapshot();
}

test.each([[{}], [null]])(
  'a record with %j in some member keeps the owner from nothing else',
  async (wrong) => {
    // Collected and compared at the end, so that one run of the test names every member that does
    // harm.
    const losses: string[] = [];
    for (const [i, command] of sent.entries()) {
      const { snapshot, entityType } = command.payload as { snapshot: object; entityType: string };
      for (const member of Object.keys(snapshot)) {
        if (member === 'accountId') continue;
        const spoiled = { ...snapshot, [member]: wrong };
        // The hash is made anew from the spoiled snapshot. With the old one the record would be
        // refused for its hash, and the checks of its members would never be reached.
        const payload = {
          ...command.payload,
          snapshot: spoiled,
          snapshotHash: developmentFingerprint(spoiled),
        };
        // `with` gives a copy, so `sent` stays sound and each case has exactly one wrong member.
        const history = sent.with(i, { ...command, payload });
        // A failure becomes a value here, and `'plans' in phone` then tells a snapshot from an
        // error. A loss ends in the message of the error, or in `false` if the restore went
        // through but something was missing or not whole.
        const phone = await restoredPhone([...history, ...told]).catch((error: Error) => error);
        const isThere =
          'plans' in phone &&
          phone.plans.length === 1 &&
          phone.revisions.length === 2 &&
          COLLECTIONS.every((name) => phone[name].every((record) => isWhole(name, record)));
        if (!isThere) losses.push(`${entityType}.${member}: ${'message' in phone && phone.message}`);
      }
    }
    expect(losses).toEqual([]);
  },
);
