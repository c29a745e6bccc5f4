import { RADIANS_PER_MOA } from '../../../ballistics/angles';
import { centreSpreadRad, type SeenGroup } from '../../../ballistics/group-centre';

/** The angle from the zero that is expected to centre a group, up being positive, and how far off that may be by chance. */
export interface ExpectedCentre {
  rad: number;
  openRad: number;
  /** What a level wind asks for beside that, where nobody has said how it blew on a slope. */
  levelWindRad: number;
}

/** Less may be the shooter's, whatever the groups before were like. */
const LEAST_APART_MOA = 1;
/** Chance seldom puts a group so many times farther off than usual. */
const FAR_DEVIATIONS = 3;

/** How far such a group is from all that was expected: beyond 1, no chance does that, so something is mistyped, or has changed. */
export const apartFrom = (
  centredRad: number,
  expected: readonly ExpectedCentre[],
  group: SeenGroup,
  distanceM: number,
): number =>
  Math.min(
    ...expected.map(({ rad, openRad, levelWindRad }) => {
      const usualRad = Math.hypot(openRad, centreSpreadRad(group, distanceM));
      const leastRad = Math.max(LEAST_APART_MOA * RADIANS_PER_MOA, FAR_DEVIATIONS * usualRad);
      const [least, most] = [rad + Math.min(0, levelWindRad), rad + Math.max(0, levelWindRad)];
      return Math.max(0, least - centredRad, centredRad - most) / leastRad;
    }),
  );
