import { withCountingRecords } from '../../calibration/shots/entry/after-all';
import { withResultsOnce } from '../../calibration/shots/entry/save-result';
import { withZerosAsSaid } from '../../calibration/shots/zero/zero-as-said';
import {
  mergePersonalItemDeletionTombstones,
  type PersonalItemDeletionTombstone,
} from '../../document/items/tombstones';
import {
  compareLineages,
  goesOnFrom,
  hasMetServer,
  hasServerRecord,
  lineageAfterMeeting,
} from '../../document/join/lineage';
import { newestTimestamp } from '../../document/join/record-copies';
import type { ChangedBy } from '../../document/join/sides';
import type { LocalData } from '../../document/local-data';
import { normalizePersonalItemData } from '../../document/normalize';
import { PART_NAMES, type PartName, partOf } from '../../document/parts';
import { historyIds, stillUnreadable } from '../../document/put-aside';
import { withCartridgesHeard } from '../../records/cartridges/renamed-cartridge';
import { withPartsNeeded } from '../../records/forms/load-parts';
import { withNamesHeard } from '../../records/parts/renamed-part';
import { isSameContent } from '../../shared/same-content';
import { isRecord, membersOf } from '../../shared/stored-values';
import { withDoublesOf } from './kept-by-each';
import { standingDeletions } from './outlived-deletions';
import { withOutlivedMaxima } from './outlived-maxima';
import { lostCollection } from './retention';
import { assertStateAccount, type StateAccountContext } from './state-owner';

const isOfPhone = (name: PartName) => partOf(name).belongsTo === 'phone';
const ACCOUNT_MEMBERS = [...PART_NAMES.filter((name) => !isOfPhone(name)), 'personalItemTombstones' as const];
/** What changes on the phone without queueing an upload. */
const QUIET_PARTS = PART_NAMES.filter((name) => name === 'settings' || isOfPhone(name));

/** The document that the phone keeps when the server's record arrives. */
export function applyRestoredCabinetState(
  local: LocalData,
  server: LocalData,
  context: StateAccountContext,
): LocalData {
  const isNewsToServer =
    local.pendingSync ||
    !goesOnFrom(server, local) ||
    lostCollection(local, server, context) ||
    lacksHistory(server, local);
  if (isNewsToServer) return mergeConflictState(local, server, context);
  return normalizePersonalItemData({ ...joined(local, server, QUIET_PARTS), pendingSync: false }, context);
}

/** Whether the server's record has lost something that nobody can delete, or holds it in a damaged form. */
const lacksHistory = (server: LocalData, local: LocalData): boolean => {
  const held = historyIds(server);
  return [...historyIds(local)].some((id) => !held.has(id));
};

/** Whether the server has all that the account's parts of the document say. */
export function saysNothingNew(document: LocalData, server: LocalData): boolean {
  const { serverAddress, lastSyncAt } = document.settings;
  const known: LocalData = {
    ...server,
    settings: { ...server.settings, serverAddress, lastSyncAt },
  };
  return ACCOUNT_MEMBERS.every((name) => isSameContent(document[name], known[name]));
}

/** Whether all that was entered stands as it did: what lies between may be a choice of this phone. */
export const isNothingEntered = (before: LocalData, now: LocalData): boolean =>
  ACCOUNT_MEMBERS.every((name) => now[name] === before[name]);

/** Whether the next phone of the account would begin with the rifle and load that this one has in use. */
export const hasSameInUse = (document: LocalData, server: LocalData): boolean =>
  document.activeRifleId === server.activeRifleId && document.activeLoadId === server.activeLoadId;

/** Joins the server's record with a document that holds what it lacks, and so waits for its upload. */
export function mergeConflictState(
  local: LocalData,
  remote: LocalData,
  context: StateAccountContext,
): LocalData {
  const merged = mergeOnce(local, remote, context);
  const kept = withDoublesOf(remote, local, merged);
  return kept === local ? merged : mergeOnce(kept, remote, context);
}

