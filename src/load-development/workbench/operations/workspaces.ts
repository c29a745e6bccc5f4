import {
  createRifleProjectileProfile,
  type ProjectileEntry,
  type RifleEntry,
} from '../../model/plans/workspace';
import type { WorkflowTemplate } from '../../model/records/plan-types';
import { at, kept } from '../operation';
import { workspaceRoute } from '../route/route';

const inAccount = at('account');

export const WORKSPACE_OPERATIONS = {
  openWorkspace: inAccount(
    'Open workspace',
    ({ snapshot, ownerUserId }, rifle: RifleEntry, projectile: ProjectileEntry) => {
      const known = snapshot.profiles.find(
        (profile) => profile.rifle.id === rifle.id && profile.projectile.key === projectile.key,
      );
      const profile = known ?? createRifleProjectileProfile({ accountId: ownerUserId, rifle, projectile });
      return {
        keep: known ? [] : kept('profiles', profile),
        go: workspaceRoute(profile.id),
      };
    },
  ),
  saveTemplate: inAccount('Save template', (_, template: WorkflowTemplate) => ({
    keep: kept('templates', template),
  })),
};
