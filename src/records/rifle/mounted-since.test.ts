/*
 * Checks how a change of barrel, scope or mount that was written down late gets its true day, and
 * that whatever was measured, shot or said around it follows. Rifles go through the saving step of
 * the records, which fills in what was on before; lastChanges then finds what can be dated, and
 * withMountedSince dates it. Sessions are asked about by their own days, while kept shots and
 * statements first go through asFired and asSaid, which bring them up to what the rifle now tells.
 */
import { expect, test } from 'vitest';
import { onSince, shotAround } from '../../calibration/shots/scope/first-shot';
import { createShooter } from '../../calibration/testing/outing';
import { createDefaultData } from '../../document/defaults';
import { normalizePersonalItemData } from '../../document/normalize';
import { withConfirmed } from '../called-right';
import { rifles } from '../document-parts';
import type { LoadProfile, RifleProfile } from '../record-types';
import { normalizeRifles } from '../repair/rifle';
import type { ChronographSession } from '../velocity/chronograph-session';
import { keptAsItIs } from '../velocity/kept-velocity';
import { isOfThisBarrel, type ShotTime, stillHasBarrel, withFormer } from './barrel';
import { isSameMounted, mountedOn } from './mounted';
import { lastChanges, type MountedChange, withMountedSince } from './mounted-since';
import { asFired, asSaid } from './mounted-then';
import { saidOfThisBarrel } from './said-since';

/**
 * No barrel is named here, so only the length tells one from another: 660 against 560 mm is far
 * beyond the 5 mm that still count as the same.
 */
const [long] = normalizeRifles([
  { id: 'r', caliber: 'Karoo 6', barrelLengthMm: 660, updatedAt: '2026-05-01T00:00:00.000Z' },
]) as [RifleProfile];
const edited = (before: RifleProfile, now: RifleProfile) => rifles.edited!([before], [now])[0]!;
/** The new barrel came on the 9th, and its owner wrote that down on the 20th. */
const shorter = edited(long, { ...long, barrelLengthMm: 560, updatedAt: '2026-05-20T12:00:00.000Z' });

const mil = { clickUnit: 'mil', clickValue: 0.1 } as const;
const attached = (role: string) => ({ componentId: role, role, attachedAt: '' });

/**
 * Dates the newest change only, which lastChanges puts first. What comes back is an edit, still to
 * be saved where a test needs the stored rifle.
 */
const saidSince = (rifle: RifleProfile, since: string) =>
  withMountedSince(rifle, lastChanges(rifle)[0]!, since);

const onDay = (day: string, savedAt = `${day}T18:00:00.000Z`): ShotTime => ({ savedAt, at: [day] });
const sessionOf = (day: string) =>
  ({
    id: day,
    loadId: 'l',
    fileName: day,
    createdAt: `${day}T18:00:00.000Z`,
    capturedAt: day,
    fieldTimes: { fields: { capturedAt: '' } },
  }) as unknown as ChronographSession;
/**
 * The snapshot has the long barrel whatever the day, as nobody had written of the new one yet: it
 * is up to asFired to put that in.
 */
const shotOn = (day: string) => ({ usedAt: `${day}T10:00:00.000Z`, snapshot: { rifle: long } });

const held = {
  ...createDefaultData(),
  loads: [{ id: 'l', rifleId: 'r' } as LoadProfile],
  chronographSessions: ['2026-05-08', '2026-05-10'].map(sessionOf),
};
/**
 * The ladder has its day. Of the other run only the span from 2 to 15 May is known, and the new
 * barrel came on within it.
 */
const runs = [
  { name: 'Ladder', times: [onDay('2026-05-12')] },
  {
    name: 'Planned before, without a day',
    times: [{ savedAt: '2026-05-15T18:00:00.000Z', at: [], since: '2026-05-02' }],
  },
];

test('whatever was shot first with a barrel tells since when it is on, for all else, and can be corrected', () => {
  const [change] = lastChanges(shorter) as [MountedChange];
  expect(change.parts).toEqual(['barrel']);
  // Sessions and runs come out in one row, and ofNow takes its indexes: 0 is 8 May, 1 is 10 May, 3
  // is the run without a day.
  const shot = shotAround(shorter, change, held, runs);
  expect(shot.map(({ name }) => name)).toEqual(['2026-05-08', '2026-05-10', 'Ladder', runs[1]!.name]);
  const ofNow = (first?: number) => {
    // Without an index, -1 finds nothing, and onSince hears that none of these was shot with the
    // new barrel.
    const now = edited(shorter, withMountedSince(shorter, change, onSince(shot[first ?? -1], shot, change)));
    const { remountedAt } = now;
    return ['2026-05-08', '2026-05-10', '2026-05-12'].map((day) => {
      const fired = asFired(shotOn(day), now).snapshot.rifle;
      const said = asSaid({ ...mountedOn(long), at: `${day}T11:00:00.000Z` }, now);
      // The same question asked in four ways: of a session, of a kept shot, of what was mounted
      // for that shot, and of something said an hour after it. If one of them went by another
      // time, velocities and shots of one day would count for different barrels.
      const answers = [
        isOfThisBarrel(now, sessionOf(day)),
        stillHasBarrel(fired, now),
        isSameMounted(mountedOn(fired), mountedOn(now)),
        isSameMounted(said, mountedOn(now)),
      ];
      expect(new Set(answers).size, `${day}, on since ${remountedAt}`).toBe(1);
      return answers[0];
    });
  };
  // With none of them, the change comes after all three days. With index 1, the 10th is the first
  // day of the new barrel, and the 8th stays with the former one.
  expect(ofNow()).toEqual([false, false, false]);
  expect(ofNow(0)).toEqual([true, true, true]);
  expect(ofNow(1)).toEqual([false, true, true]);
  // It may have been shot at any time since it was planned, but not before what had the former one.
  expect(ofNow(3)).toEqual([false, false, false]);
});

