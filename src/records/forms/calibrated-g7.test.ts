/*
 * Checks when settleG7 asks about a calibrated coefficient, and that its message names the load it
 * was found with. Each row settles a new load beside a single calibrated one and reads the first
 * dialog, if there was any.
 */
import { expect, test, vi } from 'vitest';
import type { LoadProfile, RifleProfile } from '../record-types';
import { settleG7 } from './calibrated-g7';
import { emptyLoadForm } from './load-form';

const rifles = [
  { id: 'r1', name: 'Long Tom', caliber: '6.5 Creedmoor' },
  { id: 'r2', name: 'Spare', caliber: '6.5 Creedmoor' },
  { id: 'r3', name: 'Seven', caliber: '7mm-08 Remington' },
] as RifleProfile[];
const calibrated = { id: 'l1', name: 'Match', bullet: 'Fielding 140 Match lot 7', bulletWeightGrains: 140 };

test.each<[string, weight: string, calibratedIn: string, source: string | undefined]>([
  ['Fielding 140 Match lot 8', '140', 'r1', '“Match”'],
  ['140 Match', '140', 'r1', '“Match”'],
  ['Fielding 140 Match lot 7', '140', 'r2', '“Match”'],
  // Its maker has one of 140 gr in 7 mm, too.
  ['Fielding 140 Match', '140', 'r3', undefined],
  ['Fielding 147 Match', '147', 'r1', undefined],
  ['Fielding Hunter', '140', 'r1', undefined],
])('%s is offered what a Range Day has found for its bullet, in %s gr and rifle %s: %s', (...row) => {
  const [bullet, weight, rifleId, source] = row;
  const dialogs = { show: vi.fn() };
  const cartridge = rifles.find(({ id }) => id === rifleId)!.caliber;
  const loads = [{ ...calibrated, rifleId, cartridge, bcG7: 0.318 }] as LoadProfile[];
  // The form is for the first rifle in every row, while the calibrated load moves: with r3, a
  // 7mm-08 load stands against a 6.5 Creedmoor form. The entered 0.318 differs from the calibrated
  // 0.3002, so a matching bullet is enough for the question.
  const form = { ...emptyLoadForm(rifles[0]), name: 'Next', bullet, weight, bc: '0.318' };
  const calibrations = { calibratedBcG7: () => 0.3002 };
  settleG7({ form, recordId: 'l2' }, { loads, rifles, lastLoads: {} }, dialogs, calibrations, vi.fn());
  const asked = dialogs.show.mock.calls[0]?.[0].message;
  if (source) expect(asked).toContain(`found it for this bullet with ${source}; this load has 0.318.`);
  else expect(asked).toBeUndefined();
});
