/*
 * Checks the way of a printed target from the owner's choices to the paper and back. Choices
 * become a density, a mark and visual settings; these and a run become a pack, whose assignments
 * say what is tested and whose print instances carry the codes; a scanned payload leads back to
 * its assignment. Offline sets are made from a step of a plan, without a run. Building a target
 * throws when it is refused, while resolving a scan returns the error beside a null assignment.
 * The tests share one plan and run, and copy them before changing anything.
 */
import { expect, test } from 'vitest';
import {
  confirmDevelopmentReloadBatch,
  createDevelopmentReloadBatches,
} from '../../model/runs/reload-batches';
import { createReadyPlan, createRun, ladder, quantity } from '../../model/testing/plan-fixture';
import { fingerprinted } from '../../model/values/fingerprint';
import { choicesOf, choosePreset, chosenTargets, INITIAL_TARGET_CHOICES, typeMeasure } from './choices';
import { type DevelopmentTargetDensity, developmentTargetLabelFit, tooLongForTargets } from './geometry';
import { createOfflinePlanTargetSet } from './offline-set';
import { createDevelopmentTargetPack, resolveDevelopmentTargetPayload } from './pack';
import { createDevelopmentTargetHtml } from './pack-document';
import { assertLinkedTargetArtifactForRun, packOfRun } from './pack-manifest';
import {
  DEFAULT_DEVELOPMENT_TARGET_SETTINGS,
  type DevelopmentTargetVisualSettings,
  resolveDevelopmentTargetVisualSettings,
} from './visual-settings';

/**
 * Seven charges are one more than a 6-up page holds, so the seventh lands on the second page, at
 * pageIndex 1 and cellIndex 0. Later tests count on that overflow.
 */
const plan = createReadyPlan([ladder(['40', '40.5', '41', '41.5', '42', '42.25', '42.5'])]);
const run = createRun(plan);

// The limit does not simply shrink as the page gets fuller: 4-up has the tightest one, 15
// characters against 20 for 6-up.
test.each([
  [2, 30],
  [4, 15],
  [6, 20],
] as const)('%d to a page take labels of %d characters', (density, longest) => {
  // Blanks around the label don't count: at 2-up this one is 32 characters long as typed, but 30
  // without them.
  expect(developmentTargetLabelFit({ label: ` ${'8'.repeat(longest)} `, density }).fits).toBe(true);
  expect(developmentTargetLabelFit({ label: '8'.repeat(longest + 1), density }).fits).toBe(false);
  // Three blanks are well below each limit and still don't fit, because nothing is left of the
  // label to print.
  expect(developmentTargetLabelFit({ label: '   ', density }).fits).toBe(false);
});

test('whoever types a label learns which pages it is too long for', () => {
  // An empty field gets no message, although a blank label doesn't fit a target either. The
  // longest label here has exactly 15 characters, the 4-up limit.
  expect(['', '41.5 gr', 'Match primer 45'].map(tooLongForTargets)).toEqual(['', '', '']);
  // Sixteen characters still fit 2-up and 6-up, so the message has to name 4-up.
  expect(tooLongForTargets('Match primer 450')).toContain('at 4-up (15 characters fit).');
});

