/*
 * Runs `doubtfulWords` over records as if they were being saved for the first time: nothing was
 * stored before, nothing lies open, and nobody has stood by the words yet. So a question can be
 * missing only because the words themselves give no cause, their member is skipped, or they repeat
 * others of the same save. The rounds come from the ready plan by `roundCharges`; the later tests
 * also hand over what `knownOfRounds` gathers from other plans.
 */
import { expect, test } from 'vitest';
import { EMPTY_FIXED_RECIPE } from '../model/plans/plans';
import { loadedWith, type RoundCharge, roundCharges } from '../model/plans/round-charge';
import { bulletName } from '../model/plans/workspace';
import { roundsAsHeld } from '../model/runs/held-charge';
import { createReadyPlan, ladder } from '../model/testing/plan-fixture';
import { chooseRounds } from '../plan-editor/same-charge-question';
import { doubtfulWords } from './kept-words';
import { knownOfRounds } from './published-for-plans';

test('all words that are saved together are asked about at once, and what the app makes of them isn’t', () => {
  const { revision } = createReadyPlan();
  const rounds = revision.steps.flatMap((step) => roundCharges(revision, step));
  const record = {
    title: 'Up to 44 gr',
    copy: 'Branch: Up to 44 gr',
    notes: 'Then 45 gr',
    qrPayload: 'LD1|0UNUU50|W3G',
    publishedDataReference: 'Kestrel Handbook 2024, s. 44',
  };
  const asked = doubtfulWords(
    [{ record }],
    [],
    () => rounds,
    {},
    () => false,
  );
  // The copy is left out because it ends with “: ” and the title, which was read before it and is
  // already doubted. The reference is skipped by the name of its member.
  expect(asked.map(({ text }) => text)).toEqual(['Up to 44 gr', 'Then 45 gr']);
});

test('whatever is written of rounds is read alike, wherever it stands', () => {
  const { revision } = createReadyPlan();
  const rounds = revision.steps.flatMap((step) => roundCharges(revision, step));
  const [{ point }] = rounds as [(typeof rounds)[0]];
  // A step's name counts as a note only because `testPoints` stands beside it. The note in
  // `results` is read at one test point, by its id; the others are read above all rounds.
  const places: ((text: string) => object)[] = [
    (title) => ({ title }),
    (name) => ({ steps: [{ name, testPoints: [] }] }),
    (instructions) => ({ instructions }),
    (note) => ({ note }),
    (notes) => ({ results: [{ notes, testPointId: point.id }] }),
    (userInterpretation) => ({ userInterpretation }),
  ];
  // Counts the places that ask, so a text has to give the full number or 0; anything between shows
  // that one place is read differently.
  const asked = (text: string) =>
    places.filter(
      (place) =>
        doubtfulWords(
          [{ record: place(text) }],
          [],
          () => rounds,
          {},
          () => false,
        ).length > 0,
    ).length;
  // “45,2” and “44” have neither a gap nor a letter and would be dropped elsewhere; they are kept
  // here because each place is a note.
  for (const text of [
    'Seating, all with 45',
    '45 N 150, seating',
    'N 150 44,5',
    'Sind 45 drin',
    '45,2',
    '44',
  ])
    expect([text, asked(text)]).toEqual([text, places.length]);
  // These numbers are lengths, counts, dates, times or a bullet's weight, and no place may take
  // them for a charge.
  for (const text of [
    'Seating 20 to 45 thou',
    '45 rounds at 24 °C',
    'Winter 24',
    '12.12.2026, 08:45',
    '168 SMK',
  ])
    expect([text, asked(text)]).toEqual([text, 0]);
});

test('whoever keeps words about several rounds says what these are planned with', () => {
  const { revision } = createReadyPlan();
  const [lowest, ...others] = revision.steps.flatMap((step) => roundCharges(revision, step));
  const keptBeside = (rounds: readonly RoundCharge[]) =>
    doubtfulWords(
      [{ record: { instructions: 'as last month, all with 44' } }],
      [],
      () => rounds,
      {},
      () => false,
    )[0]?.kept;
  // The other test points are kept but given the lowest charge, so one number is true of all
  // rounds and the answer can name it. With their own charges back, it can't.
  const alike = [lowest!, ...others.map(({ point }) => ({ ...lowest!, point }))];
  expect(keptBeside(alike)).toBe('THE CHARGE IS 41 GR');
  expect(keptBeside([lowest!, ...others])).toBe('THE PLANNED CHARGES ARE RIGHT');
});

