/*
 * Builds plans and results from fixtures, turns them into HTML and checks both the wording and
 * whether the pages hold it. Wording is matched in the HTML string; layout needs the press, which
 * is started once for all tests and reports what is cut off. Two sets of records are shared: a
 * very full revision, rendered while the file loads, and a small plan with one run, which tests
 * vary by spreading changes over copies. The last groups check refusals, fingerprints, rounding
 * and the list of excluded shots.
 */
import { afterAll, beforeAll, describe, expect, test } from 'vitest';
import { createDefaultSettings } from '../../../document/settings';
import { A4_LANDSCAPE_POINTS } from '../../../paper/a4-landscape';
import { startPress } from '../../../paper/testing/press';
import { atOnce } from '../../../shared/in-turns';
import { paperTime } from '../../../shared/times';
import { runDevelopmentAnalysis } from '../../model/analysis/run-analysis';
import { TAKEN_BACK } from '../../model/evidence/taken-back';
import type { DevelopmentAiAudit, DevelopmentAnalysis } from '../../model/records/outcome-types';
import type { DevelopmentRun } from '../../model/records/run-types';
import { importedShot } from '../../model/runs/shot-with-velocity';
import { analysisWithCandidate } from '../../model/testing/analysis-fixture';
import { charge, createReadyPlan, createRun, ladder, quantity } from '../../model/testing/plan-fixture';
import { exclusionOf, judgedBy, velocities } from '../../model/testing/shot-step';
import { withMovedShots } from '../../run-editor/moved-shots';
import { createDevelopmentPlanHtml } from './plan-document';
import { createDevelopmentReportModel, type ReportEntry } from './report-model';
import { recipeCells, twoDecimalText } from './report-texts';
import { createDevelopmentResultsHtml } from './results-document';
import type { RevisionRecords } from './revision-records';
import { captureOf, fullRevision, ODD_TEXTS } from './testing/full-revision';

/**
 * Ends with the closing tag so that only a table cell with this time counts. The g flag makes
 * match return every hit, or null where there is none.
 */
const CAPTURED = new RegExp(`${paperTime('2026-08-20T12:00:00.000Z')}</td>`, 'g');

/**
 * Assigned before the first test runs, so it can be used inside tests but not while the file is
 * loading.
 */
let press: Awaited<ReturnType<typeof startPress>>;
beforeAll(async () => {
  press = await startPress();
});
// The question mark matters when startPress fails: press is then still undefined, and closing it
// would add a second error to the real one.
afterAll(() => press?.close());

/**
 * Splitting at the opening tag leaves whatever precedes the first page as element 0, which slice
 * drops; the rest is one string per page.
 */
const pagesOf = (html: string) => html.split('<section class="page"').slice(1);
/**
 * Every page must have an h1 on a single line: without a match the index is taken from null and
 * the test fails with an error.
 */
const titlesOf = (html: string) => pagesOf(html).map((page) => /<h1>(.*?)<\/h1>/.exec(page)![1]);

/**
 * Gives the finished model synchronously, which lets the documents below be rendered at the top
 * level and lets refusals be caught with toThrow.
 */
const reportOf = (entry: ReportEntry) => atOnce(createDevelopmentReportModel(entry));

const full = fullRevision();
/**
 * Rendered here and not in beforeAll, because the table of test.each is read while tests are being
 * collected, before any hook has run.
 */
const planHtml = createDevelopmentPlanHtml(reportOf({ ...full, reportKind: 'plan' }));
/**
 * Only the firing order differs from the full plan, so whatever the mixed form prints differently
 * is due to that.
 */
const mixedSteps = full.revision.steps.map((step) => ({ ...step, firingOrder: 'randomized' as const }));
const mixedHtml = createDevelopmentPlanHtml(
  reportOf({ ...full, revision: { ...full.revision, steps: mixedSteps }, reportKind: 'plan' }),
);
/**
 * One model serves both renderings below: units are an argument of the document, not a part of the
 * model.
 */
