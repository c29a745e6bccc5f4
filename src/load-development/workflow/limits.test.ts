/*
 * Checks that a published maximum charge, once lowered anywhere it applies, holds for runs,
 * batches, plans and accepted loads until an owner has compared the two. The first three tests
 * drive a whole app: goTo picks the place, the commands act on that place, and a refusal leaves
 * its text in the state's problem. The others build plans, revisions and profiles in memory and
 * hand them to the checks as one snapshot. limitsNotice turns a failing check into its text, and
 * '' means that nothing is refused. A comparison comes from overruledBy, which reads a snapshot;
 * its result must then be put on a revision before a later snapshot can show its effect.
 */
import { expect, test } from 'vitest';
import { knownCharge, saidBelow } from '../../records/charges/known-charge';
import { asOtherBullet, asSameBullet } from '../../records/charges/names/bullet-question';
import { powderQuestion } from '../../records/charges/names/powder-question';
import { statementOf } from '../../records/charges/published/statement-of';
import type { CartridgeAnswer } from '../../records/record-types';
import { resolveAcceptedLoad } from '../model/accepted-load/accepted-load';
import { createDevelopmentDecision } from '../model/analysis/decisions';
import { reviseDevelopmentPlan } from '../model/plans/plans';
import { withSameCharge } from '../model/plans/same-charge';
import { makerAndModel } from '../model/plans/workspace';
import type { DevelopmentRevision } from '../model/records/plan-types';
import { analysisWithCandidate } from '../model/testing/analysis-fixture';
import { charge, createReadyPlan, ladder, rifle } from '../model/testing/plan-fixture';
import { grainsOf } from '../model/values/quantity';
import { requirePlace } from '../workbench/place';
import { planRoute, runRoute } from '../workbench/route/route';
import { phoneWithRun } from '../workbench/testing/phone-with-run';
import { publishedFor } from './limits';
import { higherConfirmed, nicknamesAt, roundsByNow, saidOfCharges } from './loaded-boxes';
import { publishedChargesIn } from './published-by-plans';
import { lessForOthers, overruledBy } from './published-for-plans';
import { planBlocker } from './readiness';
import { assertLoadStillPublished, assertPlanStillPublished, limitsNotice } from './still-published';

// Each row names the powder of the plan's last revision. The middle revision, still for N 150,
// lowers the maximum to 41.2 gr, and that number has to survive whatever the last revision says
// about powder.
test.each([
  ['in the current revision', 'N150'],
  ['before the plan went on to another powder', 'N 133'],
  ['before the plan left its powder open', ''],
])('a maximum that was corrected %s holds for older revisions', async (_, powderName) => {
  const phone = await phoneWithRun();
  // The commands act on the place that goTo chose last, so each goTo below belongs to the command
  // after it. The rename is needed because `do` is a reserved word.
  const { do: does, goTo, place, repository, getState } = await phone.start();
  // Kept from before the commits. place() is read again after them, because it follows the plan
  // while this constant goes on naming the older revision.
  const revision = place().revision!;
  const { safetyEnvelope, fixedRecipe } = revision;
  // 41.2 gr lies just under the 41.5 gr of the run and the 42 gr of the accepted load, so this
  // correction alone is enough to refuse both.
  const corrected = { ...safetyEnvelope, publishedMaxCharge: charge('41.2') };
  goTo(planRoute(revision));
  await does.commitRevision({ safetyEnvelope: corrected }, 'The maximum was a slip');
  // For 'N150' the last revision repeats 41.2 gr. The other two rows get 50 gr, far above 42 gr,
  // so a check that read only the current revision would let every attempt below through.
  const other = { ...safetyEnvelope, publishedMaxCharge: charge(powderName === 'N150' ? '41.2' : '50') };
  await does.commitRevision({ fixedRecipe: { ...fixedRecipe, powderName }, safetyEnvelope: other }, 'Again');
  const current = place().revision!;

  // The third test point is the one with 42 gr, which is why the saved load is refused with that
  // number and not with the run's 41.5 gr.
  const analysis = analysisWithCandidate(revision, revision.steps[0]!.testPoints[2]!.id);
  await repository().saveAnalysis(analysis);
  const choice = { analysis, candidateId: 'candidate-1', decision: 'selected_for_confirmation' } as const;
  const decision = createDevelopmentDecision(choice);
  // The load is resolved from the older revision without a refusal. It is saving it that has to
  // fail, so it is prepared ahead of the loop.
  const load = resolveAcceptedLoad({ profile: place().profile!, revision, analysis, decision, name: 'Old' });
  // The attempts are wrapped in functions so that none starts before the loop has gone to the
  // run's route. The second entry is the charge that its refusal must name.
  for (const [attempt, named] of [
    [() => does.repeatRun(), '41.5 gr'],
    [() => does.addSample(12), '41.5 gr'],
    [() => does.createBatches(), '41.5 gr'],
    [() => does.saveAcceptedLoad(load), '42 gr'],
  ] as const) {
    goTo(runRoute(phone.run));
    // A refused command resolves to false instead of throwing, and the reason has to be read from
    // the state.
    expect(await attempt()).toBe(false);
    expect(getState().problem).toContain(`${named} exceeds the user-entered published maximum.`);
    // The range pairs the start charge, which nobody changed, with the corrected maximum. It is
    // the same in all three rows, also where the current revision says 50 gr.
    expect(getState().problem).toContain('40 gr to 41.2 gr');
    // The way out depends on the powder of today. A maximum for N 150 can't be entered in a
    // revision for N 133, so that row is sent to a new plan, while the same powder or an open one
    // can be mended in the current revision.
    expect(getState().problem).toContain(
      powderName === 'N 133'
        ? 'This plan is for N 133 by now. To go on with N 150, begin another plan for it'
        : 'in the current revision',
    );
  }

  const toldOfPlan = limitsNotice(() => assertPlanStillPublished(requirePlace('plan', place())));
  expect(toldOfPlan).toContain('40 gr to 41.2 gr');

  // Restoring brings back the old powder but not its old maximum: N 150 returns with 41.2 gr, so
  // going back can't undo a correction.
  goTo(planRoute(current));
  expect(await does.restoreRevision(revision)).toBe(true);
  expect(place().revision).toMatchObject({
    fixedRecipe: { powderName: 'N 150' },
    safetyEnvelope: { publishedMaxCharge: { enteredText: '41.2' } },
  });
});

