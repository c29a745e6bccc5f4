/*
 * Plays out a conflict between two phones of one owner that accept a load for the same decision
 * before either hears of the other. The setup first brings both phones to the same analysis and
 * decision through the workbench, and settles them. Then each accepts from its own records, and
 * settling again shows whose version remains.
 */
import { expect, test } from 'vitest';
import { resolveAcceptedLoad } from '../model/accepted-load/accepted-load';
import { TEMPLATE_RULES } from '../templates/rules';
import { requirePlace } from '../workbench/place';
import { analysisRoute } from '../workbench/route/route';
import { type OwnerPhone, openOwnerPair, UNNOTICED } from './testing/owner-pair';

/**
 * Spread over the rules for groups, so that one run with one group at each point is enough for an
 * analysis.
 */
const ONE_RUN = { minimumGroupSamplesPerPoint: 1, minimumCompatibleRuns: 1, requireExactRepeat: false };

function openStep(phone: OwnerPhone) {
  const { revision } = phone.openPlan();
  phone.workbench.goTo(analysisRoute(revision, revision.steps[0]!.id));
  return requirePlace('step', phone.workbench.place());
}

/** Two phones that know what the owner has selected. */
async function openSelection() {
  const pair = await openOwnerPair({ isWithRun: false });
  const { here } = pair;
  const { does, records } = here;
  // The relaxed rule has to be committed before the run is created, because a run belongs to a
  // revision. That is why the plan is opened again afterwards: its revision is then the new one.
  const steps = here
    .openPlan()
    .revision.steps.map((step) => ({ ...step, analysisRule: { ...TEMPLATE_RULES.groups, ...ONE_RUN } }));
  await does.commitRevision({ steps }, 'One run is enough');
  await does.createRun(here.openPlan().revision.steps[0]!.id);
  // The second point has the smallest group, 10 against 20 and 22.
  await here.type({ distanceM: '100', '0.groupSizeMm': '20', '1.groupSizeMm': '10', '2.groupSizeMm': '22' });
  openStep(here);
  await does.generateAnalysis(records().runs.map(({ id }) => id));
  await does.selectCandidate(records().analyses[0]!.candidates[0]!.id);
  // From here on the other phone knows the analysis and the decision too, which accept reads from
  // its own snapshot.
  expect(await pair.settle()).toEqual(UNNOTICED);
  return pair;
}

function accept(phone: OwnerPhone, words: { name: string; comments?: string }) {
  const { profile, revision, snapshot } = openStep(phone);
  const [analysis, decision] = [snapshot.analyses[0]!, snapshot.decisions[0]!];
  return phone.does.saveAcceptedLoad(
    resolveAcceptedLoad({ profile, revision, analysis, decision, ...words }),
  );
}

test('the load of one decision may be accepted on both phones, and is what the server heard first', async () => {
  const { here, there, settle } = await openSelection();
  await accept(here, { name: 'Match load', comments: 'Calm' });
  await accept(there, { name: 'Match load 41.5' });
  expect(await settle()).toEqual(UNNOTICED);
  // The array has to match in length as well, so the second phone's own version is gone and not
  // kept beside the first.
  expect(there.records().acceptedLoads).toMatchObject([
    { name: 'Match load', provenance: { comments: 'Calm' } },
  ]);
  // The version that lost isn't left waiting to be sent either.
  expect(await there.repository.listOutstandingOutbox()).toEqual([]);
});
