import { labelText, variedAt } from '../../model/plans/point-words';
import { type ChargeWarnings, loadedLine, roundCharges } from '../../model/plans/round-charge';
import { bulletName } from '../../model/plans/workspace';
import type {
  DevelopmentRevision,
  DevelopmentStep,
  DevelopmentTestPoint,
  RifleProjectileProfile,
} from '../../model/records/plan-types';

/** What a cell says of its rounds. */
export interface CellTexts {
  /** What is shot there, as the owner entered it. */
  readonly purposeLabel: string;
  /** Whether the owner could have written anything there. */
  readonly isOwnWords?: boolean;
  /** "41.5 gr Kestrel N 150". */
  readonly charge?: string;
  /** "ABOVE THE PUBLISHED 40.9 gr": who reads the paper doesn't see the app's warnings. */
  readonly warning?: string;
}

export function cellTexts(
  revision: DevelopmentRevision,
  step: DevelopmentStep,
  warnings?: ChargeWarnings,
): (point: DevelopmentTestPoint) => CellTexts {
  const charges = new Map(roundCharges(revision, step).map((round) => [round.point.id, loadedLine(round)]));
  return (point) => {
    const { text, isOwnWords } = variedAt(point);
    const charge = charges.get(point.id);
    const warning = warnings?.[point.id];
    return {
      purposeLabel: text,
      ...(isOwnWords && { isOwnWords }),
      ...(charge && { charge }),
      ...(warning && { warning }),
    };
  };
}

/**
 * The small text beneath it: "Point 2 · POWDER 41.5 gr Kestrel N 150 · 5 SHOTS". Where a warning stands above, it says what else is shot
 * there: "Point 2 · 20 thou · 5 SHOTS".
 */
export function cellLabel(
  label: string,
  plannedShots: number,
  { purposeLabel, charge, isOwnWords, warning }: CellTexts,
): string {
  const beside = warning
    ? labelText(purposeLabel, { text: purposeLabel, isOwnWords })
    : charge && !isOwnWords && `POWDER ${charge}`;
  const name = labelText(label, { text: purposeLabel, isOwnWords });
  return [...new Set([name, beside, `${plannedShots} SHOTS`])].filter(Boolean).join(' · ');
}

export const workspaceLabels = ({ rifle, projectile }: RifleProjectileProfile) => ({
  rifleLabel: rifle.name,
  projectileLabel: bulletName(projectile),
});
