/*
 * Checks that a velocity stays tied to the barrel it was fired or typed with, through changes of
 * barrel, name, length and twist. Rifles are passed through rifles.edited, which compares the
 * former record with the new one and keeps the barrel history that the velocity functions read.
 * Several tests ask for the caution beside the solution and for the badge on the load's card,
 * since both have to tell the same story. The later tests answer the dialogs of settleBarrel by
 * pressing buttons by their labels, then save the result as a form would. Most dates lie in May
 * 2026, and their order decides which barrel was on.
 */
import { expect, test } from 'vitest';
import { createDefaultData } from '../../document/defaults';
import type { DocumentChange } from '../../document/document-store';
import type { LocalData } from '../../document/local-data';
import { normalizePersonalItemData } from '../../document/normalize';
import type { DialogRequest } from '../../platform/dialogs';
import { nowIso } from '../../shared/times';
import { loads, rifles } from '../document-parts';
import type { LoadProfile, RifleProfile } from '../record-types';
import { normalizeLoads } from '../repair/load';
import { normalizeRifles } from '../repair/rifle';
import { formerBarrelDoubt } from '../rounds/former-values';
import { memoryDocuments } from '../testing/memory-documents';
import type { ChronographSession } from '../velocity/chronograph-session';
import { keptAsItIs } from '../velocity/kept-velocity';
import { velocityGap } from '../velocity/measured-velocity';
import { openVelocity, saidOfItsBarrel } from '../velocity/open-velocity';
import { resolveLoadProfileProvenance } from '../velocity/provenance';
import type { DevelopedVelocity } from '../velocity/retold-velocities';
import { stillHasBarrel } from './barrel';
import { isSameMounted, mountedOn } from './mounted';
import { settleBarrel } from './settle-barrel';
import { withNewBarrel, withSameBarrel } from './worn-barrel';

/**
 * The common start: a barrel of 610 mm without a name, and no former ones. No twist is given, so
 * the normalizer fills in 8, on which the twist tests rely.
 */
const [rifle] = normalizeRifles([
  { id: 'r', caliber: 'Karoo 6', barrelLengthMm: 610, updatedAt: '2026-05-01T00:00:00.000Z' },
]) as [RifleProfile];

/**
 * Saves a rifle with a named barrel, put on at the time of the save. The length stays at 610
 * unless given, so by default only the name tells two barrels apart.
 */
const withBarrel = (before: RifleProfile, componentId: string, updatedAt: string, barrelLengthMm = 610) => {
  const componentAttachments = [{ role: 'barrel', componentId, attachedAt: updatedAt }];
  return rifles.edited!([before], [{ ...before, barrelLengthMm, componentAttachments, updatedAt }])[0]!;
};
/**
 * The two members of a document that the velocity functions are given here. An empty list of
 * confirmed changes means that the owner has kept nothing as it is.
 */
const told = (chronographSessions: ChronographSession[]) => ({ chronographSessions, confirmedChanges: [] });
const cautionOf = (
  load: Partial<LoadProfile>,
  now: RifleProfile,
  sessions: ChronographSession[],
  measured?: DevelopedVelocity,
) =>
  openVelocity(
    { rifleId: now.id, ...load } as LoadProfile,
    { ...createDefaultData(), ...told(sessions), rifles: [now] },
    { measured },
  )?.text ?? '';
/**
 * Takes any caution for a former barrel, also one that is merely a doubt, so it suits loads that
 * have no other reason for one.
 */
const isOfFormerBarrel = (load: LoadProfile, now: RifleProfile, sessions: ChronographSession[]) =>
  cautionOf(load, now, sessions) !== '';

/** On the day of its import, unless the file says another one. */
const measured = (createdAt: string, members: object = {}) =>
  [
    {
      id: 's',
      loadId: 'l',
      meanFps: 2700,
      createdAt,
      facts: { firedOn: createdAt.slice(0, 10) },
      ...members,
    },
  ] as unknown as ChronographSession[];

