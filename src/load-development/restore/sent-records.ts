import { grouped } from '../../shared/grouped';
import type { Steps } from '../../shared/in-turns';
import type { Stored } from '../../shared/stored-values';
import { iso, record, uuid, uuidOrNull } from '../commands/field-checks';
import { type EntityProjection, PROJECTION } from '../commands/projections';
import type { ReplayedCabinet } from '../commands/replayed-cabinet';
import { COLLECTIONS, kindOf, RECORD_KINDS } from '../kinds/kinds';
import { damagedMember } from '../kinds/needed-members';
import { fillsRow, givenName, keyOf } from '../kinds/record-members';
import type { Collection, RecordIn } from '../model/records/snapshot';
import { developmentFingerprint } from '../model/values/fingerprint';
import type { CanonicalProjectionReceipt } from '../store/sync/receipts';
import { contestedKind } from '../store/sync/server-versions';
import { TARGET_IDENTITIES } from './derived/artifacts';
import { ForeignDataError, orLeaveOut } from './derived/leave-out';
import type { Projections } from './derived/projections';
import { fromOne, hash, oneOf, recordOf, textUpTo } from './format';
import { recordsIn } from './record-lists';
import type { OwnerWorkspaceCabinet } from './reply-format';

/** A record as a phone sent it at some time. */
export interface SentRecord extends EntityProjection {
  commandId: string;
}

const OTHER_CONTENT = 'Canonical Android projection failed its content hash.';

const parseProjection = recordOf([
  ['snapshot', ' snapshot', record],
  ['snapshotHash', 'Projection snapshot hash', hash(OTHER_CONTENT)],
  ['entityVersion', 'Projection entity version', fromOne],
  ['schemaVersion', '', oneOf([1], 'Canonical Android projection version is unsupported.')],
  ['projectedAt', 'Projection time', iso],
  [
    'operation',
    '',
    oneOf(
      ['created', 'updated', 'archived', 'superseded', 'deleted'],
      'Canonical Android projection operation is invalid.',
    ),
  ],
  ['entityType', 'Projection entity type', textUpTo(100)],
  ['entityId', 'Projection entity ID', uuid],
  ['planId', 'Projection plan ID', uuidOrNull],
]);

/** All records that phones sent whole, in the order in which the server got them. */
export function* sentRecordsIn({ commands, scope, warnings }: OwnerWorkspaceCabinet): Steps<SentRecord[]> {
  const sent: SentRecord[] = [];
  for (const { type, commandId, payload } of commands) {
    if (type !== PROJECTION) continue;
    orLeaveOut({ warnings }, 'A record', () => {
      const projection = parseProjection(payload, `Projection ${commandId}`, {});
      const { accountId } = projection.snapshot as Stored;
      if (typeof accountId === 'string' && accountId !== scope.ownerUserId) {
        throw new ForeignDataError('Canonical history holds a record of another account.');
      }
      sent.push({ ...(projection as unknown as EntityProjection), commandId });
    });
    yield;
  }
  return sent;
}

/**
 * Fails when the record isn't the one that the phone sent, or can't be stored. Hashing takes a phone long: only what is used
 * is looked at.
 */
export function assertContent(name: Collection, { snapshot, snapshotHash }: SentRecord): void {
  if (!fillsRow(name, snapshot)) throw new Error(`${RECORD_KINDS[name].label} is incomplete.`);
  if (developmentFingerprint(snapshot) !== snapshotHash) throw new Error(OTHER_CONTENT);
}

function recordFrom<Name extends Collection>(
  name: Name,
  sent: SentRecord,
  { scope, profile }: ReplayedCabinet,
): RecordIn<Name> {
  const { snapshot, entityType, entityId } = sent;
  const label = `Projected ${entityType}`;
  const { schemaVersion, accountId, rifleProjectileProfileId } = snapshot;
  const { isShared, needs = {}, repair } = kindOf(name);
  if (schemaVersion !== 1) throw new Error(`${label} is not an Android schema-v1 record.`);
  if (accountId !== scope.ownerUserId || (!isShared && rifleProjectileProfileId !== profile.id)) {
    throw new Error(`${label} crossed its Android account or rifle/projectile profile scope.`);
  }
  const record = snapshot as unknown as RecordIn<Name>;
  if (keyOf(name, record).toLowerCase() !== entityId) {
    throw new Error(`${label} ID does not match its command envelope.`);
  }
  const damaged = damagedMember(needs, snapshot);
  if (damaged) throw new Error(`${label}.${damaged} is not Android-shaped.`);
  assertContent(name, sent);
  return repair?.(record) ?? record;
}

/**
 * The record after all that phones did to it; null when none of it can be used. The last version counts, and of the kinds
 * that phones join, what others did before stays in it.
 */
function* sentRecord<Name extends Collection>(
  name: Name,
  versions: readonly SentRecord[],
  cabinet: ReplayedCabinet,
): Steps<RecordIn<Name> | null> {
  const { versions: rules } = kindOf(name);
  const join = rules && 'join' in rules.meeting ? rules.meeting.join : null;
  let record: RecordIn<Name> | null = null;
  for (const version of join ? versions : versions.slice(-1)) {
    if (version.operation === 'deleted') continue;
    orLeaveOut(cabinet, `${givenName(name, version.snapshot)}, as a phone sent it,`, () => {
      const next = recordFrom(name, version, cabinet);
      record = join && record ? join(next, record) : next;
    });
    yield;
  }
  return record;
}

const kindSent = ({ entityType, snapshot }: SentRecord): Collection | undefined =>
  COLLECTIONS.find((name) => {
    const { pulledAs, isPulled } = RECORD_KINDS[name];
    return pulledAs === entityType && (!isPulled || isPulled(snapshot));
  });

/**
 * Puts the records that phones sent in the place of what the rest of the history made of them, and removes what they
 * deleted. Gives what became of each, in its last version.
 */
export function* takeOver(sent: readonly SentRecord[], cabinet: ReplayedCabinet): Steps<Projections> {
  const settled = new Map<string, SentRecord>();
  const byRecord = grouped(sent, ({ entityType, entityId }) => `${entityType}|${entityId}`);
  for (const [key, versions] of byRecord) {
    const latest = versions.at(-1)!;
    const { entityType, entityId, operation } = latest;
    const name = kindSent(latest);
    if (!name) {
      if (TARGET_IDENTITIES.includes(entityType)) settled.set(key, latest);
      else cabinet.ignored.add(`${PROJECTION}:${entityType}`);
    } else if (name !== 'profiles') {
      const record = yield* sentRecord(name, versions, cabinet);
      if (operation === 'deleted') recordsIn(cabinet, name).delete(entityId);
      else if (record) recordsIn(cabinet, name).set(entityId, record);
      if (operation === 'deleted' || record) settled.set(key, latest);
    }
  }
  return settled;
}

/** By these the next synchronisation knows what the phone has seen. */
export const extractMutableProjectionReceipts = (
  sent: readonly SentRecord[],
  accountId: string,
): CanonicalProjectionReceipt[] =>
  sent
    .filter(({ entityType }) => contestedKind(entityType))
    .map(({ commandId, entityType, entityId, snapshotHash }) => ({
      accountId,
      commandId,
      entityType,
      entityId,
      snapshotFingerprint: snapshotHash,
    }));
