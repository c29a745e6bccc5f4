import type { DocumentSettings } from '../document/local-data';
import { numberOr, type Stored, textOf } from '../shared/stored-values';
import { velocityText } from '../shared/units';
import type { LoadProfile } from './record-types';

/** What tells loads of one bullet apart, such as the steps of a ladder. What wasn't measured yet is empty. */
export function chargeAndVelocity(
  { powderChargeGrains, powder, muzzleVelocityFps }: Stored | LoadProfile,
  units: Pick<DocumentSettings, 'velocityUnit'>,
): [charge: string, velocity: string] {
  const [charge, fps] = [numberOr(powderChargeGrains, 0), numberOr(muzzleVelocityFps, 0)];
  return [charge ? `${charge}\u00a0gr ${textOf(powder)}`.trim() : '', fps ? velocityText(fps, units) : ''];
}

/** What a load is called where one is chosen by its name: with its charge, where its rifle has another one of this name. */
export function nameAmong(loads: readonly LoadProfile[], load: LoadProfile): string {
  const { id, rifleId, name, powderChargeGrains: charge } = load;
  const isNamesake = (other: LoadProfile) =>
    other.id !== id && other.rifleId === rifleId && other.name.trim() === name.trim();
  return charge && loads.some(isNamesake) ? `${name} (${charge}\u00a0gr)` : name;
}
