import { summaryOf } from '../../shared/summary';

/** How seldom the rounds of one charge may rise so steadily. */
const BY_CHANCE = 0.0005;

/** Whether velocities rise from round to round, as those of a charge ladder do, and don't only scatter. */
export function risesSteadily(speeds: readonly number[]): boolean {
  const { mean = 0, n = 0 } = summaryOf(speeds) ?? {};
  const sumOf = (value: (fps: number, place: number) => number) =>
    speeds.reduce((sum, fps, i) => sum + value(fps - mean, i - (n - 1) / 2), 0);
  const together = sumOf((fps, place) => fps * place);
  const ofPlaces = sumOf((_, place) => place ** 2);
  const scattered = 1 - together ** 2 / (ofPlaces * sumOf((fps) => fps ** 2));
  return n > 2 && together > 0 && scattered < BY_CHANCE ** (2 / (n - 2));
}
