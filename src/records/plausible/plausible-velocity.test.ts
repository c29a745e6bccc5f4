/*
 * Checks when a typed velocity is asked about beside a chronograph's mean of 2614 fps with 43.5
 * gr. Each case goes through one helper, which builds a document of one rifle, one stored load and
 * one session, and returns only the message for the typed load. The first table sets the limits
 * for more and less powder, the next test tells the measured load from another one, and the last
 * table changes one circumstance at a time until the session has nothing to say.
 */
import { expect, test } from 'vitest';
import type { LocalData } from '../../document/local-data';
import type { LoadProfile } from '../record-types';
import type { ChronographSession } from '../velocity/chronograph-session';
import { besideMeasuredDoubt } from './plausible-velocity';

const rounds = {
  ...{
    id: 'l1',
    rifleId: 'r1',
    cartridge: '6.5 Creedmoor',
    bullet: 'Fielding Match',
    bulletWeightGrains: 140,
  },
  ...{ powder: 'Harrier', powderChargeGrains: 43.5, primer: '', createdAt: '2026-01-01T00:00:00.000Z' },
} as LoadProfile;
/**
 * It was fired in May, before the barrel change in June that NEW_BARREL brings, so with that rifle
 * it belongs to the former barrel.
 */
const session = {
  ...{ id: 's1', loadId: 'l1', meanFps: 2614, calibrationEvents: [] },
  createdAt: '2026-05-01T10:00:00.000Z',
} as unknown as ChronographSession;

function asked(
  typed: Partial<LoadProfile>,
  measured: object = {},
  rifle: object = {},
  stored: Partial<LoadProfile> = {},
): string | undefined {
  const document = {
    rifles: [{ id: 'r1', ...rifle }],
    loads: [{ ...rounds, ...stored }],
    chronographSessions: [{ ...session, ...measured }],
  } as unknown as LocalData;
  // Later members win: the typed load is another one, called new, unless a case types the id l1
  // and so becomes the measured load itself.
  const load = { ...rounds, ...stored, id: 'new', ...typed };
  return besideMeasuredDoubt(load.muzzleVelocityFps, load, document)?.message;
}

// Velocity is expected to change with at least the square root of the charge, give or take 1.5 %.
// For 42 gr that is 2614 × √(42 / 43.5) ≈ 2568 fps, so anything above some 2607 is asked about;
// for 45 gr it is about 2659, so anything below some 2619 is. 42 gr with 2515 fps passes, as less
// powder may be slower by any amount.
test.each<[grains: number, fps: number, told: string | undefined]>([
  [42, 2650, 'and less powder is slower. Is 2650 fps right with 42 gr?'],
  [42, 2614, 'and less powder is slower. Is 2614 fps right with 42 gr?'],
  [45, 2560, 'and more powder is faster. Is 2560 fps right with 45 gr?'],
  [42, 2515, undefined],
  [45, 2700, undefined],
  // Another day is as good for so little.
  [43.2, 2625, undefined],
  [43.8, 2605, undefined],
  [0, 2700, undefined],
  [42, 0, undefined],
])('beside 2614 fps with 43.5 gr, %d gr with %d fps: %s', (powderChargeGrains, muzzleVelocityFps, told) => {
  expect(asked({ powderChargeGrains, muzzleVelocityFps })).toBe(
    told && `2614 fps was measured with 43.5 gr Harrier, ${told}`,
  );
});

const NEW_BARREL = {
  barrelLengthMm: 660,
  formerBarrels: [{ barrelLengthMm: 610, part: '', published: '', until: '2026-06-01T00:00:00.000Z' }],
};
/**
 * Asked about in the plain document, so it serves as the control for the last table.
 */
const FAST = { powderChargeGrains: 42, muzzleVelocityFps: 2650 };

test('as much powder is no faster in another load, nor in the load itself when that is typed', () => {
  const fast = { muzzleVelocityFps: 2700 };
  expect(asked(fast)).toBe('2614 fps was measured with 43.5 gr Harrier. Is 2700 fps right with 43.5 gr?');
  const own = '2614 fps was measured with these very rounds. Is 2700 fps right?';
  expect(asked({ ...fast, id: 'l1' })).toBe(own);
  // Without a charge on either side, 0 equals 0 and counts as the same charge, so no ratio of 0 to
  // 0 is formed.
  expect(asked({ ...fast, id: 'l1' }, {}, {}, { powderChargeGrains: 0 })).toBe(own);
  // Another bullet makes it another round despite the same id, so the message has to name what was
  // measured.
  expect(asked({ ...fast, id: 'l1', bullet: 'Sitka Hunter' })).toContain(
    'measured with 43.5 gr Harrier behind',
  );
  // What stands there already is told at the load’s card.
  expect(asked({ ...fast, id: 'l1' }, {}, {}, fast)).toBeUndefined();
});

// Most rows break a link between the session and the typed load. The last one leaves the link
// whole: 2655 fps with the same 42 gr bears out the typed 2650, and one such session silences the
// others.
test.each<[string, typed: Partial<LoadProfile>, measured?: object, rifle?: object]>([
  ['another powder', { powder: 'Kestrel' }],
  ['a lighter bullet', { bulletWeightGrains: 120 }],
  ['another cartridge', { cartridge: '.308 Winchester' }],
  ['another rifle', { rifleId: 'r2' }],
  ['a former barrel', {}, {}, NEW_BARREL],
  ['a whole ladder', {}, { firedGrains: [42, 43, 44] }],
  ['a session whose file tells another charge', {}, { facts: { writtenGrains: [46.5, 140] } }],
  [
    'such a session whose mean is in its load',
    {},
    { facts: { writtenGrains: [46.5] }, appliedVelocity: { appliedFps: 2614, appliedAt: '' } },
  ],
  ['a session in Trash', {}, { lifecycle: { state: 'trashed' } }],
  ['a session with that very charge', {}, { meanFps: 2655, firedGrains: [42] }],
])('%s says nothing of a velocity', (_, typed, measured, rifle) => {
  // Without this control, a row could pass merely because nothing is ever asked.
  expect(asked(FAST)).toBeDefined();
  expect(asked({ ...FAST, ...typed }, measured, rifle)).toBeUndefined();
});
