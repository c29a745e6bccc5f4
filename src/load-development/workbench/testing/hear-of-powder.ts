import type { Workbench } from '../workbench';

/** So much is the most of a powder behind the bullet that lies open, says a load that came from elsewhere. */
export function hearOfPowder({ place, hear }: Workbench, powder: string, mostGrains: number): void {
  const { rifle, projectile } = place().profile!;
  const rounds = {
    rifleId: rifle.id,
    cartridge: rifle.calibre!,
    bullet: projectile.model,
    bulletWeightGrains: projectile.weightGrains,
  };
  hear({
    elsewhere: [{ planId: 'friend', plan: 'Friend', loadId: 'theirs', ...rounds, powder, mostGrains }],
  });
}
