/*
 * Pins down how the report prints numbers and where its two charts put their lines and circles.
 * The charts are read back from the SVG text by pattern, so another order of attributes or other
 * rounding fails here too. Models come from the shared fixture, with single values replaced.
 */
import { expect, test } from 'vitest';
import { seriesReport } from '../testing/report-fixture';
import { createLabradarResidualSvg, createLabradarVelocitySvg } from './report-charts';
import { formatReportNumber } from './report-format';

test.each([
  [0.25, 1, '0.3'],
  [12, 1, '12'],
  [0.5, 2, '0.5'],
  [100, 0, '100'],
  [-0.01, 1, '-0'],
  [null, 1, '-'],
  [Number.NaN, 1, '-'],
])('prints %s with at most %i decimals as %j', (value, decimals, text) => {
  expect(formatReportNumber(value, decimals)).toBe(text);
});

test('draws every round from the muzzle to its last gate, and the mean', () => {
  const svg = createLabradarVelocitySvg(seriesReport(1));
  // The headroom above and below is 8 % of the spread. One round is its own mean.
  const [round, mean, ...others] = [...svg.matchAll(/<path d="([^"]+)"/g)].map(([, path]) => path);
  // The spread takes 215.6 units of height. With 8 % of it (17.2) on either side, the plot runs
  // from 50 to 300.
  expect(round).toMatch(/^M55\.0,67\.2 L.* L745\.0,282\.8$/);
  expect(mean).toBe(round);
  expect(others).toEqual([]);
  expect(svg).toContain('Distance (m), 0-90');
});

test('draws residuals above and below the line by their size', () => {
  const model = seriesReport(3);
  const { result } = model.fitEvidence!;
  const [first, second] = result.residuals;
  const residuals = [
    { ...first!, distanceM: 50, residualFps: 3, robustWeight: 1 },
    { ...second!, distanceM: 100, residualFps: -1.5, robustWeight: 0.1 },
  ];
  const svg = createLabradarResidualSvg(seriesReport(3, { fitResult: { ...result, residuals } }));
  const circles = [...svg.matchAll(/cx="([^"]+)" cy="([^"]+)" r="([^"]+)" fill="([^"]+)"/g)];
  // Zero lies at 175 and 1 fps is 40 units: 3 fps gives 175 - 120 = 55, and -1.5 fps gives 175 +
  // 60 = 235.
  expect(circles.map((circle) => circle.slice(1))).toEqual([
    ['400.0', '55.0', '5.0', '#00a89e'],
    ['745.0', '235.0', '2.5', '#e0782f'],
  ]);
});
