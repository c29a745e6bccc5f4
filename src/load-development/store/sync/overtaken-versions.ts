import { grouped } from '../../../shared/grouped';
import { RECORD_KINDS } from '../../kinds/kinds';
import { isMoved, isWhole } from '../../kinds/record-members';
import { NAMED, OUTSTANDING } from '../queue/outbox-states';
import type { StoreHandle } from '../tables/handle';
import { CONTESTED, contestedKind, type Payload, saySame, type Version, withAdded } from './server-versions';

/** A record as one command of the server's history has it. */
export interface ShownVersion {
  entityType: string;
  entityId: string;
  value: Payload;
  commandId: string;
  /** The server is told of the record for the first time, or once more after it had lost it. */
  isFirstTold: boolean;
}

export interface Overtaken {
  /**
   * Versions that stand for earlier ones, with these. Joined with this phone's changes, an earlier one would pass for its own
   * word against what the other phone has corrected since.
   */
  overtaken: ReadonlyMap<ShownVersion, readonly ShownVersion[]>;
  /** The last ones of records that were changed here: a later one may still overtake them. */
  open: ReadonlySet<ShownVersion>;
}

/** Looks through the versions that the server shows at once. */
export async function findOvertaken(handle: StoreHandle, shown: readonly ShownVersion[]): Promise<Overtaken> {
  const overtaken = new Map<ShownVersion, readonly ShownVersion[]>();
  const open = new Set<ShownVersion>();
  const changed = await changedRecords(handle);
  for (const [record, versions] of grouped(shown, nameOf)) {
    const isChanged = changed.has(record);
    if (versions.length === 1 && !isChanged) continue;
    const known = await knownCommands(handle, versions);
    let last: ShownVersion | null = null;
    for (const version of versions) {
      // What this phone knows, and what a server that had lost it was told, is met where it stands.
      const isMet = known.has(version.commandId) || version.isFirstTold;
      if (!isMet && last && goesOnFrom(version, last)) {
        overtaken.set(version, [...(overtaken.get(last) ?? []), last]);
        overtaken.delete(last);
      }
      last = isMet ? null : version;
    }
    if (last && isChanged) open.add(last);
  }
  return { overtaken, open };
}

const nameOf = ({ entityType, entityId }: Pick<ShownVersion, 'entityType' | 'entityId'>): string =>
  `${entityType}:${entityId}`;

/** The records between whose versions the owner may have to choose. */
async function changedRecords(handle: StoreHandle): Promise<ReadonlySet<string>> {
  const waiting = await handle.all(
    `SELECT DISTINCT entity_type, entity_id FROM ld_outbox WHERE account_id = ? AND ${OUTSTANDING}`,
    [handle.accountId],
  );
  const names = CONTESTED.flatMap((name) => {
    const { pulledAs, command } = RECORD_KINDS[name];
    return waiting
      .filter(({ entity_type }) => entity_type === command.entityType)
      .map(({ entity_id }) => nameOf({ entityType: pulledAs!, entityId: String(entity_id) }));
  });
  return new Set(names);
}

async function knownCommands(
  handle: StoreHandle,
  versions: readonly ShownVersion[],
): Promise<ReadonlySet<unknown>> {
  const rows = await handle.all(`SELECT id FROM ld_outbox WHERE ${NAMED}`, [
    handle.accountId,
    JSON.stringify(versions.map(({ commandId }) => commandId)),
  ]);
  return new Set(rows.map(({ id }) => id));
}

/** Whether the later version can stand for the earlier one: it lacks nothing that was added to that. */
function goesOnFrom({ entityType, value }: ShownVersion, earlier: ShownVersion): boolean {
  const name = contestedKind(entityType);
  if (!name || !isWhole(name, value) || !isWhole(name, earlier.value)) return false;
  const [version, before] = [value, earlier.value] as unknown as Version[];
  return !isMoved(name, before!, version!) && saySame(name, withAdded(name, version!, before!), version!);
}
