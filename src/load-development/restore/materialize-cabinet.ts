import { grouped } from '../../shared/grouped';
import type { Steps } from '../../shared/in-turns';
import { membersOf } from '../../shared/stored-values';
import { isServerUuid } from '../../shared/uuid';
import { commandsByType } from '../commands/commands';
import { NOT_ACCEPTED_HERE } from '../commands/plans/revision-commands';
import { PROJECTION } from '../commands/projections';
import { emptyCabinet, type ReplayedCabinet } from '../commands/replayed-cabinet';
import { groupRuns } from '../commands/runs/run-groups';
import { profiles } from '../kinds/plan-kinds';
import type { RifleProjectileProfile } from '../model/records/plan-types';
import type { CanonicalProjectionReceipt } from '../store/sync/receipts';
import { restoreAcceptedLoads } from './derived/accepted-loads';
import { deriveArtifacts } from './derived/artifacts';
import { deriveRecords } from './derived/derived-records';
import { keepRevisions } from './derived/kept-revisions';
import { orLeaveOut } from './derived/leave-out';
import type { Projections } from './derived/projections';
import { descriptorProfile, exactProfileFrom } from './profile';
import type { OwnerWorkspaceCabinet } from './reply-format';
import {
  assertContent,
  extractMutableProjectionReceipts,
  type SentRecord,
  sentRecordsIn,
  takeOver,
} from './sent-records';

/** What phones call a workspace of which none ever told: most of its records name it. */
function idInRecords(sent: readonly SentRecord[], { acceptedLoads }: OwnerWorkspaceCabinet): string | null {
  const records = [
    ...sent.map(({ snapshot }) => snapshot),
    ...acceptedLoads.map(({ recipe }) => membersOf(membersOf(recipe).recordSnapshot)),
  ];
  const ids = records.map(({ rifleProjectileProfileId }) => rifleProjectileProfileId).filter(isServerUuid);
  const [named] = [...grouped(ids, (id) => id)].sort(([, a], [, b]) => b.length - a.length);
  return named?.[0] ?? null;
}

/** The workspace as a phone told of it; null where none did in a way that can be read. */
function toldProfile(
  workspace: OwnerWorkspaceCabinet,
  sent: readonly SentRecord[],
): RifleProjectileProfile | null {
  let exact: RifleProjectileProfile | null = null;
  orLeaveOut(workspace, 'A workspace, as a phone sent it,', () => {
    const told = sent.filter(({ entityType }) => entityType === profiles.pulledAs);
    for (const version of told) assertContent('profiles', version);
    exact = exactProfileFrom(workspace, told);
  });
  return exact;
}

/** Taken over empty, the workspace would pass for restored, and nobody would ever ask for its records again. */
const NOTHING_READ = 'this release can read nothing of it. Update the app to get it.';

/** A revision belongs to a branch of its plan. */
function checkRevisions({ plans, branches, revisions, warnings }: ReplayedCabinet): void {
  for (const { id, planId, branchId } of revisions.values()) {
    if (plans.has(planId) && branches.get(branchId)?.planId === planId) continue;
    revisions.delete(id);
    warnings.push('A plan revision stays on the server: its plan or its branch is missing there.');
  }
}

/**
 * A server that was set up anew hears of everything again, from one phone after the other. So an entry can stand before what
 * it speaks of, and is read once more behind all others, for as long as that helps.
 */
function* replayAll(
  commands: OwnerWorkspaceCabinet['commands'],
  cabinet: ReplayedCabinet,
): Steps<{ isAnyRead: boolean }> {
  let entries = commands.flatMap(({ type, payload, occurredAt }) => {
    if (type === PROJECTION) return [];
    const command = commandsByType.get(type);
    if (!command) cabinet.ignored.add(type);
    return command ? [() => command.replay(payload, cabinet, occurredAt)] : [];
  });
  const known = entries.length;
  for (let left = Number.POSITIVE_INFINITY; entries.length < left; ) {
    left = entries.length;
    const early: typeof entries = [];
    for (const replay of entries) {
      try {
        replay();
      } catch {
        early.push(replay);
      }
      yield;
    }
    entries = early;
  }
  for (const replay of entries) orLeaveOut(cabinet, 'An entry', replay);
  return { isAnyRead: entries.length < known };
}

/** A workspace as it is rebuilt, and what vouches for it. */
export interface MaterializedCabinet {
  workspace: OwnerWorkspaceCabinet;
  cabinet: ReplayedCabinet;
  /** The records that phones sent whole. */
  projections: Projections;
  receipts: CanonicalProjectionReceipt[];
}

/**
 * Rebuilds one workspace from its history. What phones sent whole comes back as it was; the rest is made of what the server
 * keeps in pieces. A record that can't be made is left out with a sentence.
 */
export function* materializeCabinet(workspace: OwnerWorkspaceCabinet): Steps<MaterializedCabinet> {
  const { scope, commands, warnings } = workspace;
  const sent = yield* sentRecordsIn(workspace);
  const told = toldProfile(workspace, sent);
  const profile = told ?? descriptorProfile(workspace, idInRecords(sent, workspace));
  const cabinet = { ...emptyCabinet(scope, profile), warnings };
  const { isAnyRead } = yield* replayAll(commands, cabinet);
  const projections = yield* takeOver(sent, cabinet);
  if (commands.length > 0 && !told && !isAnyRead && projections.size === 0) throw new Error(NOTHING_READ);
  if (cabinet.acknowledgements.size > 0) {
    // What was accepted on a phone came with its own record.
    cabinet.warnings = cabinet.warnings.filter((warning) => warning !== NOT_ACCEPTED_HERE);
  }
  groupRuns(cabinet);
  yield* deriveRecords(cabinet, projections);
  deriveArtifacts(cabinet, projections, workspace.artifactRefs);
  restoreAcceptedLoads(cabinet, workspace.acceptedLoads);
  checkRevisions(cabinet);
  keepRevisions(cabinet);
  if (cabinet.ignored.size > 0) {
    const kinds = [...cabinet.ignored].join(', ');
    cabinet.warnings.push(`The server has entries that this app doesn’t know yet, and keeps them: ${kinds}.`);
  }
  const receipts = extractMutableProjectionReceipts(sent, scope.ownerUserId);
  return { workspace, cabinet, projections, receipts };
}