// One rifle in four states: the first barrel from 2 May, the second from 10 May, the first again
// from 20 May and, from 25 May, one of the same name that is only 510 mm long.
test('a velocity is that of the barrel that it was measured with', () => {
  const first = withBarrel(rifle, 'first', '2026-05-02T12:00:00.000Z');
  const second = withBarrel(first, 'second', '2026-05-10T12:00:00.000Z');
  const again = withBarrel(second, 'first', '2026-05-20T12:00:00.000Z');
  const shorter = withBarrel(again, 'first', '2026-05-25T12:00:00.000Z', 510);
  const OTHER = 'measured with another barrel';
  const UNKNOWN = 'measured on an unknown day, perhaps with another barrel';
  const gapOf = (sessions: ChronographSession[]) =>
    [first, second, again, shorter].map((each) =>
      velocityGap({ id: 'l', muzzleVelocityFps: 2700 }, told(sessions), each),
    );
  // Shot on 1 May, a day before the barrel got its name. Naming it doesn't make it another, so the
  // session counts for the first state and again for the third, once that barrel is back.
  expect(gapOf(measured('2026-05-01T12:00:00.000Z'))).toEqual([undefined, OTHER, undefined, OTHER]);
  // On 15 May the second barrel was on, so only the second state is without a gap. The first state
  // is left out, as its record is older than the session.
  expect(gapOf(measured('2026-05-15T12:00:00.000Z')).slice(1)).toEqual([undefined, OTHER, OTHER]);
  // Imported later than it was shot.
  const late = measured('2026-05-15T12:00:00.000Z', { facts: { firedOn: '2026-05-08' } });
  // The day of firing wins over that of the import. Shot on 8 May, the session belongs to the
  // first barrel although it came in while the second was on.
  expect(gapOf(late).slice(1)).toEqual([OTHER, undefined, OTHER]);
  const ofAnyDay = measured('2026-05-15T12:00:00.000Z', { facts: { firedOn: '' } });
  // Without a day the session can't be placed. That does no harm while the rifle has had one
  // barrel only; from the second on, it is open which one was measured.
  expect(gapOf(ofAnyDay).slice(0, 3)).toEqual([undefined, UNKNOWN, UNKNOWN]);
  // A session with a known day outweighs the one without: the result is the same as for the late
  // session alone.
  expect(gapOf([...ofAnyDay, ...late]).slice(1)).toEqual([OTHER, undefined, OTHER]);
  expect(gapOf([])).toEqual(Array(4).fill('never measured'));
});

test('whoever chooses another barrel of the same length hears that its velocities have to be measured', () => {
  const first = withBarrel(rifle, 'first', '2026-05-02T12:00:00.000Z');
  const second = withBarrel(first, 'second', '2026-05-10T12:00:00.000Z');
  const load = { rifleId: 'r', cartridge: 'Karoo 6', muzzleVelocityFps: 2700 } as LoadProfile;
  expect(formerBarrelDoubt(second, first, [load])?.message).toMatch(/another barrel .* measure again/);
  // The barrel had no name before and has the same length, so giving it one raises no doubt.
  expect(formerBarrelDoubt(first, rifle, [load])).toBeUndefined();
});

// The velocity dates from 3 May, when the whole barrel of 610 mm was on. It is shortened to 510 on
// 10 May, and one of 610 under the same name is back on 20 May.
test('a velocity is in doubt from the next barrel on, until it is measured again or the former one is back', () => {
  const [load] = normalizeLoads(
    [{ id: 'l', rifleId: 'r', muzzleVelocityFps: 2700, createdAt: '2026-05-03', updatedAt: '2026-05-03' }],
    [rifle],
  ) as [LoadProfile];
  const edited = (change: Partial<LoadProfile>) =>
    loads.edited!([load], [{ ...load, ...change, updatedAt: '2026-05-15T12:00:00.000Z' }])[0]!;
  const first = withBarrel(rifle, 'first', '2026-05-02T12:00:00.000Z');
  const shorter = withBarrel(first, 'first', '2026-05-10T12:00:00.000Z', 510);
  const whole = withBarrel(shorter, 'first', '2026-05-20T12:00:00.000Z');
  const inDoubt = (each: LoadProfile, sessions: ChronographSession[] = []) =>
    [first, shorter, whole].map((now) => isOfFormerBarrel(each, now, sessions));
  expect(inDoubt(load)).toEqual([false, true, false]);
  // Saved on 15 May, while the short barrel was on, but only the notes changed. The velocity keeps
  // its own day, so the outcome is that of the untouched load.
  expect(inDoubt(edited({ notes: 'Clean barrel.' }))).toEqual([false, true, false]);
  // A new number typed on 15 May belongs to the short barrel. The doubt moves along: none while
  // that one is on, but one as soon as the long barrel is back.
  expect(inDoubt(edited({ muzzleVelocityFps: 2610 }))).toEqual([false, false, true]);
  expect(inDoubt(load, measured('2026-05-15T12:00:00.000Z'))).toEqual([false, false, false]);
});

