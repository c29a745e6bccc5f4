import { isRecord } from '../../shared/stored-values';
import { isReferenceMet } from '../kinds/find-records';
import type { Find } from '../kinds/kind';
import { COLLECTIONS, kindOf } from '../kinds/kinds';
import { columnValue, keyColumn, referencesOf } from '../kinds/record-members';
import type { Collection, LoadDevelopmentSnapshot, RecordIn } from '../model/records/snapshot';
import { soundRecords } from './sound-records';

/**
 * Fails unless the records are one whole workspace of the account, in which everything refers to what is there. Damaged plans
 * needn't: they stay in the archive.
 */
export function validateDevelopmentArchiveSnapshot(
  snapshot: LoadDevelopmentSnapshot,
  accountId: string,
  workspaceId: string,
): void {
  if (!isRecord(snapshot) || !COLLECTIONS.every((name) => Array.isArray(snapshot[name]))) {
    throw new Error('Portable archive snapshot collections are malformed.');
  }
  const { profiles, templates, ...others }: LoadDevelopmentSnapshot = snapshot;
  if (profiles.find((profile) => profile?.id === workspaceId)?.accountId !== accountId) {
    throw new Error('Archive workspace owner is missing or mismatched.');
  }
  const archived = new Archived(snapshot);
  if (profiles.some((profile) => profile.id !== workspaceId || profile.accountId !== accountId)) {
    throw new Error('Archive contains a profile from another account or rifle/projectile workspace.');
  }
  const isForeign = (record: { accountId: string; rifleProjectileProfileId: string }) =>
    record.accountId !== accountId || record.rifleProjectileProfileId !== workspaceId;
  if (Object.values(others).some((records) => records.some(isForeign))) {
    throw new Error('Archive contains records from another account or rifle/projectile workspace.');
  }
  if (templates.some((template) => template.accountId !== null && template.accountId !== accountId)) {
    throw new Error('Archive contains a personal template from another account.');
  }
  const { snapshot: sound } = soundRecords(snapshot);
  if (!(sound === snapshot ? archived : new Archived(sound)).isComplete()) {
    throw new Error('Archive contains an incomplete or cross-linked load-development record graph.');
  }
}

/** The records of an archive by their ids. */
class Archived {
  private readonly records: ReadonlyMap<Collection, ReadonlyMap<unknown, RecordIn<Collection>>>;

  constructor(private readonly snapshot: LoadDevelopmentSnapshot) {
    this.records = new Map(COLLECTIONS.map((name) => [name, byId(name, snapshot[name])]));
  }

  find<Name extends Collection>(name: Name, id: unknown): RecordIn<Name> | undefined {
    return this.records.get(name)?.get(id) as RecordIn<Name> | undefined;
  }

  /** Also false when a record isn't made as it should be. */
  isComplete(): boolean {
    const find: Find = (name, id) => this.find(name, id);
    const isWhole = <Name extends Collection>(name: Name, records: readonly RecordIn<Name>[]): boolean => {
      const references = referencesOf(name);
      const { fits } = kindOf(name);
      return records.every(
        (record) =>
          references.every((reference) => isReferenceMet(record, reference, find)) &&
          (!fits || fits(record, find)),
      );
    };
    try {
      return COLLECTIONS.every((name) => isWhole(name, this.snapshot[name]));
    } catch {
      return false;
    }
  }
}

function byId<Name extends Collection>(name: Name, records: readonly RecordIn<Name>[]) {
  const found = new Map<unknown, RecordIn<Name>>();
  for (const record of records) {
    const id = columnValue(name, record, keyColumn(name));
    if (typeof id !== 'string' || id === '' || found.has(id)) {
      const label = name.replace(/[A-Z]/g, (letter) => ` ${letter.toLowerCase()}`);
      throw new Error(`Portable archive ${label} contains a missing or duplicate ID.`);
    }
    found.set(id, record);
  }
  return found;
}
