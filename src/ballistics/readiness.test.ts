/*
 * Checks which gaps the readiness check reports for a rifle and a load, and in what order. Whole
 * lists are compared, so a fact that is added, dropped or moved fails here.
 */
import { expect, test } from 'vitest';
import type { LoadProfile, RifleProfile } from '../records/record-types';
import { ballisticProfileReadiness, clicksNote } from './readiness';
import { exampleLoad, exampleRifle } from './testing/firing-solution-examples';

test('names what is missing, in its order', () => {
  // A blank name counts as missing, and so does this click of 1 'clicks'.
  const rifle = { id: 'rifle-1', name: ' ', clickUnit: 'clicks', clickValue: 1 } as unknown as RifleProfile;
  const load = { rifleId: 'rifle-2', muzzleVelocityFps: 'fast' } as unknown as LoadProfile;
  const rifleFacts = [
    'Rifle profile name',
    'Chambering / caliber',
    'Barrel length',
    'Twist rate',
    'Measured sight height',
    'Zero distance',
    'Turret click unit/value',
  ];
  expect(ballisticProfileReadiness(null, exampleLoad)).toEqual(['Select a rifle setup.']);
  // Without a load, nothing is said of whether the two belong together.
  expect(ballisticProfileReadiness(rifle, null)).toEqual([...rifleFacts, 'Load profile']);
  expect(ballisticProfileReadiness(rifle, load)).toEqual([
    ...rifleFacts,
    'Load compatible with active rifle',
    'Load name',
    'Load cartridge',
    'Projectile',
    'Projectile weight',
    'G7 ballistic coefficient',
    'Measured muzzle velocity',
  ]);
});

test('who has open sights is told why they have no solution', () => {
  // The click value alone decides: 0 leaves the turret click missing and brings the note, 0.1
  // gives an empty one.
  const noteFor = (clickValue: number) =>
    clicksNote(ballisticProfileReadiness({ ...exampleRifle, clickValue }, exampleLoad));
  expect([noteFor(0), noteFor(0.1)]).toEqual([expect.stringContaining('open sights'), '']);
});

test('a complete pair lacks nothing, with the published coefficient alone too', () => {
  expect(ballisticProfileReadiness(exampleRifle, exampleLoad)).toEqual([]);
  // A G7 coefficient of 0 is no gap while the example load has its other one.
  expect(ballisticProfileReadiness(exampleRifle, { ...exampleLoad, bcG7: 0 })).toEqual([]);
});
