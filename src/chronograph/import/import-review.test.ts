/*
 * Runs sample files and small typed tables through the import tab, then checks what importReview
 * tells of the pending draft: its lines, its figures, what is locked and which barrel the rounds
 * count for. Most of the state sits in the tab's document and draft, which importReview reads
 * afresh at each call. That is why a test can import once, change the document or the chosen load,
 * and look at the review again.
 */
import { readFileSync } from 'node:fs';
import { join } from 'node:path';
import { expect, test } from 'vitest';
import type { LocalData } from '../../document/local-data';
import { sessionLabel } from '../../records/velocity/value-source';
import { importTab } from '../testing/import-tab';
import { importReview } from './import-review';

async function reviewed(name: string, windSpeedKmh = 2) {
  const tab = importTab();
  const { environment } = tab.documents.latest();
  // Must come before the import: the fit takes its air from the document while the file is read,
  // and a later change would not reach the draft.
  tab.documents.update((document) => ({ ...document, environment: { ...environment, windSpeedKmh } }));
  await tab.choose(name);
  await tab.importChronograph(name.startsWith('labradar') ? 'labradar' : 'garmin');
  // A function and not a value, so that each call sees the document and the draft of that moment.
  return { ...tab, review: () => importReview(tab.documents.latest(), tab.draft()!) };
}

const textsOf = (lines: { text: string }[]) => lines.map(({ text }) => text);

test('a LabRadar import shows what was read, left out and fitted', async () => {
  const { review, chooseLoad, documents } = await reviewed('labradar-series.zip');
  const shown = review();
  expect(shown).toMatchObject({
    destination: [{ tone: 'success', text: 'REVIEWED DESTINATION: Range rifle · Match load' }],
    airToEnter: null,
    canSave: true,
    offersG7: true,
    garmin: null,
    source: [{ text: '10 PHYSICAL ROUNDS · 10/10 DOWNRANGE TRACKS JOINED' }],
    report: { loadName: 'Match load', evidenceScope: null },
  });
  // The mean of all ten, 2721.1, makes a sum of 27211; without 2805 that leaves 24406, and a ninth
  // of it is 2711.8.
  expect(shown.figures[0]).toEqual({ label: 'CLEAN MEAN', value: '2711.8 fps' });
  // The fourth figure, after mean, SD and ES; in other air the status would give way to IN OTHER
  // AIR.
  expect(shown.figures[3]!.value).toMatch(/^0\.25\d\d · QUALIFIED$/);
  // The first line, with the accepted velocities, is skipped.
  expect(textsOf(shown.velocities).slice(1)).toEqual([
    'IGNORED OUTLIERS: 2805 fps',
    'ALL 10 ROUNDS: mean 2721.1 fps, SD 30.1 fps, ES 102 fps. The other figures leave out 2805 fps.',
  ]);
  // The fit has a count of its own: it holds the round that the mean leaves out, hence ten and not
  // nine.
  expect(textsOf(shown.apparentG7)[2]).toMatch(
    /^10 accepted round\(s\) · with 2805 fps, which the mean leaves out · /,
  );
  expect(textsOf(shown.apparentG7).at(-1)).toMatch(/^BC difference from published: -1\d\.\d+%$/);
  // toBe asks for the very same object: the report must be remembered although importReview builds
  // a new context at every call.
  expect(review().report).toBe(shown.report);

  const nowhere = { canSave: false, destination: [{ tone: 'error' }], report: { loadName: null } };
  const { rifles } = documents.latest();
  const archived = { state: 'archived', archivedAt: '2026-06-01T08:00:00.000Z' } as never;
  const keepRifles = (kept: typeof rifles) => documents.update((document) => ({ ...document, rifles: kept }));
  // Only the rifle is archived, yet the load can't be saved to either, because a load counts as
  // visible only with its rifle.
  keepRifles(rifles.map((rifle) => ({ ...rifle, lifecycle: archived })));
  expect(review()).toMatchObject(nowhere);
  // The rifles are put back first, so that the unknown load id alone causes the next failure.
  keepRifles(rifles);
  chooseLoad('gone');
  expect(review()).toMatchObject(nowhere);
});

