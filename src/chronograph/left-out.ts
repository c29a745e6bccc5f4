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
  rejectedVelocitiesFps?: readonly number[];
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

/** Those of the velocities that aren't among others. */
function without(others: readonly number[], velocitiesFps: readonly number[]): number[] {
  const known = new Set(placesOf(others, velocitiesFps));
  return velocitiesFps.filter((_, place) => !known.has(place));
}

/**
 * All rounds of a session, as its owner has corrected them: a chronograph's own readings stand in the record. No other round was fired for
 * that, so a velocity that nothing has measured takes the place of one that stands in no list any more, between the same neighbours.
 */
export function asCorrected({
  rawVelocitiesFps: raw = [],
  acceptedVelocitiesFps: accepted = [],
  rejectedVelocitiesFps: rejected = [],
}: Velocities): number[] {
  const rounds = [...raw];
  const told = new Set(placesOf([...accepted, ...rejected], raw));
  let open = [...raw.keys()].filter((place) => !told.has(place));
  for (const list of [accepted, rejected]) {
    const places = placesOf(list, raw);
    const measured = new Set(placesOf(raw, list));
    let before = 0;
    for (const [i, fps] of list.entries()) {
      if (measured.has(i)) {
        before += 1;
        continue;
      }
      const [from = -1, to = raw.length] = [places[before - 1], places[before]];
      const between = open.filter((place) => place > from && place < to);
      const farness = (place: number) => Math.abs(raw[place]! - fps);
      const [place = rounds.length] = [...(between.length > 0 ? between : open)].sort(
        (a, b) => farness(a) - farness(b),
      );
      rounds[place] = fps;
      open = open.filter((other) => other !== place);
    }
  }
  return rounds;
}

/** The places of what was fired and doesn't count. */
export function placesLeftOut(velocities: Velocities): number[] {
  const rounds = asCorrected(velocities);
  const counting = new Set(placesOf(velocities.acceptedVelocitiesFps ?? [], rounds));
  return rounds.flatMap((_, place) => (counting.has(place) ? [] : place));
}

/** The velocities of these rounds: whoever takes one out of those that count needn't write it down among the others. */
export const leftOutOf = (velocities: Velocities): number[] =>
  without(velocities.acceptedVelocitiesFps ?? [], asCorrected(velocities));

/** Who counts a round again, or no more, types its velocity as it is shown: it stays the one that was measured. */
export function asMeasured(
  typedFps: readonly number[],
  knownFps: readonly number[],
  rawVelocitiesFps: readonly number[],
): number[] {
  const others = without(knownFps, rawVelocitiesFps);
  return typedFps.map((fps) =>
    knownFps.includes(fps) ? fps : (others.find((other) => isToldAlike(other, fps)) ?? fps),
  );
}

/** What all rounds amount to, where some of them don't count. */
export const allRounds = (velocities: Velocities): Summary | null =>
  placesLeftOut(velocities).length > 0 ? summaryOf(asCorrected(velocities)) : null;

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
  const { rawVelocitiesFps: raw = [], acceptedVelocitiesFps: counting = [] } = velocities;
  const rounds = asCorrected(velocities);
  const corrected = raw.flatMap((fps, place) =>
    rounds[place] === fps ? [] : `#${place + 1} ${toldVelocity([fps, rounds[place]!], units, ' → ')}`,
  );
  const leftOut = leftOutOf(velocities);
  const all = allRounds(velocities);
  const strays = misreadings(velocities);
  const rest = summaryOf(robustVelocityFilter(counting).accepted);
  return [
    ...(corrected.length > 0 ? [`CORRECTED: ${corrected.join(', ')}.`] : []),
    ...(all
      ? [
          `ALL ${all.n} ROUNDS: ${figuresText(all, units)}. The other figures leave out ${toldVelocity(leftOut, units)}.`,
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
  const missing = without(velocities.acceptedVelocitiesFps ?? [], velocities.rawVelocitiesFps ?? []);
  const fitted = new Set(fit.residuals.map(({ shotId }) => shotId));
  const held = shots.flatMap((shot) =>
    fitted.has(fitRoundId(shot)) && missing.includes(shot.v0Fps!) ? shot.v0Fps! : [],
  );
  return held.length > 0 ? ` · with ${toldVelocity(held)}, which the mean leaves out` : '';
}
