import { expect, test } from 'vitest';
import type { LoadProfile } from '../../../records/record-types';
import { changedSinceAccepted } from '../../../records/rounds/changed-since-accepted';
import { createDevelopmentDecision } from '../analysis/decisions';
import { withRecipeCharge } from '../plans/recipe-charge';
import type { AcceptedComponentSource, DevelopmentCandidate } from '../records/outcome-types';
import type { DevelopmentStep } from '../records/plan-types';
import { analysisWithCandidate } from '../testing/analysis-fixture';
import { charge, createReadyPlan, ladder, quantity } from '../testing/plan-fixture';
import { type AcceptedLoadEntry, assertAcceptedLoadIntegrity, resolveAcceptedLoad } from './accepted-load';
import { projectAcceptedLoadToCabinet } from './cabinet-load';

function selected(
  step: DevelopmentStep = ladder(['41', '41,50']),
  candidate: Partial<DevelopmentCandidate> = {},
) {
  const { profile, revision } = createReadyPlan([step]);
  const analysis = analysisWithCandidate(revision, 'point-2', candidate);
  const decision = createDevelopmentDecision({
    analysis,
    candidateId: 'candidate-1',
    decision: 'selected_for_confirmation',
  });
  return { profile, revision, analysis, decision, name: ' Match load ' };
}

const chargeTest = selected();
const knownCharge = selected(ladder(['56', '56.5'], { variable: 'cbto_mm', kind: 'seating_depth' }));

/** Planned before anybody was asked for the charge. */
const unsaid = ({ revision, ...shot }: typeof knownCharge) => ({
  ...shot,
  revision: { ...revision, fixedRecipe: withRecipeCharge(revision.fixedRecipe, null) },
});
const depthTest = unsaid(knownCharge);
const freeText = (label: string): AcceptedComponentSource => ({ kind: 'free_text', label });

test('a load is what was shot at the selected point', () => {
  const load = resolveAcceptedLoad({ ...chargeTest, powderCharge: charge('41.5', 'GR'), primer: null });
  expect(load).toMatchObject({
    name: 'Match load',
    recipe: {
      projectile: freeText('Fielding Match'),
      powder: freeText('Kestrel N 150'),
      powderCharge: { canonicalDecimal: '41.5', enteredText: '41,50', unit: 'gr' },
      primer: null,
      brass: null,
      fixedRecipeSnapshot: chargeTest.revision.fixedRecipe,
    },
    provenance: { testPointId: 'point-2', acceptedAt: chargeTest.decision.createdAt },
  });
});

test('a depth test leaves the charge to the owner', () => {
  const load = resolveAcceptedLoad({ ...depthTest, powderCharge: charge('41.8') });
  expect(load.recipe).toMatchObject({
    powderCharge: { canonicalDecimal: '41.8' },
    cbto: { canonicalDecimal: '56.5', unit: 'mm' },
    coal: null,
    primer: freeText('Large 210'),
  });
});

test.each([
  ['jump_thousandths_in', 'seating_depth', { coal: null, cbto: null, jump: { canonicalDecimal: '40' } }],
  [
    'primer',
    'component_comparison',
    { coal: { canonicalDecimal: '71.5' }, cbto: { canonicalDecimal: '55.6' }, jump: null },
  ],
  ['custom', 'seating_depth', { coal: null, cbto: null, jump: null }],
] as const)('a load keeps only lengths that its rounds had: %s', (variable, kind, kept) => {
  const { revision, ...shot } = selected(ladder(['20', '40'], { variable, kind, customVariable: 'Depth' }));
  const fixedRecipe = {
    ...revision.fixedRecipe,
    coal: quantity('71.50', 'mm', 'coal_mm'),
    cbto: quantity('55.60', 'mm', 'cbto_mm'),
  };
  const load = resolveAcceptedLoad({
    ...shot,
    revision: { ...revision, fixedRecipe },
    powderCharge: charge('41.5'),
  });
  expect(load.recipe).toMatchObject(kept);
});

test('the charge of a depth test is the one that the plan says, and so is that of a confirmation', () => {
  const confirmation = ladder(['The winner'], { variable: 'custom', customVariable: 'Configuration' });
  const point = { centreTestPointId: 'point-1' };
  for (const test of [knownCharge, selected(confirmation, point)]) {
    expect(resolveAcceptedLoad(test).recipe.powderCharge).toEqual(charge('41.5'));
    expect(() => resolveAcceptedLoad({ ...test, powderCharge: charge('42') })).toThrow(
      'Powder charge differs from the selected test point.',
    );
  }
});

