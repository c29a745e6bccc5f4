import { clickRadians, RADIANS_PER_MOA, wholeClicks } from '../ballistics/angles';
import type { BallisticSolution } from '../ballistics/firing-solution-types';
import type { DocumentSettings } from '../document/local-data';
import { angleText, inScopeUnit } from '../shared/units';
import { type Clicks, type Correction, holdsOf, signed } from './beside-clicks';

/**
 * The solution as angles, for who holds them in the reticle: "8.1 MIL up · 0.6 MIL left". Nobody holds finer than a tenth, and no
 * turret's clicks matter there. Empty where there is nothing to hold.
 */
export function reticleHold(
  solution: BallisticSolution,
  corrections: readonly Correction[],
  settings: Pick<DocumentSettings, 'angularUnit'>,
): string {
  const { inputs } = solution;
  const unit = inScopeUnit(settings, inputs);
  const tenth = { clickUnit: unit.angularUnit === 'mil' ? 'mil' : 'moa', clickValue: 0.1 } as const;
  const holdText = (hold: Clicks) => {
    const tenths = Math.abs(wholeClicks(signed(hold) * clickRadians(inputs), tenth));
    const moa = (tenths * clickRadians(tenth)) / RADIANS_PER_MOA;
    return tenths === 0 ? '0' : `${angleText(moa, unit)}\u00a0${hold.direction.toLowerCase()}`;
  };
  return (['elevation', 'wind'] as const)
    .map((turret) => [...new Set(holdsOf(turret, solution, corrections).map(holdText))].join(' or '))
    .filter((holds) => holds !== '0')
    .join(' · ');
}
