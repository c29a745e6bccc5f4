import type { LoadDevelopmentRequest } from '../../../account/development-session/request';
import { errorText } from '../../../shared/error-text';
import { ServerRequestError } from '../../../shared/server-request';
import { membersOf } from '../../../shared/stored-values';
import { nowIso } from '../../../shared/times';
import type { CabinetBootstrapReply } from '../../commands/envelope';
import type { RifleProjectileProfile } from '../../model/records/plan-types';
import { givenText } from '../../model/values/field-rules';
import { introduceWorkspace, requireNullableProjectileDiameterCapability } from '../cabinet-scopes';
import { registerLoadDevelopmentDevice } from '../device';
import type { UnifiedSyncOptions } from './options';

/**
 * What the server knows of the phone and its workspaces. Once a start is enough, unless the server is put back from a
 * backup or says that it doesn't know them.
 */
export interface Introductions {
  isPhoneKnown: boolean;
  /** An earlier pass has made them. */
  areOld: boolean;
  scopes: Map<string, CabinetBootstrapReply>;
  problems: Map<string, string>;
}

export const noIntroductions = (): Introductions => ({
  isPhoneKnown: false,
  areOld: false,
  scopes: new Map(),
  problems: new Map(),
});

export function forgetIntroductions(introductions: Introductions): void {
  introductions.isPhoneKnown = false;
  introductions.areOld = false;
  introductions.scopes.clear();
  introductions.problems.clear();
}

async function requireAtomicSync(api: LoadDevelopmentRequest): Promise<void> {
  const { atomicWorkspaceSync } = membersOf(await api('/v1/load-development/capabilities'));
  if (atomicWorkspaceSync === 1) return;
  throw new Error(
    'Server update required for resumable atomic workspace sync. Local data remains stored; do not repeat Save.',
  );
}

export async function introducePhone(
  { api, device }: Pick<UnifiedSyncOptions, 'api' | 'device'>,
  introductions: Introductions,
): Promise<void> {
  if (introductions.isPhoneKnown) return;
  await requireAtomicSync(api);
  await registerLoadDevelopmentDevice({ api, device });
  introductions.isPhoneKnown = true;
}

type Host = Pick<UnifiedSyncOptions, 'api' | 'repository' | 'chamberingOf'>;

/** The server takes no rifle without its chambering, which may have been entered since the workspace was opened. */
async function withChambering(
  profile: RifleProjectileProfile,
  { repository, chamberingOf }: Host,
): Promise<RifleProjectileProfile> {
  const calibre = profile.rifle.calibre || givenText(chamberingOf?.(profile.rifle.id)?.trim(), 'Calibre');
  if (!calibre || calibre === profile.rifle.calibre) return profile;
  const complete = { ...profile, rifle: { ...profile.rifle, calibre }, updatedAt: nowIso() };
  await repository.saveProfile(complete);
  return complete;
}

/** A refusal concerns what was sent. Anything else would meet the next request, too. */
const isRefusal = (error: unknown): boolean =>
  error instanceof ServerRequestError && [400, 404, 409, 413, 422].includes(error.status);

/** Makes the workspaces known that aren't yet. One that the server can't take holds up no other. */
export async function introduceWorkspaces(
  host: Host,
  profiles: readonly RifleProjectileProfile[],
  { scopes, problems }: Pick<Introductions, 'scopes' | 'problems'>,
): Promise<void> {
  let lost: unknown = null;
  const api: LoadDevelopmentRequest = (path, options) =>
    host.api(path, options).catch((error) => {
      if (!isRefusal(error)) lost = error;
      throw error;
    });
  let capability: Promise<unknown> | undefined;
  for (const profile of profiles) {
    try {
      if (profile.projectile.diameterInches === null) {
        capability ??= requireNullableProjectileDiameterCapability(api);
        await capability;
      }
      const complete = await withChambering(profile, host);
      scopes.set(profile.id, await introduceWorkspace(api, complete, host.repository));
      problems.delete(profile.id);
    } catch (error) {
      if (lost) throw lost;
      problems.set(profile.id, errorText(error, 'The server did not take this workspace.'));
    }
  }
}
