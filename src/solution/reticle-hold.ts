import { clickRadians, RADIANS_PER_MOA } from '../ballistics/angles';
import type { BallisticSolution } from '../ballistics/firing-solution-types';
import type { DocumentSettings } from '../document/local-data';
import { angleText, inScopeUnit } from '../shared/units';
import { type Correction, holdsOf } from './beside-clicks';

/**
 * The clicks as angles, for who holds them in the reticle: "8.1 MIL up · 0.6 MIL left". Empty where there is nothing to hold.
 */
export function reticleHold(
  solution: BallisticSolution,
  corrections: readonly Correction[],
  settings: Pick<DocumentSettings, 'angularUnit'>,
): string {
  const { inputs } = solution;
  const unit = inScopeUnit(settings, inputs);
  const clickMoa = clickRadians(inputs) / RADIANS_PER_MOA;
  return (['elevation', 'wind'] as const)
    .map((turret) => holdsOf(turret, solution, corrections))
    .filter((holds) => holds.some(({ clicks }) => clicks > 0))
    .map((holds) =>
      holds
        .map(({ clicks, direction }) =>
          clicks === 0 ? '0' : `${angleText(clicks * clickMoa, unit)}\u00a0${direction.toLowerCase()}`,
        )
        .join(' or '),
    )
    .join(' · ');
}
