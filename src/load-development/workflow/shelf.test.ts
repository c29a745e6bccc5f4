/*
 * Checks which loaded rounds are reported once a maximum has been lowered: in boxes of plans, in
 * batches loaded outside of plans, in the marks of a plan list and in a search. Each test starts
 * from `shelf()`, where both plans have three boxes with 5 rounds each, at 41, 41.5 and 42 gr. The
 * first plan's active revision allows 41.2 gr, so two boxes of each plan are above it. The tests
 * then change one thing, such as a lot, a name or a bullet, and look at what is still told.
 */
import { expect, test } from 'vitest';
import { foundInBoxes } from '../../cabinet/other-boxes';
import type { LocalData } from '../../document/local-data';
import type { LoadProfile } from '../../records/record-types';
import { memoryDocuments } from '../../records/testing/memory-documents';
import { withRecordBatch } from '../../reloading/batch/stored-batches';
import { newBatch } from '../../reloading/testing/batches';
import type { DevelopmentPlan } from '../model/records/plan-types';
import type { DevelopmentBatch } from '../model/records/run-types';
import { confirmDevelopmentReloadBatch, createDevelopmentReloadBatches } from '../model/runs/reload-batches';
import { takenOver } from '../model/runs/taken-over';
import { charge, createReadyPlan, createRun } from '../model/testing/plan-fixture';
import { planMarks } from './plan-marks';
import { lastWords, type Plans } from './plan-words';
import { publishedChargesIn } from './published-by-plans';
import { allBoxesAbove, batchesAbove, boxesAbove, boxesLoaded } from './shelf';

/** Two plans for the same bullet, each with a loaded run. In the first one the maximum was lowered since. */
function shelf(otherWeight = 140) {
  // Both plans come from the same fixture and differ only in what is set here, so a difference in
  // what is told goes back to that.
  const plans = ['lowered', 'other'].map((id) => {
    const { plan, revision, profile, acknowledgement } = createReadyPlan();
    const projectile =
      id === 'other' ? { ...profile.projectile, weightGrains: otherWeight } : profile.projectile;
    // Each plan points to a profile of its own, so that the second bullet can change without
    // touching the first.
    const own = { ...profile, id: `profile-${id}`, projectile };
    const run = createRun({ revision, acknowledgement });
    // The fixture's boxes get a count, because a box without loaded rounds is not reported at all.
    const boxes = createDevelopmentReloadBatches({ revision, run }).map((box) => ({
      ...box,
      actualRoundsLoaded: 5,
    }));
    return {
      plan: { ...plan, title: id, rifleProjectileProfileId: own.id },
      revision,
      profile: own,
      run,
      boxes,
    };
  });
  const [{ revision, plan }] = plans as [(typeof plans)[0]];
  // A successor of the revision that the run was made from. The run stays with the older one, so
  // its rounds were loaded before the maximum came down.
  const lowered = {
    ...revision,
    ...{ id: 'lower', revisionNumber: 9, parentRevisionId: revision.id },
    safetyEnvelope: { ...revision.safetyEnvelope, publishedMaxCharge: charge('41.2') },
  };
  // Compares by identity, which works because `plan` was taken out of this very list. Only the
  // first plan moves on to the lowered revision.
  const snapshot = {
    plans: plans.map((each) => (each.plan === plan ? { ...plan, activeRevisionId: lowered.id } : each.plan)),
    profiles: plans.map((each) => each.profile),
    revisions: [...plans.map((each) => each.revision), lowered],
    runs: plans.map(({ run }) => run),
    developmentBatches: plans.flatMap(({ boxes }) => boxes),
  };
  // The plan is taken from the snapshot, as the one above still has its former active revision.
  return { snapshot, plan: snapshot.plans[0]! };
}

