import type { LoadDevelopmentRequest } from '../../../account/development-session/request';
import { errorText } from '../../../shared/error-text';
import { ServerRequestError } from '../../../shared/server-request';
import { nowIso } from '../../../shared/times';
import type { CabinetBootstrapReply } from '../../commands/envelope';
import type { RifleProjectileProfile } from '../../model/records/plan-types';
import { givenText } from '../../model/values/field-rules';
import { introduceWorkspace, requireNullableProjectileDiameterCapability } from '../cabinet-scopes';
import type { UnifiedSyncOptions } from './options';

/** What the server knows of the phone's workspaces so far. */
export interface Introductions {
  scopes: Map<string, CabinetBootstrapReply>;
  problems: Map<string, string>;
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
  { scopes, problems }: Introductions,
): Promise<void> {
  let lost: unknown = null;
  const api: LoadDevelopmentRequest = (path, options) =>
    host.api(path, options).catch((error) => {
      if (!isRefusal(error)) lost = error;
      throw error;
    });
  for (const profile of profiles) {
    try {
      if (profile.projectile.diameterInches === null) await requireNullableProjectileDiameterCapability(api);
      const complete = await withChambering(profile, host);
      scopes.set(profile.id, await introduceWorkspace(api, complete, host.repository));
      problems.delete(profile.id);
    } catch (error) {
      if (lost) throw lost;
      problems.set(profile.id, errorText(error, 'The server did not take this workspace.'));
    }
  }
}