// The order of steps carries this test. The second plan says 42.5 gr, then 41.2 gr, which refuses
// the run's 41.5 gr; entering 42.5 gr again changes nothing until the comparison is recorded with
// it, and 45 gr without one is refused once more.
test('a maximum that was lowered in one plan holds in the others, until their owner has compared the two', async () => {
  const phone = await phoneWithRun();
  const { do: does, goTo, place, getState } = await phone.start();
  const first = place().revision!;
  const { fixedRecipe, safetyEnvelope, steps } = first;
  // Commits to whichever plan the route shows, with the first plan's recipe and steps, so that
  // revisions differ in their maximum alone. Without isCompared the list of overruled statements
  // is empty, and the same number then counts as entered but not as compared.
  const saved = async (maximum: string, isCompared = false) => {
    const published = { ...safetyEnvelope, publishedMaxCharge: charge(maximum) };
    const content = { fixedRecipe, steps, safetyEnvelope: published };
    const asked = { powder: fixedRecipe, maximum: published.publishedMaxCharge! };
    // Has to be worked out before the commit, since it reads the statements that stand in the
    // snapshot at this moment and the new revision then carries them.
    const overrules = isCompared ? overruledBy(requirePlace('plan', place()), [asked]) : [];
    expect(await does.commitRevision({ ...content, overrules }, 'Again')).toBe(true);
    return place().revision!;
  };
  const published = () => publishedChargesIn(getState().snapshot).map(({ mostGrains }) => mostGrains);
  // Puts one question to two parts of the app: may the run be repeated, and is the plan ready at
  // the given revision? It ends on that revision's route, which the steps after a call rely on.
  const toldOf = async (revision: DevelopmentRevision) => {
    goTo(runRoute(phone.run));
    const isRepeated = await does.repeatRun();
    // Read before the route changes, so that the text is the one that the repeat left behind.
    const { problem } = getState();
    goTo(planRoute(revision));
    const blocker = planBlocker({
      ...requirePlace('plan', place()),
      safetyAcknowledgement: place().acknowledgement,
    });
    // Both have to agree word for word. A repeat that went through must go with an empty blocker,
    // and a refused one with the very same text.
    expect(blocker).toBe(isRepeated ? '' : problem);
    return blocker;
  };

  // Reads what is shown for the run's own step. It leaves the route on the run, so whoever commits
  // afterwards has to go back to a plan first.
  const publishedAtBench = () => {
    goTo(runRoute(phone.run));
    const run = requirePlace('run', place());
    return publishedFor(run, run.step!);
  };

  await does.createPlan('Winter');
  const other = await saved('42.5');
  // Both plans say 42.5 gr here and the run holds 41.5 gr, so there is nothing to refuse yet.
  expect(await toldOf(first)).toBe('');
  // With equal maxima the line cites the source that was entered. Once the other plan is lower, it
  // names that plan instead.
  expect(publishedAtBench()).toEqual([
    expect.stringMatching(/^Published for N 150: 40 gr to 42\.5 gr · Manual/),
  ]);
  // The bench was read last, so without this step the lower maximum would not be committed from
  // the second plan's route.
  goTo(planRoute(other));
  await saved('41.2');
  // Whoever loads reads the maximum that counts, and who says it.
  expect(publishedAtBench()).toEqual(['Published for N 150: 40 gr to 41.2 gr · the plan “Winter”']);
  expect(await toldOf(first)).toMatch(/^41.5 gr exceeds .+ “Winter” gives 41\.2 gr as the most/);

  // A branch and a restored revision say what their owner has read, and are held to the lower one all the same.
  const asEntered = place().revision!.safetyEnvelope;
  // toldOf has gone back to the first plan. Its own envelope still reads 42.5 gr: a lower maximum
  // elsewhere is applied when something is checked and is not written into the other plans.
  expect(asEntered.publishedMaxCharge).toMatchObject({ enteredText: '42.5' });
  await does.branchPlan('Again', 'Another way');
  expect(place().revision!.safetyEnvelope).toEqual(asEntered);
  expect(await toldOf(place().revision!)).toContain('41.2 gr as the most');
  await does.restoreRevision(first);
  expect(place().revision!.safetyEnvelope).toEqual(asEntered);
  // Neither the branch nor the restored revision adds a third number. The default sort compares
  // text, which gives the numeric order for these two values.
  expect(published().sort()).toEqual([41.2, 42.5]);
  // Another phone may have saved it without having heard of the lower one.
  expect(await toldOf(await saved('42.5'))).toContain('41.2 gr as the most');
  goTo(planRoute(place().revision!));
  // The argument is awaited first, so the commit lands on the plan before toldOf leaves for the
  // run. The number is the same as in the refused attempt above; the recorded comparison is the
  // only difference.
  expect(await toldOf(await saved('42.5', true))).toBe('');
  // Who loads without a plan has compared nothing.
  expect(Math.min(...published())).toBe(41.2);
  // Compared was that number, and no higher one.
  goTo(planRoute(place().revision!));
  expect(await toldOf(await saved('45'))).toContain('41.2 gr as the most');
});

test('whoever repeats a run of a powder that its plan has left is sent to no revision for another one', async () => {
  const phone = await phoneWithRun();
  const { do: does, goTo, place, getState } = await phone.start();
  const first = place().revision!;
  const { fixedRecipe, safetyEnvelope, steps } = first;
  await does.createPlan('Winter');
  // Gives the second plan the first one's content with the maximum unchanged, so that the next
  // commit differs from it in nothing but the lower maximum.
  await does.commitRevision({ fixedRecipe, steps, safetyEnvelope }, 'The same');
  const publishedMaxCharge = charge('41.2');
  await does.commitRevision({ safetyEnvelope: { ...safetyEnvelope, publishedMaxCharge } }, 'Corrected');
  // Repeats the run from its own route each time, since a successful advice check depends on what
  // the run's plan says at that moment. The refusal must also be flagged in the state, besides its
  // text.
  const problemOfRepeat = async () => {
    goTo(runRoute(phone.run));
    expect(await does.repeatRun()).toBe(false);
    expect(getState().isRefused).toBe(true);
    return getState().problem;
  };
  expect(await problemOfRepeat()).toContain('in this plan’s current revision');
  // Powder is changed in the run's own plan and not in “Winter”. The run still holds N 150, so the
  // 41.2 gr goes on to count for it.
  goTo(planRoute(first));
  await does.commitRevision({ fixedRecipe: { ...fixedRecipe, powderName: 'N 133' } }, 'Another powder');
  // The end of the text is anchored: after the advice to begin another plan nothing may follow, so
  // no sentence can still send the reader to a revision that is for N 133.
  expect(await problemOfRepeat()).toMatch(
    /“Winter” gives 41\.2 gr .* begin another plan for it, and enter the right maximum there\.$/,
  );
});