test('a load is called after its bullet, whose maker may make powder, and is read beside its own charge alone', () => {
  const { profile: own, plan, revision } = createReadyPlan();
  const projectile = { ...own.projectile, manufacturer: 'Norvik', model: 'Target' };
  const profile = { ...own, projectile };
  const { rifle } = own;
  // The same rifle and bullet with at most 41.7 gr of a powder whose name begins like the bullet's
  // maker. The third round holds 42 gr, so it would be doubted if the maker's name were taken for
  // that powder.
  const said = {
    ...{ planId: 'friend', plan: 'Friend', loadId: 'theirs', rifleId: rifle.id, cartridge: rifle.calibre! },
    ...{ bullet: 'Target', bulletWeightGrains: 140, powder: 'Norvik 545', mostGrains: 41.7 },
  };
  const snapshot = { profiles: [profile], plans: [plan], revisions: [revision], elsewhere: [said] };
  const rounds = revision.steps.flatMap((step) => roundCharges(revision, step));
  // The test point in `provenance` ties the words to one round, as with an accepted load; names
  // are doubted only there.
  const asked = (name: string, at: number, member = 'name') =>
    doubtfulWords(
      [{ record: { [member]: name, provenance: { testPointId: rounds[at]!.point.id } } }],
      [],
      () => rounds,
      knownOfRounds(profile, snapshot, revision),
      () => false,
    )[0]?.doubt;
  expect([0, 1, 2].map((at) => asked(bulletName(projectile), at))).toEqual([undefined, undefined, undefined]);
  expect(asked('All Norvik', 2)).toBeUndefined();
  expect(asked('Filled with Norvik 545', 2, 'brass')).toContain('do not load or fire 42 gr');
});

// Both texts have a gap, so they would be read as written words. Only the member `overrules` keeps
// them out.
test.each([
  '379cbd48-81c9-4344-a894-9d9bc57832c6 N 150',
  'maximum-mx4j14e7-1falgw3g 2026-12-01T10:00:56.959Z',
])('the maximum that an answer names is nothing that its owner wrote: %s', (named) => {
  const { revision } = createReadyPlan();
  const asked = doubtfulWords(
    [{ record: { overrules: [named] } }],
    [],
    () => revision.steps.flatMap((step) => roundCharges(revision, step)),
    {},
    () => false,
  );
  expect(asked).toEqual([]);
});

test.each(['bought', 'dummies'] as const)(
  '%s that were refilled are read as loaded rounds are, held to the least that any powder takes there',
  (unloaded) => {
    const { profile, plan, revision } = createReadyPlan();
    // The steps differ by lot and the recipe is empty, so no planned charge is there to compare
    // the words with.
    const step = ladder(['A', 'B'], { variable: 'custom', customVariable: 'Lot', name: 'Lots' });
    const open = { ...revision, steps: [step], fixedRecipe: EMPTY_FIXED_RECIPE };
    const answered = {
      ...open,
      ...chooseRounds(unloaded)({ ...open, rawInputByKey: {}, unappliedInputKeys: [] } as never),
    } as typeof revision;
    const { rifle, projectile } = profile;
    const bullet = { bullet: bulletName(projectile), bulletWeightGrains: projectile.weightGrains };
    const said = { planId: '', plan: '', rifleId: rifle.id, cartridge: rifle.calibre!, ...bullet };
    // Two powders for the same rifle and bullet. As the plan names neither, a number without its
    // unit is held to the lower maximum, 33.5.
    const elsewhere = [
      { ...said, id: 'one', powder: 'Harrier', mostGrains: 37.4 },
      { ...said, id: 'two', powder: 'Kestrel', mostGrains: 33.5 },
    ];
    const snapshot = { profiles: [profile], plans: [plan], revisions: [answered], elsewhere };
    const asked = (notes: string) =>
      doubtfulWords(
        [{ record: { notes } }],
        [],
        () => answered.steps.flatMap((each) => roundCharges(answered, each)),
        knownOfRounds(profile, snapshot, answered),
        () => false,
      )[0];
    // 38,2 and 34 are above 33.5 and need no unit. 20 is below it, but with “gr” it tells of
    // powder all the same.
    for (const notes of ['refilled, 38,2 each', 'pulled and reloaded, 34', 'refilled, 20 gr'])
      expect([notes, asked(notes)?.doubt]).toEqual([
        notes,
        expect.stringContaining('If somebody has loaded them'),
      ]);
    // The note stands at no test point, so it tells of all of them. Once the answer is written
    // into their results, each round counts as holding an unknown charge, no longer as unloaded.
    const { held, pointIds = [] } = asked('refilled, 20 gr')!;
    const results = pointIds.map((testPointId) => ({ testPointId, ...held }));
    expect(roundsAsHeld(roundCharges(answered, step), results).map(loadedWith)).toEqual(
      pointIds.map(() => 'an unknown charge'),
    );
    // 33.1 stays below 33.5, and the other two numbers are a count and a lot, though both are
    // above it.
    for (const notes of ['33.1 in these', '35 rounds, lot 34']) expect(asked(notes)).toBeUndefined();
  },
);