test.each([
  [
    'labradar-report.csv',
    'labradar-report.csv tells of 10 shots and holds 6: if it was cut off, rounds are missing here.',
  ],
  [
    'shotview-session.csv',
    'This file doesn’t end with a summary of its rounds. If it was cut off, rounds are missing here.',
  ],
])('half of %s says that rounds may be missing', async (name, told) => {
  // One tab takes the whole text and then the cut one, so the second draft has to replace the
  // first for the warning to appear.
  const tab = importTab();
  const whole = readFileSync(join(__dirname, '../../../samples', name), 'utf8');
  for (const [text, isTold] of [
    [whole, false],
    [whole.slice(0, 430), true],
  ] as const) {
    await tab.choose(name, text);
    await tab.importChronograph('garmin');
    const { source, lines } = importReview(tab.documents.latest(), tab.draft()!);
    // Searched in both lists, since the warning may stand in either; for the whole file the same
    // check proves that it is absent.
    expect([...source, ...lines].some(({ tone, text }) => tone === 'warning' && text === told)).toBe(isTold);
  }
});

test('a fit in the wind shows why it is locked', async () => {
  // 14 km/h is over the 5 km/h that a fit allows; the usual 2 is under it.
  const shown = (await reviewed('labradar-series.zip', 14)).review();
  expect(shown.offersG7).toBe(false);
  expect(shown.figures[3]!.value).toBe('Not qualified');
  expect(textsOf(shown.apparentG7)).toEqual(
    expect.arrayContaining([
      'APPARENT G7 IS EVIDENCE ONLY — APPLY IS LOCKED',
      'Residual RMS unavailable fps · confidence UNAVAILABLE',
      'Apply is locked because apparent G7 requires still-air conditions at or below 5 km/h wind.',
    ]),
  );
  // The wind comes back as it was taken. When air is asked for, only temperature and pressure can
  // be emptied.
  expect(shown.airToEnter).toMatchObject({ windSpeedKmh: 14 });
});

/**
 * Changes only how speeds are told. Used after an import, it shows the same draft in the other
 * unit.
 */
const inMetres = ({ settings, ...document }: LocalData): LocalData => ({
  ...document,
  settings: { ...settings, velocityUnit: 'mps' },
});

test('a Garmin import shows every round', async () => {
  const shown = (await reviewed('shotview-session.csv')).review();
  expect(shown).toMatchObject({ apparentG7: [], report: null, offersG7: false });
  expect(shown.garmin!.rounds).toHaveLength(8);
  // Index 4 is the fifth round: 827.2 against the average of 829.3 gives the -2.1.
  expect(shown.garmin!.rounds[4]).toMatchObject({
    title: '#5 · 827.2 m/s',
    meta: '10:20:08 · CLEAN BORE — · COLD BORE —',
    lines: [{ text: 'Δ AVG -2.1 · KE 3103.8 J · PF 7.5 N⋅s' }, { text: 'Pulled low, left' }],
  });
  expect(textsOf(shown.source)[1]).toBe('GARMIN-PROVIDED SUMMARY: AVG 829.3 · SD 2.2 · ES 5.6 m/s');
});

