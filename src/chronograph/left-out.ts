import type { ApparentG7FitResult } from '../ballistics/solver/apparent-g7-types';
import type { DocumentSettings } from '../document/local-data';
import { isToldAlike, toldVelocity } from '../records/velocity/session-figures';
import { type Summary, summaryOf } from '../shared/summary';
import { fitRoundId } from './labradar/g7-evidence';
import type { LabradarImport } from './labradar/labradar-types';
import { type StatusLine, warning } from './status-line';
import { robustVelocityFilter } from './velocity-filter';

// A session's figures are those of the rounds that count. Whoever reads them also reads what was left out, and what it does.

export interface Velocities {
  rawVelocitiesFps?: readonly number[];
  acceptedVelocitiesFps?: readonly number[];
}

/** What a record says of its rounds; nothing where none counts. */
export function figuresOf(velocitiesFps: readonly number[]) {
  const { mean, sampleStandardDeviation = null, extremeSpread } = summaryOf(velocitiesFps) ?? {};
  return {
    meanFps: mean,
    standardDeviationFps: mean === undefined ? undefined : (sampleStandardDeviation ?? 0),
    extremeSpreadFps: extremeSpread,
  };
}

/** The places of these velocities among others; of several rounds of one velocity, of as many as there are here. */
export function placesOf(velocitiesFps: readonly number[], others: readonly number[]): number[] {
  const open = [...velocitiesFps];
  return others.flatMap((velocityFps, i) => {
    const place = open.indexOf(velocityFps);
    if (place >= 0) open.splice(place, 1);
    return place < 0 ? [] : i;
  });
}

/** The places of what was measured and doesn't count. */
export function placesLeftOut({ rawVelocitiesFps = [], acceptedVelocitiesFps = [] }: Velocities): number[] {
  const counting = new Set(placesOf(acceptedVelocitiesFps, rawVelocitiesFps));
  return rawVelocitiesFps.flatMap((_, place) => (counting.has(place) ? [] : place));
}

/** All rounds of a session whose owner has corrected those that stood in its lists `before`: no other round was fired for that. */
export function asCorrected(
  rawVelocitiesFps: readonly number[],
  before: readonly number[],
  now: readonly number[],
): number[] {
  const missing = new Set(placesLeftOut({ rawVelocitiesFps, acceptedVelocitiesFps: before }));
  const gone = placesLeftOut({ rawVelocitiesFps, acceptedVelocitiesFps: now });
  const added = leftOut({ rawVelocitiesFps: now, acceptedVelocitiesFps: rawVelocitiesFps });
  const corrected = [...rawVelocitiesFps];
  for (const place of gone) {
    if (!missing.has(place)) corrected[place] = added.shift() ?? corrected[place]!;
  }
  return [...corrected, ...added];
}

/** Who counts a round again, or no more, types its velocity as it is shown: it stays the one that was measured. */
export function asMeasured(
  typedFps: readonly number[],
  knownFps: readonly number[],
  rawVelocitiesFps: readonly number[],
): number[] {
  const others = leftOut({ rawVelocitiesFps, acceptedVelocitiesFps: knownFps });
  return typedFps.map((fps) =>
    knownFps.includes(fps) ? fps : (others.find((other) => isToldAlike(other, fps)) ?? fps),
  );
}

const leftOut = (velocities: Velocities): number[] =>
  placesLeftOut(velocities).map((place) => velocities.rawVelocitiesFps![place]!);

/** What all rounds amount to, where some of them don't count. */
export const allRounds = (velocities: Velocities): Summary | null =>
  leftOut(velocities).length > 0 ? summaryOf(velocities.rawVelocitiesFps ?? []) : null;

const figuresText = (
  { mean, sampleStandardDeviation, extremeSpread }: Summary,
  units: DocumentSettings | undefined,
): string =>
  [
    `mean ${toldVelocity(mean, units)}`,
    `SD ${toldVelocity(sampleStandardDeviation ?? 0, units)}`,
    `ES ${toldVelocity(extremeSpread, units)}`,
  ].join(', ');

/** What counts although it lies so far from the others that it was probably misread. */
export function misreadings({ acceptedVelocitiesFps = [] }: Velocities): number[] {
  const { accepted } = robustVelocityFilter(acceptedVelocitiesFps);
  return acceptedVelocitiesFps.filter((velocityFps) => !accepted.includes(velocityFps));
}

/** What the figures would be without what was probably misread, or with what was left out. */
export function otherFigures(velocities: Velocities, units?: DocumentSettings): string[] {
  const all = allRounds(velocities);
  const strays = misreadings(velocities);
  const rest = summaryOf(robustVelocityFilter(velocities.acceptedVelocitiesFps ?? []).accepted);
  return [
    ...(all
      ? [
          `ALL ${all.n} ROUNDS: ${figuresText(all, units)}. The other figures leave out ${toldVelocity(leftOut(velocities), units)}.`,
        ]
      : []),
    ...(strays.length > 0 && rest
      ? [
          `PROBABLY MISREAD: ${toldVelocity(strays, units)}, far from the other rounds, but the figures count it. WITHOUT IT: ${figuresText(rest, units)}.`,
        ]
      : []),
  ];
}

export const otherFiguresLines = (velocities: Velocities, units: DocumentSettings): StatusLine[] =>
  otherFigures(velocities, units).map(warning);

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
  return held.length > 0 ? ` · with ${toldVelocity(held)}, which the mean leaves out` : '';
}