// Two refusals that have nothing to do with a lowered maximum. In the first the label says 42,6
// gr, decimal comma included, while the charge is 41 gr; in the second a custom step never says
// how much powder its rounds get.
test.each([
  ['“42,6 gr” is written at test point 1 with 41 gr', ladder(['41']), { label: '42,6 gr' }],
  ['How much powder do the rounds', ladder(['Load 43'], { variable: 'custom', customVariable: 'Setup' }), {}],
])('“%s …” leads to where that can be mended', (refusal, { testPoints, ...planned }, written) => {
  // `written` is spread last and replaces the label that ladder gave the point, which is how label
  // and charge come to contradict each other. The second row changes nothing.
  const step = { ...planned, testPoints: testPoints.map((point) => ({ ...point, ...written })) };
  const { profile, plan, revision: ready } = createReadyPlan([step]);
  const revision = { ...ready, steps: [step] };
  // Only the later revision gets the powder name. The revision that is checked stays the older
  // one, so the refusal itself is the same for both names and just the advice after it differs.
  const toldWhile = (powderName: string) => {
    const patch = { fixedRecipe: { ...revision.fixedRecipe, powderName } };
    const now = reviseDevelopmentPlan({ plan, current: revision, patch, changeReason: 'Later' });
    const snapshot = { plans: [now.plan], profiles: [profile], revisions: [revision, now.revision] };
    return limitsNotice(() => assertPlanStillPublished({ plan: now.plan, revision, snapshot }));
  };
  for (const told of [toldWhile('N 150'), toldWhile('N 133')]) expect(told).toContain(refusal);
  expect(toldWhile('N 150')).toMatch(/in the plan’s current revision/i);
  expect(toldWhile('N 133')).toMatch(/for Kestrel N 133 by now\. .+ begin another plan for it, and say/);
});

// Two rifles of one cartridge share bullet and powder. The first plan's 46.5 gr was compared with
// the other's 43.5 gr, so it may stand; when the other goes down to 41.2 gr, that comparison no
// longer covers it.
test('a maximum that was confirmed for one rifle holds for its boxes and its loads, until the other one is lowered', () => {
  // Passing undefined keeps the fixture's own steps and changes the envelope alone.
  const tikka = createReadyPlan(undefined, { publishedMaxCharge: charge('46.5') });
  const mauser = createReadyPlan(undefined, { publishedMaxCharge: charge('43.5') });
  const rifle = { ...tikka.profile.rifle, id: 'mauser' };
  // The second plan is tied to the second rifle through its profile, so these ids have to match:
  // the plan names the profile and the profile holds the rifle.
  const profiles = [tikka.profile, { ...tikka.profile, id: 'of-mauser', rifle }];
  const plan = { ...mauser.plan, id: 'ladder', rifleProjectileProfileId: 'of-mauser' };
  const revision = { ...mauser.revision, id: 'first', planId: 'ladder' };
  // A successor made by hand. The new id, the parent, the number one higher and the plan's active
  // revision have to change together, or the 41.2 gr would not stand in the plan's current
  // revision.
  const lowered = {
    plan: { ...plan, activeRevisionId: 'second' },
    revision: {
      ...revision,
      ...{ id: 'second', parentRevisionId: 'first', revisionNumber: revision.revisionNumber + 1 },
      safetyEnvelope: { ...revision.safetyEnvelope, publishedMaxCharge: charge('41.2') },
    },
  };
  const asked = [{ powder: revision.fixedRecipe, maximum: charge('46.5')! }];
  const told = (isCompared: boolean, rifleId: string, later?: typeof lowered, powder = 'N 150') => {
    const plans = [tikka.plan, later?.plan ?? plan];
    const revisions = [tikka.revision, revision, ...(later ? [later.revision] : [])];
    // The owner was asked before the other maximum was lowered.
    const before = { plans: [tikka.plan, plan], profiles, revisions: [tikka.revision, revision] };
    const overrules = isCompared ? overruledBy({ plan: tikka.plan, snapshot: before }, asked) : [];
    const compared = { ...tikka.revision, overrules };
    // The copy that carries the comparison takes the place of the first revision. Leaving out the
    // slice would put two revisions with one id into the snapshot.
    const snapshot = { plans, profiles, revisions: [compared, ...revisions.slice(1)] };
    const { projectile } = tikka.profile;
    // 42 gr is above 41.2 gr and below both 43.5 gr and 46.5 gr, but only the maximum that counts
    // for the load is looked at here.
    const load = {
      ...{ rifleId, cartridge: rifle.calibre!, bullet: projectile.model, powder },
      ...{ bulletWeightGrains: projectile.weightGrains, powderChargeGrains: 42 },
    };
    return {
      boxes: limitsNotice(() => assertPlanStillPublished({ plan: tikka.plan, revision: compared, snapshot })),
      most: knownCharge(load, publishedChargesIn(snapshot)).published?.mostGrains,
    };
  };
  const own = tikka.profile.rifle.id;
  // For the rifle whose owner compared, 46.5 gr counts for boxes and loads alike, although the
  // other plan says 43.5 gr.
  expect(told(true, own)).toEqual({ boxes: '', most: 46.5 });
  expect(told(true, 'mauser', lowered).most).toBe(41.2);
  // Nobody has compared anything with that number.
  for (const isCompared of [true, false]) {
    // With or without the comparison the result is the same, because what was overruled is the
    // statement of 43.5 gr and not everything that plan may say later.
    expect(told(isCompared, own, lowered)).toEqual({
      boxes: expect.stringContaining('gives 41.2 gr as the most'),
      most: 41.2,
    });
  }
});

