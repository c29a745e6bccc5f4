/*
 * Follows analyses, decisions and accepted loads from the phone's records to the commands that are
 * sent, and in part back through replay. The runs at the top are shared: one run with two test
 * points and a repeat of it with one shot. Most tests tell records beside a planned revision and
 * then compare payloads by command type. The last ones send single members of an accepted load and
 * read them back, including input that must be refused.
 */
import { expect, test } from 'vitest';
import { atOnce } from '../../../shared/in-turns';
import { resolveAcceptedLoad } from '../../model/accepted-load/accepted-load';
import { createDevelopmentDecision } from '../../model/analysis/decisions';
import { runDevelopmentAnalysis } from '../../model/analysis/run-analysis';
import type { AcceptedComponentSource, DecisionChoice } from '../../model/records/outcome-types';
import type { DevelopmentRun } from '../../model/records/run-types';
import { analysisWithCandidate } from '../../model/testing/analysis-fixture';
import { charge, quantity } from '../../model/testing/plan-fixture';
import { exclusionOf, velocities } from '../../model/testing/shot-step';
import { stableDevelopmentUuid } from '../../model/values/ids';
import type { SyncCommand } from '../envelope';
import type { ServerReference } from '../evidence/references';
import { tellRecord } from '../graph';
import { knownProfile, receipt, replayed, serverId, toldOf } from '../testing/history';
import { bundle, planned, shotRun, toldBesidePlan, worldWith } from '../testing/shot-runs';
import {
  restoredAcceptedComponent,
  restoredAcceptedQuantity,
  sentComponent,
  sentQuantity,
} from './accepted-load-members';
import type { AnalysisBasis } from './analysis-basis';
import type { metricsOf } from './analysis-metrics';

const { revision } = bundle;
const [point, other] = revision.steps[0]!.testPoints;
/**
 * Three shots at the first point and one at the second. The expected numbers below are worked out
 * from these speeds.
 */
const first = shotRun([velocities(2700, 2710, 2720), velocities(2750)]);
/**
 * The repeat adds one shot at the first point, which makes four there and five in all.
 */
const again = shotRun([velocities(2705)], { existingRuns: [first], repeatOfRunId: first.id });
const runs = [first, again];

/**
 * Unless a test passes its own dispositions, one exclusion from the first run is applied.
 */
const analysisOf = (analysed: readonly DevelopmentRun[], dispositions = [exclusionOf(first)]) =>
  runDevelopmentAnalysis({
    revision,
    stepId: revision.steps[0]!.id,
    runs: analysed,
    dispositions,
  });

/**
 * Keeps the order in which the commands were told, so the indexes used below follow that order.
 */
const ofType = (commands: readonly SyncCommand[], type: string) =>
  commands.filter((command) => command.type === type).map(({ payload }) => payload);

/** The part of the payload that rests on other records. */
type SentAnalysis = AnalysisBasis & { metrics: ReturnType<typeof metricsOf> };

/**
 * Analyses a single run with nothing excluded and returns the payload of the first command.
 */
const analysisSent = (run: DevelopmentRun): SentAnalysis => {
  const [command] = atOnce(tellRecord('analyses', analysisOf([run], []), worldWith({ runs: [run] })));
  return command!.payload as unknown as SentAnalysis;
};

