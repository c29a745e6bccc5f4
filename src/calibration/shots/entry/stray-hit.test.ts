/*
 * Plays out series of groups and checks what becomes of a result that disagrees with earlier ones.
 * Some tests look at the question the entry form would ask and the value it offers instead, others
 * at the clicks advised next and the earlier shot named as a contradiction. Most build their own
 * dialler, whose ledger grows with each shot, so the order of the shots within a test is part of
 * the case.
 */
import { expect, test } from 'vitest';
import { createDefaultData } from '../../../document/defaults';
import { type FormField, fieldsIn, judgeField } from '../../../ui/form/fields';
import { MEASURED } from '../../testing/measured-entries';
import { createShooter } from '../../testing/outing';
import { byOthers } from '../learned/by-others';
import { contradictedResult, learnedMisses, quietMiss } from '../learned/learned-miss';
import { fireSolution } from './fire';
import { nextClicksText } from './next-steps';
import { finalDialDoubt } from './result-doubts';
import { entryBlocks, type ResultEntries } from './result-entries';

/** A shooter who dials so many clicks more than calculated, in calm air. */
function createDialler() {
  const shooter = createShooter({ conditions: { windSpeedKmh: 0 } });
  // Built anew on each call, so it holds the ledger as it stands after the latest shot.
  const document = () => ({
    ...createDefaultData(),
    ...{ rifles: [shooter.rifle], loads: [shooter.load], calibration: shooter.ledger },
  });
  // `more` is added to the calculated clicks. At 400 m these are 31 UP, so a `more` of 6 fires
  // with 37 UP.
  const fire = (distanceM: number, more = 0) => {
    const solved = shooter.calculate(distanceM);
    const fired = { ...solved, staleReasons: [], currentTargetId: 'QNT-000000000000', usedAt: shooter.now() };
    const elevationDial = `${solved.solution.elevationClicks + more}`;
    shooter.take(fireSolution(shooter.ledger, { ...fired, elevationDial, windDial: '0' }));
    // Shots are appended to the ledger, so the one just taken is its last.
    return shooter.ledger.shotEvents.at(-1)!;
  };
  /** Where the result was shot that speaks against the one that these clicks go by. */
  const againstAt = (distanceM: number) =>
    contradictedResult(document(), shooter.calculate(distanceM).solution)?.other?.shot.target.distanceM;
  // `toDialAt` leaves out unconfirmed misses and those without needed clicks, so an empty list
  // means that the calculated clicks stay.
  return {
    document,
    fire,
    againstAt,
    /** What results ask for in place of the calculated clicks. */
    toDialAt: (distanceM: number) =>
      learnedMisses(document(), shooter.calculate(distanceM).solution).flatMap(
        ({ neededClicks, isUnconfirmed }) => (isUnconfirmed ? [] : (neededClicks ?? [])),
      ),
    enter: shooter.enterResult,
    // The texts are read after the result is entered, so they already count this group of five.
    shoot(distanceM: number, impactVertical: string, more = 0) {
      const shot = fire(distanceM, more);
      shooter.enterResult(shot, { impactVertical, shotCount: '5' });
      const { solution } = shooter.calculate(distanceM);
      return {
        next: nextClicksText(document(), shot.id),
        quiet: quietMiss(document(), solution),
      };
    },
  };
}

/**
 * The heights are centimetres as typed into the form, where minus is low: '-17' is told as 17 cm
 * low.
 */
type Groups = readonly (readonly [distanceM: number, impactVertical: string])[];

/**
 * Three groups within 2 cm of the aim settle where the load hits at 900 m, so that a far result
 * stands out against them.
 */
const HITS_THERE: Groups = [
  [900, '0'],
  [900, '+2'],
  [900, '-2'],
];

