import { atOnce, type Steps } from '../../shared/in-turns';
import { findIn } from '../kinds/find-records';
import { COLLECTIONS } from '../kinds/kinds';
import type { DevelopmentRun } from '../model/records/run-types';
import type { Collection, LoadDevelopmentSnapshot, RecordIn } from '../model/records/snapshot';
import { developmentFingerprint } from '../model/values/fingerprint';
import type { CabinetBootstrapReply, SyncCommand } from './envelope';
import { PLAN_TELLINGS } from './plans/tellings';
import { createCanonicalRevisionIdentityResolver } from './revision-identities';
import { RUN_TELLINGS } from './runs/tellings';
import { type CommandWorld, TEMPLATE_WITHOUT_WORKSPACE, type Telling } from './telling';

const TELLINGS: { readonly [Name in Collection]?: Telling<Name> } = { ...PLAN_TELLINGS, ...RUN_TELLINGS };

/** The server hasn't met the record's workspace yet. */
export class UnknownWorkspaceError extends Error {}

export interface GraphInput {
  snapshot: LoadDevelopmentSnapshot;
  /** What the server answered for each workspace, by the phone's id of it. */
  receipts: ReadonlyMap<string, CabinetBootstrapReply>;
  deviceId: string;
}

export function createCommandWorld(
  { snapshot, receipts, deviceId }: GraphInput,
  heardRuns: ReadonlyMap<string, DevelopmentRun> = new Map(),
): CommandWorld {
  const identities = createCanonicalRevisionIdentityResolver(snapshot);
  return {
    snapshot,
    find: findIn(snapshot),
    placeOf(profileId) {
      const receipt = receipts.get(profileId);
      if (receipt) return { deviceId, receipt, identities };
      throw new UnknownWorkspaceError(
        'Every normalized Load Development plan needs a reconciled cabinet profile.',
      );
    },
    templateWorkspaceId() {
      const [first] = [...receipts.keys()].sort();
      if (first) return first;
      throw new Error(TEMPLATE_WITHOUT_WORKSPACE);
    },
    heardRun: (runId) => heardRuns.get(runId) ?? null,
  };
}

/** What the server is told of one record beside the record itself. */
export function* tellRecord<Name extends Collection>(
  name: Name,
  record: RecordIn<Name>,
  world: CommandWorld,
): Steps<SyncCommand[]> {
  const tell = TELLINGS[name] as Telling<Name> | undefined;
  return tell ? yield* tell(record, world) : [];
}

/** All that an account's records mean to the server, each command once. */
export function buildCanonicalNormalizedDevelopmentSnapshot(input: GraphInput): SyncCommand[] {
  const { compareRevisionIds } = createCanonicalRevisionIdentityResolver(input.snapshot);
  // A revision follows the one that it was made of.
  const revisions = [...input.snapshot.revisions].sort((a, b) => compareRevisionIds(a.id, b.id));
  const snapshot = { ...input.snapshot, revisions };
  const world = createCommandWorld({ ...input, snapshot });
  const commands = new Map<string, SyncCommand>();
  // Parents are told before their children: each command finds what it speaks of.
  const told = COLLECTIONS.flatMap((name) =>
    snapshot[name].flatMap((record) => atOnce(tellRecord(name, record, world))),
  );
  for (const command of told) {
    const first = commands.get(command.commandId);
    if (first && developmentFingerprint(first) !== developmentFingerprint(command)) {
      throw new Error(
        `Canonical command ${command.commandId} was produced with conflicting immutable payloads.`,
      );
    }
    if (!first) commands.set(command.commandId, command);
  }
  return [...commands.values()];
}
