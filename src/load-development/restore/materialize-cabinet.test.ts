/*
 * Tests the whole way from a list of commands to a rebuilt cabinet. Histories are mixed from two
 * sources: toldOf gives the records in pieces, as commands to replay, and sentWhole gives them as
 * whole snapshots. The tests then look at which source won, which warnings were left and which
 * receipts came out. All of them share one set of records, so a test must copy what it changes.
 */
import { expect, test } from 'vitest';
import { atOnce } from '../../shared/in-turns';
import type { Stored } from '../../shared/stored-values';
import type { SyncCommand } from '../commands/envelope';
import { knownProfile, serverId, toldOf } from '../commands/testing/history';
import type { LoadDevelopmentSnapshot } from '../model/records/snapshot';
import { createDevelopmentId } from '../model/values/ids';
import { template } from '../store/testing/whole-workspace';
import { wholePlan } from './derived/testing/whole-plan';
import { prepareCanonicalAndroidSnapshot } from './owner-workspace';
import { cabinetOf, OWNER, replyOf, sentWhole } from './testing/owner-reply';

const { run, records } = wholePlan();
const [plan] = records.plans!;

function materialized(commands: readonly SyncCommand[]) {
  // The round trip through JSON makes the reply plain data, as it would arrive over the network.
  // Members that are undefined vanish in it, which the case with createdAt below relies on.
  const reply = JSON.parse(JSON.stringify(replyOf(cabinetOf(commands))));
  return atOnce(prepareCanonicalAndroidSnapshot(reply, OWNER))[0]!;
}

/** The command with other members in its projection. */
const resent = (command: SyncCommand, members: Stored): SyncCommand => {
  // A fresh command ID makes the copy an entry of its own beside the original. The given members
  // are spread last, so they replace those of the projection.
  const commandId = createDevelopmentId('resent');
  return { ...command, commandId, payload: { ...command.payload, ...members } };
};

const named = (title: string) => sentWhole({ plans: [{ ...plan!, title }] })[0]!;

test('what phones sent whole comes back exactly as it was, whatever the rest of the history made of it', () => {
  const sent: Partial<LoadDevelopmentSnapshot> = { ...records, profiles: [knownProfile] };
  const { cabinet, receipts } = materialized([...sentWhole(sent), ...toldOf(records)]);
  expect(cabinet.warnings).toEqual([]);
  expect([...cabinet.plans.values()]).toEqual(records.plans);
  expect([...cabinet.revisions.values()]).toEqual(records.revisions);
  expect([...cabinet.runs.values()]).toEqual([run]);
  expect([...cabinet.batches.values()]).toEqual(records.developmentBatches);
  expect([...cabinet.analyses.values()]).toEqual(records.analyses);
  // Profile, plan and run get receipts; the branches, revisions, batches and analyses that were
  // sent whole along with them don't.
  expect(receipts.map(({ entityType, entityId }) => [entityType, entityId])).toEqual([
    ['rifle_projectile_profile', knownProfile.id],
    ['development_plan', plan!.id],
    ['test_run', run.id],
  ]);
});

test('a history that stands upside down is read all the same', () => {
  // Read backwards, an entry can come before what it speaks of and throw. The replay keeps such
  // entries for another pass until a pass no longer shortens the list, so both orders must end
  // with the same warnings and revisions.
  const told = toldOf(records);
  const [inOrder, reversed] = [materialized(told).cabinet, materialized([...told].reverse()).cabinet];
  expect(reversed.warnings).toEqual(inOrder.warnings);
  expect(reversed.revisions).toEqual(inOrder.revisions);
  expect([...reversed.runs.keys()]).toEqual([...inOrder.runs.keys()]);
});

test('of several versions the last one counts, and of what phones join both', () => {
  const later = resent(named('Third'), { entityVersion: 1 });
  const versions = [named('First'), named('Second'), later];
  // Both templates have one id, and the newer stands first. The expected templates[0] shows that
  // the later updatedAt wins here, not the later place in the history.
  const templates = ['2026-06-02', '2026-06-01'].map((day) => ({
    ...template,
    id: serverId('template'),
    accountId: OWNER,
    updatedAt: `${day}T06:00:00.000Z`,
  }));
  const { cabinet, receipts } = materialized([
    ...toldOf(records),
    ...versions,
    ...templates.flatMap((each) => sentWhole({ templates: [each] })),
  ]);
  expect([...cabinet.plans.values()].map(({ title }) => title)).toEqual(['Third']);
  expect([...cabinet.templates.values()]).toEqual([templates[0]]);
  expect(receipts).toHaveLength(3);
});

