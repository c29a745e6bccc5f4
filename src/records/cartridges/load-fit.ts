import type { LocalData } from '../../document/local-data';
import type { Doubt } from '../../ui/form/fields';
import type { LoadProfile, RifleProfile } from '../record-types';
import { assessChamberingCompatibility, type ChamberingCompatibility } from './chambering';
import { saidToBeOne } from './same-cartridge';

/**
 * Whether the load may be fired in the rifle: it must be this rifle's own and of the same chambering, by its name or by what the
 * rifle's owner has said of the two names.
 */
export function assessLoadRifleCompatibility(
  rifle: Pick<RifleProfile, 'id' | 'caliber' | 'cartridgeAnswers'>,
  load: Pick<LoadProfile, 'rifleId' | 'cartridge'>,
): ChamberingCompatibility {
  const named = assessChamberingCompatibility(rifle.caliber, load.cartridge);
  const isSaid = named.status === 'incompatible' && saidToBeOne(rifle, load.cartridge, rifle.caliber);
  const byName: ChamberingCompatibility = isSaid
    ? { ...named, status: 'compatible', compatible: true, warnings: [] }
    : named;
  if (!load.rifleId || load.rifleId === rifle.id) return byName;
  return {
    ...byName,
    status: 'incompatible',
    compatible: false,
    warnings: ['This load belongs to a different rifle profile.', ...byName.warnings],
  };
}

type Made = Pick<LoadProfile, 'rifleId' | 'cartridge'>;

/** Says that the load's rifle has another cartridge; empty where it doesn't, or nobody can tell. */
export function misfitText(load: Made, { rifles }: Pick<LocalData, 'rifles'>): string {
  const rifle = rifles.find(({ id }) => id === load.rifleId);
  return rifle && assessLoadRifleCompatibility(rifle, load).status === 'incompatible'
    ? `${rifle.name} has ${rifle.caliber}, and can’t use a load for ${load.cartridge}.`
    : '';
}

/** A cartridge that the load's rifle doesn't have may be a slip, and takes the load out of use. */
export function cartridgeDoubt(load: Made, document: Pick<LocalData, 'rifles'>): Doubt | undefined {
  const misfit = misfitText(load, document);
  const { caliber = '' } = document.rifles.find(({ id }) => id === load.rifleId) ?? {};
  return misfit ? { message: `${misfit} Did you mean ${caliber}?`, instead: caliber } : undefined;
}