test('a worn barrel that was replaced by one just like it is a former one, until its owner takes that back', () => {
  const [load] = normalizeLoads(
    [{ id: 'l', rifleId: 'r', muzzleVelocityFps: 2700, createdAt: '2026-05-01', updatedAt: '2026-05-01' }],
    [rifle],
  ) as [LoadProfile];
  // Applies a change to a document that holds just this rifle, then saves the outcome against the
  // record before it, so that the history is written as in a real save.
  const edited = (before: RifleProfile, change: DocumentChange) =>
    rifles.edited!([before], change({ ...createDefaultData(), rifles: [before] }).rifles)[0]!;
  // Neither name nor length differs between these barrels. Only the owner's word, through
  // withNewBarrel, makes the second and the third another one.
  const second = edited(rifle, withNewBarrel('r'));
  const third = edited(second, withNewBarrel('r'));
  // Each call takes back one replacement, so two are needed to get from the third barrel to the
  // one that the load was measured with.
  const taken = edited(edited(third, withSameBarrel('r')), withSameBarrel('r'));
  expect([rifle, second, third, taken].map((now) => isOfFormerBarrel(load, now, []))).toEqual([
    ...[false, true, true, false],
  ]);
  // Compared with the third barrel, only the third state still has it. Equal measurements don't
  // make the earlier ones the same.
  expect([rifle, second, third].map((then) => stillHasBarrel(then, third))).toEqual([false, false, true]);
  // The time of the change is that of the save. Once both replacements are taken back, no time is
  // left, as if the barrel had never been off.
  expect([second.remountedAt, taken.remountedAt]).toEqual([second.updatedAt, undefined]);
});

// The session of 10 May and the velocity typed on 11 May both belong to the barrel named first,
// while the second has been on since 20 May.
test('a velocity that its owner has kept can still be said to be that of the barrel of now', () => {
  const second = withBarrel(withBarrel(rifle, 'first', '2026-05-02'), 'second', '2026-05-20T12:00:00.000Z');
  const load = { id: 'l', rifleId: 'r', muzzleVelocityFps: 2700, velocityAt: '2026-05-11' } as LoadProfile;
  const kept = {
    ...createDefaultData(),
    ...{ rifles: [second], loads: [load], confirmedChanges: keptAsItIs(load, second) },
    chronographSessions: measured('2026-05-10T12:00:00.000Z'),
  };
  const badge = (document: LocalData) =>
    resolveLoadProfileProvenance({ ...load, bcG7: 0.3, publishedBcG7: 0.3 }, document, document.rifles[0])
      .muzzleVelocity.badge;
  // Keeping a velocity settles that the owner wants it, not which barrel it is from, so the badge
  // still names the other barrel.
  expect(badge(kept)).toMatch(/^KEPT BY YOU · .* WITH ANOTHER BARREL/);
  const said = saidOfItsBarrel(load, kept, {})!(kept);
  expect(badge(said)).not.toContain('ANOTHER BARREL');
  // Once said, there is nothing left to say: null instead of a change means that the offer isn't
  // made a second time.
  expect(saidOfItsBarrel(load, said, {})).toBeNull();
});

test('once a barrel is back on, what was measured with it is offered', () => {
  const first = withBarrel(rifle, 'first', '2026-05-02T12:00:00.000Z');
  const second = withBarrel(first, 'second', '2026-05-10T12:00:00.000Z');
  const again = withBarrel(second, 'first', '2026-05-20T12:00:00.000Z');
  // One session for each barrel: 2700 fps on 5 May with the first, 2610 on 15 May with the second.
  // The load carries the 2610.
  const sessions = [
    ...measured('2026-05-05T12:00:00.000Z'),
    ...measured('2026-05-15T12:00:00.000Z', { id: 'next', meanFps: 2610 }),
  ];
  const load = { id: 'l', rifleId: 'r', muzzleVelocityFps: 2610, velocityAt: '2026-05-15T13:00:00.000Z' };
  const openWith = (now: RifleProfile, developed?: DevelopedVelocity, known = sessions) =>
    openVelocity(
      load as LoadProfile,
      { ...createDefaultData(), ...told(known), rifles: [now] },
      { measured: developed },
    );
  expect(openWith(second)).toBeNull();
  // With the first barrel back, the load's 2610 is a former barrel's, and the session of 5 May
  // fits again. The request carries the session's id along with the number, so that the velocity
  // stays linked to its shots.
  expect(openWith(again)).toMatchObject({
    text: 'This load’s 2610\u00a0fps was measured with a former barrel. Your session of 5 May measured 2700\u00a0fps with this one.',
    other: { request: { entries: { velocity: '2700', velocityOfShots: { sessionId: 's' } } } },
  });
  const developed = { fps: 2704, analysisId: 'a', testPointId: 'p', isOfThisBarrel: true };
  // Without the session of 5 May, only the second barrel's is left, which doesn't fit. The shots
  // of load development do, so their 2704 is offered, linked to the analysis and not to a session.
  expect(openWith(again, developed, sessions.slice(1))?.other.request).toMatchObject({
    entries: { velocity: '2704', velocityOfShots: { analysisId: 'a' } },
  });
});

