import type { Bullet } from '../../../records/bullet-names';
import { bulletOf } from '../../model/plans/workspace';
import type { Workbench } from '../workbench';

/** So much is the most of a powder behind a bullet, or the one that lies open, says a load that came from elsewhere. */
export function hearOfPowder(
  { place, hear }: Workbench,
  powder: string,
  mostGrains: number,
  bullet?: Bullet,
): void {
  const { rifle, projectile } = place().profile!;
  const rounds = {
    rifleId: rifle.id,
    cartridge: rifle.calibre!,
    ...(bullet ?? bulletOf(projectile)),
  };
  hear({
    elsewhere: [{ planId: 'friend', plan: 'Friend', loadId: 'theirs', ...rounds, powder, mostGrains }],
  });
}