function mergeOnce(local: LocalData, remote: LocalData, context: StateAccountContext): LocalData {
  const personalItemTombstones = mergeTombstones(local, remote, context.accountId);
  assertStateAccount(local, context);
  assertStateAccount(remote, context);
  const withoutDeleted = (side: LocalData) =>
    normalizePersonalItemData({ ...side, personalItemTombstones }, context);
  const sides = [withoutDeleted(local), withoutDeleted(remote)] as const;
  const met = withOutlivedMaxima(joined(...sides, PART_NAMES), sides);
  const merged = withCountingRecords(withResultsOnce(met, remote));
  const unreadable = stillUnreadable(merged);
  const document = normalizePersonalItemData(
    {
      ...withZerosAsSaid(withPartsNeeded(withCartridgesHeard(withNamesHeard(merged)), [local, remote]), [
        local,
        remote,
      ]),
      unreadable,
      pendingSync: true,
    },
    { ...context, before: merged },
  );
  assertStateAccount(document, context);
  return document;
}

/** The server's document, with the named parts joined. */
function joined(local: LocalData, server: LocalData, names: readonly PartName[]): LocalData {
  const changedBy = compareLineages(local, server);
  return {
    ...local,
    ...server,
    ...Object.fromEntries(names.map((name) => [name, joinedPart(name, local, server, changedBy)])),
    updatedAt: timeOf(server) > timeOf(local) ? server.updatedAt : local.updatedAt,
    lineage: lineageAfterMeeting(local, server),
  };
}

const timeOf = ({ updatedAt }: LocalData): number => newestTimestamp(updatedAt);

function joinedPart(name: PartName, local: LocalData, server: LocalData, changedBy: ChangedBy): unknown {
  const [own, others] = [local[name], server[name]];
  const part = partOf(name);
  if (own === others) return own;
  if (part.belongsTo === 'phone') {
    return hasServerRecord(local) || local.pendingSync ? own : others;
  }
  const united = part.join({ local: own, remote: others, changedBy, isNewPhone: !hasMetServer(local) });
  return holdsTheSame(united, others) ? others : united;
}

/** The same records in any order: two phones that each kept their own would correct each other for ever. */
function holdsTheSame(own: unknown, others: unknown): boolean {
  if (isSameContent(own, others)) return true;
  if (Array.isArray(own) && Array.isArray(others)) {
    const byId = new Map(others.map((item) => [membersOf(item).id, item]));
    return (
      own.length === others.length && own.every((item) => isSameContent(item, byId.get(membersOf(item).id)))
    );
  }
  if (!isRecord(own) || !isRecord(others)) return false;
  const names = new Set([...Object.keys(own), ...Object.keys(others)]);
  return [...names].every((name) => holdsTheSame(own[name], others[name]));
}

/** The document after an upload: whatever was changed in the meantime stays queued. */
export function applySnapshotAcknowledgement(
  document: LocalData,
  confirmedUpdatedAt: string,
  lastSyncAt: string,
): LocalData {
  const isConfirmed = confirmedUpdatedAt !== '' && confirmedUpdatedAt === document.updatedAt;
  return {
    ...document,
    settings: { ...document.settings, lastSyncAt },
    pendingSync: document.pendingSync && !isConfirmed,
  };
}

type Tombstones = readonly PersonalItemDeletionTombstone[];

function mergeTombstones(local: LocalData, remote: LocalData, accountId?: string | null): Tombstones {
  // A copy that never had a lineage can't tell what is news to it: then deletions hold for all that is known of a record.
  const changedBy: ChangedBy = local.lineage ? compareLineages(local, remote) : () => null;
  const own = standingDeletions(local, remote, (mark) => changedBy('', mark) === 'remote');
  const others = standingDeletions(remote, local, (mark) => changedBy(mark, '') === 'local');
  if (accountId) {
    return mergePersonalItemDeletionTombstones(
      withEarlierTimes(own, others),
      withEarlierTimes(others, own),
      accountId,
    );
  }
  if (own.length === 0 && others.length === 0) return own;
  throw new Error('A verified account id is required to merge permanent-delete tombstones.');
}

/** Two phones may have deleted the same record, each at its own time: that is one deletion, the earlier one. */
function withEarlierTimes(tombstones: Tombstones, others: Tombstones): Tombstones {
  const isSameDeletion = (a: PersonalItemDeletionTombstone, b: PersonalItemDeletionTombstone) =>
    a.idHash === b.idHash && a.kind === b.kind && a.revision === b.revision;
  const othersByHash = new Map(others.map((tombstone) => [tombstone.idHash, tombstone]));
  return tombstones.map((tombstone) => {
    const other = othersByHash.get(tombstone.idHash);
    const isEarlier = other && isSameDeletion(tombstone, other) && other.deletedAt < tombstone.deletedAt;
    return isEarlier ? other : tombstone;
  });
}
