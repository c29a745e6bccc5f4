/*
 * Tests which of several workspaces a phone gets back, and which of their records. `restored`
 * takes the path of a real restore: the reply is prepared, workspaces are chosen, and their
 * records are joined into one snapshot, with a single list of warnings passed through. The rival
 * workspace is made from the same records by `openedElsewhere`, with other ids and times.
 */
import { expect, test } from 'vitest';
import { atOnce } from '../../shared/in-turns';
import { knownProfile, serverId } from '../commands/testing/history';
import type { LoadDevelopmentSnapshot } from '../model/records/snapshot';
import { template } from '../store/testing/whole-workspace';
import { wholePlan } from './derived/testing/whole-plan';
import { prepareCanonicalAndroidSnapshot } from './owner-workspace';
import { cabinetOf, OWNER, replyOf, scope, sentWhole } from './testing/owner-reply';
import { wholeSnapshot, workspacesToRestore } from './whole-snapshot';

/**
 * Replaces the ids in the JSON text, so references change along with the records they point to.
 * The new id depends only on the old one, which lets a test work out what to expect.
 */
const elsewhere = <Value>(value: Value, ids: readonly string[]): Value =>
  JSON.parse(
    ids.reduce((text, id) => text.replaceAll(id, serverId(`elsewhere ${id}`)), JSON.stringify(value)),
  );

/**
 * The workspace as another phone opened it by itself: only the rifle and the projectile are the same. The last time is that
 * of all further entries, too.
 */
function openedElsewhere(records: Partial<LoadDevelopmentSnapshot>, ...times: string[]) {
  // With the times LATER and EARLIER, the first command gets LATER and all others EARLIER.
  const commands = sentWhole(elsewhere(records, [knownProfile.id])).map((each, i) => ({
    ...each,
    occurredAt: times[i] ?? times.at(-1)!,
  }));
  // The ids of rifle and projectile stay, which is why both workspaces count as the same pair.
  return elsewhere(cabinetOf(commands), [scope.workspaceId, scope.rifleProjectileProfileId]);
}

function restored(...cabinets: object[]) {
  const all = atOnce(prepareCanonicalAndroidSnapshot(replyOf(...cabinets), OWNER));
  const warnings: string[] = [];
  const snapshot = atOnce(wholeSnapshot(workspacesToRestore(all, warnings), all, warnings));
  return { snapshot, warnings };
}

const { records } = wholePlan();
const { plans, branches, revisions } = records;
const here = cabinetOf(sentWhole({ profiles: [knownProfile], ...records }));
const templates = [{ ...template, id: serverId('template'), accountId: OWNER }];
/**
 * The commands of `here` are dated 2026, between these two.
 */
const EARLIER = '2020-01-01T08:00:00.000Z';
const LATER = '2030-01-01T08:00:00.000Z';
const filled = { plans: [{ ...plans![0]!, title: 'Made elsewhere' }], branches, revisions };

// In the second case the last command is older than those of `here`. The newest time decides, not
// the last in the list.
test.each([
  ['altogether', [LATER]],
  ['though an old change arrived last', [LATER, EARLIER]],
])(
  'of one rifle and projectile opened on two phones, the workspace that was worked in last is restored: %s',
  (_, times) => {
    const { snapshot, warnings } = restored(here, openedElsewhere(filled, ...times));
    expect(snapshot.profiles.map(({ id }) => id)).toEqual([serverId(`elsewhere ${knownProfile.id}`)]);
    expect(snapshot.plans.map(({ title }) => title)).toEqual(['Made elsewhere']);
    // `here` has runs and the other has none, so an empty list shows that the two weren't mixed.
    expect(snapshot.runs).toEqual([]);
    expect(warnings).toEqual([expect.stringContaining(`two workspaces for ${knownProfile.rifle.name}`)]);
  },
);

// The profile's own command is the one dated LATER, and it doesn't count as work. What remains is
// from 2020, so `here` wins.
test('a workspace that only met the server later was worked in no later', () => {
  const { snapshot } = restored(
    here,
    openedElsewhere({ profiles: [knownProfile], ...filled }, LATER, EARLIER),
  );
  expect(snapshot.plans).toEqual(plans);
});

// Having plans outweighs a later time. Without plans there is nothing to warn of, and templates
// are gathered from all workspaces, including those not chosen.
test('an empty workspace gives way without a word, and leaves its templates', () => {
  const { snapshot, warnings } = restored(here, openedElsewhere({ templates }, LATER));
  expect(snapshot.profiles.map(({ id }) => id)).toEqual([knownProfile.id]);
  expect([snapshot.templates, warnings]).toEqual([templates, []]);
});

// The loss spreads: without runs the analysis has nothing to refer to, and without the analysis
// the decisions don't either. Each collection is checked against what the earlier ones have kept.
test('what belongs to nothing that is there stays on the server', () => {
  const { snapshot, warnings } = restored(
    cabinetOf(sentWhole({ ...records, profiles: [knownProfile], runs: [] })),
  );
  expect(snapshot.plans).toEqual(plans);
  expect([snapshot.runs, snapshot.analyses, snapshot.decisions]).toEqual([[], [], []]);
  expect(warnings).toContainEqual(expect.stringContaining('Development analysis × 1'));
});
