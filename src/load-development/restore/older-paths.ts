/*
 * Turns the server's owner workspace reply into load-development records, in three ways: fetched
 * now, rebuilt from a kept reply, or fetched and written to a phone's repository. Each checks the
 * owner id, rebuilds the workspaces, gathers the reports of their AI audits and joins both into
 * one snapshot; which reports are needed is known only once the workspaces are rebuilt. The two
 * that rebuild here run the generator steps to their end with `atOnce`, while the plain fetch
 * leaves all of that to `fetchCanonicalAndroidRestore`.
 */
import type { LoadDevelopmentRequest } from '../../account/development-session/request';
import { atOnce } from '../../shared/in-turns';
import { membersOf, type Stored } from '../../shared/stored-values';
import { isoOrNull, uuid } from '../commands/field-checks';
import type { Collection, LoadDevelopmentSnapshot } from '../model/records/snapshot';
import type { SQLiteLoadDevelopmentRepository } from '../store/repository';
import { fetchAuditReports, reportPaths } from './ai-audits';
import {
  fetchCanonicalAndroidRestore,
  OWNER_WORKSPACE,
  ownerRestoreOf,
  prepareCanonicalAndroidSnapshot,
} from './owner-workspace';

// Ways to the owner's records for whoever has no workbench. The app itself goes by `fetchCanonicalAndroidRestore`.

interface Source {
  api: LoadDevelopmentRequest;
  ownerUserId: string;
}

const ownerOf = ({ ownerUserId }: Pick<Source, 'ownerUserId'>): string =>
  uuid(ownerUserId, 'Authenticated load-development owner');

export async function fetchCanonicalAndroidSnapshot(source: Source): Promise<LoadDevelopmentSnapshot> {
  const { snapshot } = await fetchCanonicalAndroidRestore({ ...source, ownerUserId: ownerOf(source) });
  return snapshot;
}

/** The records of a reply that was kept, with the reports that were kept beside it, by the ids of their audits. */
export function restoreCanonicalAndroidSnapshot({
  response,
  completedAuditDetails = {},
  ...source
}: Pick<Source, 'ownerUserId'> & {
  response: unknown;
  completedAuditDetails?: Readonly<Record<string, unknown>>;
}): LoadDevelopmentSnapshot {
  const workspaces = atOnce(prepareCanonicalAndroidSnapshot(response, ownerOf(source)));
  // Nothing is fetched here, so each id that `reportPaths` asks for must have a value in
  // `completedAuditDetails`; one missing id stops the whole rebuild. The `fulfilled` wrapper gives
  // a kept report the form of a settled promise, which `ownerRestoreOf` takes.
  const reports = [...reportPaths(workspaces).keys()].map((id) => {
    const value = completedAuditDetails[id];
    if (value) return [id, { status: 'fulfilled', value }] as const;
    throw new Error(`Completed canonical AI audit ${id} was not fetched before atomic restoration.`);
  });
  return atOnce(ownerRestoreOf(workspaces, new Map(reports))).snapshot;
}

export const CANONICAL_OWNER_SNAPSHOT_SERVER_DTO_GAPS: readonly string[] = [
  'Canonical artifact references remain metadata-only in the owner snapshot; the authenticated media route restores bytes only when that immutable hash was uploaded, otherwise the device reports the attachment as missing.',
];

export interface OwnerWorkspaceRestoreReport {
  ownerUserId: string;
  generatedAt: string | null;
  /**
   * Counts the workspaces that could be rebuilt; one left out is named in `warnings` instead.
   */
  cabinetCount: number;
  commandCount: number;
  counts: Readonly<Record<Exclude<Collection, 'acceptedLoads'>, number>>;
  /** What nothing here can be made of. */
  ignoredCommandTypes: readonly string[];
  /** What stays on the server, and why. */
  warnings: readonly string[];
  serverDtoGaps: readonly string[];
}

/** Fills an empty phone with everything, and tells what that was. */
export async function restoreCanonicalOwnerWorkspace({
  api,
  repository,
  ...source
}: Source & {
  repository: Pick<SQLiteLoadDevelopmentRepository, 'accountId' | 'restoreCanonicalOwnerSnapshotAtomic'>;
}): Promise<OwnerWorkspaceRestoreReport> {
  const ownerUserId = ownerOf(source);
  // Both ids have passed through `uuid`, so they are compared in one form. The check comes before
  // the request, so a wrong repository costs no fetch and gets no write.
  if (uuid(repository.accountId, 'Repository account') !== ownerUserId) {
    throw new Error('Canonical owner restore cannot write into another repository account.');
  }
  const reply = await api(OWNER_WORKSPACE);
  // Filled in place while the workspaces are rebuilt, then handed to `ownerRestoreOf`, which puts
  // these lines among its own warnings.
  const leftOut: string[] = [];
  const workspaces = atOnce(prepareCanonicalAndroidSnapshot(reply, ownerUserId, { warnings: leftOut }));
  const reports = await fetchAuditReports(workspaces, api);
  const { snapshot, receipts, warnings } = atOnce(ownerRestoreOf(workspaces, reports, leftOut));
  // Fetching and rebuilding are over by now, so a failure in either leaves the repository
  // untouched.
  await repository.restoreCanonicalOwnerSnapshotAtomic(snapshot, receipts);
  // Accepted loads are restored with the rest but have no place in the report's counts.
  const { acceptedLoads: _, ...counted } = snapshot;
  const { generatedAt = null }: Stored = membersOf(membersOf(reply).snapshot);
  return {
    ownerUserId,
    generatedAt: isoOrNull(generatedAt, 'Canonical snapshot generation time'),
    cabinetCount: workspaces.length,
    commandCount: workspaces.reduce((sum, { workspace }) => sum + workspace.commands.length, 0),
    counts: Object.fromEntries(
      Object.entries(counted).map(([name, records]) => [name, records.length]),
    ) as OwnerWorkspaceRestoreReport['counts'],
    ignoredCommandTypes: [...new Set(workspaces.flatMap(({ cabinet }) => [...cabinet.ignored]))].sort(),
    warnings,
    serverDtoGaps: CANONICAL_OWNER_SNAPSHOT_SERVER_DTO_GAPS,
  };
}
