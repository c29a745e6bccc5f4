import type { PlanePoint } from './homography';
import { type PhotoMarks, placesOnSheet } from './sheet-places';
import type { TargetLink } from './target-link';

/** How far the turret took the holes around the box, in millimetres on the paper. */
export interface TurretTravel {
  upMm: number;
  acrossMm: number;
}

/** Nearer to each other, holes lie at one number of the box: its sides are 100 mm long. */
const LEAST_SIDE_MM = 50;

/** Null until there are holes below, and on both sides above. A zero that is off moves all of them alike. */
export function turretTravel(target: TargetLink, marks: PhotoMarks): TurretTravel | null {
  const { printScale } = marks;
  const places = printScale && placesOnSheet(target, marks);
  if (!places) return null;
  const upper = parted(places.holes, 'y');
  const across = upper && parted(upper.first, 'x');
  if (!across) return null;
  return {
    upMm: (upper.apartMm * printScale.measuredVerticalMm) / printScale.nominalVerticalMm,
    acrossMm: (across.apartMm * printScale.measuredHorizontalMm) / printScale.nominalHorizontalMm,
  };
}

/** The holes of the upper or left side, and how far the middle of the others is from theirs. */
function parted(holes: readonly PlanePoint[], axis: keyof PlanePoint) {
  const places = holes.map((hole) => hole[axis]);
  const [least, most] = [Math.min(...places), Math.max(...places)];
  if (!(most - least >= LEAST_SIDE_MM)) return null;
  const isFirst = (at: number) => at < (least + most) / 2;
  const apartMm = mean(places.filter((at) => !isFirst(at))) - mean(places.filter(isFirst));
  return { first: holes.filter((hole) => isFirst(hole[axis])), apartMm };
}

const mean = (values: readonly number[]): number =>
  values.reduce((sum, value) => sum + value, 0) / values.length;