// The book says 43 gr and the plan 42.5 gr. The higher one counts only where the book's statement
// overrules the plan's; otherwise the lower of the two does.
test.each([
  [true, 43],
  [false, 42.5],
])(
  'boxes go by a book that was called right in place of their plan (%s), as loads do',
  (isCompared, most) => {
    const { plan, profile, revision } = createReadyPlan();
    const snapshot = { plans: [plan], profiles: [profile], revisions: [revision] };
    const [ofPlan] = publishedChargesIn(snapshot);
    // Built from the plan's own statement, so that rifle, cartridge, bullet and powder agree and
    // the two differ only in who says it and how much.
    const ofBook = { ...ofPlan!, id: undefined, planId: 'book', plan: '', isOfBook: true, mostGrains: 43 };
    // Spreading false adds nothing, so the second row's statement has no overrules at all.
    const elsewhere = [{ ...ofBook, ...(isCompared && { overrules: [statementOf(ofPlan!)] }) }];
    const [round] = roundsByNow({ plan, revision, snapshot: { ...snapshot, elsewhere } }, revision.steps[0]!);
    expect(grainsOf(round!.limits.publishedMaxCharge!)).toBe(most);
    // The load is the plan's statement with a charge added. 42 gr is under both maxima, so the
    // check is which one gets cited, not whether the load is refused.
    expect(
      knownCharge({ ...ofPlan!, powderChargeGrains: 42 }, [ofPlan!, ...elsewhere]).published?.mostGrains,
    ).toBe(most);
  },
);

test('whoever loads by a plan is told that somebody has called a higher maximum than its own right', () => {
  // map gives an array of unknown length, so the cast to a pair is what lets both plans be used
  // without a check for undefined.
  const [mine, yours] = ['46.5', '43.5'].map((most) =>
    createReadyPlan(undefined, { publishedMaxCharge: charge(most) }),
  ) as [ReturnType<typeof createReadyPlan>, ReturnType<typeof createReadyPlan>];
  const plan = { ...yours.plan, id: 'yours' };
  const revision = { ...yours.revision, id: 'of-yours', planId: 'yours' };
  const before = {
    plans: [mine.plan, plan],
    profiles: [mine.profile],
    revisions: [mine.revision, revision],
  };
  const asked = [{ powder: revision.fixedRecipe, maximum: charge('46.5')! }];
  // Asked from the side of the plan with 46.5 gr. The plan with 43.5 gr records nothing itself and
  // has to learn of it through the snapshot.
  const overrules = overruledBy({ plan: mine.plan, snapshot: before }, asked);
  const snapshot = { ...before, revisions: [{ ...mine.revision, overrules }, revision] };
  // Before the comparison the list is empty: a higher number in another plan is no news by itself.
  // Only once it overrules this plan's number is the one who loads told, with the advice to stay
  // at 43.5 gr.
  const told = [before, snapshot].map((each) => higherConfirmed({ plan, revision, snapshot: each }));
  expect(told).toEqual([[], [expect.stringContaining('If you haven’t, load no more than 43.5 gr.')]]);
});

// Two phones revise one plan offline. The plan can point to only one of the two revisions, but
// both stay in the snapshot, and the lower maximum must not vanish with the copy that lost.
test('a maximum that another phone has lowered meanwhile holds, whichever copy of the plan is kept', () => {
  const { profile, plan, revision: current } = createReadyPlan();
  const { safetyEnvelope } = current;
  const lower = { safetyEnvelope: { ...safetyEnvelope, publishedMaxCharge: charge('41.2') } };
  // Both patches start from the same current revision, so the results are siblings and neither
  // descends from the other. One changes the title, the other the maximum.
  const [ours, theirs] = [{ title: 'Renamed' }, lower].map((patch) =>
    reviseDevelopmentPlan({ plan, current, patch, changeReason: 'Offline' }),
  );
  // Only the kept plan varies between calls. Both siblings are in the snapshot each time, followed
  // by whatever revisions came later.
  const told = (kept: typeof ours, ...later: DevelopmentRevision[]) => {
    const revisions = [current, ours!.revision, theirs!.revision, ...later];
    const place = { plan: kept!.plan, revision: kept!.revision };
    const snapshot = { plans: [place.plan], profiles: [profile], revisions };
    const asked = [{ powder: current.fixedRecipe, maximum: safetyEnvelope.publishedMaxCharge! }];
    const overrules = overruledBy({ ...place, snapshot }, asked);
    const published = publishedChargesIn(snapshot).map(({ mostGrains }) => mostGrains);
    const notice = limitsNotice(() => assertPlanStillPublished({ ...place, snapshot }));
    return { notice, overrules, published };
  };
  const { notice, overrules, published } = told(ours);
  // The kept copy says 42.5 gr, and the sibling that isn't current adds its 41.2 gr.
  expect(published).toEqual([42.5, 41.2]);
  // The maximum comes from a revision of the same plan, so the title alone would not tell where it
  // stands. The revision number and the time of saving are named with it.
  expect(notice).toMatch(/“Find the charge, revision 3 \(saved [^)]+\)” gives 41\.2 gr as the most/);
  expect(told(theirs).notice).toMatch(/40 gr to 41\.2 gr/);
  // The comparison is carried by the next revision, after which 41.2 gr is gone from the published
  // list and 42.5 gr is left alone.
  const patch = { safetyEnvelope, overrules };
  const next = reviseDevelopmentPlan({ ...ours!, current: ours!.revision, patch, changeReason: 'Compared' });
  expect(told(next, next.revision)).toMatchObject({ notice: '', published: [42.5] });
  // A higher number with an empty comparison brings the sibling's 41.2 gr back: what was compared
  // with it was 42.5 gr, not 45 gr.
  const raised = { safetyEnvelope: { ...safetyEnvelope, publishedMaxCharge: charge('45') }, overrules: [] };
  const later = reviseDevelopmentPlan({
    ...next,
    current: next.revision,
    patch: raised,
    changeReason: 'More',
  });
  expect(told(later, next.revision, later.revision).published).toEqual([45, 41.2]);
});

// The plan is for a 140 gr bullet, but one of its test points names a 147 gr one. That point is
// held to the 41.2 gr of the workspace for that weight, whichever kind of step the words stand in.
test.each([
  ['of a step for bullets', { variable: 'custom', customVariable: 'Bullets' }],
  ['of one for primers', { variable: 'primer' }],
] as const)('another bullet is held to what its own workspace says, also in the words %s', (_, varied) => {
  const step = ladder(['Fielding 140', 'Fielding 147'], varied);
  const { profile, plan, revision } = createReadyPlan([step]);
  const heavier = createReadyPlan(undefined, { publishedMaxCharge: charge('41.2') });
  const of147 = { ...profile, id: 'of-147', projectile: { ...profile.projectile, weightGrains: 147 } };
  const plans = [plan, { ...heavier.plan, rifleProjectileProfileId: 'of-147' }];
  const revisions = [revision, heavier.revision];
  const told = (other: typeof profile) => {
    const snapshot = { plans, revisions, profiles: [profile, other] };
    return limitsNotice(() => assertPlanStillPublished({ plan, revision, snapshot }));
  };
  expect(told(of147)).toMatch(/^“Fielding 147” in .+ gives 41\.2 gr as the most .+ 147 gr Match\./);
  // The same bullet in another cartridge has no say here.
  expect(told({ ...of147, rifle: { ...of147.rifle, id: 'other', calibre: '.308' } })).toBe('');
  // The weight field says 120 gr while the model name still says 147. The name is enough to find
  // the workspace, so its lower maximum holds all the same.
  const named = { model: 'Fielding 147', weightGrains: 120 };
  expect(told({ ...of147, projectile: { ...of147.projectile, ...named } })).toContain('gives 41.2 gr');
});