test('a size that nobody chose follows the page', () => {
  // Without given settings the size is undefined, which markSizeOf answers with the default of the
  // page.
  const sizeOf = (density: DevelopmentTargetDensity, given?: Partial<DevelopmentTargetVisualSettings>) =>
    resolveDevelopmentTargetVisualSettings(given, density).aimingMarkSizeMm;
  expect(([2, 4, 6] as const).map((density) => sizeOf(density))).toEqual([72, 48, 34]);
  // The default settings do carry a size, 48 mm, but it equals that of their preset and so counts
  // as untyped. It is over the 42 mm that 6-up allows, hence 34.
  expect(sizeOf(6, DEFAULT_DEVELOPMENT_TARGET_SETTINGS)).toBe(34);

  const six = choosePreset({ ...INITIAL_TARGET_CHOICES, density: 6 }, 'scope_open_circle');
  expect(chosenTargets(six).visualSettings.aimingMarkSizeMm).toBe(34);
  // Going back to 4-up brings back 48 mm, so the choices must not have stored the 34 mm that 6-up
  // made of it.
  expect(chosenTargets({ ...six, density: 4 }).visualSettings.aimingMarkSizeMm).toBe(48);
  // Typing the very size of the preset must still count as typing. If the settings kept a preset
  // of 48 mm, markSizeOf would quietly turn the number into 34 instead of refusing it.
  const typed = chosenTargets(typeMeasure(six, 'aimingMarkSizeMm', '48')).visualSettings;
  expect(() => sizeOf(6, typed)).toThrow(
    'Physical aiming-mark size must be from 10 to 42 mm for 6-up targets.',
  );
});

// Both ends of the offset range are allowed, and NaN is refused because it fails each comparison.
// For a 60 mm mark at 4-up, an offset of 15 leaves 45.05 - 15 = 30.05 mm, just enough for its
// radius of 30. An offset of 17 leaves 28.05, which is 1.95 mm short and is rounded up to 2. In
// the last row the same 15 mm upwards fails once the mark also moves sideways, towards the corner
// with the code.
test.each<[DevelopmentTargetDensity, Partial<DevelopmentTargetVisualSettings>, string | null]>([
  [2, { poaToPoiOffsetXmm: -40 }, null],
  [2, { poaToPoiOffsetXmm: 40.01 }, 'POA-to-POI horizontal offset must be from -40 to 40 mm.'],
  [2, { poaToPoiOffsetYmm: Number.NaN }, 'POA-to-POI vertical offset must be from -40 to 40 mm.'],
  [4, { aimingMarkSizeMm: 60, poaToPoiOffsetYmm: 15 }, null],
  // 45.05 mm from the centre to the edge, less 30 mm that the mark reaches.
  [4, { aimingMarkSizeMm: 60, poaToPoiOffsetYmm: 17 }, 'moves the aiming mark 2 mm too far'],
  [4, { aimingMarkSizeMm: 60, poaToPoiOffsetXmm: -15, poaToPoiOffsetYmm: 15 }, 'too far'],
])('%d to a page with %j', (density, settings, refusal) => {
  const resolve = () => resolveDevelopmentTargetVisualSettings(settings, density);
  // What was given has to come back unchanged: an offset is refused, never cut down to what fits.
  if (refusal) expect(resolve).toThrow(refusal);
  else expect(resolve()).toMatchObject(settings);
});

test('a reprint is a new pack for the same points', () => {
  const first = createDevelopmentTargetPack({ ...plan, run, density: 6 });
  const second = createDevelopmentTargetPack({ ...plan, run, density: 4, reprintOf: first });
  // A first print has null here, not a missing field.
  expect(first.printInstances.at(-1)).toMatchObject({ pageIndex: 1, cellIndex: 0, reprintOfId: null });
  expect(second.reprintOfBatchId).toBe(first.printBatchId);
  // Assignments describe test points and not places on paper, so going from 6-up to 4-up leaves
  // them equal.
  expect(second.assignments).toEqual(first.assignments);
  second.printInstances.forEach((instance, i) => {
    const before = first.printInstances[i]!;
    expect(instance.reprintOfId).toBe(before.id);
    expect(instance.qrPayload).toMatch(/^LD1\|[\dA-Z]{7}\|[\dA-Z]{3}$/);
    // The start of the code is fixed and its last three characters stay the same for a point, so
    // the seven in the middle must differ. That keeps the old sheet and its reprint apart when
    // they are scanned.
    expect(instance.qrPayload).not.toBe(before.qrPayload);
    expect(instance.qrPayload.slice(-3)).toBe(before.qrPayload.slice(-3));
  });

  // Another run of the very same plan is still another scope, so it can't reprint this pack.
  const other = createRun(plan);
  expect(() => createDevelopmentTargetPack({ ...plan, run: other, density: 4, reprintOf: first })).toThrow(
    'A reprint must retain the exact original run scope.',
  );
  // Only the account differs here; the profile keeps its id, so comparing ids alone would not
  // notice.
  const foreign = { ...plan.profile, accountId: 'account-2' };
  expect(() => createDevelopmentTargetPack({ ...plan, profile: foreign, run, density: 4 })).toThrow(
    'cross a rifle/projectile, plan, or revision boundary',
  );
});