test('shots that were entered before a barrel like the old one count for either by the day that it came on', () => {
  const at = '2026-05-20T12:00:00.000Z';
  // Both barrels are 660 mm long, so saving can't tell the change by itself and the entry is made
  // by hand. isWorn keeps barrelThen from taking the new one for the old one come back.
  const worn = { ...long, formerBarrels: withFormer(long, at, { isWorn: true }), updatedAt: at };
  const now = edited(long, worn);
  const isOfNow = (rifle: RifleProfile) =>
    ['2024-04-20', '2025-06-01'].map((day) =>
      stillHasBarrel(asFired(shotOn(day), rifle).snapshot.rifle, rifle),
    );
  // Entered on 20 May 2026, the change comes after both days. Dated back to 15 March 2025 it lies
  // between them: 2024 stays with the worn barrel, 1 June 2025 goes to the next one.
  expect(isOfNow(now)).toEqual([false, false]);
  expect(isOfNow(edited(now, saidSince(now, '2025-03-15T00:00:00.000Z')))).toEqual([false, true]);
});

// The last column is the click that a shot of 10 May must come out with. The barrel is dated back
// before that day. A scope saved a minute earlier or later stays where it was, so MOA holds; one
// saved together with the barrel moves along and gives mil.
test.each<[what: string, changes: Partial<RifleProfile>[], clickUnit: 'moa' | 'mil']>([
  ['a scope before it', [mil, { barrelLengthMm: 500, twistInches: 7 }], 'moa'],
  ['a scope after it', [{ barrelLengthMm: 500 }, mil], 'moa'],
  ['its name', [{ barrelLengthMm: 500 }, { componentAttachments: [attached('barrel')] }], 'moa'],
  ['a scope at once', [{ ...mil, barrelLengthMm: 500 }], 'mil'],
])(
  'a barrel that was entered late counts for rounds by its owner’s word, where the same day tells of %s',
  (_, changes, clickUnit) => {
    let rifle: RifleProfile = { ...long, scope: 'Longview', clickUnit: 'moa', clickValue: 0.25 };
    const then = { usedAt: '2026-05-10T10:00:00.000Z', snapshot: { rifle } };
    for (const [i, change] of changes.entries()) {
      const at = `2026-06-01T12:0${i}:00.000Z`;
      const said = 'clickUnit' in change && { remountedAt: at };
      rifle = edited(rifle, { ...rifle, ...change, ...said, updatedAt: at });
    }
    const [march, april] = ['2026-03-10', '2026-04-10'].map(sessionOf) as [
      ChronographSession,
      ChronographSession,
    ];
    const load = { id: 'l', rifleId: 'r', muzzleVelocityFps: 2700 } as LoadProfile;
    const document = { ...createDefaultData(), rifles: [rifle], loads: [load] };
    // The velocity is called right first and the barrel dated after that, so the last check can
    // tell that dating leaves the answer standing.
    const after = saidOfThisBarrel(rifle, april)!(withConfirmed(keptAsItIs(load, rifle))(document));
    const now = edited(rifle, after.rifles[0]!);
    expect([march, april].map((session) => isOfThisBarrel(now, session))).toEqual([false, true]);
    // April surely belongs to this barrel by now, so there is nothing left to say of it.
    expect(saidOfThisBarrel(now, april)).toBeNull();
    // What else was entered that day came when it did, and what was said of velocities still holds.
    expect(asFired(then, now).snapshot.rifle).toMatchObject({ barrelLengthMm: 500, clickUnit });
    expect(after.confirmedChanges).toEqual(expect.arrayContaining(keptAsItIs(load, now)));
  },
);