test('boxes of other plans for the same bullet are told where a maximum was lowered', () => {
  const told = (weight?: number) => {
    const { plan, snapshot } = shelf(weight);
    // Reversed, so that the plan's own boxes come first only if `boxesAbove` sorts them.
    snapshot.developmentBatches.reverse();
    return boxesAbove(plan, snapshot).map(({ otherPlan, lines }) => [otherPlan, lines.length]);
  };
  // Two lines for each run: 41.5 and 42 gr are above 41.2, while 41 is not. The plan's own run
  // carries no `otherPlan`.
  expect(told()).toEqual([
    [undefined, 2],
    ['other', 2],
  ]);
  // With 147 gr the other plan is for another bullet, and the lowered maximum says nothing of its
  // boxes.
  expect(told(147)).toEqual([[undefined, 2]]);
});

test('a list of plans marks those whose boxes aren’t to be fired, also where only another plan says so', () => {
  const { snapshot } = shelf();
  const marksOf = (records: typeof snapshot) =>
    records.plans.map((plan) => planMarks(plan, { ...records, artifacts: [] })[0]);
  const mark = 'Don’t fire what is in 2 of its boxes.';
  // The second plan has no lowered revision of its own and gets its mark from the first one.
  expect(marksOf(snapshot)).toEqual([mark, mark]);
  // With no rounds in the boxes there is nothing left to warn of.
  const emptied = snapshot.developmentBatches.map((box) => ({ ...box, actualRoundsLoaded: 0 }));
  expect(marksOf({ ...snapshot, developmentBatches: emptied })).not.toContain(mark);
});

/**
 * A load outside of plans that agrees with the fixture's plan in bullet, weight and powder. The
 * tests below change one of these to see it drop out.
 */
const load = {
  ...{ id: 'load-1', rifleId: 'rifle-1', name: 'Match', cartridge: '6.5 mm', powder: 'N 150' },
  ...{ bullet: 'Fielding Match', bulletWeightGrains: 140, powderChargeGrains: 41 },
} as LoadProfile;

test('a search for a lot finds the boxes that still hold rounds of it, and says which are above the maximum by now', () => {
  const { snapshot } = shelf();
  const [first, ...others] = snapshot.revisions;
  // The lot stands in the first revision only, so the search must not bring up the other plan's
  // boxes.
  const fixedRecipe = { ...first!.fixedRecipe, powderLot: 'V2305' };
  const boxes = () => boxesLoaded({ ...snapshot, revisions: [{ ...first!, fixedRecipe }, ...others] });
  const [{ code } = { code: '' }] = boxes();
  // The codes of one run differ in their ending, so those of P2 and P3 can be built from the
  // first.
  const run = code.replace(/-P1$/, '');
  const above = [`${run}-P2: 5 rounds with 41.5 gr`, `${run}-P3: 5 rounds with 42 gr`].map(
    (box) => `${box}, and 41.2 gr is the most by now`,
  );
  const told = (search: string) => foundInBoxes(boxes, search, { components: [] }).told;
  // Three boxes with 5 rounds make 15. P1 with 41 gr is found, too, but is missing from the
  // warning because it is below 41.2.
  expect(told('v2305')).toBe(
    `In load development: ${run}-P1, P2 and P3 (15 rounds). Don’t fire these rounds: ${above.join('; ')}.`,
  );
  expect(told(`${run}-P1`)).toBe(`In load development: ${run}-P1 (5 rounds).`);
  expect(told('v2306')).toBe('');
});

test('a box that was filled from another lot than the planned one is found by its own only', () => {
  const { snapshot } = shelf();
  const revisions = snapshot.revisions.map((revision) => ({
    ...revision,
    fixedRecipe: { ...revision.fixedRecipe, powderLot: 'V2305' },
  }));
  const [first, ...others] = snapshot.developmentBatches;
  // This box names a lot of its own, while the revisions still plan V2305. The other boxes name
  // none and go by the plan.
  const developmentBatches = [{ ...first!, powderLot: 'V2306' }, ...others];
  const codes = (lot: string) =>
    boxesLoaded({ ...snapshot, revisions, developmentBatches })
      .filter((box) => box.words().includes(lot))
      .map(({ code }) => code);
  expect(codes('V2306')).toEqual([first!.batchCode]);
  // The planned lot must not lead to a box that was filled from another one.
  expect(codes('V2305')).not.toContain(first!.batchCode);
});

