import { printedElsewhere } from '../../../../paper/qr/printed-codes';
import { listOf, membersOf } from '../../../../shared/stored-values';
import { type LinkedTargetBinding, linkedTargetBindingsForRun } from '../../../capture/linked-targets';
import type { DevelopmentArtifact } from '../../../model/records/evidence-types';
import type { DevelopmentRun } from '../../../model/records/run-types';
import type { LoadDevelopmentSnapshot } from '../../../model/records/snapshot';
import { placeAt } from '../../place';
import { type LoadDevelopmentRoute, planRoute, runRoute } from '../../route/route';

// From the code on a printed target to the plan that it was printed for. Nothing here changes a record.

interface Resolved {
  readonly status: 'resolved';
  readonly binding: LinkedTargetBinding;
  readonly route: LoadDevelopmentRoute;
}

interface Unresolved<Status extends string> {
  readonly status: Status;
  readonly message: string;
}

export type LinkedTargetQrResolution = Resolved | Unresolved<'invalid' | 'unmatched' | 'ambiguous'>;

interface Found<Source extends string> {
  readonly source: Source;
  /** Where the target was found. */
  readonly snapshot: LoadDevelopmentSnapshot;
  readonly resolution: Resolved;
}

/** What only the server holds: it can be read, and nothing of it is on the phone. */
export type ServerTargetRecord = Found<'server'>;

export type LinkedTargetQrLookupResult =
  | Found<'local'>
  | ServerTargetRecord
  | ({ readonly source: 'none' } & Unresolved<'invalid' | 'ambiguous' | 'offline' | 'unmatched' | 'stale'>);

/** The plan that the run was made for, as it was then; null when any of it isn't the account's or has gone. */
function planOf(
  run: DevelopmentRun,
  snapshot: LoadDevelopmentSnapshot,
  accountId: string,
): LoadDevelopmentRoute | null {
  const { profile, plan, revision, step } = placeAt(runRoute(run), snapshot);
  const isOwn = [profile, plan, revision].every((record) => record?.accountId === accountId);
  return isOwn && revision && step && revision.branchId === run.branchId ? planRoute(revision) : null;
}

const bears = ({ manifest }: DevelopmentArtifact, code: string): boolean =>
  listOf(manifest.printInstances).some((instance) => membersOf(instance).qrPayload === code);

/** Finds the one target that bears the code, among all that the account has printed. */
export function resolveLinkedTargetQrNavigation(
  snapshot: LoadDevelopmentSnapshot,
  accountId: string,
  payload: string,
): LinkedTargetQrResolution {
  const code = payload.trim();
  if (!code) return { status: 'invalid', message: 'Scan a non-empty linked target QR.' };
  const elsewhere = printedElsewhere(code, 'LD1');
  if (elsewhere) return { status: 'invalid', message: elsewhere.message };
  // A pack's digest takes the phone long, and years of shooting leave thousands: only those with the code are checked.
  const printed = snapshot.artifacts.filter((file) => bears(file, code));
  const found = snapshot.runs
    .filter((run) => run.accountId === accountId && printed.some(({ runId }) => runId === run.id))
    .flatMap((run): Resolved[] => {
      const route = planOf(run, snapshot, accountId);
      if (!route) return [];
      return linkedTargetBindingsForRun(printed, run)
        .filter(({ printInstance }) => printInstance.qrPayload === code)
        .map((binding) => ({ status: 'resolved', binding, route }));
    });
  if (found.length > 1) {
    return {
      status: 'ambiguous',
      message: 'This QR matches more than one retained linked target. No record was opened.',
    };
  }
  return (
    found[0] ?? {
      status: 'unmatched',
      message:
        'This target isn’t in your record: somebody else has printed it, or its plan was deleted. Scan the code on one of your own.',
    }
  );
}

/** Looks on the phone first, and asks the server only for what isn't there. Fails when the server does. */
export async function lookupLinkedTargetQr(
  snapshot: LoadDevelopmentSnapshot,
  accountId: string,
  payload: string,
  online: boolean,
  fetchServerSnapshot?: () => Promise<LoadDevelopmentSnapshot>,
  /** Fails once nobody waits for the answer any more. */
  assertCurrent: () => void = () => {},
): Promise<LinkedTargetQrLookupResult> {
  const local = resolveLinkedTargetQrNavigation(snapshot, accountId, payload);
  if (local.status === 'resolved') return { source: 'local', snapshot, resolution: local };
  if (local.status !== 'unmatched') return { source: 'none', ...local };
  if (!online) {
    const message = 'This QR is not available locally while offline.';
    return { source: 'none', status: 'offline', message };
  }
  if (!fetchServerSnapshot) {
    const message = 'Authenticated server lookup is unavailable.';
    return { source: 'none', status: 'unmatched', message };
  }
  const stored = await fetchServerSnapshot();
  try {
    assertCurrent();
  } catch {
    const message = 'The QR lookup became stale before the server result could be opened.';
    return { source: 'none', status: 'stale', message };
  }
  const resolution = resolveLinkedTargetQrNavigation(stored, accountId, payload);
  if (resolution.status === 'resolved') return { source: 'server', snapshot: stored, resolution };
  return { source: 'none', ...resolution };
}
