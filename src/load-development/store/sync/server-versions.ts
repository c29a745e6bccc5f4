import { isSameContent } from '../../../shared/same-content';
import type { Choice } from '../../kinds/kind';
import { COLLECTIONS, kindOf, RECORD_KINDS } from '../../kinds/kinds';
import { isMoved } from '../../kinds/record-members';
import { hydrateDevelopmentRunFromEvidenceProjection } from '../../model/evidence/hydration';
import { normalizeDevelopmentRunEvidenceCollections } from '../../model/evidence/run-collections';
import { isOfRun } from '../../model/records/run-scope';
import type { DevelopmentRun } from '../../model/records/run-types';
import type { Collection, RecordIn } from '../../model/records/snapshot';
import type { StoreHandle } from '../tables/handle';
import { storedRecord } from '../tables/record-rows';

// What the server says of the records that may change in both places: workspaces, plans and runs.

export type ContestedKind = 'profiles' | 'plans' | 'runs';

/** A workspace, a plan or a run, as one side has it. */
export type Version = RecordIn<ContestedKind>;

export type Payload = Readonly<Record<string, unknown>>;

/** Those between whose versions the owner chooses. */
export const CONTESTED = COLLECTIONS.filter(choiceOf) as readonly ContestedKind[];

/** The one that the server calls so. */
export const contestedKind = (entityType: string): ContestedKind | null =>
  CONTESTED.find((name) => RECORD_KINDS[name].pulledAs === entityType) ?? null;

/** What is to be known of a kind between whose versions the owner chooses; null for all others. */
export function choiceOf(name: Collection): Choice<Version> | null {
  const { versions } = kindOf(name);
  return versions && 'ownerChooses' in versions.meeting
    ? (versions.meeting.ownerChooses as unknown as Choice<Version>)
    : null;
}

/** The server's version of a record as this phone would hold it: a run has the shots that only the projection here knows. */
export async function withOwnShots(
  handle: StoreHandle,
  name: ContestedKind,
  remote: Payload,
): Promise<Version> {
  const version = remote as unknown as Version;
  if (name !== 'runs') return version;
  const run = normalizeDevelopmentRunEvidenceCollections(version as DevelopmentRun);
  const projection = (await storedRecord(handle, 'evidenceProjections', run.id))?.record;
  if (!projection || !isOfRun(run, projection)) return run;
  return hydrateDevelopmentRunFromEvidenceProjection(run, projection);
}

/** The version with what stays of the other one, whichever is chosen; itself when it lacks nothing. */
export const completeVersion = (name: ContestedKind, chosen: Version, other: Version): Version =>
  choiceOf(name)!.complete(chosen, other);

/** The version with what was only added to the other one, which is never taken away. */
export const withAdded = (name: ContestedKind, version: Version, other: Version): Version =>
  (choiceOf(name)!.withAdded ?? choiceOf(name)!.complete)(version, other);

/** Whether there is nothing to choose between two versions. */
export function saySame(name: ContestedKind, version: Version, other: Version): boolean {
  const { said } = choiceOf(name)!;
  return isSameContent(said(version), said(other));
}

/** Whether the later version holds no more than the earlier one and what was added since. */
export const onlyAdds = (
  name: ContestedKind,
  earlier: Version,
  later: Version,
  complete = completeVersion,
): boolean => saySame(name, complete(name, earlier, later), later);

/** Whether the server merely hasn't heard yet of the ids that it gave the workspace itself. */
export function isCanonicalScopeEnrichmentEcho(entityType: string, local: Payload, remote: Payload): boolean {
  const rest = ({ canonicalScope, ...members }: Payload) => members as unknown as Version;
  return (
    contestedKind(entityType) === 'profiles' &&
    Boolean(local.canonicalScope) &&
    !remote.canonicalScope &&
    saySame('profiles', rest(local), rest(remote))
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
  if (isMoved(name, local, remote)) throw new Error(choiceOf(name)!.moved);
}