// Null expects no question, and a string is the value offered in place of the entry. After hits at
// the aim, -40 is taken for a tenth of it, -4. After a group at -40, an entry of +40 is taken for
// the wrong sign. The -6 clicks are the same slip on the turret, as 40 cm at 900 m come to about 6
// clicks.
test.each<[before: Groups, entered: Partial<ResultEntries>, meant: string | undefined | null]>([
  [HITS_THERE, { impactVertical: '-40' }, '-4'],
  [HITS_THERE, { impactVertical: '-12' }, null],
  [HITS_THERE, { impactVertical: '-30' }, '-3'],
  // One shot may go there.
  [HITS_THERE, { impactVertical: '-30', shotCount: '1' }, null],
  [[[900, '-40']], { impactVertical: '+40' }, '-40'],
  [[[900, '-40']], { elevationChange: '-6' }, '+6'],
  [[[900, '-40']], { impactVertical: '-35' }, null],
  // Nobody has shot so far yet.
  [[[200, '0']], { impactVertical: '-40' }, null],
  [[], { impactVertical: '-40' }, null],
])('after %j, a result of %o may mean %s', (before, entered, meant) => {
  const { document, fire, shoot } = createDialler();
  for (const [distanceM, impactVertical] of before) shoot(distanceM, impactVertical);
  const shot = fire(900);
  // Impacts are entered as measured and a change of elevation as dialled, since the form has to
  // show the field that is judged.
  const method = entered.impactVertical ? 'measured' : 'dialled';
  const entries = { ...MEASURED, method, shotCount: '5', ...entered } as const;
  // The first key of a row names the field under test, so `shotCount` has to come after it.
  const [key] = Object.keys(entered) as [keyof ResultEntries];
  const field = fieldsIn(entryBlocks(entries).flatMap(({ lines }) => lines)).find((each) => each.key === key);
  const { actualInitialDial: fired, snapshot } = shot;
  // The new shot has no result yet, so this is what the earlier groups alone lead one to expect.
  const expected = byOthers(document(), shot)?.centred;
  const seen = { ...entries, fired, solved: snapshot.calculation, expected };
  const doubt = judgeField(field as FormField, `${entries[key]}`, seen, false);
  if (meant === null) expect(doubt).toBeUndefined();
  else {
    expect(doubt?.message).toMatch(/^This asks for \d+ UP, and .* for \d+ UP\. Is it correct\?$/);
    expect(doubt?.instead).toBe(meant);
  }
});

test.each([
  // As many too few would hardly be chance either.
  [20, 16.9, undefined],
  [20, 14, '+14'],
  // Turned 3 further.
  [3, 20, '+20'],
  [3, 14, undefined],
])(
  '%d UP in all is corrected by a tap only where that is likely beside %d UP',
  (entered, othersSay, offered) => {
    // The offers start from these 17 clicks. An entry of 20 is 3 up from them, and 3 the other way
    // gives 14, which is offered where the others say 14. With 16.9, both lie about 3 away and
    // nothing is offered. An entry of 3 may be the turn instead of the total: 17 + 3 = 20 is
    // offered where the others say 20, but not where they say 14.
    const fired = { elevationClicks: 17, windClicks: 0, clickUnit: 'mil', clickValue: 0.1 } as const;
    const { solution: solved } = createShooter().calculate(300);
    // A click of 0.1 mil is 1/10,000 rad, so `othersSay` counts in the same clicks as `entered`.
    const expected = [{ rad: othersSay / 10_000, openRad: 0, levelWindRad: 0 }];
    const doubt = finalDialDoubt(entered, { fired, solved, expected, shotCount: '5' }, 'elevationClicks');
    // The doubt is raised in all four cases; only the offer depends on the row.
    expect(doubt?.message).toMatch(/^(This asks for|It was fired with)/);
    expect(doubt?.instead).toBe(offered);
  },
);

