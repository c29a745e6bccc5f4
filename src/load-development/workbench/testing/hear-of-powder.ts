import type { Bullet } from '../../../records/parts/bullet-names';
import type { Workbench } from '../workbench';

/** So much is the most of a powder behind the bullet that lies open, or another one, says a load that came from elsewhere. */
export function hearOfPowder(
  { place, hear }: Workbench,
  powder: string,
  mostGrains: number,
  behind?: Bullet,
): void {
  const { rifle, projectile } = place().profile!;
  const rounds = {
    rifleId: rifle.id,
    cartridge: rifle.calibre!,
    bullet: projectile.model,
    bulletWeightGrains: projectile.weightGrains,
    ...behind,
  };
  hear({
    elsewhere: [{ planId: 'friend', plan: 'Friend', loadId: 'theirs', ...rounds, powder, mostGrains }],
  });
}