// Goes full circle: choices make a pack, the pack gives choices again, and these must make the
// same look.
test('what a pack was printed by can be chosen again', () => {
  const chosen = ['fine_crosshair', 'square_grid'] as const;
  const looks = chosen.map((preset) => choosePreset({ ...INITIAL_TARGET_CHOICES, density: 6 }, preset));
  // A decimal comma is accepted, and 40.5 mm stays below the 42 mm limit of 6-up, so the pack can
  // be made.
  const typed = typeMeasure(typeMeasure(looks[1]!, 'aimingMarkSizeMm', '40,5'), 'poaToPoiOffsetYmm', '0.5');
  for (const choices of [INITIAL_TARGET_CHOICES, ...looks, typed]) {
    const { density, aimingMark, visualSettings } = createDevelopmentTargetPack({
      ...plan,
      run,
      ...chosenTargets(choices),
    });
    const again = choicesOf({ density, aimingMark, visualSettings });
    expect(chosenTargets(again)).toEqual({ density, aimingMark, visualSettings });
    // The text comes back with a decimal point because the pack holds the number, not what was
    // typed. Nothing else in the typed fields may change.
    expect(again.typed).toEqual({
      ...choices.typed,
      aimingMarkSizeMm: choices.typed.aimingMarkSizeMm.replace(',', '.'),
    });
  }
});

test('a target names its box, and says how many rounds that holds, or how many are planned while nobody knows', () => {
  const [first, second, ...others] = createDevelopmentReloadBatches({ revision: plan.revision, run });
  // Two boxes are confirmed with other counts than the planned five; the rest stay unconfirmed, so
  // their targets fall back to the plan.
  const boxes = [
    confirmDevelopmentReloadBatch({ batch: first!, actualRoundsLoaded: 4 }),
    confirmDevelopmentReloadBatch({ batch: second!, actualRoundsLoaded: 6 }),
    ...others,
  ];
  const pack = createDevelopmentTargetPack({ ...plan, run, boxes, density: 6 });
  const { assignments } = pack;
  expect(assignments.map(({ plannedShots }) => plannedShots)).toEqual([4, 6, 5, 5, 5, 5, 5]);
  const html = createDevelopmentTargetHtml(pack, { tallowVaneLogoDataUri: 'data:image/png;base64,AAAA' });
  // Comparing whole lists also checks the order: each target has to show the code of its own box,
  // once.
  expect([...html.matchAll(/>BOX ([^<]+)</g)].map(([, code]) => code)).toEqual(
    boxes.map(({ batchCode }) => batchCode),
  );
});