// Each row gives the day as written, the day of typing, part of the caution and the full badge.
// "4/26" counts as before the barrel of 10 May, while "May 2026" covers days on both sides of it
// and stays uncertain. "in May" gives no day at all, so the day of typing decides: 5 May is in
// doubt, 20 May isn't.
test.each([
  [
    '2026-05-01',
    '2026-05-20',
    'measured with a former barrel',
    'MEASURED WITH ANOTHER BARREL · MANUAL CHRONOGRAPH',
  ],
  ['2026-05-15', '2026-05-20', '', 'MEASURED · MANUAL CHRONOGRAPH'],
  [
    '4/26',
    '2026-05-20',
    'measured with a former barrel',
    'MEASURED WITH ANOTHER BARREL · MANUAL CHRONOGRAPH',
  ],
  ['May 2026', '2026-05-25', 'isn’t certain on which day', 'MEASURED ON AN UNKNOWN DAY · MANUAL CHRONOGRAPH'],
  ['in May', '2026-05-05', 'changed since this load got its', 'USER ENTERED · FOR ANOTHER BARREL'],
  ['in May', '2026-05-20', '', 'USER ENTERED · EDITABLE'],
  ['', '2026-05-20', '', 'USER ENTERED · EDITABLE'],
  ['', '2026-05-05', 'changed since this load got its', 'USER ENTERED · FOR ANOTHER BARREL'],
])(
  'with a barrel of 10 May, a velocity written down on %j and typed on %s: the solution and the load’s card agree',
  (shotOn, velocityAt, caution, badge) => {
    const first = withBarrel(rifle, 'first', '2026-05-02T12:00:00.000Z');
    const second = withBarrel(first, 'second', '2026-05-10T12:00:00.000Z');
    const written = { source: 'manual', facts: { firedOn: shotOn } };
    // The session is created on 25 May in every row, after the change of barrel. A result that
    // names the former barrel therefore has to come from the written day or the day of typing. An
    // empty day stands for no session at all.
    const sessions = shotOn ? measured('2026-05-25T12:00:00.000Z', written) : [];
    const load = { id: 'l', muzzleVelocityFps: 2700, velocityAt, bcG7: 0.3, publishedBcG7: 0.3 };
    expect(cautionOf(load, second, sessions)).toContain(caution);
    // Needed beside the line above, because every text contains an empty one. Only this comparison
    // fails when a caution appears where none is expected.
    expect(cautionOf(load, second, sessions) !== '').toBe(caution !== '');
    expect(resolveLoadProfileProvenance(load, told(sessions), second).muzzleVelocity.badge).toBe(badge);
  },
);

// Crosses what load development knows of the barrel (this one, another one, or null for unknown)
// with how the velocity got into the load. Only a velocity that was taken over answers for the
// barrel of its shots; the same number typed by hand does not.
test.each([
  [true, 'taken over', 'MEASURED IN LOAD DEVELOPMENT', ''],
  [false, 'taken over', 'MEASURED IN LOAD DEVELOPMENT WITH ANOTHER BARREL', 'measured with a former barrel'],
  [
    null,
    'taken over',
    'MEASURED IN LOAD DEVELOPMENT, PERHAPS WITH ANOTHER BARREL',
    'it may be a former barrel’s',
  ],
  // Measured anew, by whatever means, and the same by chance.
  [true, 'typed', 'USER ENTERED · EDITABLE', ''],
  [false, 'typed', 'USER ENTERED · EDITABLE', ''],
])(
  'what load development measured with this barrel (%s), and was %s: the solution and the load’s card agree',
  (isOfThisBarrel, source, badge, caution) => {
    const first = withBarrel(rifle, 'first', '2026-05-02T12:00:00.000Z');
    const second = withBarrel(first, 'second', '2026-05-10T12:00:00.000Z');
    const velocityOfShots = { fps: 2700, analysisId: 'analysis', testPointId: 'point' };
    // Typed on 20 May, after the second barrel was put on, so the day of typing gives no reason
    // for a caution. The link in velocityOfShots is what separates the rows, as the 2700 is the
    // same in each.
    const typedSince = {
      id: 'l',
      muzzleVelocityFps: 2700,
      velocityAt: '2026-05-20',
      bcG7: 0.3,
      publishedBcG7: 0.3,
      velocityOfShots: source === 'typed' ? undefined : velocityOfShots,
    };
    const developed = { ...velocityOfShots, isOfThisBarrel };
    const { muzzleVelocity } = resolveLoadProfileProvenance(typedSince, told([]), second, developed);
    expect(muzzleVelocity.badge).toBe(badge);
    const said = cautionOf(typedSince, second, [], developed);
    expect(said).toContain(caution);
    expect(said !== '').toBe(caution !== '');
    // The gap goes by the barrel of the shots alone, also for a typed velocity. Both false and
    // null leave one, since an unknown barrel is no proof of a measurement with this one.
    expect(velocityGap(typedSince, told([]), second, developed) === undefined).toBe(isOfThisBarrel === true);
  },
);

