import { roundTo } from './numbers';

/** More numbers than that stand too close at an axis. */
const MOST_MARKS = 7;

/** Round numbers along an axis, as people count: 2740, 2760, 2780. */
export function axisMarks(from: number, to: number): number[] {
  const least = (to - from) / MOST_MARKS;
  if (!(least > 0) || !Number.isFinite(least)) return [from];
  const digits = -Math.floor(Math.log10(least));
  const step = [1, 2, 5, 10].map((times) => times * 10 ** -digits).find((each) => each >= least)!;
  const marks: number[] = [];
  for (let count = Math.ceil(from / step - 1e-9); count * step <= to + step * 1e-9; count += 1) {
    // No axis has a -0.
    marks.push(roundTo(count * step, Math.max(0, digits)) + 0);
  }
  return marks;
}
