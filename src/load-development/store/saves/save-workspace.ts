/*
 * Saves rifle/projectile workspaces and attaches the server's scope to a stored one. An ordinary
 * save lets one workspace exist for each pair of rifle and projectile in an account. Attaching the
 * scope starts from the stored profile, reads the commands queued about it, picks a date later
 * than those that may have gone out, and then writes the profile and brings the queue into line.
 * These steps share one transaction, so a refusal on the way must undo them together.
 */
import { isRecord } from '../../../shared/stored-values';
import { nowIso } from '../../../shared/times';
import { profiles } from '../../kinds/plan-kinds';
import { isMoved } from '../../kinds/record-members';
import { rifleProjectileScopeFingerprint } from '../../model/plans/workspace';
import type { CanonicalScope, RifleProjectileProfile } from '../../model/records/plan-types';
import { canonicalDevelopmentJson } from '../../model/values/fingerprint';
import { insertOutbox } from '../queue/outbox';
import { isPulled, type StoreHandle, type WriteOptions } from '../tables/handle';
import { changeRecord, readRecord, storedRecord } from '../tables/record-rows';
import { assertOwner, assertPlace, saveVersion } from './write-rules';

/**
 * The last millisecond that a JavaScript Date can hold; toISOString throws beyond it.
 */
const LATEST_MS = 8_640_000_000_000_000;

export async function findProfile(
  handle: StoreHandle,
  rifleId: string,
  projectileKey: string,
): Promise<RifleProjectileProfile | null> {
  const row = await handle.first(
    'SELECT payload_json FROM ld_profiles WHERE account_id = ? AND rifle_id = ? AND projectile_key = ?',
    [handle.accountId, rifleId, projectileKey],
  );
  return row && readRecord('profiles', String(row.payload_json));
}

/**
 * Reckons the fingerprint anew from account, rifle and projectile, so that the one kept in the
 * profile can be checked against it.
 */
const scopeFingerprint = ({ accountId, rifle, projectile }: RifleProjectileProfile) =>
  rifleProjectileScopeFingerprint(accountId, rifle.id, projectile.key);

export async function saveProfileIn(
  transaction: StoreHandle,
  profile: RifleProjectileProfile,
  options?: WriteOptions,
): Promise<boolean> {
  await assertPlace(transaction, 'profiles', profile);
  profiles.proof?.(profile);
  const { rifle, projectile } = profile;
  const present = await findProfile(transaction, rifle.id, projectile.key);
  // The same id means a version of the same workspace, which is for saveVersion to judge. Another
  // id for the same pair would be a second workspace.
  if (present && present.id !== profile.id) {
    const rest = isPulled(options) ? ` “${profile.name}” of another phone stays on the server.` : '';
    throw new Error(`This rifle/projectile workspace already exists.${rest}`);
  }
  return saveVersion(transaction, 'profiles', profile, options);
}

/** A command about the workspace, as it was queued at some time. */
interface ProfileCommand {
  id: string;
  payloadJson: string;
  state: string;
  attempts: number;
  createdAt: string;
  /** Without the scope the server can't tell where the workspace belongs. */
  isScoped: boolean;
  /**
   * Taken from the payload as it is; timeAfter checks it before use.
   */
  updatedAt: unknown;
}

/**
 * Gives the workspace the server's ids, once. The server may have seen earlier versions, so the new one is dated later
 * than all of them; what was queued without the ids is completed or, once it went out, replaced.
 */
export async function reconcileProfileCanonicalScopeIn(
  transaction: StoreHandle,
  profile: RifleProjectileProfile,
  scope: CanonicalScope,
  time = nowIso(),
): Promise<RifleProjectileProfile> {
  const { accountId } = transaction;
  assertOwner(accountId, profile, 'Rifle/projectile profile');
  if (scope.ownerUserId !== accountId) {
    throw new Error('Canonical profile scope cannot cross the verified account boundary.');
  }
  const stored = await storedRecord(transaction, 'profiles', profile.id);
  // Covers two cases at once: with no stored row the left side is undefined, and a row of another
  // account has another id.
  if (stored?.record.accountId !== accountId) {
    throw new Error('Canonical scope cannot be attached to a missing rifle/projectile profile.');
  }
  assertSameIdentity(stored.record, profile);
  const attached = stored.record.canonicalScope;
  // The same scope given again passes, so the call can be repeated; a different one is refused for
  // good.
  if (attached && canonicalDevelopmentJson(attached) !== canonicalDevelopmentJson(scope)) {
    throw new Error('Canonical profile scope cannot be reassigned after reconciliation.');
  }

  const commands = await profileCommands(transaction, profile.id);
  // Attempts count as well as the state: a command that is pending again after one attempt may
  // have reached the server.
  const sent = commands.filter(({ state, attempts }) => attempts > 0 || SENT_STATES.includes(state));
  const updatedAt = timeAfter(stored.record, sent, time);
  // Built on the stored record, not on the given profile, whose other changes are therefore not
  // saved. If the scope was attached before, the stored date stays and the reckoned one is
  // dropped.
  const scoped = attached ? stored.record : { ...stored.record, canonicalScope: { ...scope }, updatedAt };
  const payload = canonicalDevelopmentJson(scoped);
  if (payload !== stored.payload) await changeRecord(transaction, 'profiles', scoped, payload);

  // Runs even if the profile didn't change, as commands without the scope may still be in the
  // queue.
  await replaceUnscoped(transaction, scoped, payload, { commands, sent });
  return scoped;
}

