/*
 * Checks the two sources a restored workspace can come from. `exactProfileFrom` goes through the
 * projections and keeps the last profile a phone sent, refusing one that belongs to another
 * workspace; `descriptorProfile` builds one from the server's own description. Both are fed the
 * same `workspace`, whose ids come from `receipt`, so `knownProfile` is the basis of the expected
 * result in either case.
 */
import { expect, test } from 'vitest';
import type { Stored } from '../../shared/stored-values';
import { knownProfile, receipt, serverId } from '../commands/testing/history';
import { descriptorProfile, exactProfileFrom } from './profile';

const { scope } = receipt;
const T = '2026-05-01T06:00:00.000Z';

const workspace = {
  schemaVersion: 3,
  scope,
  rifle: { clientKey: 'rifle-1', name: 'Ridge rifle', caliber: '6.5 mm' },
  projectile: {
    clientKey: 'fielding-140',
    versionId: receipt.projectileDefinitionVersionId,
    version: 3,
    manufacturer: 'Fielding',
    model: 'Match',
    weightGrains: 140,
    diameter: 5.6896,
    partNumber: '',
  },
  profile: {
    projectileDefinitionVersionId: receipt.projectileDefinitionVersionId,
    rifleSetupVersionId: receipt.rifleSetupVersionId,
    configurationEpochId: receipt.rifleConfigurationEpochId,
    name: 'n'.repeat(800),
    notes: '',
    createdAt: T,
    updatedAt: T,
  },
};

const versions = {
  projectileDefinitionVersionId: receipt.projectileDefinitionVersionId,
  rifleSetupVersionId: receipt.rifleSetupVersionId,
  rifleConfigurationEpochId: receipt.rifleConfigurationEpochId,
};

const projection = (entityVersion: number, members: Stored = {}, operation = 'updated') => ({
  entityType: 'rifle_projectile_profile',
  entityId: knownProfile.id,
  entityVersion,
  operation: operation as 'updated' | 'deleted',
  snapshot: { ...knownProfile, ...members },
});

test('the last version that a phone sent is the workspace, whatever the server has moved on to', () => {
  // Only the setup version differs from the workspace. `SCOPE_LABELS` doesn't list the version
  // ids, so this scope is accepted and kept as sent.
  const canonicalScope = { ...scope, ...versions, rifleSetupVersionId: serverId('an older setup') };
  // The versions come out of order: 5 is taken, 7 replaces it, and 6 is skipped as lower than 7.
  const sent = [5, 7, 6].map((version) =>
    projection(version, { name: `Version ${version}`, canonicalScope }),
  );
  expect(exactProfileFrom(workspace, sent)).toEqual({ ...knownProfile, name: 'Version 7', canonicalScope });
  expect(exactProfileFrom(workspace, [projection(1)])?.canonicalScope).toEqual({ ...scope, ...versions });
  // The deletion has the same version, 7, as a profile before it. Only lower versions are skipped,
  // so it counts and clears the result.
  expect(exactProfileFrom(workspace, [...sent, projection(7, {}, 'deleted')])).toBeNull();
  expect(exactProfileFrom(workspace, [])).toBeNull();
});

const unmeasured = { ...knownProfile.projectile, diameterInches: null };

// Each row spoils a profile that is otherwise accepted, so the message shows which check stopped
// it. A null diameter passes from schema 3 on, so that row also lowers the reply's version to 2.
test.each([
  [{ canonicalScope: undefined }, {}, 'is not Android-shaped.'],
  [{ id: serverId('another') }, {}, 'does not match its command envelope.'],
  [{ accountId: serverId('somebody') }, {}, 'crossed its canonical cabinet scope.'],
  [
    { canonicalScope: { ...scope, workspaceId: serverId('another') } },
    {},
    'crossed its canonical cabinet scope.',
  ],
  [{ projectile: unmeasured }, { schemaVersion: 2 }, 'diameter is invalid for a legacy workspace schema.'],
  [{ projectile: { ...unmeasured, diameterInches: 0 } }, {}, 'diameter must be null or a positive number.'],
  [{ scopeFingerprint: 'another' }, {}, 'scope fingerprint is invalid.'],
])('refuses a workspace that was sent as another: %#', (members, reply, message) => {
  expect(() => exactProfileFrom({ ...workspace, ...reply }, [projection(1, members)])).toThrow(message);
});

test('a workspace that no phone sent is made of what the server knows of it', () => {
  const { rifle, projectile } = workspace;
  // 5.6896 mm / 25.4 is 0.224 in, and version 3 becomes the text `3`. The name of 800 letters
  // comes back uncut.
  expect(descriptorProfile(workspace)).toEqual({
    ...knownProfile,
    canonicalScope: { ...scope, ...versions },
    name: workspace.profile.name,
    projectile: { ...knownProfile.projectile, diameterInches: 0.224, catalogVersion: '3' },
  });
  // Without client keys the rifle goes by its id in the scope and the projectile by its version
  // id; a null diameter stays null instead of becoming 0.
  const unnamed = {
    ...workspace,
    rifle: { ...rifle, clientKey: null },
    projectile: { ...projectile, clientKey: null, diameter: null },
  };
  const id = serverId('as its records name it');
  expect(descriptorProfile(unnamed, id)).toMatchObject({
    id,
    rifle: { id: scope.rifleId },
    projectile: { key: receipt.projectileDefinitionVersionId, rifleId: scope.rifleId, diameterInches: null },
  });
});