test('a run from before there were summaries and function checks has none of them', () => {
  // Taking both members out of each result imitates the older shape, which the type no longer
  // allows, hence the cast. They must come back as empty lists, not stay undefined.
  const results = run.results.map(({ captures, functionObservations, ...result }) => result);
  const { cabinet } = materialized([
    ...toldOf(records),
    ...sentWhole({ runs: [{ ...run, results } as never] }),
  ]);
  const empty = { captures: [], functionObservations: [] };
  expect(cabinet.runs.get(run.id)).toEqual({
    ...run,
    results: results.map((each) => ({ ...each, ...empty })),
  });
});

test('a deleted record is gone, and so is what can’t stand without it', () => {
  // Both revisions hang on this one branch. With it gone, checkRevisions finds no branch of their
  // plan and drops them with a warning, and the plan doesn't outlast them.
  const deleted = resent(sentWhole({ branches: records.branches })[0]!, { operation: 'deleted' });
  const { cabinet } = materialized([...toldOf(records), deleted]);
  expect([cabinet.branches.size, cabinet.revisions.size, cabinet.plans.size]).toEqual([0, 0, 0]);
  expect(cabinet.warnings).toContainEqual(expect.stringContaining('its branch is missing'));
});

// Each row spoils one thing in an otherwise good plan and names the warning it must cause.
test.each<[members: Stored, reason: string]>([
  [{ snapshotHash: 'a'.repeat(64) }, 'failed its content hash.'],
  [{ schemaVersion: 2 }, 'Canonical Android projection version is unsupported.'],
  [{ entityId: serverId('another') }, 'does not match its command envelope.'],
  [{ snapshot: { ...plan, rifleProjectileProfileId: 'another' } }, 'profile scope.'],
  [{ snapshot: { ...plan, schemaVersion: 2 } }, 'is not an Android schema-v1 record.'],
  [{ snapshot: { ...plan, createdAt: undefined } }, 'Plan is incomplete.'],
])('a plan that was sent with %j gives way to what the rest of the history says', (members, reason) => {
  const { cabinet } = materialized([...toldOf(records), resent(named('Sent'), members)]);
  // The spoiled plan is titled 'Sent', so the original title proves that the plan came from the
  // replayed pieces. The exact list of warnings also shows that nothing else was lost.
  expect(cabinet.plans.get(plan!.id)?.title).toBe(plan!.title);
  expect(cabinet.warnings).toEqual([expect.stringContaining(reason)]);
});

test('a record of another account ends it all', () => {
  // Unlike the spoiled plans above, this one isn't left out with a warning: the error ends the
  // whole restore.
  const stranger = resent(named('Sent'), { snapshot: { ...plan, accountId: serverId('a stranger') } });
  expect(() => materialized([...toldOf(records), stranger])).toThrow('a record of another account');
});

test('a workspace that no phone sent has the id by which its records call it', () => {
  const id = serverId('as an earlier release named it');
  const inOwn = <Item>(item: Item) => ({ ...item, rifleProjectileProfileId: id });
  const own = [inOwn(plan!)];
  // No profile is sent, so the id is the one that most records name. Among those sent here, the
  // plan and its branch make two for id against one for the stray plan, which is then missing from
  // the result.
  const stray = { ...plan!, id: serverId('stray'), rifleProjectileProfileId: serverId('somewhere else') };
  const sent = sentWhole({ plans: [stray, ...own], branches: records.branches?.map(inOwn) });
  const { cabinet } = materialized([...toldOf(records), ...sent]);
  expect(cabinet.profile).toMatchObject({ id, rifle: knownProfile.rifle });
  expect([...cabinet.plans.values()]).toEqual(own);
  expect([...cabinet.runs.values()].map((each) => each.rifleProjectileProfileId)).toEqual([id]);
});

test('names what this app doesn’t know, and refuses a workspace of which it knows nothing', () => {
  const [sent] = sentWhole({ plans: records.plans });
  const unknown = [
    resent(sent!, { entityType: 'barrel_log' }),
    { ...resent(sent!, {}), type: 'clean_barrel' },
  ];
  const { cabinet } = materialized([...sentWhole({ profiles: [knownProfile] }), ...unknown]);
  // The unknown command comes first because the replay notes it before the sent records are taken
  // over.
  expect(cabinet.warnings).toEqual([
    expect.stringContaining('clean_barrel, project_entity_snapshot:barrel_log'),
  ]);
  expect(() => materialized(unknown)).toThrow('Update the app to get it.');
  // A known kind in an unsupported schema is no better: no projection is kept and nothing is
  // replayed, so the restore refuses.
  const later = resent(sent!, { snapshot: { ...plan, schemaVersion: 2 } });
  expect(() => materialized([later])).toThrow('Update the app to get it.');
  // An empty history isn't refused, since there is nothing in it that went unread.
  expect(materialized([]).cabinet.profile.rifle).toEqual(knownProfile.rifle);
});
