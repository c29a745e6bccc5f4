/*
 * Follows one load through edits and checks what is still said of rounds from before them: the
 * badge, gap and doubt of its velocity, the recipe that a saved session had, and the text of a
 * round that differs. The cases start from one load of 41.4 gr, saved at noon on 1 May 2026. Edits
 * that are to be remembered go through loads.edited, which gets the load before and after; later
 * questions are put to the load that it returns. Dates decide much: when a load was created and
 * edited, and when rounds were fired and saved.
 */
import { expect, test } from 'vitest';
import { loads } from '../document-parts';
import type { LoadProfile } from '../record-types';
import { normalizeLoads } from '../repair/load';
import type { ChronographSession } from '../velocity/chronograph-session';
import { velocityGap } from '../velocity/measured-velocity';
import { resolveLoadProfileProvenance } from '../velocity/provenance';
import { loadSaidThen, otherRecipeOf, otherRoundText } from './former-recipes';
import { formerVelocityDoubt } from './former-values';

const [measured] = normalizeLoads(
  [
    {
      id: 'l',
      rifleId: 'r',
      bullet: 'Fielding Match',
      bulletWeightGrains: 140,
      powder: 'Harrier Lot 1',
      primer: 'BR2',
      powderChargeGrains: 41.4,
      muzzleVelocityFps: 2720,
      createdAt: '2026-05-01T12:00:00.000Z',
      updatedAt: '2026-05-01T12:00:00.000Z',
    },
  ],
  [],
) as [LoadProfile];

/**
 * Fired the day before the load was entered, but saved an hour after its last edit at 12:00. A
 * test that needs an edit after the session therefore sets 14:00.
 */
const sessions = [
  {
    id: 's',
    loadId: 'l',
    source: 'csv',
    fileName: 'july.csv',
    facts: { firedOn: '2026-04-30' },
    meanFps: 2720,
    createdAt: '2026-05-01T13:00:00.000Z',
    appliedVelocity: { appliedFps: 2720, appliedAt: '' },
  },
] as unknown as ChronographSession[];

const told = { chronographSessions: sessions, confirmedChanges: [] };

/** What is asked when a load is changed, and told of its velocity from then on. */
function changing(before: LoadProfile) {
  // Both variables live on between calls, so each change builds on the one before and falls a day
  // later. The date has room for one digit, which allows eight changes, from the 2nd to the 9th.
  let load = before;
  let day = 1;
  return (change: Partial<LoadProfile>) => {
    // Asked before the load is replaced, since it compares the changed load with the stored one.
    // Badge and gap are read afterwards, from the edited load.
    const doubt = formerVelocityDoubt(2720, { ...load, ...change }, load)?.message;
    day++;
    const updatedAt = `2026-05-0${day}T12:00:00.000Z`;
    [load] = loads.edited!([load], [{ ...load, ...change, updatedAt }]) as [LoadProfile];
    const { badge } = resolveLoadProfileProvenance(load, told, undefined).muzzleVelocity;
    return { doubt, badge, gap: velocityGap(load, told, undefined) };
  };
}

const own = { doubt: undefined, badge: 'MEASURED / APPLIED · CSV IMPORT · july.csv', gap: undefined };
/**
 * The doubt goes on to name the new round, which differs from case to case, so only its beginning
 * is compared.
 */
const measuredWith = (round: string) => ({
  doubt: expect.stringContaining(`2720 fps was the velocity with ${round}. Is it right with `),
  badge: `MEASURED WITH ${round} · CSV IMPORT · july.csv`,
  gap: `measured with ${round}`,
});

test('a velocity belongs to the charge that it was measured with, however small the steps away from it', () => {
  const said = changing(measured);
  const other = measuredWith('41.4 gr Harrier Lot 1');
  expect(said({ powderChargeGrains: 41.7 })).toEqual(own);
  // Only 0.3 gr from the step before, but 0.6 from the 41.4 that was measured: the distance counts
  // from there, or many small steps would carry the velocity along.
  expect(said({ powderChargeGrains: 42 })).toEqual(other);
  // Whoever has kept it isn't asked again.
  expect(said({ notes: 'Flat' })).toEqual({ ...other, doubt: undefined });
  expect(said({ powder: 'Kestrel' })).toEqual(other);
  // Back within 0.1 gr, with the same lot written another way, the velocity is the load's own
  // again.
  expect(said({ powder: 'Harrier, lot 1', powderChargeGrains: 41.5 })).toEqual(own);
});