test('an analysis names all that it rests on', () => {
  const [shot] = first.results[0]!.shots;
  // Leaves out the velocity of the first shot, 2700, and nothing else.
  const dispositions = [exclusionOf(first, 'shot_velocity', shot!.id)];
  const analyses = [analysisOf(runs, dispositions)];
  const told = toldBesidePlan({ runs, dispositions, analyses });
  const [sent] = ofType(told, 'create_analysis_run') as unknown as [SentAnalysis];
  const itemsOf = (type: string, member: string) =>
    ofType(told, type).map((payload) => payload[member] as ServerReference);
  // A reference carries just id and fingerprint under its kind, so other members of the told items
  // are dropped before comparing.
  const referencesTo = (kind: string, items: readonly ServerReference[]) =>
    items.map(({ id, fingerprint }) => ({ kind, id, fingerprint }));
  const interpretations = itemsOf('create_interpretation_version', 'interpretation');
  const mappings = itemsOf('create_mapping_revision', 'mapping');
  const events = itemsOf('change_observation_disposition', 'event');
  // One for each shot: four from the first run and one from the repeat.
  expect(interpretations).toHaveLength(5);
  expect(sent).toMatchObject({
    ...receipt.scope,
    runIds: [first.id, again.id],
    interpretationRefs: referencesTo('observation_interpretation_version', interpretations),
    mappingRefs: referencesTo('evidence_mapping_revision', mappings),
    dispositionRefs: referencesTo('observation_disposition_event', events),
    exclusionSensitivity: 'unchanged',
    inputHash: analyses[0]!.inputFingerprint,
  });
  expect(sent.compatibility).toMatchObject([
    { leftRunId: first.id, rightRunId: again.id, relation: 'exact_repeat', warnings: [] },
  ]);
  const metric = (key: string) => sent.metrics.find((each) => each.key === key);
  // Without the excluded 2700 there remain 2710, 2720 and 2705: 8135 / 3 = 2711.67, from three
  // samples.
  expect(metric(`curated.${point!.id}.velocity_mean`)).toMatchObject({
    value: 2711.6666666666665,
    sampleCount: 3,
  });
  // One shot has no sample deviation, so the value is null rather than 0. The run count is still
  // 2, as it counts the runs of the analysis and not those that reached this point. Index 3 is the
  // fourth shot told, the only one here.
  expect(metric(`curated.${other!.id}.velocity_sd`)).toMatchObject({
    value: null,
    sampleCount: 1,
    runCount: 2,
    provenance: [{ id: interpretations[3]!.id }],
    limitations: [expect.stringContaining('Limited sample')],
  });
  // The plan's commands go first, so that the analysis is replayed into a history that already
  // knows its plan.
  expect(replayed([...toldOf(planned), ...told]).server.analyses).toEqual([sent]);
});

test('a repeat is told as one in whatever order it was chosen', () => {
  // The repeat is passed first on purpose. A pair is called a repeat by looking at its later run
  // only, so the runs have to be put back in order before they are paired.
  const analyses = [analysisOf([again, first])];
  const [sent] = ofType(toldBesidePlan({ runs, analyses }), 'create_analysis_run');
  expect(sent).toMatchObject({ runIds: [first.id, again.id], compatibility: [{ relation: 'exact_repeat' }] });
});

test('runs with another barrel are told as no match', () => {
  // Only the barrel's epoch changes while the configuration fingerprint stays, and that one
  // difference is enough to make the pair incompatible.
  const rebarrelled = { ...again, rifleConfigurationEpochId: serverId('barrel') };
  // The analysis is made from the matching runs and then names both of them; the changed run is
  // handed over only when the records are told.
  const analyses = [{ ...analysisOf(runs), selectedRunIds: [first.id, again.id] }];
  const [sent] = ofType(toldBesidePlan({ runs: [first, rebarrelled], analyses }), 'create_analysis_run');
  expect(sent!.compatibility).toMatchObject([
    { relation: 'incompatible', hardBoundaries: ['configuration fingerprint differs'] },
  ]);
});

test('an analysis names a shot as before, and a group as it was measured last', () => {
  const run = shotRun([{ ...velocities(2700), groupSizeMm: 12 }]);
  const [result, ...others] = run.results;
  // The same run with its first group now 14 mm instead of 12; the shot is untouched.
  const measuredAgain = { ...run, results: [{ ...result!, groupSizeMm: 14 }, ...others] };
  const [before, after] = [run, measuredAgain].map((each) => analysisSent(each).interpretationRefs);
  // The shot's reference comes first and stays equal. The group's reference keeps its id and
  // changes in nothing but its fingerprint.
  expect(after).toEqual([before![0], { ...before![1], fingerprint: expect.any(String) }]);
  // Needed beside the check above, which would accept any string, even the old fingerprint.
  expect(after![1]!.fingerprint).not.toBe(before![1]!.fingerprint);
});