test('another powder is held to its own limits', () => {
  const [first, second] = ladder(['N 140', 'N 160'], { variable: 'powder' }).testPoints;
  const limits = { publishedStartCharge: null, publishedMaxCharge: charge('44') };
  const powder = { name: 'N 160', charge: charge('43'), ...limits };
  const compared = selected(ladder([], { variable: 'powder', testPoints: [first!, { ...second!, powder }] }));
  expect(resolveAcceptedLoad(compared).recipe).toMatchObject({
    powder: freeText('N 160'),
    powderCharge: charge('43'),
  });
  const own = { ...second!, powder, powderName: 'N 160' };
  const matrix = selected(ladder([], { variable: 'primer', hasOwnCharges: true, testPoints: [first!, own] }));
  expect(resolveAcceptedLoad(matrix).recipe).toMatchObject({
    powder: freeText('N 160'),
    powderCharge: charge('43'),
  });
});

test('one decision gives one load, and any change to it shows', () => {
  const load = resolveAcceptedLoad(chargeTest);
  expect(resolveAcceptedLoad(chargeTest)).toEqual(load);
  expect(() => assertAcceptedLoadIntegrity(JSON.parse(JSON.stringify(load)))).not.toThrow();
  expect(() => assertAcceptedLoadIntegrity({ ...load, name: 'Other' })).toThrow(
    'Accepted load content fingerprint is invalid.',
  );
  const other = resolveAcceptedLoad(selected());
  expect(other.loadId).not.toBe(load.loadId);
});

const wrongDecision = { ...chargeTest.decision, decision: 'deferred' as const };
const CHANGED =
  'The component differs from the selected test recipe. Save a separate manual load for a changed recipe.';

test.each<[Partial<AcceptedLoadEntry> & { from?: typeof chargeTest }, string]>([
  [{ decision: depthTest.decision }, 'Accepted load inputs do not share one immutable decision lineage.'],
  [{ decision: wrongDecision }, 'Only a user-selected confirmation candidate can become an accepted load.'],
  [
    { from: selected(undefined, { centreTestPointId: null, testPointIds: ['point-1', 'point-2'] }) },
    'Select one exact test point before saving its load.',
  ],
  [{ powder: freeText('Kestrel N 150 fast') }, CHANGED],
  [{ projectile: freeText('Fielding Hunter') }, CHANGED],
  [
    { powderCharge: charge('41.6') },
    'Powder charge differs from the selected test point. Save a separate manual load for a changed recipe.',
  ],
  [{ from: depthTest }, 'Exact powder charge and unit is required.'],
  [{ from: depthTest, powderCharge: charge('0') }, 'Powder charge must be greater than zero.'],
  [{ from: depthTest, powderCharge: charge('2', 'oz') }, 'Powder charge unit must be gr, g, or mg.'],
  [
    { from: depthTest, powderCharge: { ...charge('41')!, canonicalDecimal: '40' } },
    'Exact powder charge and unit must contain one exact base-10 value.',
  ],
  [{ coal: quantity('7.1', 'cm', 'coal_mm') }, 'COAL unit must be mm, in, or thou.'],
  [{ name: 'x'.repeat(201) }, 'Accepted load name is too long.'],
  [{ brassLotId: 'x'.repeat(201) }, 'Accepted-load notes are too long.'],
  [{ primer: freeText(' ') }, 'Primer description is required.'],
])('refuses a load: %#', ({ from = chargeTest, ...members }, message) => {
  expect(() => resolveAcceptedLoad({ ...from, ...members })).toThrow(message);
});

test('the words of a component count, not how they are spaced and capitalised', () => {
  const { recipe } = resolveAcceptedLoad({ ...chargeTest, powder: freeText(' kestrel  n 150 ') });
  expect(recipe.powder.label).toBe('kestrel  n 150');
});

test.each([
  ['N 150', 'Kestrel N150', true],
  ['Kestrel N 150', 'N150', true],
  ['Kestrel N 150', '150', false],
  ['Kestrel N 150', 'Heron N 150', false],
  ['N 150', 'N 150 fast', false],
  ['Old tin', 'Harrier', true],
  ['Old tin', 'Fielding Harrier', true],
  ['Harrier', 'Old tin', true],
  ['Old tin', 'Kestrel N 150', false],
])('a powder that was shot as “%s” may be called “%s”: %s', (powderName, label, isOne) => {
  const { revision } = chargeTest;
  const fixedRecipe = { ...revision.fixedRecipe, powderManufacturer: '', powderName };
  const shot = { ...chargeTest, revision: { ...revision, fixedRecipe }, powders: [['Harrier', 'Old tin']] };
  const accept = () => resolveAcceptedLoad({ ...shot, powder: freeText(label) }).recipe.powder.label;
  if (isOne) expect(accept()).toBe(label);
  else expect(accept).toThrow(CHANGED);
});