// The bullet is found through other spelling, word order, slips and a distinctive part of its
// name, but not through 'Ripped'. 'Harrier' alone counts only in a step that is about bullets, and
// a written 120 contradicts the 143 gr of the bullet.
test.each([
  ['Harrier Tipped', {}, '40.5'],
  ['harrier-tipped', {}, '40.5'],
  ['143 Harrier Tipped', {}, '40.5'],
  ['Tipped', {}, '40.5'],
  ['Harier Tipped', {}, '40.5'],
  ['harriertiped', {}, '40.5'],
  ['new Harrier Tiped', {}, '40.5'],
  ['Tiped', {}, '40.5'],
  ['Ripped', {}, undefined],
  ['Harrier', {}, undefined],
  ['Harrier', { customVariable: 'Bullets' }, '40.5'],
  ['Harrier', { variable: 'brass' }, undefined],
  ['Harrier Tipped 120', {}, undefined],
  ['Fielding Match', { customVariable: 'Bullets' }, undefined],
] as const)(
  'beside %j at a point of a step %j, the bullet’s own maximum is told: %s',
  (words, varied, most) => {
    // `varied` comes last and can replace the neutral 'Parts' by 'Bullets', which is what gives a
    // vague word its meaning in two of the rows.
    const step = ladder([words], {
      variable: 'custom',
      customVariable: 'Parts',
      hasOwnCharges: true,
      ...varied,
    });
    const [point] = step.testPoints;
    const limits = { publishedStartCharge: null, publishedMaxCharge: null };
    // The point gets a charge of its own with neither a powder name nor limits, so a refusal can't
    // come from a maximum entered at the point.
    const withCharge = (grains: string) => ({
      ...step,
      testPoints: [{ ...point!, powder: { name: '', ...limits, charge: charge(grains) } }],
    });
    const harrier = createReadyPlan(undefined, { publishedMaxCharge: charge('40.5') });
    const projectile = { ...harrier.profile.projectile, model: 'Harrier Tipped 143', weightGrains: 143 };
    const told = (grains: string) => {
      const { profile, plan, acknowledgement, ...ready } = createReadyPlan([step]);
      const steps = [withSameCharge(withCharge(grains), ready.revision)];
      const revision = { ...ready.revision, steps };
      const snapshot = {
        plans: [plan, { ...harrier.plan, rifleProjectileProfileId: 'of-143' }],
        revisions: [revision, harrier.revision],
        profiles: [profile, { ...profile, id: 'of-143', projectile }],
        developmentBatches: [],
      };
      const place = { plan, revision, snapshot };
      const blocker = planBlocker({ ...place, safetyAcknowledgement: acknowledgement });
      return { blocker, warnings: Object.values(saidOfCharges(place)) };
    };
    const { blocker, warnings } = told('42');
    // One warning at most is expected, and it has to go with the blocker: 42 gr is above 40.5 gr,
    // so either both speak or neither does.
    expect(warnings).toEqual(most ? [`ABOVE THE PUBLISHED ${most} gr`] : []);
    expect(blocker).toMatch(most ? /Enter 40\.5 gr or less at that point/ : /^$/);
    // What is published for a heavier bullet may begin below the plan’s own limits.
    if (most) expect(told('39')).toEqual({ blocker: '', warnings: [] });
  },
);

// A maximum of 41 gr is told for 41.5 gr but not for 40.9 gr, which stays below it. It is not told
// for another cartridge, nor in the last row, where the statement is for the plan's own bullet.
test.each([
  ['Karoo Longtip', 147, '6.5 mm', 41.5, 41],
  ['Karoo Longtip', 147, '6.5 mm', 40.9, undefined],
  ['Karoo Longtip', 147, '.308 Win', 41.5, undefined],
  ['Match', 140, '6.5 mm', 41.5, undefined],
])(
  'a maximum behind %s %d gr in %s is told of other bullets beside %d gr: %s',
  (bullet, bulletWeightGrains, cartridge, grains, most) => {
    const { profile, plan, revision } = createReadyPlan();
    const said = { planId: 'book', plan: '', rifleId: 'other', powder: 'Kestrel N 150', mostGrains: 41 };
    const elsewhere = [{ ...said, bullet, bulletWeightGrains, cartridge }];
    const snapshot = { plans: [plan], profiles: [profile], revisions: [revision], elsewhere };
    expect(lessForOthers({ plan, snapshot }, revision.fixedRecipe, grains)?.mostGrains).toBe(most);
  },
);

// An unfamiliar cartridge name is treated as possibly the same until the owner's answer says
// otherwise, while .308 Win is told apart without one. 104 gr holds as a slip for 140 gr, with two
// digits swapped; 130 gr is taken as another weight.
test('a lower maximum holds under a name that may be the same cartridge’s, until its owner says that it is another, and under a mistyped weight', () => {
  const { profile, plan, revision } = createReadyPlan();
  const lower = createReadyPlan(undefined, { publishedMaxCharge: charge('41.2') });
  const told = (
    calibre: string,
    cartridgeAnswers: CartridgeAnswer[] = [],
    weightGrains = profile.projectile.weightGrains,
  ) => {
    const rifle = { ...profile.rifle, id: 'other', calibre };
    const projectile = { ...profile.projectile, weightGrains };
    // The answers about cartridge names belong to the rifle's record, not to the plan or the
    // profile, so the snapshot needs that record as well.
    const snapshot = {
      plans: [plan, { ...lower.plan, id: 'lower', rifleProjectileProfileId: 'other' }],
      revisions: [revision, { ...lower.revision, planId: 'lower' }],
      profiles: [profile, { ...profile, id: 'other', rifle, projectile }],
      rifles: [{ id: 'other', name: 'Ridge', caliber: calibre, cartridgeAnswers }],
    };
    return limitsNotice(() => assertPlanStillPublished({ plan, revision, snapshot }));
  };
  const [own, name] = [profile.rifle.calibre!, '6.5 Ridge'];
  expect(told(name)).toContain(
    'gives 41.2 gr as the most for this powder behind this projectile in 6.5 Ridge.',
  );
  expect(told(name, [{ names: [own, name], isSame: false }])).toBe('');
  expect(told('.308 Win')).toBe('');
  expect(told(own, [], 104)).toContain('gives 41.2 gr as the most for this powder behind 104 gr ');
  expect(told(own, [], 130)).toBe('');
});