test('a velocity that was taken over is no typed one, also once other shots were the last, until the barrel changes', () => {
  const taken = { fps: 2702.5, analysisId: 'confirmation', testPointId: 'point' };
  const load = {
    id: 'l',
    muzzleVelocityFps: 2702.5,
    velocityAt: '2026-05-05',
    velocityOfShots: taken,
    bcG7: 0.3,
    publishedBcG7: 0.3,
  };
  // The latest result comes from another analysis and says 2721.2, while the load took its 2702.5
  // from the confirmation.
  const last = { ...taken, fps: 2721.2, analysisId: 'charges', isOfThisBarrel: true };
  const first = withBarrel(rifle, 'first', '2026-05-02T12:00:00.000Z');
  const badgeWith = (rifleNow: RifleProfile, developed?: typeof last) =>
    resolveLoadProfileProvenance(load, told([]), rifleNow, developed).muzzleVelocity.badge;
  // With the other result or with none at all, the badge rests on the link that the load itself
  // holds, not on equal numbers.
  expect([badgeWith(first, last), badgeWith(first)]).toEqual(Array(2).fill('MEASURED IN LOAD DEVELOPMENT'));
  const second = withBarrel(first, 'second', '2026-05-10T12:00:00.000Z');
  // The latest shots claim the barrel of now, but they aren't those behind this load. Its velocity
  // is of 5 May, before the change of 10 May, and so it is another barrel's.
  expect(badgeWith(second, last)).toBe('MEASURED IN LOAD DEVELOPMENT WITH ANOTHER BARREL');
});

test('a barrel whose name is taken away is still on, and the next one that is named is another', () => {
  const edited = (before: RifleProfile, change: Partial<RifleProfile>) =>
    rifles.edited!([before], [{ ...before, ...change }])[0]!;
  const load = { id: 'l', rifleId: 'r', cartridge: 'Karoo 6', muzzleVelocityFps: 2700 } as LoadProfile;
  const since = { ...load, createdAt: '2026-05-03' };
  const unnamed = { componentAttachments: [] };
  // The outcome has to be the same whether or not the owner has already said that the rifle got a
  // new barrel.
  for (const isRebarrelled of [true, undefined]) {
    const first = withBarrel({ ...rifle, isRebarrelled }, 'first', '2026-05-02T12:00:00.000Z');
    const without = edited(first, { ...unnamed, updatedAt: '2026-05-10T12:00:00.000Z' });
    const cleaned = edited(without, { notes: 'Cleaned.', updatedAt: '2026-05-11T12:00:00.000Z' });
    const again = withBarrel(cleaned, 'first', '2026-05-12T12:00:00.000Z');
    const second = withBarrel(cleaned, 'second', '2026-05-12T12:00:00.000Z');
    // Neither losing a name nor getting the same one back raises a doubt. Another name after the
    // gap does, which shows that the lost name is still remembered across the note saved in
    // between.
    expect(formerBarrelDoubt({ ...first, ...unnamed }, first, [load])).toBeUndefined();
    expect(formerBarrelDoubt(again, cleaned, [load])).toBeUndefined();
    expect(formerBarrelDoubt(second, cleaned, [load])?.message).toMatch(/another barrel/);
    const inDoubt = [without, cleaned, again, second].map((now) => isOfFormerBarrel(since, now, []));
    expect(inDoubt).toEqual([false, false, false, true]);
    // None of these saves put a barrel on, so the time of the last change stays what it was for
    // the first one.
    expect([without, cleaned, again].map(({ remountedAt }) => remountedAt)).toEqual(
      Array(3).fill(first.remountedAt),
    );
    // Here the caliber changes along with the lost name. That does count as another barrel, put on
    // at the time of this save.
    const rechambered = edited(first, {
      ...unnamed,
      caliber: 'Karoo 7',
      updatedAt: '2026-05-10T12:00:00.000Z',
    });
    expect(rechambered.remountedAt).toBe('2026-05-10T12:00:00.000Z');
  }
});