test.each(['Match', 'Fielding Match 140 gr'])('a bullet may be called “%s”', (label) => {
  const { recipe } = resolveAcceptedLoad({ ...chargeTest, projectile: freeText(label) });
  expect(recipe.projectile.label).toBe(label);
});

test.each([
  ['both limits', {}],
  ['a maximum alone', { publishedStartCharge: null }],
])('a typed charge above %s is refused also where no step varies the charge', (_, envelope) => {
  const { revision } = depthTest;
  const safetyEnvelope = { ...revision.safetyEnvelope, ...envelope };
  const accept = (typed: string) =>
    resolveAcceptedLoad({
      ...depthTest,
      revision: { ...revision, safetyEnvelope },
      powderCharge: charge(typed),
    });
  expect(() => accept('49')).toThrow('49 gr exceeds the user-entered published maximum.');
  expect(accept('42.5').recipe.powderCharge.canonicalDecimal).toBe('42.5');
});

test('a load goes into the cabinet once, in grains', () => {
  const load = resolveAcceptedLoad(chargeTest);
  const inGrams = {
    ...load,
    recipe: { ...load.recipe, powderCharge: charge('2.7', 'g')! },
  };
  const { profile } = chargeTest;
  const first = projectAcceptedLoadToCabinet({ acceptedLoad: inGrams, profile, existingLoads: [] });
  expect(first).toMatchObject({ outcome: 'created', load: { rifleId: profile.rifle.id, verified: false } });
  expect(first.load.powderChargeGrains).toBeCloseTo(41.66736755283, 8);

  const put = (...existingLoads: LoadProfile[]) =>
    projectAcceptedLoadToCabinet({ acceptedLoad: inGrams, profile, existingLoads });
  expect(put(first.load)).toEqual({ outcome: 'identical', load: first.load });
  expect(put({ ...first.load, id: 'copy' }).outcome).toBe('identical');
  expect(() => put({ ...first.load, acceptedLoadProvenance: undefined })).toThrow(
    'Accepted load ID already belongs to different cabinet content.',
  );
});

test('a load says the lots that it was tested with, and those of no other part', () => {
  const lots = { powderLot: 'V2305', primerLot: 'K71', brass: 'Norvik', brassLot: 'Lot 1, 3x fired' };
  const withLots = ({ revision, ...shot }: typeof chargeTest) => ({
    ...shot,
    revision: { ...revision, fixedRecipe: { ...revision.fixedRecipe, ...lots, projectileLot: 'B9' } },
  });
  const inCabinet = (shot: typeof chargeTest) => {
    const acceptedLoad = resolveAcceptedLoad({ ...withLots(shot), powderCharge: charge('41.5') });
    return projectAcceptedLoadToCabinet({ acceptedLoad, profile: shot.profile, existingLoads: [] }).load;
  };
  const load = inCabinet(chargeTest);
  expect(load).toMatchObject({
    powder: 'Kestrel N 150 lot V2305',
    primer: 'Large 210 lot K71',
    brass: 'Norvik Lot 1, 3x fired',
    notes: 'Bullet lot B9',
  });
  expect(changedSinceAccepted(load)).toBe('');
  const primers = ladder(['Small 400', 'Small 450'], { variable: 'primer', kind: 'component_comparison' });
  expect(inCabinet(selected(primers))).toMatchObject({
    powder: 'Kestrel N 150 lot V2305',
    primer: 'Small 450',
  });
});

test('a load that another phone has put into the cabinet in other words stands there already', () => {
  const project = (name: string, typed: string, existingLoads: LoadProfile[] = []) => {
    const acceptedLoad = resolveAcceptedLoad({ ...depthTest, name, powderCharge: charge(typed) });
    return projectAcceptedLoadToCabinet({ acceptedLoad, profile: depthTest.profile, existingLoads });
  };
  const { load } = project('Winter load', '41,8');
  expect(project('Match load', '41.8', [load])).toEqual({ outcome: 'identical', load });
  expect(() => project('Match load', '41.9', [load])).toThrow(
    'already belongs to different cabinet content.',
  );
});