// The names differ by a letter O for a zero, by swapped digits, by an added number, or say nothing
// about the powder. In each case the lower maximum holds on suspicion until the question is
// answered.
test.each([
  ['H435O', 'H4350'],
  ['H4530', 'H4350'],
  ['Varget 39', 'Varget'],
  ['the usual', 'Varget'],
])(
  'a lower maximum that comes later holds for “%s” until its owner says that %s is another powder',
  (powderName, other) => {
    const { profile, plan, revision } = createReadyPlan();
    const lower = createReadyPlan(undefined, { publishedMaxCharge: charge('41.2') });
    // The maker is emptied on both sides, so that the names alone decide whether the powders may
    // be one.
    const of = (powderName: string) => ({ ...revision.fixedRecipe, powderManufacturer: '', powderName });
    const own = { ...revision, fixedRecipe: of(powderName) };
    const told = (answers: readonly string[]) => {
      const snapshot = {
        plans: [plan, { ...lower.plan, id: 'lower' }],
        revisions: [own, { ...lower.revision, planId: 'lower', fixedRecipe: of(other) }],
        profiles: [profile],
        answers,
      };
      return limitsNotice(() => assertPlanStillPublished({ plan, revision: own, snapshot }));
    };
    expect(told([])).toContain(
      `gives 41.2 gr as the most for ${other}, which may be the same powder, behind`,
    );
    // The first answer offered says that both are the same powder, the second that they are not.
    // `keeps` is what gets stored for an answer, and it is handed back as the snapshot's answers.
    const [same, another] = powderQuestion(powderName, [{ powder: other }]).answers.map(({ keeps }) =>
      told(keeps),
    );
    expect(same).toContain(`for ${other}, which you called the same powder, behind`);
    expect(another).toBe('');
  },
);

test('two names in one plan that may mean one powder are held to the lower of their maxima', () => {
  const { profile, plan, revision: ready } = createReadyPlan();
  // 41 gr is within this powder's own 41.2 gr, so the refusal below comes from the plan's other
  // step, whose charges go up to 42 gr under the name 'Varget 39'.
  const varget = {
    ...{ name: 'Varget', charge: charge('41'), publishedStartCharge: null },
    publishedMaxCharge: charge('41.2'),
  };
  const compared = ladder(['Varget'], { id: 'step-2', variable: 'powder', name: 'Powders' });
  const testPoints = compared.testPoints.map((point) => ({ ...point, powder: varget }));
  const fixedRecipe = { ...ready.fixedRecipe, powderManufacturer: '', powderName: 'Varget 39' };
  const revision = { ...ready, fixedRecipe, steps: [...ready.steps, { ...compared, testPoints }] };
  const told = (answers: readonly string[]) => {
    const snapshot = { plans: [plan], revisions: [revision], profiles: [profile], answers };
    return limitsNotice(() => assertPlanStillPublished({ plan, revision, snapshot }));
  };
  // Either answer names the powder as its own, yet only the second one frees the plan from the
  // lower maximum, since it parts the two names.
  const [same, another] = powderQuestion('Varget 39', [{ powder: 'Varget' }]).answers.map(({ keeps }) =>
    told(keeps),
  );
  expect([told([]), same, another]).toEqual([
    expect.stringContaining('gives 41.2 gr as the most for Varget, which may be'),
    expect.stringContaining('gives 41.2 gr as the most for Varget, which you called the same powder'),
    '',
  ]);
});

// A name that may be the same bullet's leads to a refusal; a nickname that can't be matched leads
// only to a message beside the plan. A comparison silences both.
test('a lower maximum holds under another name of the bullet until the two are compared, and is told beside a nickname', () => {
  const { profile, plan, revision } = createReadyPlan();
  const lower = createReadyPlan(undefined, { publishedMaxCharge: charge('41.2') });
  const told = (model: string, isCompared = false, answers: readonly string[] = []) => {
    const projectile = { ...profile.projectile, manufacturer: 'Sitka', model };
    const own = {
      ...profile,
      projectile: { ...profile.projectile, manufacturer: 'User recorded', model: 'SMK 140' },
    };
    const snapshot = {
      plans: [plan, { ...lower.plan, id: 'lower', rifleProjectileProfileId: 'other' }],
      revisions: [revision, { ...lower.revision, planId: 'lower' }],
      profiles: [own, { ...profile, id: 'other', projectile }],
    };
    const asked = [{ powder: revision.fixedRecipe, maximum: charge('42.5')! }];
    // Worked out on the snapshot before the revision is changed, then put on the copy that is
    // checked. The answers join only the second snapshot.
    const overrules = isCompared ? overruledBy({ plan, snapshot }, asked) : [];
    const compared = { ...revision, overrules };
    const place = {
      plan,
      revision: compared,
      snapshot: { ...snapshot, revisions: [compared, snapshot.revisions[1]!], answers },
    };
    const most = [own, { ...profile, projectile }].map((each) => {
      const rounds = { rifleId: rifle.id, cartridge: rifle.calibre, powder: 'N 150', powderChargeGrains: 42 };
      const bullet = { bullet: makerAndModel(each.projectile), bulletWeightGrains: 140 };
      return knownCharge({ ...rounds, ...bullet }, publishedChargesIn(place.snapshot)).published?.mostGrains;
    });
    // Runs in every call: a load recorded under either bullet's full name gets that workspace's
    // own maximum, whatever was compared or answered about the two names.
    expect(most).toEqual([42.5, 41.2]);
    // The first entry is the refusal, or '' if there is none, and the nickname messages follow it.
    // A result of [''] therefore means that nothing at all is said.
    return [
      limitsNotice(() => assertPlanStillPublished(place)),
      ...nicknamesAt(place).map(({ message }) => message),
    ];
  };
  expect(told('Sitka MatchKing')).toEqual([
    expect.stringContaining('gives 41.2 gr as the most for this powder behind 140 gr Sitka MatchKing'),
  ]);
  expect(told('Sitka MatchKing', true)).toEqual(['']);
  expect(told('the blue box', true)).toEqual(['']);
  expect(told('the blue box')).toEqual(['', expect.stringContaining('behind 140 gr the blue box. If both')]);
  // Its owner ends that, and then the lower maximum holds, or says nothing more.
  const own = { bullet: 'SMK 140', bulletWeightGrains: 140 };
  const said = { ...own, bullet: 'the blue box' };
  // Called another bullet, the nickname has no more to say. Called the same one, its message gives
  // way to a refusal with 41.2 gr.
  expect(told('the blue box', false, asOtherBullet(own, said).keeps)).toEqual(['']);
  expect(told('the blue box', false, asSameBullet(own, said)!.keeps)).toEqual([
    expect.stringContaining('gives 41.2 gr as the most for this powder'),
  ]);
});

