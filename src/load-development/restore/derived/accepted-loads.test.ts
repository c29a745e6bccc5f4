import { expect, test } from 'vitest';
import { membersOf, type Stored } from '../../../shared/stored-values';
import { knownProfile, receipt, serverId, toldOf } from '../../commands/testing/history';
import type { AcceptedLoad } from '../../model/records/outcome-types';
import { developmentFingerprint } from '../../model/values/fingerprint';
import { restoreAcceptedLoads } from './accepted-loads';
import { restoredFrom } from './testing/restored';
import { wholePlan } from './testing/whole-plan';

const { run, load, records } = wholePlan();
const told = toldOf(records);
const { payload } = told.find(({ type }) => type === 'accept_load_from_decision')!;
/** As the server lists it. */
const listed: Stored = { ...payload, rifleId: receipt.scope.rifleId, version: 1 };

function restoredLoads(...loads: Stored[]) {
  const cabinet = restoredFrom(told);
  restoreAcceptedLoads(cabinet, loads);
  return { loads: [...cabinet.acceptedLoads.values()], warnings: cabinet.warnings };
}

const withRecipe = (members: Stored): Stored => ({
  ...listed,
  recipe: { ...membersOf(listed.recipe), ...members },
});

test('a load that a phone accepted comes back to the letter', () => {
  expect(restoredLoads(listed, listed)).toEqual({ loads: [load], warnings: [] });
});

test('a load that was accepted elsewhere comes back as the server has it', () => {
  const elsewhere = {
    ...withRecipe({ recordSnapshot: null, powderLotId: 'Lot 7 / 2026', brassLotId: null }),
    loadId: serverId('load'),
    loadVersionId: serverId('version'),
  };
  const { loads, warnings } = restoredLoads(elsewhere);
  const { contentFingerprint, ...content } = loads[0]!;
  expect(warnings).toEqual([]);
  expect(contentFingerprint).toBe(developmentFingerprint(content));
  expect(content).toMatchObject({
    loadId: serverId('load'),
    loadVersionId: serverId('version'),
    rifleId: knownProfile.rifle.id,
    name: 'Winter load',
    recipe: {
      powder: load.recipe.powder,
      powderCharge: load.recipe.powderCharge,
      powderLotId: 'Lot 7 / 2026',
      primer: null,
      fixedRecipeSnapshot: { powderName: 'N 150' },
    },
    provenance: { ...load.provenance, analysisFingerprint: expect.any(String) },
    createdAt: load.createdAt,
  });
});

test('of several versions of a load the latest is restored', () => {
  const version = (name: string, acceptedAt: string) => ({
    ...withRecipe({ recordSnapshot: undefined }),
    loadVersionId: serverId(name),
    acceptedAt,
    name,
  });
  const { loads, warnings } = restoredLoads(
    version('second', '2026-09-02T10:00:00+02:00'),
    version('first', '2026-09-01T10:00:00+02:00'),
  );
  expect(loads.map(({ name }) => name)).toEqual(['second']);
  expect(warnings).toEqual(['An earlier version of the load first stays on the server.']);
});

const changedReceipt = (members: Partial<AcceptedLoad>): Stored =>
  withRecipe({ recordSnapshot: { ...load, ...members } });
const RECEIPT = 'retained receipt changed its owner, lineage or fingerprint.';

test.each<[string, Stored, string]>([
  ['whose record was changed', changedReceipt({ name: 'Summer load' }), RECEIPT],
  ['of another workspace', changedReceipt({ rifleProjectileProfileId: serverId('other') }), RECEIPT],
  [
    'of an unknown decision',
    { ...listed, source: { ...membersOf(listed.source), decisionId: run.id } },
    'crossed its retained plan, revision, analysis, decision, or candidate lineage.',
  ],
  ['for another rifle', withRecipe({ rifleId: run.id }), 'recipe crossed its cabinet rifle.'],
  [
    'with more than this app knows',
    withRecipe({ recordSnapshot: null, wads: 2 }),
    'recipe contains unsupported fields: wads.',
  ],
  [
    'whose charge is two charges',
    withRecipe({
      recordSnapshot: null,
      charge: { canonicalValue: '54.5', canonicalUnit: 'gr', enteredValue: '45.5', enteredUnit: 'gr' },
    }),
    'charge entered and canonical decimal values disagree.',
  ],
])('a load %s is left out, with a sentence', (_, bad, reason) => {
  const { loads, warnings } = restoredLoads(bad, listed);
  expect(loads).toEqual([load]);
  expect(warnings).toEqual([`An accepted load stays on the server: Canonical accepted load 1 ${reason}`]);
});

test('another account’s load ends the restore', () => {
  expect(() => restoredLoads(changedReceipt({ accountId: serverId('other') }))).toThrow(RECEIPT);
});
