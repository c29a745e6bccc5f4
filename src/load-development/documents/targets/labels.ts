import { projectileName } from '../../model/plans/workspace';
import type { DevelopmentTestPoint, RifleProjectileProfile } from '../../model/records/plan-types';
import { developmentQuantityLabel } from '../../model/values/quantity';

/** The large text of a cell: what is shot there, as the owner entered it. */
export function purposeLabel({ quantity, value, unit, label }: DevelopmentTestPoint): string {
  if (quantity) return developmentQuantityLabel(quantity);
  if (value === null) return label;
  return unit ? `${value} ${unit}` : String(value);
}

export const workspaceLabels = ({ rifle, projectile }: RifleProjectileProfile) => ({
  rifleLabel: rifle.name,
  projectileLabel: projectileName(projectile),
});
