/*
 * Builds up an owner's history on one server and compares the workspace reply with it. Two
 * workspaces are opened, one of them left without commands; the other gets a safety
 * acknowledgement and two versions of one load in a single commit. A clock held by the test makes
 * the times exact, and a rename after the commit shows which parts of the reply follow the present
 * and which keep the past.
 */
import { expect, test } from 'vitest';
import { createDevelopmentId } from '../../src/load-development/model/values/ids';
import { startServerWithOwner } from '../testing';
import { openBarePhone } from './testing';

const SIGNED_AT = '2026-05-01T06:00:00.000Z';
const WORKSPACE = '/v1/load-development/workspace?schemaVersion=3';

/**
 * 08:00 at +02:00 is 06:00 in UTC, so the reply must show this time as SIGNED_AT. The ü takes two
 * bytes in UTF-8, so a mix-up of bytes and characters could show here.
 */
const acceptedLoad = (loadId: string, name: string) => ({
  loadId,
  loadVersionId: createDevelopmentId('load version'),
  name,
  recipe: { rifleId: 'ümlaut' },
  source: { planId: createDevelopmentId('plan') },
  notes: '',
  contentHash: 'a'.repeat(64),
  acceptedAt: '2026-05-01T08:00:00+02:00',
});

test('a new phone is given all workspaces of its owner, with their whole history', async () => {
  let time = Date.now();
  const timeNow = () => new Date(time).toISOString();
  const createdAt = timeNow();
  const server = await startServerWithOwner({ now: () => time });
  // Opened first, so it also stands first among the expected cabinets.
  const unused = await openBarePhone(server, server.owner, { id: 'rifle-2', calibre: '.308' });
  const phone = await openBarePhone(server, server.owner);
  const loadId = createDevelopmentId('load');
  // Both share a load id, so they must come back as versions 1 and 2 in the order of the commit.
  const loads = [acceptedLoad(loadId, 'First'), acceptedLoad(loadId, 'Second')];
  const acknowledgement = phone.command('acknowledge_safety_notice', {
    safetyNoticeVersion: 'notice-1',
    locale: 'en-ZA',
    acceptedAt: SIGNED_AT,
    scopeConfirmed: true,
  });
  const commands = [
    acknowledgement,
    ...loads.map((load) => phone.command('accept_load_from_decision', load)),
  ];
  await phone.commit(...commands);
  // The rename happens one second later: it must move updatedAt and leave createdAt alone.
  time += 1000;
  const updatedAt = timeNow();
  // The rifle got a new name since.
  await openBarePhone(server, server.owner, { name: 'Valley rifle' });

  const { scope, ownerUserId } = phone;
  const snapshot = ((await phone.api(WORKSPACE)) as { snapshot: { cabinets: { profile: object }[] } })
    .snapshot;
  const id = expect.stringMatching(/^[0-9a-f]{8}(-[0-9a-f]{4}){3}-[0-9a-f]{12}$/);
  const ids = { projectileDefinitionVersionId: id, rifleSetupVersionId: id, configurationEpochId: id };
  // generatedAt equals updatedAt because the clock stands still after the rename. The diameter is
  // the phone's 0.264 inches in millimetres: 0.264 × 25.4 = 6.7056.
  expect(snapshot).toEqual({
    schemaVersion: 3,
    ownerUserId,
    generatedAt: updatedAt,
    safetyAcknowledgements: [
      {
        id: acknowledgement.commandId,
        ownerUserId,
        version: 'notice-1',
        locale: 'en-ZA',
        acceptedAt: SIGNED_AT,
      },
    ],
    cabinets: [
      expect.objectContaining({ scope: unused.scope, commands: [], acceptedLoads: [] }),
      {
        scope,
        rifle: {
          id: scope.rifleId,
          clientKey: 'rifle-1',
          name: 'Valley rifle',
          make: null,
          model: null,
          caliber: '6.5 mm',
        },
        projectile: {
          id: scope.projectileDefinitionId,
          clientKey: 'fielding-140',
          stableId: 'fielding-140',
          version: 1,
          versionId: id,
          manufacturer: 'Fielding',
          model: 'Match',
          weightGrains: '140',
          diameter: '6.7056',
          partNumber: null,
        },
        profile: {
          id: scope.rifleProjectileProfileId,
          ownerUserId,
          rifleId: scope.rifleId,
          projectileDefinitionId: scope.projectileDefinitionId,
          ...ids,
          name: 'Valley rifle / Fielding Match 140 gr',
          notes: '',
          createdAt,
          updatedAt,
        },
        workspace: {
          id: scope.workspaceId,
          ownerUserId,
          rifleProjectileProfileId: scope.rifleProjectileProfileId,
          createdAt,
          updatedAt,
        },
        commands,
        artifactRefs: [],
        aiAuditRefs: [],
        acceptedLoads: loads.map((load, i) => ({
          ...load,
          rifleId: scope.rifleId,
          version: i + 1,
          acceptedAt: SIGNED_AT,
        })),
      },
    ],
  });
});