test.each<[Partial<LoadProfile>, string]>([
  [{ powder: 'Harrier Lot 7' }, '41.4 gr Harrier Lot 1'],
  [{ powder: 'Harrier' }, '41.4 gr Harrier Lot 1'],
  [{ bullet: 'Fielding Match lot 22' }, '41.4 gr Harrier Lot 1 behind 140 gr Fielding Match'],
  [{ primer: 'BR4' }, '41.4 gr Harrier Lot 1 and primer BR2'],
])('a velocity belongs to the cans and boxes that it was measured with: %j', (change, round) => {
  expect(changing(measured)(change)).toEqual(measuredWith(round));
});

test('of rounds from before recipes were kept, only their day is told once the load was edited', () => {
  const edited = { ...measured, updatedAt: '2026-05-01T14:00:00.000Z' };
  // This hides the outer constant of that name only within this test; the helper still reads its
  // sessions from the outer one.
  const told = {
    ...{ doubt: undefined, gap: 'measured with rounds fired 2026-04-30, before the load was last edited' },
    badge: 'MEASURED / APPLIED · CSV IMPORT · july.csv · fired 2026-04-30, load edited since',
  };
  const said = changing(edited);
  expect(said({ notes: 'Flat' })).toEqual(told);
  // The doubt is left out here on purpose of the comparison: only badge and gap must stay as they
  // were after the note was changed.
  expect(said({ powderChargeGrains: 42 })).toMatchObject({ badge: told.badge, gap: told.gap });
});

// The load has 41.4 gr from the 1st and 42 from noon on the 3rd. Rounds of the 2nd had 41.4; those
// of the 4th had 42 as the load has now, so there is no other recipe to tell. 01-05-2026 may be 1
// May or 5 January, and only 1 May falls in the load's time; 01-06-2026 fits neither way, as 1
// June is after the save and 6 January before the load.
test.each([
  ['2026-05-02', 41.4],
  // Its load wasn't entered yet, and was changed before they were saved.
  ['2019-06-12', undefined],
  ['2026-05-04', undefined],
  // In files, such a day can mean two.
  ['01-05-2026', 41.4],
  ['01-06-2026', undefined],
  ['', undefined],
])(
  'rounds that were saved on the 5th belong to what their load had when they were fired: %j',
  (firedOn, grains) => {
    const edited = { ...measured, powderChargeGrains: 42, updatedAt: '2026-05-03T12:00:00.000Z' };
    const [load] = loads.edited!([measured], [edited]) as [LoadProfile];
    const saved = { createdAt: '2026-05-05T12:00:00.000Z', facts: { firedOn } };
    expect(otherRecipeOf(load, saved)?.powderChargeGrains).toBe(grains);
  },
);

test('what a copy of somebody else’s load had before it came says nothing of earlier rounds', () => {
  const copy = { ...measured, name: 'Match (imported)', createdAt: '2026-05-02T12:00:00.000Z' };
  const edited = { ...copy, powderChargeGrains: 42, updatedAt: '2026-05-03T12:00:00.000Z' };
  const [load] = loads.edited!([copy], [edited]) as [LoadProfile];
  const saved = { createdAt: '2026-05-05T12:00:00.000Z', facts: { firedOn: '2026-05-01' } };
  expect(otherRecipeOf(load, saved)).toBeNull();
});

test.each([
  ['before these rounds were given to it', 3, null],
  ['after that', 6, 41.4],
])('what a load was before its first save, nobody knows once it was corrected %s', (_, day, grains) => {
  const first = { ...measured, createdAt: '2026-05-02T12:00:00.000Z' };
  const edited = { ...first, powderChargeGrains: 42, updatedAt: `2026-05-0${day}T12:00:00.000Z` };
  const [load] = loads.edited!([first], [edited]) as [LoadProfile];
  const saved = { createdAt: '2026-05-05T12:00:00.000Z', facts: { firedOn: '2026-05-01' } };
  // Asked once without and once with what the load said at the save on the 5th. That is the edited
  // load where the edit was on the 3rd, and the first one where it came on the 6th.
  for (const session of [saved, { ...saved, loadSaid: loadSaidThen(day < 5 ? load : first) }]) {
    expect(otherRecipeOf(load, session)?.powderChargeGrains ?? null).toBe(grains);
  }
});

