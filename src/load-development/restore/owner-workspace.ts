import type { LoadDevelopmentRequest } from '../../account/development-session/request';
import { inTurns, type Steps } from '../../shared/in-turns';
import { systemTimers, type Timers } from '../../shared/timers';
import { bulletName } from '../model/plans/workspace';
import type { LoadDevelopmentSnapshot } from '../model/records/snapshot';
import type { CanonicalProjectionReceipt } from '../store/sync/receipts';
import { type AuditReports, fetchAuditReports, restoreAudits } from './ai-audits';
import { orLeaveOut } from './derived/leave-out';
import { type MaterializedCabinet, materializeCabinet } from './materialize-cabinet';
import { type OwnerWorkspaceCabinet, ownerWorkspacesIn } from './reply-format';
import { wholeSnapshot, workspacesToRestore } from './whole-snapshot';

/** All that the server keeps of an owner's load development, as a phone holds it. */
export interface OwnerRecords {
  snapshot: LoadDevelopmentSnapshot;
  receipts: readonly CanonicalProjectionReceipt[];
  /** What stays on the server, and why. */
  warnings: readonly string[];
}

/** Hears how many entries of the server's history were read, of how many. */
export type OnRead = (read: number, all: number) => void;

const nameOf = ({ rifle, projectile }: OwnerWorkspaceCabinet) =>
  `The workspace of ${rifle.name} with ${bulletName(projectile)}`;

/**
 * The workspaces of the server's reply, each rebuilt for itself. One that can't be is named and left to later synchronisations;
 * where that is true of all, the restore is still to be done.
 */
export function* prepareCanonicalAndroidSnapshot(
  reply: unknown,
  ownerUserId: string,
  { onRead = () => {}, warnings = [] }: { onRead?: OnRead; warnings?: string[] } = {},
): Steps<MaterializedCabinet[]> {
  const workspaces = yield* ownerWorkspacesIn(reply, ownerUserId);
  const all = workspaces.reduce((count, { commands }) => count + commands.length, 0);
  const materialized: MaterializedCabinet[] = [];
  let end = 0;
  for (const workspace of workspaces) {
    let read = end;
    end += workspace.commands.length;
    const steps = materializeCabinet(workspace);
    const goOn = (): boolean => {
      let isUnfinished = false;
      orLeaveOut({ warnings }, nameOf(workspace), () => {
        const step = steps.next();
        if (step.done) materialized.push(step.value);
        else isUnfinished = true;
      });
      return isUnfinished;
    };
    while (goOn()) {
      // An entry a step; what follows from all of them comes on top.
      read = Math.min(read + 1, end);
      onRead(read, all);
      yield;
    }
  }
  if (materialized.length === 0 && warnings.length > 0) throw new Error(warnings.join(' '));
  return materialized;
}

/** What a phone takes over of them. */
export function* ownerRestoreOf(
  workspaces: readonly MaterializedCabinet[],
  reports: AuditReports,
  leftOut: readonly string[] = [],
): Steps<OwnerRecords> {
  const warnings = [...leftOut];
  const restored = workspacesToRestore(workspaces, warnings);
  for (const workspace of restored) restoreAudits(workspace, reports);
  const snapshot = yield* wholeSnapshot(restored, workspaces, warnings);
  return {
    snapshot,
    receipts: receiptsOf(restored, snapshot),
    warnings: [...new Set([...restored.flatMap(({ cabinet }) => cabinet.warnings), ...warnings])],
  };
}

/** What was left out isn't known to the phone, and comes with the next synchronisation if it can. */
function receiptsOf(
  restored: readonly MaterializedCabinet[],
  { profiles, plans, runs }: LoadDevelopmentSnapshot,
): CanonicalProjectionReceipt[] {
  const held = new Set([...profiles, ...plans, ...runs].map(({ id }) => id));
  return restored.flatMap(({ receipts }) => receipts.filter(({ entityId }) => held.has(entityId)));
}

export const OWNER_WORKSPACE = '/v1/load-development/workspace?schemaVersion=3';

interface Source {
  api: LoadDevelopmentRequest;
  ownerUserId: string;
  timers?: Timers;
  onRead?: OnRead;
}

/** Fetches everything anew, and stores nothing. */
export async function fetchCanonicalAndroidRestore({
  api,
  ownerUserId,
  timers = systemTimers,
  onRead,
}: Source): Promise<OwnerRecords> {
  const reply = await api(OWNER_WORKSPACE);
  const warnings: string[] = [];
  const workspaces = await inTurns(
    prepareCanonicalAndroidSnapshot(reply, ownerUserId, { onRead, warnings }),
    timers,
  );
  return inTurns(ownerRestoreOf(workspaces, await fetchAuditReports(workspaces, api), warnings), timers);
}