test('an analysis of thousands of shots still fits into a commit, and names what it has room for', () => {
  const sentOf = (shotsPerPoint: number) => {
    // Speeds rise by a tenth: 100 shots run from 2700 to 2709.9. The list is used for three
    // points, so 400 shots per point make 1200 in the run.
    const fps = Array.from({ length: shotsPerPoint }, (_, i) => 2700 + i / 10);
    return analysisSent(shotRun([velocities(...fps), velocities(...fps), velocities(...fps)]));
  };
  const [some, many, most] = [sentOf(100), sentOf(400), sentOf(1500)];
  // Small enough to keep everything: a metric names all 100 shots of its point.
  expect(some.metrics[0]!.provenance).toHaveLength(100);
  // The provenance of the metrics is given up first, while the list of mappings is still complete
  // with 3 × 400 entries.
  expect([many.metrics[0]!.provenance, many.mappingRefs.length]).toEqual([[], 1200]);
  // With 4500 shots the lists of the analysis itself are left empty too.
  expect([most.mappingRefs, most.interpretationRefs]).toEqual([[], []]);
  // Length counts characters of the JSON text. All three sizes must stay below the same bound,
  // whichever lists were dropped.
  for (const sent of [some, many, most]) expect(JSON.stringify(sent).length).toBeLessThan(740_000);
});

/**
 * Shared by the tests of decisions and loads below; its one candidate is centred on the first
 * point.
 */
const analysis = analysisWithCandidate(revision, point!.id, { id: serverId('candidate') });

test.each<[DecisionChoice, string, string]>([
  ['selected_for_confirmation', 'confirmed', 'select'],
  ['deferred', 'provisional', 'none'],
  ['rejected', 'rejected', 'stop'],
  ['no_candidate_selected', 'confirmed', 'none'],
])('the decision %s is told as %s, %s', (choice, status, decision) => {
  // Choosing no candidate goes with a null id, and the tested point must then be null as well.
  const candidateId = choice === 'no_candidate_selected' ? null : serverId('candidate');
  const decisions = [
    createDevelopmentDecision({ analysis, candidateId, decision: choice, note: 'Calm day' }),
  ];
  const told = toldBesidePlan({ analyses: [analysis], decisions });
  const testedPointId = candidateId && point!.id;
  const sent = { status, decision, candidateWindowId: candidateId, testedPointId, rationale: 'Calm day' };
  // The plan has to be replayed before the decision, since replaying a decision looks its plan up.
  expect(replayed([...toldOf(planned), ...told]).server.decisions).toEqual([expect.objectContaining(sent)]);
});

test('an accepted load goes with the very record that other phones take over', () => {
  const decision = createDevelopmentDecision({
    analysis,
    candidateId: serverId('candidate'),
    decision: 'selected_for_confirmation',
  });
  // Built from the same analysis and decision that are told below, so that the ids in the command
  // can be compared with them.
  const load = resolveAcceptedLoad({
    profile: knownProfile,
    revision,
    analysis,
    decision,
    name: 'Winter load',
  });
  const told = toldBesidePlan({ analyses: [analysis], decisions: [decision], acceptedLoads: [load] });
  // The snapshot is the whole load as it was resolved, while the recipe beside it repeats single
  // values in the server's form, such as the charge as the text '41' with its unit.
  expect(ofType(told, 'accept_load_from_decision')).toEqual([
    expect.objectContaining({
      loadVersionId: load.loadVersionId,
      contentHash: load.contentFingerprint,
      recipe: expect.objectContaining({
        rifleId: receipt.scope.rifleId,
        charge: expect.objectContaining({ canonicalValue: '41', canonicalUnit: 'gr' }),
        coal: null,
        recordSnapshot: load,
      }),
      source: expect.objectContaining({ decisionId: decision.id, comments: null }),
    }),
  ]);
  // It names the decision by id, so it must come after it.
  expect(told.at(-1)!.type).toBe('accept_load_from_decision');
});

