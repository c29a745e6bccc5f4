/*
 * Supplies one rifle and one load with fixed values, so that whatever calculates with them gets
 * the same inputs on each run. The load names its rifle by id, so the two ids must change
 * together.
 */
import type { LoadProfile, RifleProfile } from '../../records/record-types';

/** A complete rifle and load to test and time the calculation with. */
const at = '2026-01-01T08:00:00.000Z';

export const exampleRifle: RifleProfile = {
  id: 'rifle-1',
  name: 'Range rifle',
  make: '',
  model: '',
  caliber: '6.5 mm',
  barrelLengthMm: 660,
  twistInches: 8,
  twistDirection: 'right',
  sightHeightMm: 50,
  zeroDistanceM: 100,
  scope: '',
  manualClickUnit: 'moa',
  manualClickValue: 0.25,
  scopeAdjustmentSource: 'manual',
  clickUnit: 'moa',
  clickValue: 0.25,
  notes: '',
  componentAttachments: [],
  createdAt: at,
  updatedAt: at,
};

/**
 * bcG7 and publishedBcG7 differ, 0.3 against 0.29, so a calculation that took the other one would
 * work with different drag.
 */
export const exampleLoad: LoadProfile = {
  id: 'load-1',
  rifleId: 'rifle-1',
  name: 'Match load',
  cartridge: '6.5 mm',
  bullet: '140 gr match',
  bulletWeightGrains: 140,
  dragModel: 'G7',
  bcG7: 0.3,
  publishedBcG7: 0.29,
  muzzleVelocityFps: 2700,
  powder: '',
  powderChargeGrains: 41,
  primer: '',
  brass: '',
  notes: '',
  verified: true,
  componentAttachments: [],
  createdAt: at,
  updatedAt: at,
};