test('a scanned code leads to its point, or says why it doesn’t', () => {
  const pack = createDevelopmentTargetPack({ ...plan, run, density: 6 });
  const [instance] = pack.printInstances;
  // A scan that succeeds. Each refusal below replaces just one of its fields, so the message can
  // be traced to that change.
  const scan = {
    pack,
    payload: instance!.qrPayload,
    expectedAccountId: run.accountId,
    expectedRifleProjectileProfileId: run.rifleProjectileProfileId,
  };
  // The assignment is the pack's own object, not a copy.
  expect(resolveDevelopmentTargetPayload(scan).assignment).toBe(pack.assignments[0]);

  // Without the old fingerprint the content can be changed and sealed anew. Such a pack passes the
  // integrity check, so the checks behind it have to catch what is wrong.
  const { fingerprint: _, ...content } = pack;
  const changed = pack.assignments.map((assignment) => ({ ...assignment, plannedShots: 50 }));
  // The payload is compared exactly, so one trailing blank is enough to miss. The changed shot
  // counts keep the old fingerprint and fail on integrity; the packs without assignments or with a
  // moved page are sealed again and fail later.
  const refusals: [object, string][] = [
    [{ payload: `${scan.payload} ` }, 'not found in this physical print batch'],
    [{ pack: { ...pack, assignments: changed } }, 'Target pack integrity failed'],
    [{ alreadyResolvedPrintInstanceIds: [instance!.id] }, 'already scanned'],
    [{ expectedAccountId: 'account-2' }, 'another account'],
    [{ expectedRunId: 'run-2' }, 'another account, rifle/projectile workspace, or run'],
    [{ pack: fingerprinted({ ...content, assignments: [] }) }, 'Target assignment is missing'],
    [
      {
        pack: fingerprinted({ ...content, printInstances: [{ ...instance!, pageIndex: 3 }] }),
      },
      'Target instance integrity or full scope failed',
    ],
  ];
  for (const [change, message] of refusals) {
    const { error, assignment } = resolveDevelopmentTargetPayload({ ...scan, ...change });
    expect(error).toContain(message);
    expect(assignment).toBeNull();
  }
});

test('a pack is kept only for its own run', () => {
  const manifest = { ...createDevelopmentTargetPack({ ...plan, run, density: 4 }) };
  const artifact = {
    kind: 'target_pdf',
    metadata: { printBatchId: manifest.printBatchId },
    manifest,
  } as const;
  // Passes by not throwing.
  assertLinkedTargetArtifactForRun(artifact, run);
  expect(() => assertLinkedTargetArtifactForRun(artifact, null)).toThrow('requires the exact selected run');
  expect(() => assertLinkedTargetArtifactForRun(artifact, createRun(plan))).toThrow(
    'does not belong exactly',
  );
  // The batch id beside the manifest has to agree with the one inside it, even when the run is
  // right.
  expect(() => assertLinkedTargetArtifactForRun({ ...artifact, metadata: {} }, run)).toThrow(
    'does not belong exactly',
  );
  const kept = { ...artifact, runId: run.id } as unknown as Parameters<typeof packOfRun>[0];
  expect(packOfRun(kept, run)).toBe(manifest);
  // A manifest of the offline lane is no error here: the answer is null, as it has no pack for a
  // run.
  expect(packOfRun({ ...kept, manifest: { lane: 'offline_plan' } }, run)).toBeNull();
});

test('the large print of a target tells what is tested there and what is loaded, with room for a depth that nobody has said yet', () => {
  const seating = ladder(['20'], { variable: 'jump_thousandths_in', kind: 'seating_depth' });
  const [point] = seating.testPoints;
  // A confirmation point has no value of its own, so its headline must come from the recipe and
  // from the step before it.
  const confirmation = ladder([], {
    id: 'again',
    kind: 'confirmation',
    variable: 'custom',
    customVariable: 'Configuration',
    testPoints: [{ ...point!, id: 'once-more', label: 'Point 1', value: null, quantity: null, unit: null }],
  });
  const seated = quantity('30', 'thou', 'jump_thousandths_in')!;
  const headlineOf = (step: typeof confirmation) =>
    createOfflinePlanTargetSet({ ...createReadyPlan([seating, step]), stepId: step.id, density: 4 }).cells[0]!
      .headline;
  // The earlier step tests the jump but its outcome is not known yet, so a blank is printed to be
  // filled in by hand.
  expect(headlineOf(confirmation)).toEqual(['41.5 gr', 'Kestrel N 150', 'Jump _______ thou']);
  expect(headlineOf({ ...confirmation, seated })).toEqual(['41.5 gr', 'Kestrel N 150', 'Jump 30 thou']);
  const warm = ladder(['20'], { id: 'warm', variable: 'temperature_c' });
  // A tested value takes the first line, so charge and powder share the second and the headline
  // stays at three lines.
  expect(headlineOf({ ...warm, seated })).toEqual(['20 °C', '41.5 gr Kestrel N 150', 'Jump 30 thou']);
});