test('another chronograph’s file is not called Garmin’s', async () => {
  const tab = importTab();
  await tab.choose('other.csv', ['Shot,Velocity (fps)', '1,2700', '2,2710', 'Average,2705'].join('\n'));
  await tab.importChronograph('garmin');
  const { source, lines } = importReview(tab.documents.latest(), tab.draft()!);
  expect(textsOf(source)[1]).toBe('SUMMARY IN THE FILE: AVG 2705 · SD — · ES — fps');
  expect(textsOf(lines).join(' ')).not.toMatch(/Garmin/);
  // On the screen, each figure gets its metres: one unit behind them all would be taken for that of each.
  tab.documents.update(inMetres);
  const [, stated, recomputed] = textsOf(importReview(tab.documents.latest(), tab.draft()!).source);
  expect(stated).toBe('SUMMARY IN THE FILE: AVG 2705 fps · SD — · ES —');
  // Two rounds, each 5 fps from their mean of 2705: the root of 50/1 is 7.1 for the sample, that
  // of 50/2 is 5 for the population.
  expect(recomputed).toMatch(/: mean 2705 fps · sample SD 7\.1 fps · population SD 5 fps · ES 10 fps$/);
  tab.saveChronographImport();
  expect(sessionLabel(tab.sessions()[0]!)).toBe('CSV IMPORT · other.csv');
});

test('a spread in metres per second is that of the rounds, and not rounded in feet before', async () => {
  const tab = importTab();
  const speeds = [824.6, 820.3, 820.6, 820.6].map((speed, i) => `${i + 1},${speed}`);
  await tab.choose('session.csv', ['#,Speed (MPS)', ...speeds].join('\n'));
  await tab.importChronograph('garmin');
  tab.documents.update(inMetres);
  const { figures, lines, source } = importReview(tab.documents.latest(), tab.draft()!);
  // The spread is 2.05 m/s, told as 2.1, or 6.74 fps, told as 6.7. Converting the rounded 6.7 back
  // would give 2.04, and so 2.0.
  expect(figures[1]).toEqual({ label: 'RECOMPUTED SAMPLE SD', value: '2.1\u00a0m/s', note: '6.7 fps' });
  expect(lines[1]!.text).toContain('sample SD 2.1\u00a0m/s (6.7 fps)');
  expect(source[2]!.text).toContain('sample SD 2.1 ');
});

// The day in the file can be read as one in January or one in May. A change in 2020 precedes both
// and one in 2099 follows both, while the one in March falls between them and leaves the barrel
// open.
test.each([
  ['2020-01-01', 'body', 'These rounds count for the barrel of now: 660\u00a0mm.', 'Apply reviewed mean V0?'],
  [
    '2026-03-01',
    'warning',
    // "01-05-2026" in the file.
    'It isn’t certain on which day these rounds were fired, so they may be a former barrel’s. Save them, and enter their day in MY WORKSPACE.',
    'Were these fired with the barrel of now?',
  ],
  [
    '2099-01-01',
    'warning',
    'These rounds count for a former barrel: 710\u00a0mm.',
    'These were fired with a former barrel',
  ],
])(
  'once the barrel was changed in %s, a review names the barrel that its rounds count for',
  async (until, tone, text, title) => {
    const { review, documents, confirmApply, shown } = await reviewed('labradar-series.zip');
    // With no former barrel there is nothing to tell apart, so the destination stands alone.
    expect(review().destination).toHaveLength(1);
    const formerBarrels = [{ part: '', published: '', barrelLengthMm: 710, until }];
    documents.update((document) => ({
      ...document,
      rifles: document.rifles.map((rifle) => ({ ...rifle, barrelLengthMm: 660, formerBarrels })),
    }));
    expect(review().destination[1]).toEqual({ tone, text });
    confirmApply('apply_mean_velocity');
    expect(shown.at(-1)?.title).toBe(title);
    const { ofThisBarrel } = review();
    // The owner's way out is offered only where the rounds count for a former barrel, not where
    // the day is merely uncertain.
    expect(ofThisBarrel !== null).toBe(text.includes('a former barrel: '));
    // It is a change of the document, and once it is made the next review must no longer name a
    // former barrel.
    if (ofThisBarrel) documents.update(ofThisBarrel);
    expect(review().destination[1]!.text).not.toContain('a former barrel: ');
  },
);
