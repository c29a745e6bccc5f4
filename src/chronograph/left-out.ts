import type { ApparentG7FitResult } from '../ballistics/solver/apparent-g7-types';
import type { DocumentSettings } from '../document/local-data';
import { roundTo } from '../shared/numbers';
import { type Summary, summaryOf } from '../shared/summary';
import { withChosenUnits } from '../shared/units';
import { fitRoundId } from './labradar/g7-evidence';
import type { LabradarImport } from './labradar/labradar-types';
import { type StatusLine, warning } from './status-line';

// A session's figures are those of the rounds that count. Whoever reads them also reads what was left out, and what it does.

interface Velocities {
  rawVelocitiesFps?: readonly number[];
  acceptedVelocitiesFps?: readonly number[];
}

/** What was measured and doesn't count; of several rounds of one velocity, as many as are missing. */
function leftOut({ rawVelocitiesFps = [], acceptedVelocitiesFps = [] }: Velocities): number[] {
  const accepted = [...acceptedVelocitiesFps];
  return rawVelocitiesFps.filter((velocityFps) => {
    const place = accepted.indexOf(velocityFps);
    if (place >= 0) accepted.splice(place, 1);
    return place < 0;
  });
}

/** To a tenth: what a file gives in metres per second has no end in feet. */
export const listedFps = (velocitiesFps: readonly number[]): string =>
  `${velocitiesFps.map((velocityFps) => roundTo(velocityFps, 1)).join(', ')} fps`;

/** One round alone has no spread; its record keeps 0 for it. */
export const spreadFps = (
  spread: number | null | undefined,
  { acceptedVelocitiesFps }: Velocities,
): number | null => (acceptedVelocitiesFps?.length === 1 ? null : (spread ?? null));

/** What all rounds amount to, where some of them don't count. */
export const allRounds = (velocities: Velocities): Summary | null =>
  leftOut(velocities).length > 0 ? summaryOf(velocities.rawVelocitiesFps ?? []) : null;

export function allRoundsLines(velocities: Velocities, units: DocumentSettings): StatusLine[] {
  const all = allRounds(velocities);
  if (!all) return [];
  const [mean, deviation, spread] = [all.mean, all.sampleStandardDeviation ?? 0, all.extremeSpread].map(
    (fps) => `${roundTo(fps, 1)} fps`,
  );
  const text = `ALL ${all.n} ROUNDS: mean ${mean}, SD ${deviation}, ES ${spread}. The other figures leave out ${listedFps(leftOut(velocities))}.`;
  return [warning(withChosenUnits(text, units))];
}

/** The fit judges rounds by their tracks, so that it may hold some that the mean leaves out. */
export function fitAlsoHolds(
  fit: Pick<ApparentG7FitResult, 'residuals'>,
  { shots }: Pick<LabradarImport, 'shots'>,
  velocities: Velocities,
): string {
  const missing = leftOut(velocities);
  const fitted = new Set(fit.residuals.map(({ shotId }) => shotId));
  const held = shots.flatMap((shot) =>
    fitted.has(fitRoundId(shot)) && missing.includes(shot.v0Fps!) ? shot.v0Fps! : [],
  );
  return held.length > 0 ? ` · with ${listedFps(held)}, which the mean leaves out` : '';
}