// The two calls differ only in the list of names on the book's statement. Without it 'Tarn
// Varmint' may be a nickname and is asked about; with it that message is gone.
test('what the book says of a bullet by its former name is for no other bullet', () => {
  const { profile, plan, revision } = createReadyPlan();
  const told = (names?: string[]) => {
    const said = {
      ...{ planId: 'book', plan: '', isOfBook: true, rifleId: rifle.id, cartridge: rifle.calibre },
      ...{ bullet: 'Tarn Varmint', bulletWeightGrains: 140, powder: 'Kestrel N 150', mostGrains: 40, names },
    };
    const snapshot = { plans: [plan], revisions: [revision], profiles: [profile], elsewhere: [said] };
    return nicknamesAt({ plan, revision, snapshot }).length;
  };
  expect([told(), told(['Fielding Match', 'Tarn Varmint'])]).toEqual([1, 0]);
});

// The first plan compared its 42.5 gr with the other's 40 gr. That holds while the 40 gr merely
// stays, but ends when the other is lowered to 39.5 gr, and also when 40 gr is entered afresh.
test.each([
  ['compared', '', 42.5],
  ['lowered once more', '39.5', 39.5],
  ['entered anew, as it stood there', '40', 40],
])('boxes, loads and batches tell one maximum where two plans for a rifle differ: %s', (_, entered, most) => {
  const [high, low] = [createReadyPlan(), createReadyPlan(undefined, { publishedMaxCharge: charge('40') })];
  const { profile } = high;
  const before = {
    plans: [high.plan, low.plan],
    profiles: [profile],
    revisions: [high.revision, low.revision],
  };
  const asked = [{ powder: high.revision.fixedRecipe, maximum: charge('42.5')! }];
  const overrules = overruledBy({ plan: high.plan, snapshot: before }, asked);
  // The first and last rows both end up at 40 gr. What parts them is enteredFor, which names the
  // powder only where somebody entered the maximum again, and that makes it a new statement that
  // nobody has compared.
  const again = reviseDevelopmentPlan({
    ...{ plan: low.plan, current: low.revision, changeReason: 'Looked up again' },
    patch: {
      safetyEnvelope: { ...low.revision.safetyEnvelope, publishedMaxCharge: charge(entered || '40') },
      enteredFor: entered ? ['Kestrel N 150'] : [],
    },
  });
  const snapshot = {
    ...before,
    plans: [high.plan, again.plan],
    revisions: [{ ...high.revision, overrules }, low.revision, again.revision],
  };
  // Takes each plan's active revision, so the boxes of both plans are looked at by what holds now.
  // The copy with the comparison keeps its id and is found as the first plan's.
  const ofBoxes = snapshot.plans.map((plan) => {
    const revision = snapshot.revisions.find(({ id }) => id === plan.activeRevisionId)!;
    const [round] = roundsByNow({ plan, revision, snapshot }, revision.steps[0]!);
    return grainsOf(round!.limits.publishedMaxCharge!);
  });
  const { rifle, projectile } = profile;
  const recipe = {
    ...{ rifleId: rifle.id, cartridge: rifle.calibre!, powder: 'Kestrel N 150', powderChargeGrains: 42 },
    ...{ bullet: makerAndModel(projectile), bulletWeightGrains: projectile.weightGrains },
  };
  const { published } = knownCharge(recipe, publishedChargesIn(snapshot));
  // Both plans' boxes and the load have to give one number, also the plan that itself says 40 gr
  // while 42.5 gr counts.
  expect([...ofBoxes, published?.mostGrains]).toEqual([most, most, most]);
});

// The plan allows 46 gr without naming a powder, so the 41.2 gr for N 150 can't be applied to it.
// It applies once the accepted load gives its powder a name.
test('a load whose rounds were loaded under no name is held to the powder that it gets', () => {
  const {
    profile,
    plan,
    revision: planned,
  } = createReadyPlan(undefined, { publishedMaxCharge: charge('46') });
  const lower = createReadyPlan(undefined, { publishedMaxCharge: charge('41.2') });
  const others = { plan: { ...lower.plan, id: 'lower' }, revision: { ...lower.revision, planId: 'lower' } };
  const nameless = { ...planned.fixedRecipe, powderManufacturer: '', powderName: '' };
  const snapshot = { plans: [plan, others.plan], profiles: [profile], revisions: [planned, others.revision] };
  const asked = [{ powder: nameless, maximum: charge('46')! }];
  // Its owner has said that 46 gr is published, but not for which powder.
  const overrules = overruledBy({ plan, snapshot }, asked);
  const revision = { ...planned, fixedRecipe: nameless, overrules };
  const place = { plan, revision, snapshot: { ...snapshot, revisions: [revision, others.revision] } };
  const analysis = analysisWithCandidate(revision, revision.steps[0]!.testPoints[2]!.id);
  const choice = { analysis, candidateId: 'candidate-1', decision: 'selected_for_confirmation' } as const;
  const decision = createDevelopmentDecision(choice);
  // The label is the powder named when the load is accepted. It alone varies, so the different
  // results come from the load's own powder and not from the plan's empty one.
  const told = (label: string) => {
    const powder = { kind: 'free_text', label } as const;
    const load = resolveAcceptedLoad({ profile, revision, analysis, decision, powder, name: 'Old' });
    return limitsNotice(() => assertLoadStillPublished(place, load));
  };
  // The plan passes while the load named N 150 is refused at 42 gr. A name for which no lower
  // maximum is published passes as well.
  expect(limitsNotice(() => assertPlanStillPublished(place))).toBe('');
  expect(told('N 150')).toMatch(/^42 gr exceeds .+ gives 41\.2 gr as the most/);
  expect(told('Harrier')).toBe('');
});