// At the save on the 5th the load has 41.4 gr again, just as at first. Still nothing is told,
// because the 42 in between leaves open what it was before it was entered on the 2nd.
test('what a load was before its first save, nobody knows either where a correction was taken back', () => {
  let load = { ...measured, createdAt: '2026-05-02T12:00:00.000Z' };
  for (const [day, powderChargeGrains] of [
    [3, 42],
    [4, 41.4],
    [6, 43],
  ] as const) {
    const updatedAt = `2026-05-0${day}T12:00:00.000Z`;
    [load] = loads.edited!([load], [{ ...load, powderChargeGrains, updatedAt }]) as [LoadProfile];
  }
  const saved = { createdAt: '2026-05-05T12:00:00.000Z', facts: { firedOn: '2026-05-01' } };
  expect(otherRecipeOf(load, saved)).toBeNull();
});

test.each<[how: string, change: Partial<LoadProfile>, firedOn: string, grains?: number]>([
  ['the load was changed', {}, '2026-05-05', 42],
  ['they were fired before their phone had changed it', {}, '2026-05-02', 41.4],
  ['only its record was wrong', { recipeCorrectedAt: '2026-05-06T12:00:00.000Z' }, '2026-05-05'],
])('a session goes by what its own phone knew of the load: %s', (_, change, firedOn, grains) => {
  // Returns a new load and keeps none, so that two phones can both branch off from the same
  // measured load.
  const edit = (load: LoadProfile, day: number, edited: Partial<LoadProfile>) =>
    loads.edited!([load], [{ ...load, ...edited, updatedAt: `2026-05-0${day}T12:00:00.000Z` }])[0]!;
  const own = edit(measured, 3, { powderChargeGrains: 42 });
  const session = {
    createdAt: '2026-05-05T12:00:00.000Z',
    facts: { firedOn },
    loadSaid: loadSaidThen(own),
  };
  // Another phone had changed it a day earlier, and nobody here had heard of that.
  const others = edit(measured, 2, { powderChargeGrains: 42 });
  // The surviving history says 42 gr from the 2nd, while the session's own phone had 41.4 until
  // the 3rd. Rounds fired on the 2nd must give 41.4, which only the session's own record can tell.
  const now = edit(others, 6, { powderChargeGrains: 43, ...change });
  expect(otherRecipeOf(now, session)?.powderChargeGrains).toBe(grains);
});

test('what a shot was fired with is what its load was corrected to, whatever that has had since', () => {
  let load = measured;
  let day = 1;
  const edit = (change: Partial<LoadProfile>) => {
    const updatedAt = `2026-05-0${++day}T12:00:00.000Z`;
    [load] = loads.edited!([load], [{ ...load, ...change, updatedAt }]) as [LoadProfile];
  };
  // The first edit falls on the 2nd, at the very time given as that of the correction. So 41.4 was
  // a slip, and the shot had 42.4 gr all along.
  edit({ powderChargeGrains: 42.4, recipeCorrectedAt: '2026-05-02T12:00:00.000Z' });
  expect(otherRoundText(measured, load)).toBe('');
  edit({ powderChargeGrains: 43 });
  expect(otherRoundText(measured, load)).toBe('42.4 gr Harrier Lot 1');
  // It really has that by then.
  edit({ powderChargeGrains: 41.4 });
  const fired = load;
  edit({ powderChargeGrains: 43 });
  // Both snapshots say 41.4 gr, but the measured one is from before the correction and stands for
  // 42.4, while this one was taken after it and means what it says.
  expect(otherRoundText(fired, load)).toBe('41.4 gr Harrier Lot 1');
});

test('rounds of a load whose powder was only named later had that one, whatever takes its place', () => {
  const unnamed = { ...measured, powder: '' };
  let load = unnamed;
  let day = 1;
  const edit = (powder: string) => {
    const updatedAt = `2026-05-0${++day}T12:00:00.000Z`;
    [load] = loads.edited!([load], [{ ...load, powder, updatedAt }]) as [LoadProfile];
  };
  const session = {
    createdAt: '2026-05-01T13:00:00.000Z',
    facts: { firedOn: '2026-05-01' },
    loadSaid: loadSaidThen(unnamed),
  };
  const told = () => [otherRoundText(unnamed, load), otherRecipeOf(load, session)?.powder];
  edit('Harrier Lot 1');
  expect(told()).toEqual(['', undefined]);
  // The second round of the loop shows that the first name given stays with the rounds, and not
  // merely the one before the latest: after Lot 3 it is still Lot 1.
  for (const next of ['Harrier Lot 2', 'Harrier Lot 3']) {
    edit(next);
    expect(told()).toEqual(['41.4 gr Harrier Lot 1', 'Harrier Lot 1']);
  }
});
