/*
 * Checks which edits take the verified mark from a load and which leave it. The edits go through
 * the edited hook of the loads, as changes without any word from the owner. The last test covers
 * the other way, where the owner is asked and confirms the changed load, and the mark then holds
 * for the new values.
 */
import { expect, test } from 'vitest';
import { loads } from '../document-parts';
import type { LoadProfile } from '../record-types';
import { normalizeLoads } from '../repair/load';
import { verifiedAnew, verifiedDoubt } from './verified';

const [shot] = normalizeLoads(
  [
    {
      id: 'l',
      rifleId: 'r',
      bullet: 'Fielding Match',
      powder: 'Harrier',
      powderChargeGrains: 41.4,
      muzzleVelocityFps: 2720,
      bcG7: 0.31,
      verified: true,
      createdAt: '2026-05-01T12:00:00.000Z',
      updatedAt: '2026-05-01T12:00:00.000Z',
    },
  ],
  [],
) as [LoadProfile];

/**
 * Shared by all tests here and never reset, so that every edit is later than the load's creation
 * and than any edit before it. Month 4 is May, as Date.UTC counts from 0.
 */
let day = 1;
const edited = (load: LoadProfile, change: Partial<LoadProfile>): LoadProfile => {
  day++;
  const now = { ...load, ...change, updatedAt: new Date(Date.UTC(2026, 4, day)).toISOString() };
  return (loads.edited!([load], [now]) as [LoadProfile])[0];
};

// Changes in a row add up: 41.4 to 41.1 to 40.8 gr ends 0.6 gr lower, and the mark is gone. It
// outlasts 2 fps more, a bullet weight that was missing before, and a powder whose two names are
// paired in partNames.
test.each<[isVerified: boolean, ...changes: Partial<LoadProfile>[]]>([
  [false, { powderChargeGrains: 40 }],
  [false, { powderChargeGrains: 41.1 }, { powderChargeGrains: 40.8 }],
  [false, { powder: 'Kestrel' }],
  [false, { bullet: 'Karoo 140' }],
  [false, { muzzleVelocityFps: 2650 }],
  [false, { bcG7: 0.28 }],
  [true, { notes: 'Shot at 800 m', primer: 'BR2', bulletWeightGrains: 140 }],
  [true, { muzzleVelocityFps: 2722 }],
  [true, { powder: 'Harrier 4', partNames: [['Harrier', 'Harrier 4']] }],
  [true, { powderChargeGrains: 40, recipeCorrectedAt: '2026-05-02T00:00:00.000Z' }, { notes: 'Corrected' }],
])('that a load was verified is still so: %s, after %j', (isVerified, ...changes) => {
  expect(changes.reduce(edited, shot).verified).toBe(isVerified);
});

test('whoever changes a load where it is called verified is asked, and their word is of the new one', () => {
  const slower = { ...shot, powderChargeGrains: 40, muzzleVelocityFps: 2650 };
  expect(verifiedDoubt(slower, shot)?.message).toBe(
    'The load was verified with 41.4 gr Harrier and 2720 fps. Is it verified as it stands here, too?',
  );
  // What verifiedAnew returns is applied as a change to the old load. The confirmed load then
  // raises no question over a mere note, but 39 gr, which nobody confirmed, loses the mark.
  const kept = edited(shot, verifiedAnew(slower, shot, '2026-05-03T00:00:00.000Z'));
  expect(kept.verified).toBe(true);
  expect(verifiedDoubt({ ...kept, notes: 'Shot' }, kept)).toBeUndefined();
  expect(edited(kept, { powderChargeGrains: 39 }).verified).toBe(false);
});