test('the large print of a target tells what its rounds turned out to hold', () => {
  const run = createRun(plan);
  // Only the first two results get an entry; for the others the index gives undefined, and
  // spreading that adds nothing.
  const results = run.results.map((result, i) => ({
    ...result,
    ...[{ heldGrains: 40.3 }, { heldPowder: 'Harrier' }][i],
  }));
  const { assignments } = createDevelopmentTargetPack({ ...plan, run: { ...run, results }, density: 4 });
  // What a box holds replaces the plan part by part: 40 becomes 40.3 with the planned powder,
  // while the second keeps its 40.5 and changes only the powder.
  expect(assignments.slice(0, 3).map(({ headline }) => headline)).toEqual([
    ['40.3 gr', 'Kestrel N 150'],
    ['40.5 gr', 'Harrier'],
    ['41 gr', 'Kestrel N 150'],
  ]);
});

test('the head of an offline set leaves out what its targets change', () => {
  const seating = ladder(['20', '25'], { variable: 'jump_thousandths_in' });
  const { profile, plan: seatingPlan, revision } = createReadyPlan([seating]);
  const { fixedRecipe } = revision;
  const jump = quantity('20', 'thou', 'jump_thousandths_in');
  // Both lengths depend on how deep the bullet sits. With the jump going from 20 to 25 across the
  // targets, neither would be true of the whole set.
  const withJump = {
    ...revision,
    fixedRecipe: { ...fixedRecipe, jump, coal: quantity('71', 'mm', 'coal_mm') },
  };
  const entry = { profile, plan: seatingPlan, revision: withJump, stepId: seating.id, density: 2 } as const;
  expect(createOfflinePlanTargetSet(entry).recipeSummary.join()).not.toMatch(/JUMP|COAL/);
});

test('an offline set tells what is shot, and with what', () => {
  const set = createOfflinePlanTargetSet({ ...plan, stepId: run.stepId, density: 6 });
  expect(set.recipeSummary).toEqual(['POWDER Kestrel N 150', 'PRIMER Large 210']);
  expect(set.cells.at(-1)).toMatchObject({
    pageIndex: 1,
    cellIndex: 0,
    pointNumber: 7,
    purposeLabel: '42.5 gr',
  });
  // The same input gives an equal set, so nothing in it may be made anew for each call, such as a
  // random id.
  expect(createOfflinePlanTargetSet({ ...plan, stepId: run.stepId, density: 6 })).toEqual(set);

  const notExpected = createReadyPlan([ladder(['40'], { targetExpected: false })]);
  // The casts let values through that the types forbid, to reach the checks at run time. The third
  // entry joins the plan of one fixture to the profile and revision of another.
  const refusals: [Parameters<typeof createOfflinePlanTargetSet>[0], string][] = [
    [{ ...plan, stepId: run.stepId, density: 3 as never }, 'density must be 2, 4, or 6'],
    [{ ...plan, stepId: run.stepId, density: 4, aimingMark: 'star' as never }, 'aiming mark is unsupported'],
    [{ ...plan, plan: notExpected.plan, stepId: run.stepId, density: 4 }, 'inputs cross a rifle/projectile'],
    [{ ...notExpected, stepId: 'step-1', density: 4 }, 'not an eligible offline target step'],
  ];
  for (const [entry, message] of refusals) expect(() => createOfflinePlanTargetSet(entry)).toThrow(message);
});