// The two groups ask for each other's clicks: 31 UP went 17 cm low and asks for 37, while 37 UP
// went 17 cm high and asks for 31. The third group hits with 31 UP and so settles it.
test('who dials what a group asked for, and misses the other way, is told of both groups until another one agrees', () => {
  const { shoot, againstAt } = createDialler();
  expect(shoot(400, '-17').next).toBe('Next at 400 m: 37 UP.');
  const { next, quiet } = shoot(400, '+17', 6);
  expect(next).toMatch(/37 UP hit 17 cm high at 400 m\. .* 31 UP hit 17 cm low at 400 m\. One load hardly/);
  expect(quiet).toBeNull();
  shoot(400, '0');
  expect(againstAt(400)).toBeUndefined();
});

// With 17 cm worth 6 clicks at 400 m, 11 cm high are about 4, so the second group asks for some 33
// UP and the first for 37. The advice lies between them.
test('a smaller miss with clicks that a group asked for is told what both ask for now', () => {
  const { shoot } = createDialler();
  shoot(400, '-17');
  expect(shoot(400, '+11', 6).next).toMatch(/all your results together ask for 34 UP\.$/);
});

test('a scope that was moved is a contradiction once', () => {
  const { shoot, againstAt } = createDialler();
  // Each step shoots before it looks, so the list shows the state after one, two and three groups.
  // The second disagrees with the first, and the third bears the second out, which ends the
  // contradiction.
  const against = ['0', '-25', '-26'].map((impactVertical) => {
    shoot(400, impactVertical);
    // Its clicks are for other distances, too.
    expect(againstAt(600)).toBe(againstAt(400));
    return againstAt(400);
  });
  expect(against).toEqual([undefined, 400, undefined]);
});

test('of a group against several, its own clicks are told until another one agrees', () => {
  const { shoot } = createDialler();
  // These three groups stand behind 114 UP. One group at -40 asks for 6 clicks more but is
  // outvoted; a second one at -41 turns the advice to 120 UP.
  for (const impactVertical of ['0', '+2', '-2']) shoot(900, impactVertical);
  expect(shoot(900, '-40').next).toMatch(
    /^5 shots ask for 120 UP at 900 m: your clicks stay until another group agrees\. .* 114 UP hit 40 cm low /,
  );
  expect(shoot(900, '-41').next).toBe('Next at 900 m: 120 UP.');
});

test('two shots that went astray set no group against another one that agrees with it', () => {
  const { fire, shoot, againstAt, enter } = createDialler();
  shoot(100, '-0.1');
  shoot(900, '-1');
  enter(fire(900), { impactVertical: '-57', shotCount: '2' });
  expect(againstAt(900)).toBeUndefined();
});

// At 900 m, 56.8 cm are between 8 and 9 clicks on top of 114 UP, hence 122 or 123. The patterns
// leave room for rounding.
test.each([
  [900, '-56.8', '+17.2', /^2 shots ask for 12[23] UP .*at 900 m/],
  [700, '-39', '+13.5', /^2 shots ask for 8\d UP .*at 700 m/],
])(
  'after good groups, two shots at %i m that no chance sends so low say which clicks they ask for',
  (distanceM, impactVertical, impactHorizontal, asked) => {
    const { document, fire, shoot, enter } = createDialler();
    for (const hitM of [100, 600, 900]) shoot(hitM, '0');
    const shot = fire(distanceM);
    enter(shot, { impactVertical, impactHorizontal, shotCount: '2' });
    expect(nextClicksText(document(), shot.id)).toMatch(asked);
  },
);

test.each<[atM: number, centimetres: string]>([
  [200, '+15'],
  [200, '-15'],
])(
  'a group at %d m that went %s cm off hardly comes from the load that hit at the zero: neither changes clicks',
  (atM, cm) => {
    const { shoot, againstAt, toDialAt } = createDialler();
    shoot(100, '0');
    shoot(atM, cm);
    // The one group at 200 m must leave the clicks alone at the other distances too, while the
    // group at 100 m is named as the contradiction at each of them.
    for (const distanceM of [200, 300, 400, 600]) {
      expect(toDialAt(distanceM)).toEqual([]);
      expect(againstAt(distanceM)).toBe(100);
    }
  },
);
