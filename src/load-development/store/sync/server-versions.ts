import { COLLECTIONS, RECORD_KINDS } from '../../kinds/kinds';
import { isMoved } from '../../kinds/record-members';
import { hydrateDevelopmentRunFromEvidenceProjection } from '../../model/evidence/hydration';
import { isOfRun } from '../../model/records/run-scope';
import type { DevelopmentRun } from '../../model/records/run-types';
import type { Collection } from '../../model/records/snapshot';
import { canonicalDevelopmentJson } from '../../model/values/fingerprint';
import type { StoreHandle } from '../tables/handle';
import { storedRecord } from '../tables/record-rows';

// What the server says of the records that may change in both places: workspaces, plans and runs.

export type ContestedKind = 'profiles' | 'plans' | 'runs';

/** The kind that the server calls so, if the owner chooses between two versions of its records. */
export function contestedKind(entityType: string): ContestedKind | null {
  const name = COLLECTIONS.find((kind) => RECORD_KINDS[kind].pulledAs === entityType);
  return name && ownerChooses(name) ? (name as ContestedKind) : null;
}

function ownerChooses(name: Collection) {
  const { versions } = RECORD_KINDS[name];
  return versions && 'ownerChooses' in versions.meeting ? versions.meeting.ownerChooses : null;
}

export type Payload = Readonly<Record<string, unknown>>;

/** The server's version of a record as this phone would hold it: a run has the shots that only the projection here knows. */
export async function withOwnShots(
  handle: StoreHandle,
  name: ContestedKind,
  remote: Payload,
): Promise<Payload> {
  if (name !== 'runs') return remote;
  const run = remote as unknown as DevelopmentRun;
  const projection = (await storedRecord(handle, 'evidenceProjections', run.id))?.record;
  if (!projection || !isOfRun(run, projection)) return remote;
  return { ...hydrateDevelopmentRunFromEvidenceProjection(run, projection) };
}

/** Whether the server merely hasn't heard yet of the ids that it gave the workspace itself. */
export function isCanonicalScopeEnrichmentEcho(entityType: string, local: Payload, remote: Payload): boolean {
  const rest = ({ canonicalScope, updatedAt, ...members }: Payload) => canonicalDevelopmentJson(members);
  return (
    contestedKind(entityType) === 'profiles' &&
    Boolean(local.canonicalScope) &&
    !remote.canonicalScope &&
    rest(local) === rest(remote)
  );
}

/** Fails unless both versions are of this very record, in the same place. */
export function assertMutableConflictIdentity(
  entityType: string,
  accountId: string,
  entityId: string,
  local: Payload,
  remote: Payload,
): void {
  if ([local, remote].some((payload) => payload.accountId !== accountId || payload.id !== entityId)) {
    throw new Error('Conflict resolution cannot cross an owner or record identity boundary.');
  }
  const name = contestedKind(entityType)!;
  if (isMoved(name, local, remote)) throw new Error(ownerChooses(name)!.moved);
}