test.each([
  [8, false],
  [10, true],
])('a barrel as long as the first one is that one with a twist of 8: %j', (twistInches, isOther) => {
  const load = { id: 'l', muzzleVelocityFps: 2700, createdAt: '2026-05-01' } as LoadProfile;
  const save = (before: RifleProfile, change: Partial<RifleProfile>) =>
    rifles.edited!([before], [{ ...before, ...change }])[0]!;
  // The twist stays at the 8 of the starting rifle. The long barrel that follows has the first
  // one's length again, so its twist alone decides: 8 makes it the same one, and 10 another.
  const shorter = save(rifle, { barrelLengthMm: 510, updatedAt: '2026-05-02T12:00:00.000Z' });
  const long = save(shorter, { barrelLengthMm: 610, twistInches, updatedAt: '2026-05-10T12:00:00.000Z' });
  expect(isOfFormerBarrel(load, long, [])).toBe(isOther);
});

test('whoever writes a note beside a rifle that had another barrel leaves its scope where it is', () => {
  const second = withBarrel(
    withBarrel(rifle, 'first', '2026-05-02T12:00:00.000Z'),
    'second',
    '2026-05-10T12:00:00.000Z',
  );
  // Read once before the edit, so that the rifle before and after has been through the same
  // normalizing and differs only in what is edited below.
  const before = normalizePersonalItemData({ rifles: [second] });
  const [now] = before.rifles as [RifleProfile];
  const noted = { ...now, notes: 'Cleaned.', updatedAt: '2026-05-11T12:00:00.000Z' };
  const after = normalizePersonalItemData({ ...before, rifles: [noted] }, { before });
  // The time of the change stays at 10 May. Had the note moved it to 11 May, the scope would seem
  // to have been taken off and put on again.
  expect(after.rifles).toMatchObject([{ notes: 'Cleaned.', remountedAt: '2026-05-10T12:00:00.000Z' }]);
});

test.each([
  ['IT WAS ALWAYS ON', false],
  ['IT IS A NEW ONE', true],
])(
  'of a barrel that gets its first name, only the owner knows whether it is another: %s',
  (answer, isOther) => {
    const load = {
      id: 'l',
      rifleId: 'r',
      cartridge: 'Karoo 6',
      muzzleVelocityFps: 2700,
      createdAt: '2026-05-01',
    } as LoadProfile;
    const { latest } = memoryDocuments({ rifles: [rifle], loads: [load] });
    const named = withBarrel(rifle, 'first', '2026-05-02T12:00:00.000Z');
    const asked: string[] = [];
    const settled: RifleProfile[] = [];
    // Plays both sides of the question: the dialog notes its title and presses the button with the
    // row's answer, and the change that comes back is collected as the record to save.
    const settle = (before: RifleProfile, now: RifleProfile) =>
      settleBarrel(
        {
          show({ title, buttons = [] }) {
            asked.push(title);
            buttons.find(({ label }) => label === answer)?.onPress?.();
          },
        },
        { ...latest(), rifles: [before] },
        now,
        (change) => settled.push(...change({ ...latest(), rifles: [now] }).rifles),
      );
    settle(rifle, named);
    const [first] = rifles.edited!([rifle], settled) as [RifleProfile];
    expect(isOfFormerBarrel(load, first, [])).toBe(isOther);
    // Only a new barrel gets a time of change. With it, the load of 1 May falls into doubt;
    // without it, the barrel has been on all along.
    expect(first.remountedAt !== undefined).toBe(isOther);
    settle(first, { ...first, notes: 'Cleaned.' });
    // The second call changes just a note. One title in the list shows that the answer was kept
    // and isn't asked for again.
    expect(asked).toEqual(['Is this a new barrel?']);
  },
);

