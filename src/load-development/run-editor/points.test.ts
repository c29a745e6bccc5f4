/*
 * Checks the short texts told of a test point: the chronograph's summary, the list line, the
 * question about several groups and the hint about shots that don't match the box. The tests share
 * one run and work on the first result of it, spreading it into new objects where they need other
 * values. What is typed reaches the code as draft entries, which are either read directly or saved
 * through `prepareSave`.
 */
import { expect, test } from 'vitest';
import { createDefaultSettings } from '../../document/settings';
import { ofGroupsText, shotsOfGroup } from '../model/analysis/group-shots';
import { withAddedObservations, withAllObservations } from '../model/evidence/run-versions';
import type { DevelopmentRun } from '../model/records/run-types';
import { confirmDevelopmentReloadBatch, createDevelopmentReloadBatches } from '../model/runs/reload-batches';
import { createReadyPlan, createRun, ladder } from '../model/testing/plan-fixture';
import { typedShot } from '../model/testing/shot-fixture';
import { cycles } from '../model/testing/shot-step';
import { askedOfGroups, chronographSummary, otherThanLoaded, pointSummary } from './points';
import { pointFields } from './run-fields';
import { prepareSave } from './save';

const plan = createReadyPlan([ladder(['41'])]);
const run = createRun(plan);
const id = run.results[0]!.id;
/**
 * SD is left out here, so that one case shows a dash for it and another fills it from a typed
 * entry.
 */
const results = [
  { ...run.results[0]!, actualShotsFired: 5, summaryAverageVelocityFps: 2700, summaryEsFps: 25 },
];
const saved = { ...run, results };
const typed = (member: string, text: string) => ({ [`point.${id}.${member}`]: { text, over: '' } });

// Without an average there is no summary at all, hence the empty text of the first case. In the
// last, the typed average alone is enough, and the other three values are dashes.
test.each([
  [run, {}, ''],
  [saved, {}, 'N 5 · AVG 2700 · SD - · ES 25'],
  [saved, typed('summarySdFps', '9.5'), 'N 5 · AVG 2700 · SD 9.5 · ES 25'],
  [run, typed('summaryAverageVelocityFps', '2700'), 'N - · AVG 2700 · SD - · ES -'],
])('tells what a chronograph summed up, saved or only typed', (stored, entries, told) => {
  const content = { run: stored, draft: { entries, velocities: {}, cycles: {} } };
  expect(chronographSummary(content, id, 1, { velocityUnit: 'fps' })).toBe(told);
});

test('a round that failed to feed stays in sight where its test point is closed', () => {
  // Four cycles that passed and one that failed make "4 of 5". With no shots, size or summary, the
  // other parts drop out of the line.
  const { functionObservations } = cycles(4, 1);
  const result = { ...run.results[0]!, functionObservations };
  expect(pointSummary(result, '', '', new Set(), createDefaultSettings())).toBe('4 of 5 cycles passed');
});

test('groups that two phones have measured at one point don’t pass for one, until somebody says how large all of them are', () => {
  const { groupSize, groups } = pointFields(id, 1);
  const measure = (from: DevelopmentRun, velocities: string, entries: Record<string, string>) => {
    // A field that isn't given gets no entry at all, since an empty entry would count as typed.
    const [typedSize, typedGroups] = [groupSize, groups].map(({ key }) =>
      entries[key] === undefined ? {} : { [key]: { text: entries[key], over: '' } },
    );
    const draft = {
      entries: { ...typedSize, ...typedGroups },
      velocities: { [id]: velocities },
      cycles: {},
    };
    return prepareSave({ run: from, draft }).run;
  };
  // Both phones start from the same run, and each saves five velocities and its own size. Joined,
  // that makes 10 shots, with each size measured on only 5 of them.
  const here = measure(run, '2700 2704 2706 2711 2699', { [groupSize.key]: '9' });
  const there = measure(run, '2701 2703 2708 2712 2698', { [groupSize.key]: '13' });
  const asked = ({ results: [result] }: DevelopmentRun) =>
    askedOfGroups(result!, result!.actualShotsFired, 10, false);
  expect(asked(here)).toBe('');
  // Either way of joining, in either order, must keep the size of the run that comes first, and
  // the other size must still show up in the question.
  for (const join of [withAllObservations, withAddedObservations]) {
    for (const [both, own, other] of [
      [join(here, there), 9, 13],
      [join(there, here), 13, 9],
    ] as const) {
      const [result] = both.results;
      expect(result).toMatchObject({ actualShotsFired: 10, groupSizeMm: own });
      expect([shotsOfGroup(result!), ofGroupsText(result!)]).toEqual([5, ' (of 5 shots)']);
      expect(asked(both)).toContain(`entered for 5 of them. Entered there, too: ${other} mm.`);
      // A size typed with a count of 2 is a mean: 10 shots in 2 groups are 5 to a group.
      const mean = measure(both, '', { [groupSize.key]: '11', [groups.key]: '2' }).results[0]!;
      expect([shotsOfGroup(mean), ofGroupsText(mean)]).toEqual([5, ' (mean of 2 groups)']);
      // A size typed without a count, once the runs are joined, stands for all 10 shots, so
      // nothing is left to ask.
      const ofAll = measure(both, '', { [groupSize.key]: '15' });
      expect([shotsOfGroup(ofAll.results[0]!), asked(ofAll)]).toEqual([10, '']);
    }
  }
});

test('a group that was typed in inches is listed in inches', () => {
  const settings = createDefaultSettings();
  const listed = (units = settings) => pointSummary(run.results[0]!, '', '18.54', new Set(), units);
  // 18.54 / 25.4 is 0.7299, shown as 0.73. Choosing yards for distances is what turns the size
  // into inches, and a no-break space precedes the unit.
  expect([listed(), listed({ ...settings, distanceUnit: 'yd' })]).toEqual(['18.54 mm', '0.73\u00a0in']);
});

// Two shots for three rounds are told only if a shot names a source and `countedShots` differs
// from the 2 fired. A count of 2 settles it, and typed shots name no source.
test.each([
  [
    'measured by a chronograph',
    { velocitySourceReference: 'file' },
    0,
    '2 shots for a box of 3 rounds. If the',
  ],
  ['measured and then counted', { velocitySourceReference: 'file' }, 2, ''],
  ['typed so far', {}, 0, ''],
])('fewer shots than rounds are told where they were %s', (_, source, countedShots, told) => {
  const shots = [2700, 2710].map((fps, i) => ({ ...typedShot(i + 1, fps), ...source }));
  const result = { ...run.results[0]!, shots, actualShotsFired: 2, countedShots };
  const [box] = createDevelopmentReloadBatches({ revision: plan.revision, run });
  const loaded = confirmDevelopmentReloadBatch({ batch: box!, actualRoundsLoaded: 3 });
  const text = otherThanLoaded(2, result, run.id, [loaded]);
  // Every text starts with an empty one, so where nothing should be told, the second half demands
  // that the text is really empty.
  expect(text.startsWith(told) && (told !== '' || text === '')).toBe(true);
});