test('whoever holds a box of years ago is led to its run by the code on it, or by what was noted of its rounds', () => {
  const { snapshot } = shelf();
  const [shot, ...runs] = snapshot.runs;
  // All 5 rounds of each box are shot. The boxes must still be found, now with no rounds left.
  const results = shot!.results.map((result) => ({ ...result, actualShotsFired: 5, notes: 'Split neck' }));
  const boxes = () => boxesLoaded({ ...snapshot, runs: [{ ...shot!, results }, ...runs] });
  const [box] = snapshot.developmentBatches;
  const name = box!.batchCode;
  const found = { told: `In load development: ${name} (no rounds left).`, runs: [{ id: shot!.id, name }] };
  expect(foundInBoxes(boxes, name, { components: [] })).toMatchObject(found);
  // The note stands on the results of the first run only, so that run alone is found.
  expect(foundInBoxes(boxes, 'split neck', { components: [] }).runs).toMatchObject([{ id: shot!.id }]);
});

test('rounds that a later run has taken over are told by the code that stands on their box', () => {
  const { snapshot, plan } = shelf();
  // A copy of the first run under another id, which takes over what is left in the third box of
  // the first.
  const run = { ...snapshot.runs[0]!, id: 'later' };
  const confirmed = (batch?: DevelopmentBatch) =>
    confirmDevelopmentReloadBatch({ batch: batch!, actualRoundsLoaded: 5 });
  const loaded = confirmed(snapshot.developmentBatches[2]);
  // Skips two boxes to get the one for the same test point as the box that is taken over.
  const [, , batch] = createDevelopmentReloadBatches({ revision: snapshot.revisions[0]!, run });
  const developmentBatches = takenOver(
    { batch: batch!, actualRoundsLoaded: 5, notes: '' },
    { box: loaded, left: 5 },
  );
  const taken = { ...snapshot, runs: [...snapshot.runs, run], developmentBatches };
  // One entry for two records: the former box is left out as its rounds have moved, and the later
  // one answers with the code of the former.
  expect(boxesLoaded(taken).map(({ code }) => code)).toEqual([loaded.batchCode]);
  expect(boxesAbove(plan, taken).map(({ lines }) => lines)).toEqual([
    [`${loaded.batchCode}: 5 rounds with 42 gr, and 41.2 gr is the most by now`],
  ]);
});

/** What a plan tells of batches, once the document has heard what all of them say. */
const onShelf = (plan: DevelopmentPlan, snapshot: Plans, document: LocalData) =>
  batchesAbove(
    plan,
    memoryDocuments({ ...document, publishedCharges: publishedChargesIn(snapshot) }).latest(),
  );

test('batches outside of plans are told, too, as long as they hold more of the same powder', () => {
  const { plan, snapshot } = shelf();
  const told = (powderChargeGrains: number, changed: Partial<LoadProfile> = {}) => {
    const document = {
      loads: [{ ...load, ...changed }],
      reloadBatches: [],
      components: [],
    } as unknown as LocalData;
    const batch = newBatch({ powderChargeGrains });
    return onShelf(plan, snapshot, withRecordBatch(document, batch)).map(({ line }) => line);
  };
  expect(told(41.9)).toEqual([
    expect.stringMatching(
      /^“Lot 1”, batch \S+, of the load “Match”: 41\.9 gr, and 41\.2 gr is the most by now$/,
    ),
  ]);
  // A charge of exactly the maximum is not above it.
  expect(told(41.2)).toEqual([]);
  // Another powder, and below another bullet: the plan's maximum does not speak of these rounds.
  expect(told(41.9, { powder: 'N 120' })).toEqual([]);
  expect(told(41.9, { bullet: 'Hunter', bulletWeightGrains: 120 })).toEqual([]);
});