test('a barrel that is named after it was changed may be the one that was put on then', () => {
  const load = { id: 'l', rifleId: 'r', cartridge: 'Karoo 6', muzzleVelocityFps: 2700 } as LoadProfile;
  const { latest } = memoryDocuments({ loads: [load] });
  // Shortened on 2 May without being named. The name follows on 12 May at the same 510 mm, so it
  // may belong to the barrel that has been on since the 2nd.
  const changed = rifles.edited!(
    [rifle],
    [{ ...rifle, barrelLengthMm: 510, updatedAt: '2026-05-02T12:00:00.000Z' }],
  )[0]!;
  const shown: DialogRequest[] = [];
  // Only collects the request. The button is pressed further down, after the wording of the
  // question has been checked.
  const dialogs = { show: (request: DialogRequest) => shown.push(request) };
  const named = withBarrel(changed, 'first', '2026-05-12T12:00:00.000Z', 510);
  const saved: LocalData[] = [];
  settleBarrel(dialogs, { ...latest(), rifles: [changed] }, named, (change) =>
    saved.push(change({ ...latest(), rifles: [named] })),
  );
  expect(shown[0]?.message).toContain('This rifle got another barrel on 2 May');
  shown[0]?.buttons?.find(({ label }) => label === 'IT IS THAT ONE')?.onPress?.();
  const since = { ...load, createdAt: '2026-05-05' };
  // The load is of 5 May, between the change and the naming. It is free of doubt only if the
  // barrel counts as on since 2 May and not since 12 May.
  expect(isOfFormerBarrel(since, rifles.edited!([changed], saved[0]!.rifles)[0]!, [])).toBe(false);
});

// Each row holds the answer, whether sessions of 15 May and 1 May are then in doubt, and the
// titles of further questions. If the former barrel is on, the session of 15 May is another's; if
// the second is still on, that of 1 May is.
test.each([
  ['THE FORMER ONE', [true, false], ['Was this barrel ever off?']],
  ['STILL THE SAME', [false, true], []],
])(
  'of a name that is taken away, only the owner knows whether its barrel is: %s',
  (answer, isOther, next) => {
    const second = withBarrel({ ...rifle, isRebarrelled: true }, 'second', '2026-05-10T12:00:00.000Z');
    const load = { id: 'l', rifleId: 'r', cartridge: 'Karoo 6', muzzleVelocityFps: 2700 } as LoadProfile;
    const { latest } = memoryDocuments({ rifles: [second], loads: [load] });
    const asked: string[] = [];
    const save = (before: RifleProfile, componentAttachments: RifleProfile['componentAttachments']) => {
      // Returned unchanged if settleBarrel never hands over a change, so the checks would then see
      // the rifle as it was.
      let saved = before;
      const document = { ...latest(), rifles: [before] };
      settleBarrel(
        {
          show({ title, buttons = [] }) {
            asked.push(title);
            // Presses IT WAS OFF too, which answers the further question of the first row.
            buttons.find(({ label }) => label === answer || label === 'IT WAS OFF')?.onPress?.();
          },
        },
        document,
        // A form knows nothing of former answers.
        { ...before, isRebarrelled: undefined, unnamedBarrel: undefined, componentAttachments },
        (settled) => {
          const after = settled(document).rifles.map((each) => ({
            ...each,
            componentAttachments,
            updatedAt: nowIso(),
          }));
          [saved] = rifles.edited!([before], after) as [RifleProfile];
        },
      );
      return saved;
    };
    const ofBoth = (now: RifleProfile) =>
      ['2026-05-15', '2026-05-01'].map((day) =>
        isOfFormerBarrel(load, now, measured(`${day}T12:00:00.000Z`)),
      );
    const unnamed = save(second, []);
    expect(ofBoth(unnamed)).toEqual(isOther);
    // With its name back, the second barrel is on in both rows: the session of 15 May fits it, and
    // that of 1 May doesn't.
    expect(ofBoth(save(unnamed, second.componentAttachments))).toEqual([false, true]);
    expect(asked).toEqual(['Which barrel is on now?', ...next]);
  },
);

