import type { RifleProfile } from '../record-types';
import { markedClick } from './scope-click';

/** How a scope sits on its rifle, and what its turret is marked in. What is empty or 0, nobody has said. */
export type Sight = Pick<RifleProfile, 'sightHeightMm' | 'clickUnit' | 'clickValue'>;

/** What is right of a sight, and what its record said before that was corrected. With other values, it is another one. */
export interface CorrectedSight {
  right: Sight;
  wrong: readonly Sight[];
}

export const sightOf = ({ sightHeightMm, clickUnit, clickValue }: Sight): Sight => ({
  sightHeightMm,
  clickUnit,
  clickValue,
});

/** So little is only another way to measure it, and no other mount. */
const SAME_HEIGHT_MM = 2;

export const isSameHeight = (one: Partial<Sight>, other: Partial<Sight>): boolean =>
  !one.sightHeightMm ||
  !other.sightHeightMm ||
  Math.abs(one.sightHeightMm - other.sightHeightMm) < SAME_HEIGHT_MM;

/** Whoever has measured how far the turret moves has the same one as before. */
export function isSameClick(one: Partial<Sight>, other: Partial<Sight>): boolean {
  const [a, b] = [one, other].map(({ clickUnit, clickValue }) =>
    clickUnit && clickValue ? `${markedClick({ clickUnit, clickValue })} ${clickUnit}` : '',
  );
  return !a || !b || a === b;
}

export const isSameSight = (one: Partial<Sight>, other: Partial<Sight>): boolean =>
  isSameHeight(one, other) && isSameClick(one, other);

/** What the record of this sight once said by mistake. */
export const wrongSightsOf = (
  rifle: Partial<Sight> & Pick<RifleProfile, 'correctedSight'>,
): readonly Sight[] =>
  rifle.correctedSight && isSameSight(rifle.correctedSight.right, rifle) ? rifle.correctedSight.wrong : [];