const catalogued = (catalogKey: string) => ({
  kind: 'catalog' as const,
  catalogKey,
  catalogVersion: '3',
  label: 'Fielding Match',
  manufacturer: 'Fielding',
  model: 'Match',
});
/**
 * What is left of a catalogued component on the way back: key and label. Manufacturer and model
 * are null, and the version is a fixed word instead of '3'.
 */
const restoredCatalogued = (catalogKey: string) => ({
  ...catalogued(catalogKey),
  catalogVersion: 'canonical-owner-restore-v1',
  manufacturer: null,
  model: null,
});

// A free text of 496 characters comes back uncut. A key that is already an id returns in lower
// case, and any other key is replaced by a stable id made from key and version, so the same
// component gets the same id each time.
test.each<[AcceptedComponentSource, AcceptedComponentSource]>([
  [
    { kind: 'free_text', label: `N 150 ${'x'.repeat(490)}` },
    { kind: 'free_text', label: `N 150 ${'x'.repeat(490)}` },
  ],
  [catalogued(serverId('match').toUpperCase()), restoredCatalogued(serverId('match'))],
  [
    catalogued('fielding-140'),
    restoredCatalogued(stableDevelopmentUuid('accepted-load-catalog|fielding-140|3')),
  ],
])('a component of a load comes back: %j', (component, restored) => {
  expect(restoredAcceptedComponent(sentComponent(component), 'Powder')).toEqual(restored);
});

test('a component that others name in two parts is one text here', () => {
  // Manufacturer and label are joined by one space, after the spaces around the label are gone.
  const sent = { kind: 'free_text', manufacturer: 'Kestrel', label: ' N 150 ' };
  expect(restoredAcceptedComponent(sent, 'Powder')).toEqual({ kind: 'free_text', label: 'Kestrel N 150' });
  // An unknown member is refused by name instead of being dropped silently.
  expect(() => restoredAcceptedComponent({ ...sent, colour: 'red' }, 'Powder')).toThrow(
    'Powder contains unsupported fields: colour.',
  );
  expect(() => restoredAcceptedComponent({ kind: 'guess' }, 'Powder')).toThrow(
    'Powder has an unsupported source kind.',
  );
});

test('a typed quantity keeps its comma, and must be the one that the load was made with', () => {
  // Two digits after the comma give a precision of 2, though the canonical value is shortened to
  // 45.5.
  const typed = charge('45,50')!;
  const sent = sentQuantity(typed);
  expect(sent).toMatchObject({ canonicalValue: '45.5', enteredValue: '45,50', displayPrecision: 2 });
  const read = (value: object) => restoredAcceptedQuantity(value, 'powder_charge_grains', 'Charge');
  expect(read(sent)).toEqual(typed);
  // Compared as numbers and not as texts: 45.50 and 45.5 agree, 54.5 doesn't.
  expect(read({ ...sent, canonicalValue: '45.50' })).toEqual(typed);
  expect(() => read({ ...sent, canonicalValue: '54.5' })).toThrow(
    'Charge entered and canonical decimal values disagree.',
  );
  // The unit is lowered from 'MM', a whole number has precision 0, and the basis is the one passed
  // in.
  expect(sentQuantity(quantity('56', 'MM', 'cbto_mm')!, 'cbto')).toMatchObject({
    canonicalUnit: 'mm',
    displayPrecision: 0,
    basis: 'cbto',
  });
});