test.each([
  ['ONLY THE RECORD WAS WRONG', false],
  ['IT WAS CHANGED', true],
])(
  'of a barrel that gets another length, only the owner knows whether it was changed: %s',
  (answer, isOther) => {
    const long = { ...rifle, barrelLengthMm: 660 };
    const load = { id: 'l', rifleId: 'r', cartridge: 'Karoo 6', muzzleVelocityFps: 2700 } as LoadProfile;
    const { latest } = memoryDocuments({ rifles: [long], loads: [load] });
    const asked: string[] = [];
    // The answer is given for each save and not for the whole row, since a barrel may be changed
    // once and have its record corrected later.
    const save = (before: RifleProfile, change: Partial<RifleProfile>, pressed: string) => {
      let saved = before;
      const document = { ...latest(), rifles: [before] };
      settleBarrel(
        {
          show({ title, buttons = [] }) {
            asked.push(title);
            buttons.find(({ label }) => [pressed, 'IT IS ANOTHER ONE'].includes(label))?.onPress?.();
          },
        },
        document,
        // A form knows nothing of former answers.
        { ...before, correctedLength: undefined, ...change },
        (settled) => {
          const after = settled(document).rifles.map((each) => ({ ...each, ...change }));
          [saved] = rifles.edited!([before], after) as [RifleProfile];
        },
      );
      return saved;
    };
    const shorter = save(long, { barrelLengthMm: 610, updatedAt: '2026-05-10T12:00:00.000Z' }, answer);
    const cleaned = save(shorter, { notes: 'Cleaned.', updatedAt: '2026-05-11T12:00:00.000Z' }, answer);
    // Two saves but one question: the note leaves the length alone, and the answer about 610 mm
    // still holds.
    expect(asked).toHaveLength(1);
    // The load is of 3 May, before the save of 10 May. It falls into doubt only if the barrel
    // itself was changed, not if 660 was a mistake in the record.
    expect(isOfFormerBarrel({ ...load, createdAt: '2026-05-03' }, cleaned, [])).toBe(isOther);
    expect(stillHasBarrel(long, cleaned)).toBe(!isOther);
    expect(isSameMounted(mountedOn(long), mountedOn(cleaned))).toBe(!isOther);
    // A new one whose record is corrected may turn out to be as long as the former one was.
    const corrected = save(
      cleaned,
      { barrelLengthMm: 660, updatedAt: '2026-05-12T12:00:00.000Z' },
      'ONLY THE RECORD WAS WRONG',
    );
    // The record says 660 again in both rows, but an equal length doesn't bring a replaced barrel
    // back. What was answered at the first change still decides.
    expect(isOfFormerBarrel({ ...load, createdAt: '2026-05-03' }, corrected, [])).toBe(isOther);
    expect(stillHasBarrel(long, corrected)).toBe(!isOther);
    // A new one may be as long as the record once said of this one.
    const next = save(
      cleaned,
      { barrelLengthMm: 660, updatedAt: '2026-05-20T12:00:00.000Z' },
      'IT WAS CHANGED',
    );
    // As long as the former one, it might be that.
    expect(asked).toHaveLength(isOther ? 4 : 3);
    expect(stillHasBarrel(cleaned, next)).toBe(false);
    expect(stillHasBarrel(long, next)).toBe(isOther);
  },
);

test.each([
  ['ONLY THE RECORD WAS WRONG', false],
  ['IT WAS CHANGED', true],
])(
  'of a barrel that only its twist tells from the former one, its owner says which it is: %s',
  (answer, isOther) => {
    // Starts at a twist of 10, so that the save with 8 changes nothing but the twist. Length and
    // name give no hint of another barrel.
    const slow = { ...rifle, twistInches: 10 };
    const load = {
      ...{ id: 'l', rifleId: 'r', cartridge: 'Karoo 6', muzzleVelocityFps: 2700 },
      createdAt: '2026-05-01',
    } as LoadProfile;
    const asked: (string | undefined)[] = [];
    const save = (before: RifleProfile, change: Partial<RifleProfile>) => {
      let saved = before;
      const document = { ...memoryDocuments({ loads: [load] }).latest(), rifles: [before] };
      settleBarrel(
        {
          show({ message, buttons = [] }) {
            asked.push(message);
            buttons.find(({ label }) => label === answer)?.onPress?.();
          },
        },
        document,
        { ...before, ...change },
        (settled) => {
          const after = settled(document).rifles.map((each) => ({ ...each, ...change, updatedAt: nowIso() }));
          [saved] = rifles.edited!([before], after) as [RifleProfile];
        },
      );
      return saved;
    };
    const fast = save(slow, { twistInches: 8 });
    const cleaned = save(fast, { notes: 'Cleaned.' });
    // The question names both twists and counts the loads concerned. A single entry also shows
    // that the later note didn't bring it up again.
    expect(asked).toEqual([
      expect.stringMatching(/^You changed its twist from 1:10 to 1:8, and 1 load .* measure again/),
    ]);
    expect(isOfFormerBarrel(load, cleaned, [])).toBe(isOther);
    expect(stillHasBarrel(slow, cleaned)).toBe(!isOther);
    expect(isSameMounted(mountedOn(slow), mountedOn(cleaned))).toBe(!isOther);
    // Takes the rifle through JSON and the normalizer, as when it is stored and read again. The
    // owner's answer has to survive that, or the doubt would change with the next start.
    const [reread] = normalizeRifles([JSON.parse(JSON.stringify(cleaned))]);
    expect(isOfFormerBarrel(load, reread!, [])).toBe(isOther);
  },
);