test('rounds are told whichever name their powder had when they were loaded, and when the plan was made', () => {
  const { plan, snapshot } = shelf();
  const names = ['the green can', 'N 150'];
  const components = [
    { id: 'can', categoryCode: 'powder', name: names[0], names, values: [] },
  ] as unknown as LocalData['components'];
  const told = (powder: string, plans: typeof snapshot & { powders?: string[][] }) => {
    const document = { loads: [{ ...load, powder }], reloadBatches: [], components } as unknown as LocalData;
    return onShelf(plan, plans, withRecordBatch(document, newBatch({ powderChargeGrains: 41.9 }))).length;
  };
  // The same powder under its two names. The batch is told under either one, as `powders` says
  // that they belong together.
  expect(names.map((name) => told(name, { ...snapshot, powders: [names] }))).toEqual([1, 1]);

  // The maximum was lowered in a revision that calls the powder by its name of today.
  const revisions = snapshot.revisions.map((revision) =>
    revision.id === 'lower'
      ? {
          ...revision,
          fixedRecipe: { ...revision.fixedRecipe, powderManufacturer: '', powderName: names[0]! },
        }
      : revision,
  );
  // Now the two names meet within the plans as well: the run was made under one, and the lowered
  // maximum stands under the other.
  const renamed = { ...snapshot, revisions, powders: [names] };
  expect(names.map((name) => told(name, renamed))).toEqual([1, 1]);
  expect(boxesAbove(plan, renamed).map(({ lines }) => lines.length)).toEqual([2, 2]);
});

test('another plan’s lower maximum that the owner has compared with this one’s forbids no rounds here', () => {
  const { snapshot } = shelf();
  // The second plan this time, which hears of 41.2 gr only through the first one.
  const [, plan] = snapshot.plans;
  const [lower] = lastWords(snapshot).filter((word) => word.plan.id !== plan!.id);
  const document = withRecordBatch(
    { loads: [load], reloadBatches: [], components: [] } as unknown as LocalData,
    newBatch({ powderChargeGrains: 41.5 }),
  );
  // Only this plan's revisions note that the other's word was compared; the other plan itself
  // stays as it is.
  const compared = snapshot.revisions.map((revision) =>
    revision.planId === plan!.id ? { ...revision, overrules: [lower!.id] } : revision,
  );
  const linesWith = (revisions: typeof compared) =>
    onShelf(plan!, { ...snapshot, revisions }, document).length;
  // The batch with 41.5 gr is told at first and no longer once the lower maximum is overruled.
  expect([linesWith(snapshot.revisions), linesWith(compared)]).toEqual([1, 0]);
});

test('a box whose powder lot is another powder is told once that has a lower maximum', () => {
  const { snapshot } = shelf();
  const { rifle, projectile } = snapshot.profiles[0]!;
  const developmentBatches = snapshot.developmentBatches.map((box) => ({ ...box, powderLot: 'varget' }));
  const firstWith = (mostGrains: number) => {
    const said = { planId: 'm', plan: '', isOfBook: true, rifleId: 'r', cartridge: rifle.calibre };
    const bullet = { bullet: projectile.model, bulletWeightGrains: projectile.weightGrains };
    const elsewhere = [{ ...said, ...bullet, powder: 'Varget', mostGrains }];
    const records = { ...snapshot, developmentBatches, elsewhere };
    // Looks at P1 alone. Its 41 gr are below the plan's 41.2, so a line about it can only come
    // from the maximum of the powder named as its lot.
    return allBoxesAbove(records)[0]!.lines.find((line) => line.includes('-P1:'));
  };
  expect(firstWith(39)).toMatch(/5 rounds with 41 gr, and “varget” .* no more than 39 gr is published/);
  // A maximum of 41 gr equals the charge, so nothing is said.
  expect(firstWith(41)).toBeUndefined();
});
