import { workingBcG7 } from '../ballistics/firing-solution-inputs';
import type { Question } from '../core/asking';
import type { LocalData } from '../document/local-data';
import { doubtOf, sightHeightDoubt } from '../records/plausible';
import { clickDoubt, scopeUnitDoubt, turretDoubt } from '../records/plausible-click';
import { g7Doubt, valuesOfLoad, velocityDoubt } from '../records/plausible-load';
import { tumblingDoubt, twistFor } from '../records/plausible-spin';
import { scopeAdjustmentSource } from '../records/scope-click';
import { firingContext } from './firing-context';

/**
 * Asked before clicks are calculated with a rifle or load that can hardly be so. Its form asks, too, but files, other phones
 * and older releases bring what no form has asked about. Null once the shooter has called it right.
 */
export function profileQuestion(document: LocalData): Question | null {
  const { activeRifle, activeLoad } = firingContext(document);
  if (!activeRifle || !activeLoad) return null;
  const values = valuesOfLoad({ ...activeLoad });
  const { clickUnit, clickValue, scope } = activeRifle;
  const twist = twistFor(activeLoad, [activeRifle]);
  const isOwnClick = scopeAdjustmentSource(activeRifle) === 'manual';
  const doubts = [
    [activeLoad.name, g7Doubt(workingBcG7(activeLoad), values)],
    [activeLoad.name, velocityDoubt(activeLoad.muzzleVelocityFps, values)],
    [activeLoad.name, tumblingDoubt(activeLoad.bulletLengthInches ?? 0, values, twist)],
    [activeRifle.name, sightHeightDoubt(activeRifle.sightHeightMm, scope)],
    [activeRifle.name, doubtOf('zeroDistanceM', activeRifle.zeroDistanceM)],
    [activeRifle.name, (isOwnClick ? clickDoubt : turretDoubt)(clickValue, clickUnit)],
    [activeRifle.name, isOwnClick ? scopeUnitDoubt(scope, clickValue, clickUnit) : undefined],
  ] as const;
  const message = doubts.flatMap(([name, doubt]) => (doubt ? `${name}: ${doubt.message}` : [])).join('\n\n');
  if (!message || document.confirmedChanges.includes(message)) return null;
  return {
    title: 'Are rifle and load right?',
    message,
    confirm: 'CALCULATE WITH THEM',
    cancel: 'CHANGE THEM',
    isDestructive: true,
  };
}