// The current revision is for N 133 with 45 gr, but 41.2 gr still stands for N 150 in the older
// one. It also covers 'Ostrand', a name that could mean N 150, whereas 42 gr of N 133 is under its
// own 45 gr.
test('a maximum whose powder left the plan goes on to hold, also for a name that may mean it', () => {
  const { profile, plan, revision } = createReadyPlan(undefined, { publishedMaxCharge: charge('41.2') });
  const changed = reviseDevelopmentPlan({
    plan,
    current: revision,
    patch: {
      fixedRecipe: { ...revision.fixedRecipe, powderName: 'N 133' },
      safetyEnvelope: { ...revision.safetyEnvelope, publishedMaxCharge: charge('45') },
    },
    changeReason: 'Another powder',
  });
  const snapshot = { plans: [changed.plan], profiles: [profile], revisions: [revision, changed.revision] };
  const said = (powder: string, powderChargeGrains: number) => {
    const { rifle, projectile } = profile;
    const bullet = { bullet: projectile.model, bulletWeightGrains: projectile.weightGrains };
    const load = { rifleId: rifle.id, cartridge: rifle.calibre!, ...bullet, powder, powderChargeGrains };
    // Gives the statement only if its maximum lies below the charge, so undefined means that the
    // charge is within it.
    return saidBelow(powderChargeGrains, knownCharge(load, publishedChargesIn(snapshot)));
  };
  const told = ['N 150', 'Ostrand', 'N 133'].map((powder) => said(powder, 42)?.mostGrains);
  expect(told).toEqual([41.2, 41.2, undefined]);
  // The plan of today names another powder.
  const titles = [said('N 150', 42), said('N 133', 46)].map((each) => each?.plan);
  // The N 150 maximum is cited with its revision number, since it is no longer in the current
  // revision. 46 gr of N 133 exceeds the 45 gr of today, which the title alone is enough to find.
  expect(titles).toEqual([`${revision.title}, revision ${revision.revisionNumber}`, revision.title]);
});

// Unlike a named powder that the plan has left, an unnamed one leaves nothing to hold on to: the
// 41.5 gr is replaced by the 40.8 gr and does not go on beside it.
test('what a plan said before it named its powder ends with that name', () => {
  const { profile, plan, revision } = createReadyPlan(undefined, { publishedMaxCharge: charge('41.5') });
  const fixedRecipe = { ...revision.fixedRecipe, powderManufacturer: '', powderName: '' };
  const nameless = { ...revision, fixedRecipe };
  const named = reviseDevelopmentPlan({
    plan,
    current: nameless,
    patch: {
      fixedRecipe: revision.fixedRecipe,
      safetyEnvelope: { ...revision.safetyEnvelope, publishedMaxCharge: charge('40.8') },
    },
    changeReason: 'Named, and corrected',
  });
  const saidIn = (...revisions: (typeof revision)[]) =>
    publishedChargesIn({ plans: [named.plan], profiles: [profile], revisions }).map(
      ({ mostGrains }) => mostGrains,
    );
  expect(saidIn(nameless, named.revision)).toEqual([40.8]);
});

// The advice depends on who says the lower maximum. Another plan is to be compared with its
// source, the book directly. Where the bullet goes by another name, the text spells it out instead
// of “this projectile”.
test.each([
  [{ plan: 'Winter' }, 'Compare both maxima with their source.'],
  [
    { plan: '', isOfBook: true },
    'By now your book gives 41 gr as the most for this powder behind this projectile in 6.5 mm. Compare this plan with it.',
  ],
  [
    { plan: '', isOfBook: true, bullet: 'Blue box Match' },
    'as the most for this powder behind 140 gr Blue box Match in 6.5 mm. Compare this plan with it.',
  ],
])('a lower maximum of %j is compared with what it stands in', (by, told) => {
  const { profile, plan, revision } = createReadyPlan();
  const { rifle, projectile } = profile;
  const rounds = { rifleId: 'other', cartridge: rifle.calibre!, powder: 'Kestrel N 150', mostGrains: 41 };
  const bullet = { bullet: projectile.model, bulletWeightGrains: projectile.weightGrains };
  // `by` is spread last, so the third row can replace the bullet's name while the rest of the
  // statement still fits the plan.
  const elsewhere = [{ planId: 'm', ...rounds, ...bullet, ...by }];
  const snapshot = { plans: [plan], profiles: [profile], revisions: [revision], elsewhere };
  expect(limitsNotice(() => assertPlanStillPublished({ plan, revision, snapshot }))).toContain(told);
});

// The book's line says 41.2 gr in general and 43 gr for one rifle. The rifle with its own number
// is held to that, even though a plan for another rifle also says 41.2 gr.
test('a plan is held to what its own rifle may have, where a book gives that more than others', () => {
  const { profile, plan, revision } = createReadyPlan();
  const { projectile } = profile;
  const line = {
    ...{ planId: 'm', plan: '', isOfBook: true, rifleId: 'old', cartridge: rifle.calibre, mostGrains: 41.2 },
    ...{ bullet: projectile.model, bulletWeightGrains: projectile.weightGrains, powder: 'Kestrel N 150' },
  };
  const own = { id: 'own', rifle: rifle.name, mostGrains: 43 };
  const old = createReadyPlan(undefined, { publishedMaxCharge: charge('41.2') });
  const ofOld = { ...old.profile, id: 'old', rifle: { ...old.profile.rifle, id: 'old' } };
  const snapshot = {
    plans: [plan, { ...old.plan, rifleProjectileProfileId: ofOld.id }],
    profiles: [profile, ofOld],
    revisions: [revision, old.revision],
  };
  const told = (rifleId: string) => {
    // Only the rifle that the 43 gr is meant for changes. If it is the plan's, nothing is refused;
    // if it is a third one, the general 41.2 gr holds.
    const elsewhere = [{ ...line, forRifles: [{ ...own, rifleId }] }];
    return limitsNotice(() =>
      assertPlanStillPublished({ plan, revision, snapshot: { ...snapshot, elsewhere } }),
    );
  };
  expect([told(rifle.id), told('third')]).toEqual(['', expect.stringContaining('41.2 gr as the most')]);
});
