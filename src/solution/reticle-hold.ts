import { clickRadians, RADIANS_PER_MOA } from '../ballistics/angles';
import type { BallisticSolution } from '../ballistics/firing-solution-types';
import type { DocumentSettings } from '../document/local-data';
import { angleText, inScopeUnit, MIL_PER_MOA } from '../shared/units';
import { type Correction, holdsOf } from './beside-clicks';

/** Nobody holds finer than a tenth of a MIL or a third of a MOA: such clicks say as much as the reticle. */
const FINE_CLICK_MOA = 0.35;

/**
 * The solution as angles, for who holds them in the reticle: "8.1 MIL up · 0.6 MIL left". Empty where there is nothing to hold.
 */
export function reticleHold(
  solution: BallisticSolution,
  corrections: readonly Correction[],
  settings: Pick<DocumentSettings, 'angularUnit'>,
): string {
  const { inputs } = solution;
  const unit = inScopeUnit(settings, inputs);
  const clickMoa = clickRadians(inputs) / RADIANS_PER_MOA;
  const isCoarse = clickMoa > FINE_CLICK_MOA;
  const tenthMoa = unit.angularUnit === 'mil' ? 0.1 / MIL_PER_MOA : 0.1;
  const heldMoa = (clicks: number) =>
    isCoarse ? Math.round((clicks * clickMoa) / tenthMoa) * tenthMoa : clicks * clickMoa;
  return (['elevation', 'wind'] as const)
    .map((turret) =>
      holdsOf(turret, solution, corrections, isCoarse).map(({ clicks, direction }) => ({
        moa: heldMoa(clicks),
        direction,
      })),
    )
    .filter((holds) => holds.some(({ moa }) => moa > 0))
    .map((holds) =>
      holds
        .map(({ moa, direction }) =>
          moa === 0 ? '0' : `${angleText(moa, unit)}\u00a0${direction.toLowerCase()}`,
        )
        .join(' or '),
    )
    .join(' · ');
}