/** What never went out is completed; what went out without the ids is followed by one command that has them. */
async function replaceUnscoped(
  transaction: StoreHandle,
  { id: entityId, updatedAt }: RifleProjectileProfile,
  payloadJson: string,
  { commands, sent }: Record<'commands' | 'sent', readonly ProfileCommand[]>,
): Promise<void> {
  // Each of these gets the whole payload of the scoped profile, not just the scope added to its
  // old one.
  const unsent = commands.filter((command) => !command.isScoped && isUntried(command));
  for (const { id } of unsent) {
    const sql = 'UPDATE ld_outbox SET payload_json = ?, updated_at = ? WHERE id = ?';
    await transaction.run(sql, [payloadJson, updatedAt, id]);
  }
  const unscoped = sent.filter(({ isScoped }) => !isScoped);
  if (unscoped.length === 0) return;
  // One command with the scope is enough, be it one completed just above or one queued earlier,
  // even if that was delivered. A superseded one doesn't count. This keeps a repeated call from
  // queueing another.
  const isQueued =
    unsent.length > 0 || commands.some(({ isScoped, state }) => isScoped && state !== 'superseded');
  if (!isQueued) {
    const operation = 'reconcile_rifle_projectile_profile';
    await insertOutbox(transaction, { entityType: 'profile', entityId, operation, payloadJson }, updatedAt);
  }
  for (const { id, attempts, state } of unscoped) {
    // Only a command that was tried and isn't finished is superseded. A failed one with 1 attempt
    // is; a delivered one stays as a record of what went out, and one in flight with 0 attempts is
    // left alone.
    if (attempts === 0 || !UNFINISHED_STATES.includes(state)) continue;
    const sql =
      "UPDATE ld_outbox SET state = 'superseded', next_attempt_at = NULL, updated_at = ? WHERE id = ?";
    await transaction.run(sql, [updatedAt, id]);
  }
}

const isUntried = ({ state, attempts }: ProfileCommand) => state === 'pending' && attempts === 0;

/**
 * A pending command is missing here on purpose of the sum: its attempts tell whether it counts as
 * sent.
 */
const SENT_STATES = ['in_flight', 'failed', 'delivered'];
const UNFINISHED_STATES = ['pending', 'in_flight', 'failed'];

function assertSameIdentity(stored: RifleProjectileProfile, given: RifleProjectileProfile): void {
  const fingerprint = scopeFingerprint(stored);
  // The first check compares the given profile with the stored one. The other two look at the
  // stored one alone: its projectile must belong to its rifle, and its fingerprint must match its
  // parts.
  if (
    isMoved('profiles', stored, given) ||
    stored.projectile.rifleId !== stored.rifle.id ||
    stored.scopeFingerprint !== fingerprint
  ) {
    throw new Error(
      'Canonical scope reconciliation cannot change profile identity or rifle/projectile ownership.',
    );
  }
}

async function profileCommands(transaction: StoreHandle, profileId: string): Promise<ProfileCommand[]> {
  const rows = await transaction.all(
    "SELECT * FROM ld_outbox WHERE account_id = ? AND entity_type = 'profile' AND entity_id = ? ORDER BY rowid",
    [transaction.accountId, profileId],
  );
  return rows.map((row) => {
    const id = String(row.id);
    const payloadJson = String(row.payload_json);
    const payload = commandPayload(id, payloadJson);
    // The payload must name the same profile and account as the columns the row was found by. One
    // crossed row stops the whole reconciliation, before anything is written.
    if (payload.id !== profileId || payload.accountId !== transaction.accountId) {
      throw new Error('Profile outbox reconciliation encountered a crossed owner or entity identity.');
    }
    return {
      id,
      payloadJson,
      state: String(row.state),
      attempts: Number(row.attempt_count),
      createdAt: String(row.created_at),
      isScoped: Boolean(payload.canonicalScope),
      updatedAt: payload.updatedAt,
    };
  });
}

function commandPayload(id: string, text: string): Record<string, unknown> {
  let payload: unknown;
  try {
    payload = JSON.parse(text);
  } catch (cause) {
    // The parser's error is kept as the cause, while the message names the command that has to be
    // looked at.
    throw new Error(`Profile outbox record ${id} contains invalid JSON.`, { cause });
  }
  if (!isRecord(payload)) throw new Error(`Profile outbox record ${id} must contain an object payload.`);
  return payload;
}

/** The given time, or just after all that the server may have seen of the workspace. */
function timeAfter(stored: RifleProjectileProfile, sent: readonly ProfileCommand[], time: string): string {
  const valid = (text: string, refusal: string): number => {
    const ms = Date.parse(text);
    if (Number.isNaN(ms)) throw new Error(refusal);
    return ms;
  };
  const badProfile = 'Canonical scope reconciliation requires valid profile timestamps.';
  const wantedMs = valid(time, badProfile);
  const seenMs = [valid(stored.updatedAt, badProfile)];
  for (const { id, createdAt, updatedAt } of sent) {
    seenMs.push(valid(createdAt, `Profile outbox record ${id} has an invalid command timestamp.`));
    // A payload without a date in text is passed over and the command's own date must do. A text
    // that isn't a date is refused.
    if (typeof updatedAt !== 'string') continue;
    seenMs.push(valid(updatedAt, `Profile outbox record ${id} has an invalid payload timestamp.`));
  }
  // A wanted time later than everything seen is taken as it is. Otherwise the latest one seen wins
  // by a millisecond: wanted 10:00:03, seen 10:00:00 and 10:00:05, gives 10:00:05.001. Equal times
  // move on by a millisecond too, so the new version is strictly later.
  const newMs = Math.max(wantedMs, ...seenMs.map((ms) => ms + 1));
  if (newMs > LATEST_MS) {
    throw new Error('Canonical scope reconciliation timestamp exceeds the supported date range.');
  }
  return new Date(newMs).toISOString();
}
