import type { LoadProfile, RifleProfile } from '../records/record-types';
import { numberOr, textOf } from '../shared/stored-values';

type Fact = [present: boolean, fact: string];

/** What a rifle and load still lack before a firing solution can be calculated, in the order to fill it in. */
export function ballisticProfileReadiness(
  rifle: RifleProfile | null | undefined,
  load: LoadProfile | null | undefined,
): string[] {
  if (!rifle) return ['Select a rifle setup.'];
  const facts = [
    ...rifleFacts(rifle),
    ...(load ? loadFacts(load, rifle) : [[false, 'Load profile'] as Fact]),
  ];
  return facts.filter(([present]) => !present).map(([, fact]) => fact);
}

function rifleFacts(rifle: RifleProfile): Fact[] {
  return [
    [isFilled(rifle.name), 'Rifle profile name'],
    [isFilled(rifle.caliber), 'Chambering / caliber'],
    [isPositive(rifle.barrelLengthMm), 'Barrel length'],
    [isPositive(rifle.twistInches), 'Twist rate'],
    [isPositive(rifle.sightHeightMm), 'Measured sight height'],
    [isPositive(rifle.zeroDistanceM), 'Zero distance'],
    [
      isPositive(rifle.clickValue) && (rifle.clickUnit === 'moa' || rifle.clickUnit === 'mil'),
      'Turret click unit/value',
    ],
  ];
}

function loadFacts(load: LoadProfile, rifle: RifleProfile): Fact[] {
  return [
    [load.rifleId === rifle.id, 'Load compatible with active rifle'],
    [isFilled(load.name), 'Load name'],
    [isFilled(load.cartridge), 'Load cartridge'],
    [isFilled(load.bullet), 'Projectile'],
    [isPositive(load.bcG7) || isPositive(load.publishedBcG7), 'G7 ballistic coefficient'],
    [isPositive(load.muzzleVelocityFps), 'Measured muzzle velocity'],
  ];
}

function isFilled(value: unknown): boolean {
  return textOf(value).trim() !== '';
}

function isPositive(value: unknown): boolean {
  return numberOr(value, 0) > 0;
}