const results = reportOf({ ...full, reportKind: 'results' });
const resultsHtml = createDevelopmentResultsHtml(results);
/**
 * Each of the three differs from what the fixtures are recorded in, so a value that is printed
 * without being converted shows up.
 */
const UNITS = {
  ...createDefaultSettings(),
  distanceUnit: 'yd',
  velocityUnit: 'mps',
  angularUnit: 'mil',
} as const;

describe('however much there is', () => {
  test.each([
    ['plan', planHtml],
    ['plan of rounds that are mixed', mixedHtml],
    ['results', resultsHtml],
    ['results in chosen units', createDevelopmentResultsHtml(results, UNITS)],
  ])('the %s fits its pages', async (_, html) => {
    // An empty list means that no page hides a part of its content. The HTML alone can't tell
    // this, since .body clips silently.
    expect(await press.cutOff(html)).toEqual([]);
    const { widthPoints, heightPoints } = A4_LANDSCAPE_POINTS;
    const printed = await press.print(html, widthPoints, heightPoints);
    // One sheet for each section: a section that is too high for the paper would run on to another
    // sheet and raise the count.
    expect(printed).toHaveLength(pagesOf(html).length);
  });

  test('whoever fires mixed rounds has a place to tick each', () => {
    // One number for each test point of all steps; their sum is the number of rounds, and each
    // round needs a span with its place in the order and its shot number.
    const rounds = mixedSteps.flatMap(({ testPoints }) => testPoints.map(({ shotsPlanned }) => shotsPlanned));
    expect(mixedHtml.match(/<span><b>\d+<\/b>#\d+ · /g)).toHaveLength(
      rounds.reduce((sum, each) => sum + each, 0),
    );
  });

  test('every test point has its row, and every step its lines to write on', () => {
    const { steps } = full.revision;
    // Thirty rows are expected for each step, so a row that is lost or repeated where a table goes
    // on to another page changes the count.
    expect(planHtml.match(/<td>round_robin<\/td>/g)).toHaveLength(steps.length * 30);
    expect(planHtml.match(/RANGE \/ LOADING NOTES/g)).toHaveLength(steps.length);
    expect(planHtml.match(/ROUND ROBIN: fire one round of each point/g)).toHaveLength(steps.length);
  });

  test('every capture is there with all that was noted', () => {
    // The last odd text repeats one word many times. An equal count in the whole document shows
    // that it is printed once and uncut; the empty array turns a missing text into a plain failed
    // length.
    const words = resultsHtml.match(/\blong\b/g) ?? [];
    expect(words).toHaveLength(ODD_TEXTS.at(-1)!.match(/long/g)!.length);
    // Flattened over all runs and their results, because a capture belongs to a result and not to
    // the run.
    const captures = full.runs.flatMap(({ results }) => results.flatMap((result) => result.captures));
    expect(resultsHtml.match(CAPTURED)).toHaveLength(captures.length);
  });
});

/**
 * The small plan has two charges, 41 and 41.5, and is shared by most tests below. Change it by
 * spreading into a new object: a mutation would reach the tests that follow.
 */
const ready = createReadyPlan([ladder(['41', '41.5'])]);
const run = createRun(ready);
const records: RevisionRecords = { ...ready, runs: [run], dispositions: [], analyses: [] };
/**
 * The changes are spread after the shared records, so a list that is given replaces the default
 * one and isn't added to it.
 */
const resultsOf = (changes: Partial<RevisionRecords> & { aiAudits?: DevelopmentAiAudit[] }) =>
  createDevelopmentResultsHtml(reportOf({ ...records, ...changes, reportKind: 'results' }));

/**
 * Takes its owner, plan, revision and fingerprint from the analysis it is given, so that it
 * belongs to that one. The sixty claims repeat their sentence once, twice or three times in turn,
 * which gives the page division entries of unequal height.
 */
const auditOf = ({ id, analysisFingerprint, ...analysis }: DevelopmentAnalysis): DevelopmentAiAudit => ({
  schemaVersion: 1,
  id: 'audit-1',
  accountId: analysis.accountId,
  rifleProjectileProfileId: analysis.rifleProjectileProfileId,
  planId: analysis.planId,
  revisionId: analysis.revisionId,
  analysisRunId: id,
  analysisFingerprint,
  inputManifestFingerprint: 'manifest',
  status: 'complete',
  title: 'The ladder is flat from 41 gr on',
  summary: 'Two charges show the same velocity. '.repeat(12),
  claims: Array.from({ length: 60 }, (_, i) => ({
    id: `claim-${i}`,
    text: 'The mean velocity rises by less than the spread within a charge. '.repeat(1 + (i % 3)),
    evidenceRefs: ['shot-1', 'shot-2'],
    severity: 'important',
  })),
  suggestions: [
    {
      id: 'suggestion-1',
      title: 'Repeat the run',
      rationale: 'Five shots are few.',
      action: 'repeat_run',
      sourceTestPointIds: [],
    },
  ],
  limitations: ['No pressure was measured.'],
  modelLabel: 'model',
  createdAt: '2026-08-20T12:00:00.000Z',
  completedAt: '2026-08-20T12:00:00.000Z',
  error: null,
});

// Both velocities have to remain in the raw column beside the curated summary, whose mean is (2700
// + 2710) / 2 = 2705.
test('an analysis takes no single velocity off the paper, and each says its unit', () => {
  const results = run.results.map((result) => ({ ...result, ...velocities(2700, 2710) }));
  const shot = { ...run, results, ambientTemperatureC: -2, shooter: 'Jo', notes: 'Fog' };
  const analyses = [runDevelopmentAnalysis({ ...ready, stepId: run.stepId, runs: [shot], dispositions: [] })];
  const model = reportOf({ ...records, runs: [shot], analyses, reportKind: 'results' });
  // The s flag lets the dot cross line breaks, as the two cells may be written on different lines.
  expect(createDevelopmentResultsHtml(model)).toMatch(
    /<td>2700, 2710 fps<\/td><td>N 2.*<td>2 \/ 2705\u00a0fps<\/td>/s,
  );
  const metric = createDevelopmentResultsHtml(model, UNITS);
  // 2705 fps × 0.3048 is 824.48 m/s, rounded to 824.5; the recorded value follows in brackets.
  expect(metric).toContain('<td>2 / 824.5\u00a0m/s (2705\u00a0fps)</td>');
  // A temperature below zero has to keep its sign, and a non-breaking space holds it together with
  // its unit.
  expect(metric).toContain('<small>-2\u00a0°C · shot by Jo · “Fog”</small>');
});

test('before an analysis, the results tell the day, and the velocities of each charge', () => {
  const [first, second] = run.results;
  const measured = {
    ...run,
    shotAt: '2026-12-24T00:00:00.000Z',
    results: [
      {
        ...first!,
        testPointLabel: 'Point 1',
        ...velocities(2700, 2710, 1200),
        actualShotsFired: 4,
        groupSizeMm: 18,
      },
      { ...second!, groupSizeMoa: 0.72 },
    ],
  };
  // Excludes the third velocity. With 1200 counted, the mean would be 2203.3 of three; without it,
  // the row below has to say N 2 and AVG 2705, and still name the 1200 in a cell of its own.
  const misread = exclusionOf(measured, 'shot_velocity', measured.results[0]!.shots[2]!.id);
  const html = resultsOf({ runs: [measured], dispositions: [misread] });
  // Midnight in shotAt stands for a day without a time, so the date is printed alone.
  expect(html).toContain('</b> · shot · 2026-12-24 · distance not entered');
  // Nobody has typed it, and the chronograph knows.
  const results = measured.results.map((result) => ({
    ...result,
    shots: result.shots.map((shot) => ({ ...shot, firedAt: '2026-12-23T10:15:00' })),
  }));
  // With shotAt null the day can only come from the shots, which were fired on the 23rd and not on
  // the 24th.
  const read = { ...measured, shotAt: null, distanceM: 100, results };
  expect(resultsOf({ runs: [read] })).toContain('</b> · shot · 2026-12-23 · 100 m');
  // The 4 is the number of shots that was entered. It is printed as it is, although only three
  // velocities were recorded.
  expect(html).toMatch(
    /<td>Point 1 · 41 gr<\/td><td>4<\/td><td>18\u00a0mm<\/td><td>2700, 2710 fps<\/td><td>N 2 · AVG 2705.*<td>1200 fps</,
  );
  // This result has its group in MOA and no millimetres, and the angle is printed instead of a
  // dash.
  expect(html).toContain('<td>0.72 MOA</td>');
  // Pages for raw and curated results appear with an analysis; without one, the summary is the
  // whole report.
  expect(titlesOf(html)).toEqual(['RESULTS SUMMARY']);
});

test('what fits on one page stands on one page', async () => {
  // Nine charges from 41.0 to 41.8, the longest table that has to share the single form page with
  // everything else.
  const charges = ladder(Array.from({ length: 9 }, (_, i) => `41.${i}`));
  // Seven points remain after the slice. They are fewer than the charges above, but their long
  // value wraps and makes each row higher.
  const seated = charges.testPoints.slice(2).map((point) => ({
    ...point,
    ...{ quantity: null, unit: '', label: 'Point' },
    value: '10 thou · COAL 71.45 mm (worked out) · CBTO 56.15 mm (worked out)',
  }));
  for (const step of [charges, { ...charges, variable: 'primer' as const, testPoints: seated }]) {
    const html = createDevelopmentPlanHtml(reportOf({ ...createReadyPlan([step]), reportKind: 'plan' }));
    expect(await press.cutOff(html)).toEqual([]);
    // One form page for the only step: a third title would mean that the table was split although
    // it fits.
    expect(titlesOf(html)).toEqual(['LOAD DEVELOPMENT PLAN', 'PRINTABLE RANGE FORM / STEP 1']);
  }
  expect(titlesOf(resultsOf({}))).toEqual(['RESULTS SUMMARY']);
});

test('the range form has a blank for all that the step’s rule goes by', async () => {
  // This rule compares where the groups lie, so a form without columns for their centres would
  // leave the step without an answer.
  const step = judgedBy(ladder(['41', '41.5'], { kind: 'ocw' }), { strategy: 'ocw_centroid_window' });
  const html = createDevelopmentPlanHtml(reportOf({ ...createReadyPlan([step]), reportKind: 'plan' }));
  expect(html).toMatch(
    /For an answer, shoot 2 runs.*<th[^>]*>Centre X right<\/th><th[^>]*>Centre Y high<\/th>/s,
  );
  expect(await press.cutOff(html)).toEqual([]);
});

test('whoever takes the range form along reads what the rounds of a run that isn’t shot yet really hold', () => {
  // Shadows the shared small run: within this test, run is the first one of the full revision.
  const [run] = full.runs!;
  const point = full.revision.steps.find(({ id }) => id === run!.stepId)!.testPoints[0]!;
  const noted = 'LOADED WITH 42.8 gr, ABOVE THE PUBLISHED 42.4 gr';
  // A run that is loaded but not shot has no count, no shots and no captures; any of these would
  // say that rounds were fired.
  const unshot = run!.results.map((result) => ({ ...result, actualShotsFired: 0, shots: [], captures: [] }));
  const formOf = (status: 'loaded' | 'complete', results: DevelopmentRun['results'] = unshot) =>
    createDevelopmentPlanHtml(
      reportOf({
        ...full,
        runs: [{ ...run!, status, results }],
        roundNotes: { [run!.id]: { [point.id]: noted } },
        reportKind: 'plan',
      }),
    );
  // The note is keyed by run and test point. It is wanted on the form while the rounds are still
  // to be fired, and here neither the status nor the results say otherwise.
  expect(formOf('loaded')).toContain(noted);
  // Status alone is enough to drop the note, even though the results are still empty.
  expect(formOf('complete')).not.toContain(noted);
  // Nobody has to say that a run was shot.
  expect(formOf('loaded', run!.results)).not.toContain(noted);
});

test('a plan that is printed before a depth was chosen leaves room to write it in', () => {
  // The seating step comes first, so the charge step after it depends on a depth that isn't known
  // when the plan is printed.
  const depths = ladder(['56.9'], { variable: 'cbto_mm', kind: 'seating_depth' });
  const next = ladder(['41.5'], { id: 'step-2' });
  const form = (step: typeof next) =>
    createDevelopmentPlanHtml(reportOf({ ...createReadyPlan([depths, step]), reportKind: 'plan' }));
  // Underscores are the room to write in. Once the step has a seated depth of its own, as in the
  // next line, they must be gone.
  expect(form(next)).toMatch(/41\.5 gr Kestrel N 150 · CBTO _+ mm/);
  expect(form({ ...next, seated: quantity('56.9', 'mm', 'cbto_mm')! })).not.toMatch(/CBTO _/);
});

test('the recipe names the steps whose bullets sit deeper or farther out, and none that goes on with its own depth', () => {
  const depths = ladder(['20', '30'], { variable: 'jump_thousandths_in', kind: 'seating_depth' });
  // A charge step that carries its own jump; whether it is named depends on that jump being equal
  // to the recipe's 20 thou.
  const next = (jump: string) => ({
    ...ladder(['41.5'], { id: 'step-2' }),
    seated: quantity(jump, 'thou', 'jump_thousandths_in')!,
  });
  const told = (jump: string) => {
    const ready = createReadyPlan([depths, next(jump)]);
    const fixedRecipe = {
      ...ready.revision.fixedRecipe,
      jump: quantity('20', 'thou', 'jump_thousandths_in'),
    };
    const revision = { ...ready.revision, fixedRecipe };
    // Goes straight to the cell and not through HTML, so the sentence can be compared as a whole.
    return recipeCells(revision).find(([label]) => label === 'Jump')![1];
  };
  // Step 1 varies the jump and is named in either case. Step 2 is seated at 20 like the recipe, so
  // it isn't an exception; at 30, below, it is.
  expect(told('20')).toBe('20 thou, except in step 1');
  expect(told('30')).toBe('20 thou, except in step 1 and step 2');
});

test('a plan leaves out what nobody has entered, but not how far a bullet is seated into the rifling', () => {
  const html = (jump: string) => {
    const ready = createReadyPlan([ladder(['41'])]);
    const fixedRecipe = {
      ...{ ...ready.revision.fixedRecipe, primer: '', primerLot: 'C7', brass: '', brassLot: '' },
      jump: quantity(jump, 'thou', 'jump_thousandths_in'),
    };
    const revision = { ...ready.revision, fixedRecipe };
    return createDevelopmentPlanHtml(reportOf({ ...ready, revision, reportKind: 'plan' }));
  };
  // isEntered looks for a minus that is followed by a space, as in "- thou". In "-10 thou" a digit
  // follows, so the negative jump counts as entered.
  expect(html('-10')).toMatch(/<b>Jump<\/b>-10 thou/);
  // A lot number without a name is still worth printing, and the text is then longer than the bare
  // "Not entered" that isEntered refuses.
  expect(html('-10')).toContain('Not entered / C7');
  expect(html('')).not.toMatch(/<b>(Jump|Brass \/ lot)<\/b>/);
});

test('nobody is asked to fill in what a confirmation is loaded with', () => {
  const step = ladder(['41'], { kind: 'confirmation', variable: 'custom', customVariable: 'Configuration' });
  // Without a value and a quantity the point says nothing of its load, which is where another kind
  // of step would ask for it to be filled in.
  const testPoints = step.testPoints.map((point) => ({ ...point, value: null, quantity: null }));
  const ready = createReadyPlan([{ ...step, testPoints }]);
  const html = createDevelopmentPlanHtml(reportOf({ ...ready, reportKind: 'plan' }));
  expect(html).not.toContain('FILL IN');
  // The 41.5 gr can't come from the ladder, which was given 41 and then emptied.
  expect(html).toMatch(/<td[^>]*>41\.5 gr Kestrel N 150</);
});

test('beside the owner’s own words stands what no round may exceed, because they may go further', () => {
  const form = (instructions: string) => {
    const ready = createReadyPlan([ladder(['41'], { instructions })]);
    // Keyed by the name of the powder, which has to be spelled as in the plan for the maximum to
    // be found.
    const lowerMaxima = { 'Kestrel N 150': charge('41.2')! };
    return createDevelopmentPlanHtml(reportOf({ ...ready, lowerMaxima, reportKind: 'plan' }));
  };
  // Between the two texts only line breaks and tags may stand, so the maximum has to follow the
  // instructions directly.
  expect(form('Bare videre til trykktegn')).toMatch(
    /Bare videre til trykktegn(?:\n|<[^>]+>)+Never load more than 41\.2 gr Kestrel N 150\./,
  );
  // Without instructions of the owner this sentence isn't added, although the lower maximum is the
  // same.
  expect(form('')).not.toContain('Never load more');
});

test('twenty runs stand on the first page, with the notice below', async () => {
  // Copies of one run with ids of their own, so that they are twenty different records.
  const runs = Array.from({ length: 20 }, (_, i) => ({ ...run, id: `run-${i}` }));
  const html = resultsOf({ runs });
  expect(await press.cutOff(html)).toEqual([]);
  expect(titlesOf(html)).toEqual(['RESULTS SUMMARY']);
});

test('a step’s name is printed whole, however long it is', async () => {
  const name =
    'The ladder for the winter load, with the new lot of powder and the cases from spring. '.repeat(2);
  const named = createReadyPlan([ladder(['41'], { name })]);
  const html = createDevelopmentPlanHtml(reportOf({ ...named, reportKind: 'plan' }));
  // The repeated name ends with a space, which trim takes off so that the pattern doesn't depend
  // on it.
  expect(html).toMatch(new RegExp(`<p class="instructions">${name.trim()}`));
  expect(await press.cutOff(html)).toEqual([]);
});

test('ten captures stand on a page', () => {
  const captures = Array.from({ length: 23 }, (_, i) => captureOf(`capture-${i}`, { groupSizeMm: i }));
  const [result] = run.results;
  const html = resultsOf({ runs: [{ ...run, results: [{ ...result!, captures }] }] });
  expect(titlesOf(html).slice(1)).toEqual([1, 2, 3].map((i) => `APPEND-ONLY SUMMARY HISTORY ${i} / 3`));
  // 23 captures make pages of 10, 10 and 3. The summary page has no capture, so match gives null
  // there and the length is undefined.
  expect(pagesOf(html).map((page) => page.match(CAPTURED)?.length)).toEqual([undefined, 10, 10, 3]);
});

test('only the sentences’ own distances are told in yards, not what the owner calls a test point', () => {
  // Two distances in one sentence: 600 m belongs to the label and stays, while 300 m is told as
  // 300 / 0.9144 = 328.1 yd.
  const finding = 'Smallest group at Match 600 m, shot at 300 m.';
  const analysis = analysisWithCandidate(ready.revision, 'point-1', { finding });
  const [point] = full.analyses[0]!.pointAnalyses;
  // The label has to be known to the analysis, as only this tells a name from a distance.
  const named = { ...analysis, pointAnalyses: [{ ...point!, label: 'Match 600 m' }] };
  const model = reportOf({ ...records, analyses: [named], reportKind: 'results' });
  expect(createDevelopmentResultsHtml(model, UNITS)).toContain(
    'Smallest group at Match 600 m, shot at 328.1\u00a0yd (300 m).',
  );
});

test('each step has its own analysis in the report', async () => {
  const steps = [ladder(['41', '41.5']), ladder(['41.1', '41.2'], { id: 'step-2', order: 1 })];
  const two = createReadyPlan(steps);
  const first = analysisWithCandidate(two.revision, 'point-1');
  // Differs from the first in id and step alone, so picking the wrong analysis for a step would
  // show in the headings.
  const second = { ...first, id: 'analysis-2', stepId: 'step-2' };
  const html = createDevelopmentResultsHtml(
    reportOf({ ...two, analyses: [first, second], reportKind: 'results' }),
  );
  expect(await press.cutOff(html)).toEqual([]);
  expect(html.match(/RAW \+ CURATED RESULTS · STEP \d/g)).toEqual(
    [1, 2].map((step) => `RAW + CURATED RESULTS · STEP ${step}`),
  );
});

test('a form of a plan that another revision has replaced says so, and charts what is above a maximum by now', async () => {
  // The plan now points to a revision other than the one that is printed, and this is what marks
  // the form as replaced.
  const plan = { ...ready.plan, activeRevisionId: 'newer' };
  const lowerMaxima = { 'Kestrel N 150': charge('41.2')! };
  const form = createDevelopmentPlanHtml(reportOf({ ...ready, plan, lowerMaxima, reportKind: 'plan' }));
  expect(form).toContain('REPLACED BY NOW');
  // Both maxima are told: the one that the plan was written with, and the lower one that holds at
  // the time of printing.
  expect(form).toContain('42.5 gr · BY NOW 41.2 gr');
  const { results, ...run } = createRun(ready);
  const runs = [{ ...run, results: results.map((result) => ({ ...result, ...velocities(2700, 2710) })) }];
  const analyses = [runDevelopmentAnalysis({ ...ready, stepId: run.stepId, runs, dispositions: [] })];
  // Only the second point, 41.5 gr, lies above 41.2; the first has 41 and gets no warning.
  const warnings = { 'point-2': 'ABOVE THE PUBLISHED 41.2 gr' };
  const html = createDevelopmentResultsHtml(
    reportOf({ ...ready, runs, analyses, warnings, reportKind: 'results' }),
  );
  // Splitting gives one piece more than there are hits, so 2 means that the warning is printed
  // exactly once.
  expect(html.split('41.5 gr: ABOVE THE PUBLISHED 41.2 gr')).toHaveLength(2);
  expect(await press.cutOff(html)).toEqual([]);
});

test('an audit stands on pages of its own, and goes on where it is long', async () => {
  const analysis = analysisWithCandidate(ready.revision, 'point-1', { exclusionSensitive: true });
  const html = resultsOf({ analyses: [analysis], aiAudits: [auditOf(analysis)] });
  expect(await press.cutOff(html)).toEqual([]);
  // Each of the sixty claims brings one line of evidence, so none may be lost or doubled where a
  // page ends.
  expect(html.match(/Evidence: shot-1, shot-2/g)).toHaveLength(60);
  expect(titlesOf(html)).toEqual([
    'RESULTS SUMMARY',
    ...[1, 2, 3, 4].map((i) => `OPTIONAL AI AUDIT (${i} / 4)`),
  ]);
  // The same audit without its analysis among the records is refused, not left out.
  expect(() => resultsOf({ aiAudits: [auditOf(analysis)] })).toThrow(/^AI audit must belong/);
});

// Each row breaks one tie between the records and leaves the others intact, so the message shows
// which check refused it.
test.each([
  ['a plan of another account', { plan: { ...ready.plan, accountId: 'other' } }, /^Report inputs cross/],
  ['a run of another plan', { runs: [{ ...run, planId: 'other' }] }, /^Report run crosses/],
  ['a run of another account', { runs: [{ ...run, accountId: 'other' }] }, /^Report run crosses/],
  [
    'a choice of another workspace',
    { dispositions: [{ ...exclusionOf(run), rifleProjectileProfileId: 'other' }] },
    /^Report inputs cross/,
  ],
  ['an analysis of another revision', { analyses: full.analyses }, /^Report analysis crosses/],
])('%s has no place in a report', (_, changes, refusal) => {
  // Wrapped in a function because the report is refused while it is being built, and expect has to
  // be there to catch it.
  expect(() => resultsOf(changes)).toThrow(refusal);
});

test('the same records at the same time give the same report; runs of other revisions are left out', () => {
  // A fixed time of creation, since the time goes into the fingerprint, as the last line of the
  // test shows.
  const entry = { ...records, reportKind: 'results', generatedAt: 1 } as const;
  const report = reportOf(entry);
  const others = [{ ...run, revisionId: 'other' }, run];
  // Compares the whole model, fingerprint included: the foreign run may leave no trace, even when
  // it stands first.
  expect(reportOf({ ...entry, runs: others })).toEqual(report);
  expect(reportOf({ ...entry, generatedAt: 2 }).reportFingerprint).not.toBe(report.reportFingerprint);
});

// -0.001 becomes "-0.00", then the number -0, which is written "0". -2.125 is exact in binary and
// rounds away from zero, while 1.005 is stored slightly below itself and so rounds down to 1.
test.each([
  [2.5, '2.5'],
  [3, '3'],
  [-0.001, '0'],
  [-2.125, '-2.13'],
  [1.005, '1'],
  [null, '-'],
  [Number.NaN, '-'],
])('%d is printed as %s', (value, text) => expect(twoDecimalText(value)).toBe(text));

test('each recorded shot that doesn’t count is told with the reason, but none that nobody has fired there', () => {
  const [first, second] = run.results;
  // Five shots as a chronograph file gives them, each with an observation id of its own by which
  // it stays recognizable.
  const asRead = [2700, 2710, 1200, 2705, 2700].map((velocityFps, i) =>
    importedShot({
      shotNumber: i + 1,
      velocityFps,
      source: 'chronograph_file',
      sourceReference: 'session',
      sourceObservationId: `round-${i + 1}`,
    }),
  );
  const measured = {
    ...run,
    results: [
      { ...first!, shots: asRead },
      { ...second!, testPointLabel: 'Point 2', groupSizeMm: 36 },
    ],
  };
  // Places count from 0 and shot numbers from 1, so shot(1) is the one that the report calls shot
  // 2.
  const shot = (place: number) => measured.results[0]!.shots[place]!;
  // Takes the 2705 away from the first point and gives it to the second, where it is the only shot
  // and is therefore told as shot 1.
  const moved = withMovedShots(measured, [shot(3)], second!.testPointId, new Set([shot(3).id]));
  const dispositions = [
    { ...exclusionOf(run, 'shot_velocity', shot(1).id), note: 'Pulled it' },
    { ...exclusionOf(run, 'shot_velocity', shot(2).id), reason: 'data_entry_error' } as const,
    { ...exclusionOf(run, 'shot_all', shot(3).id), ...TAKEN_BACK },
    // Noted twice, and fired once.
    { ...exclusionOf(run, 'shot_all', shot(4).id), ...TAKEN_BACK },
    { ...exclusionOf(run, 'point_group', second!.id), reason: 'called_shooter_error' } as const,
  ];
  const stepId = run.stepId;
  const analyses = [runDevelopmentAnalysis({ ...ready, stepId, runs: [moved], dispositions })];
  const html = resultsOf({ runs: [moved], dispositions, analyses });
  expect(html).toMatch(/<td>Point 2 [^<]*<\/td><td>1<\/td>.*?<td>group 36\u00a0mm, 2705 fps</);
  // Cuts out the list from its heading to the first closing tag. If the heading is missing, told
  // is empty and the comparison fails with an empty list.
  const [, told = ''] = /LEFT OUT, AND WHY(.*?)<\/ul>/.exec(html)!;
  // Four lines, in this order. The two choices with TAKEN_BACK bring none, while excluding the
  // group of the second point brings two: its size and the velocity of its shot.
  expect(
    told
      .split('<li>')
      .slice(1)
      .map((line) => line.replace(/<.*?>/g, ' ').trim()),
  ).toEqual([
    expect.stringMatching(/velocity of shot 2 · 2710 fps .* · other · “Pulled it”$/),
    expect.stringMatching(/velocity of shot 3 · 1200 fps .* · data entry error · not among the raw values/),
    expect.stringMatching(/group 36.mm .* · called shooter error$/),
    expect.stringMatching(/velocity of shot 1 · 2705 fps .* · called shooter error$/),
  ]);
});
