import { chargeLine, roundCharges } from '../../model/plans/round-charge';
import { projectileName } from '../../model/plans/workspace';
import type {
  DevelopmentRevision,
  DevelopmentStep,
  DevelopmentTestPoint,
  RifleProjectileProfile,
} from '../../model/records/plan-types';
import { developmentQuantityLabel } from '../../model/values/quantity';

/** The large text of a cell: what is shot there, as the owner entered it. */
export function purposeLabel({ quantity, value, unit, label }: DevelopmentTestPoint): string {
  if (quantity) return developmentQuantityLabel(quantity);
  if (value === null) return label;
  return unit ? `${value} ${unit}` : String(value);
}

/** The small text beneath it: "Point 2 · POWDER 41.5 gr Kestrel N 150 · 5 SHOTS". A ladder's charge is the large one. */
export const cellLabel = (label: string, plannedShots: number, charge?: string): string =>
  [label, charge && `POWDER ${charge}`, `${plannedShots} SHOTS`].filter(Boolean).join(' · ');

/** What a cell says of the powder, where its large text doesn't. */
export function chargeOfCell(revision: DevelopmentRevision, step: DevelopmentStep, pointId: string) {
  const round = roundCharges(revision, step).find(({ point }) => point.id === pointId);
  return round && round.by !== 'value' ? { charge: chargeLine(round) } : {};
}

export const workspaceLabels = ({ rifle, projectile }: RifleProjectileProfile) => ({
  rifleLabel: rifle.name,
  projectileLabel: projectileName(projectile),
});