test('a shot that was kept while another day stood there follows the corrected one', () => {
  const first = edited(shorter, saidSince(shorter, '2026-05-10T00:00:00.000Z'));
  // Kept while the record still had 20 May for the change, though the same rifle now says the
  // 10th.
  const kept = { usedAt: '2026-05-21T10:00:00.000Z', snapshot: { rifle: shorter } };
  expect(isSameMounted(mountedOn(asFired(kept, first).snapshot.rifle), mountedOn(first))).toBe(true);
  // An edit of something else must leave both dates alone.
  const cleaned = edited(first, { ...first, notes: 'Cleaned.', updatedAt: '2026-05-30T10:00:00.000Z' });
  expect(cleaned).toMatchObject({ remountedAt: first.remountedAt, formerBarrels: first.formerBarrels });
  const third = edited(first, { ...first, barrelLengthMm: 500, updatedAt: '2026-06-01T10:00:00.000Z' });
  // 2 May would put the third barrel before the second, which came on the 10th. Their order is
  // kept: the later change is set one millisecond after the earlier one.
  const untils = saidSince(third, '2026-05-02').formerBarrels!.map(({ until }) => until);
  expect(untils).toEqual(['2026-05-10T00:00:00.000Z', '2026-05-10T00:00:00.001Z']);
});

const mount = [attached('mount')];

// Each inner list is one question with the parts that it is about, the newest change first. Of two
// barrels in a row only the last is asked about, and a scope that came off with none in its place
// gives no question.
test.each<[what: string, changes: Partial<RifleProfile>[], asked: string[][]]>([
  ['a scope and a barrel at once', [{ ...mil, barrelLengthMm: 500 }], [['scope', 'barrel']]],
  ['a scope after a barrel', [{ barrelLengthMm: 500 }, mil], [['scope'], ['barrel']]],
  ['a second barrel', [{ barrelLengthMm: 500 }, { barrelLengthMm: 450 }], [['barrel']]],
  ['another mount', [{ componentAttachments: mount }, { componentAttachments: [] }], [['mount']]],
  ['a scope that is only off', [{ scope: '' }], []],
])('%s is asked about once', (_, changes, asked) => {
  const first: RifleProfile = { ...long, scope: 'Longview', clickUnit: 'moa', clickValue: 0.25 };
  let rifle = first;
  for (const [i, change] of changes.entries()) {
    const at = `2026-06-0${i + 1}T12:00:00.000Z`;
    // Another click alone may be a correction: its owner was asked.
    const said = 'clickUnit' in change && { remountedAt: at };
    rifle = edited(rifle, { ...rifle, ...change, ...said, updatedAt: at });
  }
  expect(lastChanges(rifle).map(({ parts }) => parts)).toEqual(asked);
});

test('a new scope and barrel come after all shots, also where the clock was a year ahead when those were fired', () => {
  // By its stamp, the shot of 1 May 2027 lies almost a year after the change of 9 May 2026 that
  // really followed it.
  const day = (year: number) => `${year}-05-0${year === 2027 ? 1 : 9}T12:00:00.000Z`;
  const shooter = createShooter({ now: () => day(2027), ledger: createDefaultData().calibration });
  shooter.startDay();
  shooter.enterResult(shooter.fire(300));
  const [shot] = shooter.ledger.shotEvents;
  const { rifle } = shot!.snapshot;
  // The shots have to be in the document on both sides, as the change is to be placed after them.
  const before = { ...createDefaultData(), rifles: [rifle], calibration: shooter.ledger };
  const next = { scope: 'Sable 3-18', barrelLengthMm: rifle.barrelLengthMm + 60, updatedAt: day(2026) };
  const after = { ...before, rifles: [{ ...rifle, ...next }] };
  const [now] = normalizePersonalItemData(after, { before }).rifles as [RifleProfile];

  // By the bare times, this shot would come after the change and be given the new scope and
  // barrel.
  const fired = asFired(shot!, now).snapshot.rifle;
  expect(fired).toMatchObject({ scope: rifle.scope, barrelLengthMm: rifle.barrelLengthMm });
  // What isn't among the shots has its true time.
  const [earlier, later] = ['2026-05-08', '2026-05-10'].map((saved) => isOfThisBarrel(now, sessionOf(saved)));
  // These go by when the change was entered, 9 May 2026, which lies between the two. By an `until`
  // that is moved past the shot of 2027, the 10th would fall to the former barrel.
  expect([earlier, later]).toEqual([false, true]);
});

test('another day for a barrel leaves when an older release on another phone has seen the scope change', () => {
  // Five days after the barrel was entered, so this time can't be taken for that of the barrel.
  const remountedAt = '2026-05-25T12:00:00.000Z';
  const [change] = lastChanges(shorter) as [MountedChange];
  // Only the `until` of the barrel goes back to 9 May. The change was found before remountedAt was
  // set, and that time belongs to the scope, so it has to stay.
  const dated = withMountedSince({ ...shorter, remountedAt }, change, '2026-05-09T00:00:00.000Z');
  expect(dated).toMatchObject({ remountedAt, formerBarrels: [{ until: '2026-05-09T00:00:00.000Z' }] });
});
