/*
 * Plays a shooter with one rifle through shots, edits of the record and answers to dialogs, then
 * checks what is said of the zero and which clicks are added for it. The helper `withTwoLoads`
 * keeps rifle, ledger and words on the zero in one closure; shooting, answering and editing change
 * that state, and each question builds a fresh document from it. So the order of calls in a test
 * is its history, told apart by a faked clock that moves on with each event. Later tests put
 * documents together by hand, for two rifles with one scope, for exported profiles and for joining
 * the words of two phones.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { clickRadians } from '../ballistics/angles';
import type { Environment } from '../ballistics/environment/environment';
import { calculateBallistics } from '../ballistics/firing-solution';
import { exampleLoad } from '../ballistics/testing/firing-solution-examples';
import { calibratedBcG7 } from '../calibration/profiles/calibrated-values';
import { learnedMisses, quietMiss } from '../calibration/shots/learned/learned-miss';
import { learnedText } from '../calibration/shots/result-texts';
import { withMissStanding, withWordOnZero } from '../calibration/shots/zero/word-on-zero';
import { zeroOfLoad } from '../calibration/shots/zero/zero-of-load';
import {
  isZeroLost,
  isZeroOfOther,
  zeroHitText,
  zeroText,
  zeroToSend,
} from '../calibration/shots/zero/zero-texts';
import { joinZeroings } from '../calibration/shots/zero/zeroing';
import { createShooter } from '../calibration/testing/outing';
import { createDefaultData } from '../document/defaults';
import type { LocalData } from '../document/local-data';
import type { DialogRequest } from '../platform/dialogs';
import { rifles } from '../records/document-parts';
import { personalProfileCopy } from '../records/profiles/profile-copy';
import { personalProfileExport } from '../records/profiles/profile-export';
import type { RifleProfile } from '../records/record-types';
import { lastChanges, withMountedSince } from '../records/rifle/mounted-since';
import { settleRifle } from '../records/rifle/settle-rifle';
import { roundTo } from '../shared/numbers';
import { nowIso } from '../shared/times';
import { sidedTextOf } from '../ui/form/sides';
import { correctionsOf, correctionText, dialsBeside, largeClicks } from './beside-clicks';
import { checkWordOnZero, checkZero } from './check-zero';
import { firingContext } from './firing-context';

/**
 * Unverified on purpose: a load that is proven at a distance needs no word on its zero, as a test
 * further down shows, and then the cautions that most of these tests wait for would not come.
 */
const MATCH = { ...exampleLoad, verified: false };
/**
 * Flies exactly as the match load does, since only id and name differ. Whatever is told
 * differently of the two comes from their history, and a solution calculated for one can be lent
 * to the other by changing its `loadId`.
 */
const HUNTING = { ...MATCH, id: 'load-2', name: 'Hunting load' };
/**
 * What is told when no shot at the zero had been seen before the change. After a hit the text
 * opens with that hit instead, as the test of a scope that is put back shows. The day comes from
 * the faked clock.
 */
const REMOUNTED =
  'The 100 m zero is not confirmed with Match load since scope, barrel or mount was changed on 1 May.';

// Fakes nothing but `Date`, so real timers and promises go on as usual. The fixed start is what
// lets the expected texts name 1 May.
beforeEach(() => void vi.useFakeTimers({ toFake: ['Date'], now: Date.parse('2026-05-01T08:00:00.000Z') }));
// Gives the real clock back, so that no test inherits the minutes or days that another one has
// added.
afterEach(() => void vi.useRealTimers());

/** Every call is a minute later. */
function now(): string {
  // `Date.now()` is the faked time here, so the steps add up: the first call of a test gives
  // 08:01, the second one 08:02. No two events that take their time from here share it, which
  // matters because words, shots and changes are weighed by which came later.
  vi.setSystemTime(Date.now() + 60_000);
  return nowIso();
}

/** A shooter with two loads for one rifle, which is zeroed at 100 m. */
function withTwoLoads(conditions: Partial<Environment> = {}, ownLoads = [MATCH, HUNTING]) {
  // The shooter takes its times from the same clock as the edits and answers below. A clock of its
  // own could put a shot before a change that the test made first.
  const shooter = createShooter({ load: MATCH, now, conditions });
  // Kept outside the documents, which are built anew for every question. `answer` replaces it, and
  // the next `recordWith` reads the new value.
  let { zeroings } = createDefaultData();
  // Leaves the shooter with this load, which has to happen before the solution further down is
  // calculated. A load replaces the one with its id, so passing a copy of the match load with
  // another charge stands for an edited recipe; a load whose id is not among `ownLoads` would be
  // active without being in the list.
  const recordWith = (load: typeof MATCH, distanceM = 400): LocalData => {
    shooter.load = load;
    return {
      ...createDefaultData(),
      rifles: [shooter.rifle],
      loads: ownLoads.map((each) => (each.id === load.id ? load : each)),
      activeRifleId: shooter.rifle.id,
      activeLoadId: load.id,
      calibration: shooter.ledger,
      zeroings,
      lastSolution: shooter.calculate(distanceM).solution,
    };
  };
  // Gives the caution first, empty where nothing is open, then one text for each correction. So a
  // result of length 1 means that no clicks are added, 2 that one turret is concerned and 3 that
  // both are.
  const besideClicks = (load: typeof MATCH, distanceM?: number) => {
    const document = recordWith(load, distanceM);
    // Spin drift comes from the flight and not from the zero. Left in, it would change the lengths
    // that the tests count.
    const corrections = correctionsOf(document, document.lastSolution!).filter(
      ({ why }) => why !== 'spin drift',
    );
    return [zeroText(document, document.lastSolution!), ...corrections.map(correctionText)];
  };
  return {
    besideClicks,
    // Asks about the match load whatever was shot last. Without anything to tell of a load the
    // result is undefined and not an error.
    state: () => {
      const document = recordWith(MATCH);
      return zeroOfLoad(document, document.lastSolution!)?.state;
    },
    // An empty text means that no hit at the zero counts now: nobody has seen one, a later miss
    // has ended it or the rifle was changed.
    hit: () => {
      const document = recordWith(MATCH);
      return zeroHitText(document, document.lastSolution!);
    },
    // Goes through the same merge of stored and new record that `correct` ends with, instead of
    // assigning the fields. That merge is what leaves a trace of a changed scope or mount: taking
    // a scope off and putting it back gives the old values again, and still the zero is in doubt.
    edit: (change: Partial<RifleProfile>) => {
      const edited = { ...shooter.rifle, ...change, updatedAt: now() };
      [shooter.rifle] = rifles.edited!([shooter.rifle], [edited]) as [RifleProfile];
    },
    /** Saves the rifle with this, and with these answers where they are asked for; gives the last question. */
    correct(change: Partial<RifleProfile>, ...answers: string[]) {
      // Empty if the change raises no question, which some tests check. Otherwise each dialog
      // overwrites it, so the last message wins, unlike in `answer`, which keeps the first.
      let asked = '';
      const document = recordWith(MATCH);
      // One list of answers serves however many questions follow one another: in each dialog the
      // first button whose label is in the list is pressed. Where none matches, nothing is
      // pressed, and whatever waits for that answer doesn't happen. A test can thus read a
      // question without settling it.
      const dialogs = {
        show({ message = '', buttons }: DialogRequest) {
          asked = message;
          buttons?.find(({ label }) => answers.includes(label))?.onPress?.();
        },
      };
      // The time is taken once and used again for the saved record below, so that the question and
      // the save belong to one moment.
      const typed = { ...shooter.rifle, ...change, updatedAt: now() };
      // The callback gets a function from document to document, not a rifle. It is applied to the
      // document that the question was about, and its only rifle then carries whatever the answer
      // has changed beside the typed fields.
      settleRifle(dialogs, document, typed, (settled) => {
        const [said] = settled(document).rifles as [RifleProfile];
        // The typed values go on top of the settled rifle, so that both the answer's traces and
        // the shooter's new numbers reach the merge.
        const saved = { ...said, ...change, updatedAt: typed.updatedAt };
        [shooter.rifle] = rifles.edited!([shooter.rifle], [saved]) as [RifleProfile];
      });
      // Read straight after the call, which works because the dialogs above answer at once.
      return asked;
    },
    /** Gives what is said once the result is saved. */
    shoot(load: typeof MATCH, distanceM: number, impactVertical: string, impactHorizontal = '0', group = {}) {
      // The load has to be in the rifle before the shot is fired, and it stays there. Impacts are
      // signed centimetres from the point of aim: `-4` is 4 cm low, or 4 cm left for the second
      // one. `group` can add the number of shots or how far the shooter trusts them.
      shooter.load = load;
      const { notice } = shooter.enterResult(shooter.fire(distanceM), {
        impactVertical: sidedTextOf(impactVertical),
        impactHorizontal: sidedTextOf(impactHorizontal),
        ...group,
      });
      return notice!.message;
    },
    sent: () => recordWith(MATCH),
    // The distance is that of the last solution only; what was shot and said stays the same. The
    // match load becomes the active one.
    sentFor: (distanceM: number) => recordWith(MATCH, distanceM),
    // The callback runs between the results and their being applied, so a test can put a shot in
    // between.
    calibrate: (beforeApply?: () => void) => shooter.calibrate(undefined, beforeApply),
    /** Presses CHECK and gives that answer, or the one that the phone offers most, and says since when that is so; tells what was asked. */
    answer(load: typeof MATCH, label?: string, check = checkZero, since = 'ZEROED LATER') {
      // Also tells which dialog is open: it is empty until the first one has come.
      let asked = '';
      // Replaced by `update` as the app would do it, so that a second question already sees what
      // the first answer has changed.
      let document = recordWith(load);
      const documents = {
        latest: () => document,
        update: (change: (current: LocalData) => LocalData) => {
          document = change(document);
        },
      };
      const dialogs = {
        show({ message, buttons }: { message: string; buttons: { label: string; onPress?(): void }[] }) {
          // The first dialog gets `label`, and each later one gets `since`, the answer to when the
          // scope was zeroed. Tests that don't care about that day leave it at zeroed later.
          const wanted = asked ? since : label;
          asked ||= message;
          // Without a label the last button is pressed. A label that no button has throws at the
          // `!`, so a renamed button breaks the test instead of passing as no answer.
          (wanted ? buttons.find((button) => button.label === wanted) : buttons.at(-1))!.onPress?.();
        },
      };
      // Only the documents and the dialogs are handed over, hence the cast. The second argument
      // does nothing here; one test further down counts its calls.
      check({ documents, platform: { dialogs } } as unknown as Parameters<typeof checkZero>[0], () => {});
      // Takes over the words on the zero and nothing else. Any other change that an answer makes
      // to the document is lost with it.
      ({ zeroings } = document);
      return asked;
    },
  };
}

// Begins with two unproven loads and no word, where even the first question is open. Half a
// centimetre at 100 m is 0.7 of a quarter-MOA click, so that shot of the match load counts as a
// hit.
test('clicks with another load than the rifle was zeroed with say so, until a shot at the zero tells where it hits', () => {
  const { besideClicks, shoot } = withTwoLoads();
  expect(besideClicks(HUNTING)).toEqual(['The 100 m zero is not confirmed with Hunting load.']);
  shoot(MATCH, 100, '0.5');
  expect(besideClicks(MATCH)).toEqual(['']);
  expect(besideClicks(HUNTING)).toEqual([
    'The 100 m zero is that of Match load, not confirmed with Hunting load.',
  ]);

  // 4 cm at 100 m are 1.375 MOA: 5.5 clicks of a quarter, at every distance.
  shoot(HUNTING, 100, '-4');
  // Half a click is rounded together with the clicks for the distance, so it comes out as 5 at
  // some distances and 6 at others. Both are right, but nothing else is.
  for (const distanceM of [100, 400, 900]) {
    const [caution, correction] = besideClicks(HUNTING, distanceM);
    expect(caution).toMatch(
      /^On 1 May.*, 0 clicks hit 4 cm low at 100 m\. The scope is zeroed with Match load: leave it as it is\./,
    );
    expect(correction).toMatch(/^[56]\sUP for its miss at the zero included$/);
  }
  expect(besideClicks(MATCH)).toEqual(['']);
});

// Three places name the clicks for one miss: the notice after saving, the check of the zero and
// the corrections for the next shot. Were they to round or to allow for the wind each in its own
// way, the shooter would read different numbers for one turret.
test.each([
  ['-4', '1.2'],
  ['-1.2', '3'],
])(
  'a result %s cm high and %s cm right names the clicks to zero the scope as the check of the zero and the next clicks there do',
  (high, right) => {
    const { shoot, answer, besideClicks } = withTwoLoads({ windSpeedKmh: 10, windFromClock: 9 });
    // The whole match is kept to be found again in the dialog, and the captured part to compare
    // its clicks.
    const [afterSaving, dial] = /To zero the scope with this load, (.*?) and set .*/.exec(
      shoot(MATCH, 100, high, right),
    )!;
    // Answering later leaves the state as it was, so that the corrections below still come from
    // the shot alone.
    expect(answer(MATCH, 'LATER')).toContain(afterSaving);
    const [, ...added] = besideClicks(MATCH, 100);
    // The white space between number and side differs from text to text, as some have a no-break
    // space. It is made plain before comparing; the order, height before side, has to agree as
    // well.
    const clicksOf = (text: string) =>
      text.match(/\d+\s(UP|DOWN|LEFT|RIGHT)/g)!.map((each) => each.replace(/\s/, ' '));
    expect(added.flatMap(clicksOf)).toEqual(clicksOf(dial!));
  },
);

// Each row is a change that would end what was known of the zero if it were real. The record has
// to find its way back from that once its owner says that it never happened.
test.each<[part: string, slip: Partial<RifleProfile>]>([
  ['barrel', { barrelLengthMm: 560 }],
  ['twist', { twistInches: 12 }],
  ['click', { clickUnit: 'mil', clickValue: 0.1 }],
  ['sight height', { sightHeightMm: 70 }],
])('a change of the %s that never was is taken back with all that it ended', (_, slip) => {
  const { shoot, correct, hit, sent } = withTwoLoads();
  shoot(MATCH, 100, '0');
  const [before] = sent().rifles as [RifleProfile];
  correct(slip, 'IT WAS CHANGED');
  expect(hit()).toBe('');
  // Only the fields that slipped, with the values from before. The cast to one key is for the type
  // checker alone.
  const asBefore = Object.fromEntries(Object.keys(slip).map((key) => [key, before[key as 'scope']]));
  // Two answers, because two questions come: first whether only the record was wrong, then whether
  // the change ever happened. The message that is returned is that of the last one.
  const asked = correct(asBefore, 'ONLY THE RECORD WAS WRONG', 'IT WAS NEVER CHANGED');
  expect(asked).toContain('counts again');
  expect(hit()).toBe('hit on 1 May');
});

// Hunting load hits 6 cm low and 3 cm left while the scope is zeroed with match load. Turning the
// scope to mend that moves match load 6 cm up and 3 cm right, which is where its group then goes.
// It confirms what was known and is no new miss.
test('a group that confirms where a load hits beside another one’s zero leaves its clicks in the large number', () => {
  const { besideClicks, shoot, answer } = withTwoLoads();
  answer(MATCH, 'ZEROED WITH THIS LOAD');
  shoot(HUNTING, 100, '-6', '-3');
  answer(HUNTING, 'TURNED SINCE, SCALES SET TO 0');
  shoot(MATCH, 100, '6', '3');
  // 6 cm at 100 m are 2.06 MOA, so 8 clicks, and 3 cm are 4. What counts is the word included: the
  // clicks are in the large number already, not offered beside it as a question.
  expect(besideClicks(MATCH).slice(1)).toEqual(
    ['8 DOWN', '4 LEFT'].map((clicks) => expect.stringMatching(`^${clicks.replace(' ', '\\s')} .*included$`)),
  );
  // Nor does what the other load does beside its own zero.
  const { besideClicks: unseen, ...again } = withTwoLoads();
  again.answer(MATCH, 'ZEROED WITH THIS LOAD');
  again.shoot(HUNTING, 100, '-6', '-3');
  again.answer(HUNTING, 'TURNED SINCE, SCALES SET TO 0');
  again.shoot(HUNTING, 100, '1.8', '0', { shotCount: '8' });
  expect(unseen(MATCH)[1]).toMatch(/DOWN .*included$/);

  // Another miss may have been mended by now.
  shoot(MATCH, 100, '-6');
  // Match load was expected 6 cm high and now hits 6 cm low. That is 12 cm off, so the known
  // difference no longer explains it and the clicks become a question again.
  expect(besideClicks(MATCH)[1]).toMatch(/^If not zeroed since/);
});

test('a scope that was turned for one load is turned for the others: their clicks make up for it', () => {
  const { besideClicks, shoot, answer, sent } = withTwoLoads();
  // Asked apart from the text, since the caution may stay while the doubt ends: after the owner's
  // word the text still names the turn, but this is false.
  const isInDoubt = () => isZeroOfOther(sent(), sent().lastSolution!);
  answer(MATCH, 'ZEROED WITH THIS LOAD');
  shoot(HUNTING, 100, '-6', '-3');
  answer(HUNTING, 'TURNED SINCE, SCALES SET TO 0');
  expect(besideClicks(HUNTING)).toEqual(['']);
  const byTurn =
    'The scope was turned to zero it with Hunting load. By that, Match load needs 8 DOWN / 4 LEFT at 100 m.';
  const included = ['8 DOWN', '4 LEFT'].map((clicks) =>
    expect.stringMatching(`^${clicks.replace(' ', '\\s')} .*included$`),
  );
  // The turn of 6 cm up and 3 cm right is known in size, so its clicks are added at once, though
  // the caution still asks whether the scope was zeroed since.
  expect(besideClicks(MATCH)).toEqual([`${byTurn} Zeroed since?`, ...included]);

  // What a knock had moved is back where it was.
  shoot(HUNTING, 100, '9');
  answer(HUNTING, 'TURNED SINCE, SCALES SET TO 0');
  // The knock took hunting load 9 cm up and the turn brought it back, so match load is beside by
  // the same 8 and 4 clicks as before. Adding the second turn without the knock would give another
  // number.
  expect([besideClicks(MATCH)[0], isInDoubt()]).toEqual([expect.stringContaining(byTurn), true]);
  expect(answer(MATCH, 'NOT ZEROED SINCE')).toContain('The clicks for every distance make up for that.');
  expect(besideClicks(MATCH)).toEqual([`${byTurn} By your word, not zeroed since.`, ...included]);
  expect(isInDoubt()).toBe(false);
  answer(MATCH, 'ZEROED AGAIN WITH THIS LOAD');
  expect(besideClicks(MATCH)).toEqual(['']);
  // The same turn seen from the other load: equal clicks with opposite sides.
  expect(besideClicks(HUNTING)[0]).toContain('Hunting load needs 8 UP / 4 RIGHT at 100 m.');
});

// Hunting load hits 3 cm high and 2 cm right of match load, and the scope is turned to fit it.
// From then on match load is expected 3 cm low and 2 cm left, so only what goes beyond that can be
// a knock.
test('a knock that one load shows beside its known miss moves the load that the scope is zeroed with, too', () => {
  const { besideClicks, shoot, answer } = withTwoLoads();
  const five = { shotCount: '5' };
  shoot(MATCH, 100, '0', '0', five);
  shoot(HUNTING, 100, '3', '2', five);
  answer(HUNTING, 'TURNED SINCE, SCALES SET TO 0');
  expect(besideClicks(HUNTING)).toEqual(['']);
  // Its known miss, 3 cm low and 2 cm left, and the knock.
  shoot(MATCH, 100, '-9', '-10', five);
  expect(besideClicks(HUNTING)).toEqual([expect.stringContaining('may have been knocked')]);
  answer(MATCH, 'TURNED SINCE, SCALES SET TO 0');
  // Match load went 9 cm low and 10 cm left, of which 6 and 8 are the knock. Turning it back by
  // the whole 9 and 10 leaves hunting load 3 cm high and 2 cm right: 4.1 and 2.75 clicks, rounded
  // to 4 and 3.
  expect(besideClicks(HUNTING)[0]).toContain('Hunting load needs 4 DOWN / 3 LEFT at 100 m.');
});

test('what a load missed by before another one shows that the scope was knocked is asked for by no result', () => {
  const { shoot, answer, sentFor } = withTwoLoads({ windSpeedKmh: 0 });
  const five = { shotCount: '5' };
  shoot(MATCH, 100, '0', '0', five);
  shoot(HUNTING, 100, '3', '2', five);
  answer(HUNTING, 'NOT ZEROED SINCE');
  shoot(MATCH, 100, '-6', '-8', five);
  // The solution was calculated for match load and is lent to hunting load, which works because
  // both fly alike. The active load has to change with it.
  const document = { ...sentFor(300), activeLoadId: HUNTING.id };
  expect(learnedMisses(document, { ...document.lastSolution!, loadId: HUNTING.id })).toEqual([]);
});

// The two loads differ by an angle, not by centimetres. 6 cm low and 3 cm left at 100 m are 12 and
// 6 cm at 200 m, so hunting load needs 8 and 4 clicks there as it did before.
test('after zeroing at another distance, a load still hits as far beside the other one as before', () => {
  const { besideClicks, shoot, answer, edit } = withTwoLoads();
  answer(MATCH, 'ZEROED WITH THIS LOAD');
  shoot(HUNTING, 100, '-6', '-3');
  answer(HUNTING, 'NOT ZEROED SINCE');
  edit({ zeroDistanceM: 200 });
  expect(besideClicks(HUNTING)[0]).toMatch(/not confirmed with Hunting load/);
  // Where match load hits at the new distance matters to the turn alone. Once the scope is turned
  // to fit it, the 9 cm are gone and only the difference between the loads is left.
  shoot(MATCH, 200, '-9', '0', { shotCount: '8' });
  answer(MATCH, 'TURNED SINCE, SCALES SET TO 0');
  expect(besideClicks(MATCH)).toEqual(['']);
  expect(besideClicks(HUNTING)[0]).toMatch(
    /turned to zero it with Match load. By that, Hunting load needs 8 UP \/ 4 RIGHT at 200 m/,
  );
});

// What separates the rows is when hunting load was entered. If that was after the first shot of
// match load, the rifle had a single load by then and was zeroed with it. If both were there from
// the start, that shot at 400 m doesn't tell which one the zero belongs to.
test.each([
  ['the rifle’s only load', '2026-05-01T08:30:00.000Z', 'Match load needs 8 DOWN / 0 at 100 m.'],
  ['one of two loads', HUNTING.createdAt, 'not confirmed with Match load.'],
])(
  'what was shot with %s, and never at the zero, is told after the scope was turned',
  (_, createdAt, told) => {
    const hunting = { ...HUNTING, createdAt };
    const { besideClicks, shoot, answer } = withTwoLoads({}, [MATCH, hunting]);
    shoot(MATCH, 400, '0');
    // Moves past the 08:30 at which the second load is created in the first row, so that it isn't
    // shot before it exists.
    vi.setSystemTime(Date.parse('2026-05-01T09:00:00.000Z'));
    shoot(hunting, 100, '-6');
    answer(hunting, 'TURNED SINCE, SCALES SET TO 0');
    expect(besideClicks(MATCH)[0]).toContain(told);
  },
);

// Five shots 0.5 cm high would ask for 0.7 of a click, rounded to 1. With the ten centred ones
// before, the mean of all 15 is 0.17 cm, a quarter of a click, so turning the scope would make it
// worse.
test('a group at the zero that asks for clicks which all shots there make up for says to leave the scope', () => {
  const { shoot } = withTwoLoads();
  shoot(MATCH, 100, '0', '0', { shotCount: '10' });
  const leave = 'Leave the scope as it is: by your last 15 shots there, it hits.';
  expect(shoot(MATCH, 100, '0.5', '0', { shotCount: '5' })).toContain(leave);
  // A centred group asks for no clicks, so there is nothing to advise against and the hint has to
  // stay away.
  expect(shoot(MATCH, 100, '0', '0', { shotCount: '5' })).not.toContain('Leave the scope');
});

test('a group of before the scope was turned is told with the clicks of both turrets', () => {
  const { shoot, answer, sentFor } = withTwoLoads({ windSpeedKmh: 0 });
  shoot(MATCH, 100, '-1.8', '1.4', { shotCount: '5' });
  answer(MATCH, 'TURNED SINCE, SCALES SET TO 0');
  const document = sentFor(100);
  // 1.8 cm low are 2.5 clicks and 1.4 cm right are 1.9. Both turrets are named, though the group
  // lies before the turn and asks for nothing now.
  expect(quietMiss(document, document.lastSolution!)?.why).toMatch(/^2 UP \/ 2 LEFT would have centred it\./);
});

// With a strong wind from the side, part of a miss is blamed on the scope and the rest on the
// wind. The two parts must add up to what the stored observation says, or some clicks would be
// counted twice or lost.
test('the clicks that would have centred a shot are those to zero by, and what is left to its wind', () => {
  const signed = (text: string) => {
    const [, clicks, side] = /(\d+) (LEFT|RIGHT)/.exec(text) ?? [];
    // Left counts as negative. A sentence without sideways clicks gives 0, so it can be added
    // without a case of its own.
    return (side === 'LEFT' ? -1 : 1) * Number(clicks ?? 0);
  };
  for (const rightCm of [-2.5, -2, -1.5, -1, 0.8, 2.5, 4]) {
    // A fresh shooter for each offset, because an earlier miss at the zero would change what the
    // next shot is taken for.
    const { shoot, sent } = withTwoLoads({ windSpeedKmh: 25, windFromClock: 3 }, [MATCH]);
    const text = shoot(MATCH, 100, '-4', String(rightCm));
    const { observedCorrection } = sent().calibration.dopeObservations[0]!;
    // Cuts after each full stop that is followed by a space and keeps the stop, so that the clicks
    // to zero by and those left to the wind are read from separate sentences.
    const told = /turn it to .*? and set.*/.exec(text)![0].split(/(?<=\.) /);
    const sum = told.reduce((total, sentence) => total + signed(sentence), 0);
    // Rounded to two decimals first, so that a tiny error of floating point can't tip a value near
    // one half to the other whole click. The whole text is given as the message for a failing
    // offset.
    expect(sum, text).toBe(Math.round(roundTo(observedCorrection!.wind.clicks, 2)));
  }
});

// 1.27 cm are 1.7 clicks for both groups. Three shots leave their centre so uncertain that this
// may still be chance, while five do not.
test.each([
  ['3', 'hits'],
  ['5', 'misses'],
])(
  'half an inch low at 100 m, a group of %s %s: more shots tell better where their centre is',
  (shotCount, state) => {
    const { shoot, state: stateNow } = withTwoLoads();
    shoot(MATCH, 100, '-1.27', '0', { shotCount });
    expect(stateNow()).toBe(state);
  },
);

// A miss needs both size and certainty. At 0.9 cm, or 1.2 clicks, three shots count as a hit and
// ten as a miss; with three shots the line falls between 1.4 and 1.6 cm.
test.each([
  ['0.9', '3', false],
  ['0.9', '10', true],
  ['1.4', '3', false],
  ['1.6', '3', true],
  ['0.2', '3', false],
])(
  'at the zero, a group %s cm high of %s shots asks for clicks only where it is a miss: %s',
  (high, shotCount, isMiss) => {
    const { shoot, state } = withTwoLoads();
    const said = shoot(MATCH, 100, high, '0', { shotCount });
    // State, advice and clicks are checked against the same flag. A text that told the shooter to
    // turn a scope that the state calls zeroed would contradict what the next solution says.
    expect(state()).toBe(isMiss ? 'misses' : 'hits');
    expect(/turn it to/.test(said)).toBe(isMiss);
    expect(/[1-9] (UP|DOWN)/.test(said)).toBe(isMiss);
  },
);

// 1 cm is 1.4 clicks, told as within 1 click. 2 cm are 2.75 clicks, which five shots show to be a
// miss, so no hit is told at all.
test.each([
  ['-1', /^hit within 1 click on /],
  ['0', /^hit on /],
  ['-2', /^$/],
])('a group %s cm off says as much of the zero as it has shown', (high, told) => {
  const { shoot, hit } = withTwoLoads();
  shoot(MATCH, 100, high, '0', { shotCount: '5' });
  expect(hit()).toMatch(told);
});

test.each([
  ['0', /^hit on /],
  ['1.6', /^hit within 1 click on /],
  ['2.2', /^hit within 2 clicks on /],
])(
  'a group %s cm downwind says how far beside it was, also where more wind may have done that',
  (right, told) => {
    const { shoot, hit } = withTwoLoads({ windSpeedKmh: 8, windFromClock: 9 });
    shoot(MATCH, 100, '0', right, { shotCount: '5' });
    expect(hit()).toMatch(told);
  },
);

// At 600 m, 24 cm low are the same angle as 4 cm at 100 m, so that shot agrees with the miss and
// leaves it standing. The next one, near the centre, can't be had from a scope that is still off,
// and ends it.
test('a miss at the zero is told no longer once the load went farther away where its clicks alone have it', () => {
  const { besideClicks, shoot } = withTwoLoads();
  shoot(MATCH, 100, '-4');
  // The same 1.375 MOA.
  shoot(MATCH, 600, '-24');
  expect(besideClicks(MATCH)).toHaveLength(2);
  shoot(MATCH, 600, '3');
  expect(besideClicks(MATCH)).toEqual(['']);
  shoot(MATCH, 100, '-4');
  // Nothing is settled for good by that: a new miss at the zero is later than the shot that spoke
  // against the old one, so it counts again.
  expect(besideClicks(MATCH)).toHaveLength(2);
});

test('a group that hits where drag may hide a miss at the zero speaks for no scope that was turned, and a nearer one does', () => {
  const { besideClicks, shoot } = withTwoLoads();
  // The same 3 MOA.
  shoot(MATCH, 100, '9');
  shoot(MATCH, 300, '27');
  shoot(MATCH, 800, '0');
  // A hit at 800 m could be a scope that shoots high with a bullet that drops more than
  // calculated, each hiding the other. So the miss stays open until the group at 300 m, where drag
  // has less room to hide it.
  expect(besideClicks(MATCH)[0]).toMatch(/hit 9 cm high at 100 m\. Zeroed since\?$/);
  shoot(MATCH, 300, '0');
  expect(besideClicks(MATCH)).toEqual(['']);
});

// A scope that shoots 6 cm high at 100 m is 42 cm high at 700 m and 48 cm at 800 m. If the load
// was 37 cm low at 700 m before, a centred group at 800 m is just what such a scope would give,
// and the miss stays. If it was centred before, the scope must have been zeroed.
test.each([
  ['0', false],
  ['-37', true],
])(
  'after a group at 700 m that hit %s cm low, one at 800 m that is no longer low leaves a scope that shoots high: %s',
  (before, isTold) => {
    const { besideClicks, shoot } = withTwoLoads({ windSpeedKmh: 0 });
    shoot(MATCH, 700, before);
    shoot(MATCH, 100, '6', '0', { shotCount: '5' });
    shoot(MATCH, 800, '0', '0', { shotCount: '8' });
    expect(besideClicks(MATCH).some((text) => text.includes('DOWN'))).toBe(isTold);
  },
);

test('a load that goes as far beside as at the zero speaks for no scope that was turned, though a wind may do that, too', () => {
  const { besideClicks, shoot } = withTwoLoads({ windSpeedKmh: 0 });
  shoot(MATCH, 100, '6', '3', { shotCount: '8' });
  // Slow bullets hide that it is high.
  shoot(MATCH, 600, '0', '16', { shotCount: '3' });
  // 3 cm right at 100 m are 18 cm at 600 m, close to the 16 cm that were seen. The sideways miss
  // is still there, so nobody has turned the scope, and the missing height is laid to the flight.
  expect(besideClicks(MATCH)[0]).toMatch(/hit 6 cm high and 3 cm right at 100 m\. Zeroed since\?$/);
  expect(besideClicks(MATCH)).toHaveLength(3);
});

// Only a group that its shooter trusts can end a miss that five shots have shown. A single shot
// may land in the centre by chance.
test.each<[what: string, isTold: boolean, group: object]>([
  ['one shot', true, { shotCount: '1' }],
  ['a group that its shooter doubts', true, { shotCount: '5', confidence: 'low' }],
  ['a group', false, { shotCount: '5' }],
])(
  'after %s farther away that hit by its clicks alone, a miss at the zero is still told: %s',
  (_, isTold, group) => {
    const { besideClicks, shoot } = withTwoLoads();
    shoot(MATCH, 100, '-4', '0', { shotCount: '5' });
    shoot(MATCH, 400, '0', '0', group);
    expect(besideClicks(MATCH)).toHaveLength(isTold ? 2 : 1);
    // Nor does it take back what a group has shown.
    shoot(MATCH, 400, '0', '0', { shotCount: '5' });
    shoot(MATCH, 400, '-16', '0', { shotCount: '1' });
    // 16 cm low at 400 m are the angle of the old miss, 4 cm at 100 m. Still, one shot is no more
    // able to bring the miss back than it was able to end it.
    expect(besideClicks(MATCH)).toEqual(['']);
  },
);

// 8 cm at 100 m would be 64 cm at 800 m, but only 14 were seen. With the barrel that the load's
// velocity belongs to, that speaks for a scope zeroed since. With a shorter one the velocity
// itself is in doubt, and a slower bullet may explain the difference.
test.each([
  ['this barrel', {}, false],
  ['another barrel', { barrelLengthMm: 500 }, true],
])('a velocity of %s leaves a miss at the zero beside a smaller one far away: %j %s', (_, barrel, isTold) => {
  const { besideClicks, shoot, edit } = withTwoLoads({ windSpeedKmh: 0 });
  // Before the shots, so that both groups belong to the barrel of the row. The empty change of the
  // first row only renews the time of the record.
  edit(barrel);
  shoot(MATCH, 100, '8', '0', { shotCount: '5' });
  shoot(MATCH, 800, '14', '0', { shotCount: '5' });
  expect(besideClicks(MATCH).length > 1).toBe(isTold);
});

// 8 cm left at 100 m are 48 cm at 600 m. A group that goes exactly that far shows the scope as it
// was, so its height is due to the flight. One that is centred both ways shows a scope that was
// turned.
test.each([
  ['0', false],
  ['-48', true],
])(
  'a group far away at the right height and %s cm beside leaves what the load missed at the zero: %s',
  (beside, isTold) => {
    const { besideClicks, shoot } = withTwoLoads({ windSpeedKmh: 0 });
    shoot(MATCH, 100, '8', '-8', { shotCount: '5' });
    shoot(MATCH, 600, '0', beside, { shotCount: '5' });
    expect(besideClicks(MATCH).some((text) => text.includes('DOWN'))).toBe(isTold);
  },
);

// 4.6 cm low at 80 m would be 40 cm low at 700 m, but the later group was 3 cm high there. The two
// can't both hold for one setting of the scope, so no clicks are built on the older one, at its
// own distance or beyond.
test.each([80, 100, 300])(
  'a miss at the zero that a later group speaks against asks for no clicks at %i m',
  (distanceM) => {
    const { shoot, sentFor } = withTwoLoads({ windSpeedKmh: 0 });
    shoot(MATCH, 80, '-4.6', '0', { shotCount: '5' });
    shoot(MATCH, 700, '3', '0', { shotCount: '3' });
    const learned = learnedMisses(sentFor(distanceM), sentFor(distanceM).lastSolution!);
    // Something may still be told of the shots; only what asks for clicks has to be gone.
    expect(learned.filter(({ neededClicks }) => neededClicks)).toEqual([]);
  },
);

// Without the word, the shot at 600 m would end the miss, as in an earlier test with the same
// numbers. With it that shot is laid to the flight. The second shot 4 cm low agrees with the word
// and doesn't open the question again.
test('a miss at the zero stands by its owner’s word, whatever is shot later, and so does another like it', () => {
  const { besideClicks, shoot, answer } = withTwoLoads();
  shoot(MATCH, 100, '-4');
  answer(MATCH, 'NOT ZEROED SINCE');
  shoot(MATCH, 100, '-4');
  shoot(MATCH, 600, '3');
  expect(besideClicks(MATCH)).toHaveLength(2);
});

// Each round is a knock that shows 6 cm high at 100 m and then a centred group at 500 m, where
// such a scope would hit 30 cm high. Read as one scope that was never touched, these would ask for
// clicks at 500 m that nobody needs.
test('a scope that was knocked and zeroed twice in silence asks for no clicks where the load hit each time', () => {
  const { shoot, sentFor } = withTwoLoads({ windSpeedKmh: 0 });
  const group = { shotCount: '5' };
  for (const _ of ['once', 'again']) {
    shoot(MATCH, 100, '6', '0', group);
    shoot(MATCH, 500, '0', '0', group);
  }
  shoot(MATCH, 100, '0', '0', group);
  expect(learnedMisses(sentFor(500), sentFor(500).lastSolution!)).toEqual([]);
});

// The centred group at 800 m looks at first like a scope that was zeroed. After hunting load is
// zeroed again, match load is 6 cm high once more: that is how the loads differ, so the scope shot
// high at 800 m as well and the drop there was greater than calculated.
test('a load that misses as before once the scope is zeroed with another one did so all the while: what hit in between tells of its flight', () => {
  const { shoot, sentFor, answer } = withTwoLoads({ windSpeedKmh: 0 });
  const group = { shotCount: '5' };
  answer(HUNTING, 'ZEROED WITH THIS LOAD');
  shoot(MATCH, 100, '6', '0', group);
  shoot(MATCH, 800, '0', '0', group);
  answer(HUNTING, 'ZEROED AGAIN WITH THIS LOAD');
  shoot(MATCH, 400, '17', '0', group);
  shoot(MATCH, 100, '6', '0', group);
  const document = sentFor(800);
  const { elevationClicks } = document.lastSolution!;
  const [learned] = learnedMisses(document, document.lastSolution!);
  // Centred with the calculated clicks at 800 m, the load needs exactly these again, and not fewer
  // for its 6 cm at the zero. Both ends of the pair are the same number.
  expect(learned?.neededClicks).toEqual([elevationClicks, elevationClicks]);
});

// 1.6 cm by a single shot may be chance, while three shots 19 cm low at 600 m are not. If the
// single shot counted as a new zero, what the group has shown would be set aside as belonging to
// another one.
test('one shot at the zero that may be chance leaves what a group has shown farther away', () => {
  const { shoot, sentFor } = withTwoLoads({ windSpeedKmh: 0 });
  shoot(MATCH, 600, '-19', '0', { shotCount: '3' });
  shoot(MATCH, 100, '1.6', '0', { shotCount: '1' });
  const [learned] = learnedMisses(sentFor(600), sentFor(600).lastSolution!);
  expect(learned).toMatchObject({ side: 'low', isOfOtherZero: false });
});

// A scope 2 cm high at 100 m should hit 8 cm high at 400 m, yet the group was centred. Either the
// scope was zeroed or the load drops more than calculated, and two centimetres are too few to
// decide, so the shooter hears of both.
test('a small miss at the zero and a group farther away that speaks against it are both told', () => {
  const { besideClicks, shoot, sent } = withTwoLoads({ windSpeedKmh: 0 });
  shoot(MATCH, 100, '2', '0', { shotCount: '5' });
  shoot(MATCH, 400, '0', '0', { shotCount: '3' });
  expect(besideClicks(MATCH)[1]).toContain('If not zeroed since its miss at the zero');
  expect(learnedMisses(sent(), sent().lastSolution!).map(({ side }) => side)).toEqual(['low']);
});

test('what a load did at the zero, or is said to have done, says nothing of another charge', () => {
  const hotter = { ...MATCH, powderChargeGrains: MATCH.powderChargeGrains + 1 };
  const unknown = ['The 100 m zero is not confirmed with Match load since its recipe was changed.'];
  const { besideClicks, shoot, answer } = withTwoLoads();
  shoot(MATCH, 100, '-4');
  expect(besideClicks(MATCH)).toHaveLength(2);
  // The changed load has the id of the old one, so it takes its place in the record. The
  // observations remember the recipe that they were shot with, and one grain more is a load whose
  // hits nobody has seen.
  expect(besideClicks(hotter)).toEqual(unknown);
  // A corrected tenth of a grain hits where the others did.
  const corrected = { ...MATCH, powderChargeGrains: MATCH.powderChargeGrains + 0.1 };
  expect(besideClicks(corrected)).toEqual(besideClicks(MATCH));

  answer(MATCH, 'TURNED SINCE, SCALES SET TO 0');
  expect(besideClicks(MATCH)).toEqual(['']);
  // The owner's word is still quoted with its day but no longer trusted, so the reader learns why
  // the zero is open again.
  expect(besideClicks(hotter)).toEqual([
    'By your word of 1 May, Match load hits at 100 m. Since then, its recipe was changed.',
  ]);
});

// 10 cm at 100 m are 13.75 clicks, hence 13 or 14 once they are rounded with the rest.
test('a load that hits beside at the zero needs the same clicks at every distance, unless the wind may have done it', () => {
  const { besideClicks, shoot } = withTwoLoads();
  shoot(MATCH, 100, '0', '10');
  for (const distanceM of [100, 300]) {
    expect(besideClicks(MATCH, distanceM)).toEqual([
      expect.stringMatching(/, 0 clicks hit 10 cm right at 100 m\. Zeroed since\?$/),
      expect.stringMatching(/^If not zeroed since its miss at the zero: \+\s1[34]\sLEFT$/),
    ]);
  }
  shoot(MATCH, 100, '-4', '-10');
  expect(besideClicks(MATCH)).toEqual([
    expect.stringContaining(', 0 clicks hit 4 cm low and 10 cm left at 100 m.'),
    expect.stringContaining('If not zeroed since its miss at the zero'),
    expect.stringContaining('If not zeroed since its miss at the zero'),
  ]);

  // This wind carries to the left. A shot 5 cm left may have met more of it than was entered, but
  // one 5 cm right went against it, and only the scope explains that.
  const inWind = withTwoLoads({ windSpeedKmh: 30, windFromClock: 3 });
  // The wind had died down, or blew harder than anybody thought.
  for (const impactHorizontal of ['0', '-5']) {
    inWind.shoot(MATCH, 100, '0', impactHorizontal);
    expect(inWind.besideClicks(MATCH)).toEqual(['']);
  }
  inWind.shoot(MATCH, 100, '0', '5');
  expect(inWind.besideClicks(MATCH)).toHaveLength(2);
});

test('the owner’s word counts until a later one or a later shot, and a new zero ends what was known of the old one', () => {
  const { besideClicks, shoot, answer } = withTwoLoads();
  answer(MATCH, 'ZEROED WITH THIS LOAD');
  expect(besideClicks(HUNTING)[0]).toMatch(/^The 100 m zero is that of Match load/);
  answer(HUNTING, 'IT HITS THERE, TOO');
  // A word that this load hits there, too, adds to the zero and takes nothing from the first load.
  // Turning the scope, as further down, leaves only the load that it was turned for.
  expect([besideClicks(MATCH), besideClicks(HUNTING)]).toEqual([[''], ['']]);
  answer(HUNTING, 'LATER');

  shoot(MATCH, 100, '-4');
  expect(besideClicks(MATCH)).toHaveLength(2);
  answer(MATCH, 'TURNED SINCE, SCALES SET TO 0');
  expect(besideClicks(MATCH)).toEqual(['']);
  expect(besideClicks(HUNTING)[0]).toMatch(/^The 100 m zero is that of Match load/);
});

// Shots are fired in the order of the row, a minute or more apart, and the caution is then read
// for the load named after them, which may not be the one shot last. No word is given, so
// everything told is drawn from the shots alone.
test.each<[what: string, shots: [load: typeof MATCH, high: string][], of: typeof MATCH, told: RegExp]>([
  [
    'a miss that hits now',
    [
      [MATCH, '0'],
      [HUNTING, '-4'],
      [HUNTING, '0'],
    ],
    MATCH,
    /^Match load hit at 100 m on 1 May\. With Hunting load, 0 clicks hit 4 cm low at 100 m, then 0 clicks hit dead centre at 100 m on 1 May\. Zeroed since\?$/,
  ],
  [
    'a miss that went to the other side',
    [
      [MATCH, '0'],
      [HUNTING, '-4'],
      [HUNTING, '4'],
    ],
    MATCH,
    /^Match load hit at 100 m on 1 May\. .* low at 100 m, then 0 clicks hit 4 cm high at 100 m on 1 May\. Zeroed since\?$/,
  ],
  [
    'a load that only missed',
    [
      [MATCH, '0'],
      [HUNTING, '-4'],
      [HUNTING, '-4'],
    ],
    MATCH,
    /^$/,
  ],
  [
    'two hits',
    [
      [MATCH, '0'],
      [HUNTING, '0'],
      [HUNTING, '0.5'],
    ],
    MATCH,
    /^$/,
  ],
  [
    'a miss since then',
    [
      [HUNTING, '-4'],
      [MATCH, '4'],
      [HUNTING, '0'],
    ],
    MATCH,
    /hit 4 cm high at 100 m\. Zeroed since/,
  ],
  [
    'one turn that mended both',
    [
      [HUNTING, '-4'],
      [MATCH, '-4'],
      [HUNTING, '0'],
      [MATCH, '0'],
    ],
    HUNTING,
    /^$/,
  ],
  [
    'another load misses, and none is known to hit',
    [[HUNTING, '-6']],
    MATCH,
    /not confirmed with Match load\. On 1 May.* 6 cm low at 100 m\. That was with Hunting load: the scope may be off\.$/,
  ],
  [
    'another load had hit, and misses',
    [
      [MATCH, '0'],
      [HUNTING, '0'],
      [HUNTING, '-9'],
    ],
    MATCH,
    /^Match load hit at 100 m on 1 May\. Since then Hunting load, which had hit there, misses: .*9 cm low.* The scope may have been knocked\.$/,
  ],
])('what shots say of a scope that nobody says was turned: %s', (_, shots, of, told) => {
  const { besideClicks, shoot } = withTwoLoads();
  // Each one is saved before the next is fired, since a shot is judged by what was known until
  // then.
  for (const [load, high] of shots) shoot(load, 100, high);
  expect(besideClicks(of)[0]).toMatch(told);
});

test('a hit at the zero stands with what speaks for a turned scope since, until its shooter says what it was', () => {
  const group = { shotCount: '5' };
  const { besideClicks, shoot, answer } = withTwoLoads({ windSpeedKmh: 0 });
  shoot(MATCH, 100, '0', '0', group);
  shoot(HUNTING, 100, '-4', '0', group);
  // The first two groups alone give no doubt: two loads may hit 4 cm apart. But such a load should
  // go 16 cm low at 400 m.
  expect(besideClicks(MATCH)).toEqual(['']);
  // Only farther away did it go as if the scope had been zeroed with it.
  shoot(HUNTING, 400, '0', '0', group);
  // The centred group at 400 m contradicts the 4 cm, which suggests a scope zeroed with hunting
  // load. That would have moved match load, so its hit is told with the doubt beside it and not
  // taken away.
  expect(besideClicks(MATCH)).toEqual([
    'Match load hit at 100 m on 1 May. With Hunting load, 0 clicks hit 4 cm low at 100 m, then 31 UP hit dead centre at 400 m on 1 May. Zeroed since?',
  ]);
  answer(MATCH, 'NOT ZEROED SINCE');
  expect(besideClicks(MATCH)).toEqual(['']);
});

// 4.1 cm are 5.6 clicks, which must not turn into a whole 6 when the question becomes a fact.
// Otherwise the shooter would read another number after confirming what he had read.
test('who has answered that a scope wasn’t zeroed since reads as many clicks as before, at each distance', () => {
  const { besideClicks, shoot, answer } = withTwoLoads();
  shoot(MATCH, 100, '+4.1', '0', { shotCount: '5' });
  const told = () =>
    [300, 350, 400, 450, 500, 550, 600].map(
      (distanceM) => /\d+\sDOWN/.exec(besideClicks(MATCH, distanceM)[1]!)?.[0],
    );
  const before = told();
  // Guards the test itself: were the clicks the same at all these distances, an answer that rounds
  // the miss on its own could pass unseen.
  expect(new Set(before).size).toBe(2);
  answer(MATCH, 'NOT ZEROED SINCE');
  expect(told()).toEqual(before);
});

test('clicks have a miss at the zero in them once its shooter says that the scope wasn’t zeroed since', () => {
  const { besideClicks, shoot, answer, sent } = withTwoLoads({
    windSpeedKmh: 30,
    windFromClock: 12,
    shotAngleDeg: -30,
  });
  // Reads the large number and how many different elevations are offered beside it. While the
  // question is open there is a dial with the miss and one without for each wind case, so the
  // answer halves their count.
  const clicksAt = () => {
    const document = sent();
    const solution = document.lastSolution!;
    const corrections = correctionsOf(document, solution);
    return {
      elevation: largeClicks('elevation', solution, corrections).clicks,
      dials: new Set(dialsBeside(solution, corrections).map(({ elevationClicks }) => elevationClicks)).size,
    };
  };
  shoot(MATCH, 100, '-4');
  const open = clicksAt();
  answer(MATCH, 'NOT ZEROED SINCE');
  expect(besideClicks(MATCH)).toEqual([
    expect.stringMatching(/1 DOWN hit 4 cm low at 100 m 30° down\. By your word, not zeroed since\.$/),
    expect.stringMatching(/ in level wind, as across a valley$/),
    '6\u00a0UP for its miss at the zero included',
  ]);
  const { zeroings } = sent();
  // Joining with an empty list must change nothing, or each exchange between phones would alter
  // the record.
  expect(joinZeroings(zeroings, [])).toEqual(zeroings);
  // The 4 cm are 5.5 clicks and come out as 6 here. They move from the small texts into the large
  // number, and the dials without them are gone.
  expect(clicksAt()).toEqual({ elevation: open.elevation + 6, dials: open.dials / 2 });
  answer(MATCH, 'SAID BY MISTAKE');
  expect(clicksAt()).toEqual(open);

  answer(MATCH, 'NOT ZEROED SINCE');
  // Farther away it went as if it hit at the zero: by that word, this is its flight.
  shoot(MATCH, 400, '0', '0', { shotCount: '5' });
  expect(besideClicks(MATCH)[0]).toMatch(/By your word, not zeroed since\.$/);
  shoot(MATCH, 100, '-4.5');
  // 4.5 cm low is near enough to the 4 cm that the owner has spoken of, so the word holds. 8 cm is
  // another miss, and the question comes back.
  expect(besideClicks(MATCH)[0]).toMatch(/By your word, not zeroed since\.$/);
  shoot(MATCH, 100, '-8');
  expect(besideClicks(MATCH)[0]).toMatch(/Zeroed since\?$/);
});

test('a miss at the zero and the clicks that it is added to are rounded once, together', () => {
  const { shoot, answer, sentFor } = withTwoLoads();
  // 3.1 cm at 100 m are 4.3 clicks of a quarter MOA.
  shoot(MATCH, 100, '3.1');
  const roundedOff = (distanceM: number) => {
    const document = sentFor(distanceM);
    const solution = document.lastSolution!;
    const click = clickRadians(solution.inputs);
    // The miss as an angle, 3.1 cm over 100 m, in clicks. It is subtracted because a load that
    // hits high needs less elevation.
    const exact = solution.elevationRadSigned / click - 0.00031 / click;
    // The last dial is the one that has the miss in it, both while the question is open and after
    // the answer, when it is the only choice for the zero.
    return exact - dialsBeside(solution, correctionsOf(document, solution)).at(-1)!.elevationClicks;
  };
  const distances = [200, 250, 300, 350, 400, 450, 500, 550, 600, 650, 700];
  const asked = distances.map(roundedOff);
  answer(MATCH, 'NOT ZEROED SINCE');
  // One rounding is off by half a click at most, and a little is left for the calculation.
  // Rounding miss and elevation apart could add up to nearly a whole click.
  for (const off of [...asked, ...distances.map(roundedOff)]) expect(Math.abs(off)).toBeLessThan(0.52);
});

// The centred shot of hunting load comes after a known miss and a word that mended it. Taken for a
// second turn, it would throw doubt on match load, which had hit in between.
test('a scope that was zeroed by the owner’s word is turned no second time by the shot that proves it', () => {
  const { besideClicks, shoot, answer } = withTwoLoads();
  shoot(HUNTING, 100, '-4');
  answer(HUNTING, 'TURNED SINCE, SCALES SET TO 0');
  shoot(MATCH, 100, '0');
  shoot(HUNTING, 100, '0');
  expect([besideClicks(MATCH), besideClicks(HUNTING)]).toEqual([[''], ['']]);
});

test('where one phone says that the scope was zeroed, and the other one later that it wasn’t, both may be right', () => {
  const { shoot, sent } = withTwoLoads({ windSpeedKmh: 0 });
  shoot(MATCH, 100, '4');
  const document = sent();
  const solution = document.lastSolution!;
  // Both words start from the same document, as on two phones that haven't exchanged anything yet.
  // The time has to move on between them, or neither would be the later one.
  const zeroed = withWordOnZero(document, solution, true);
  now();
  const notZeroed = withMissStanding(document, solution);
  const zeroings = joinZeroings(zeroed.zeroings, notZeroed.zeroings);
  // The later word doesn't cancel the earlier one, since its phone had not heard it. The miss
  // stays visible, but as an open question.
  expect(zeroText({ ...document, zeroings }, solution)).toMatch(/4 cm high at 100 m\. Zeroed since\?$/);
});

// A word can end another load's zero and a known miss. Taking it back has to restore both, for
// which the words that it replaced must have been kept.
test.each<[word: string, missed: typeof MATCH | null]>([
  ['ZEROED AGAIN WITH THIS LOAD', null],
  ['IT HITS THERE, TOO', null],
  ['TURNED SINCE, SCALES SET TO 0', HUNTING],
])(
  '%s, pressed by mistake, is taken back with all that it ended, also once another phone has heard it',
  (word, missed) => {
    const { besideClicks, shoot, answer, sent } = withTwoLoads();
    answer(MATCH, 'ZEROED WITH THIS LOAD');
    if (missed) shoot(missed, 100, '-4');
    const told = () => [besideClicks(MATCH), besideClicks(HUNTING)];
    const before = told();
    expect(before[1]).not.toEqual(['']);
    answer(HUNTING, word);
    // What the other phone knows: the mistaken word, before it was taken back.
    const heard = sent().zeroings;
    expect(besideClicks(HUNTING)).toEqual(['']);
    answer(HUNTING, 'IT HITS THERE', checkWordOnZero);
    expect(besideClicks(HUNTING)).toEqual(['']);
    answer(HUNTING, 'SAID BY MISTAKE', checkWordOnZero);
    expect(told()).toEqual(before);
    const { zeroings } = sent();
    // Checked in both directions, since either phone may be the one that joins. If the other
    // phone's copy could bring the word back, a mistake would return with each exchange.
    expect(joinZeroings(heard, zeroings)).toEqual(zeroings);
    expect(joinZeroings(zeroings, heard)).toEqual(zeroings);
    // The same word must still be possible afterwards: taking back the first one must not silence
    // a later one.
    answer(HUNTING, word);
    expect(besideClicks(HUNTING)).toEqual(['']);
  },
);

// Tells one story twice, with and without a word that is taken back. The expected clicks come from
// the plain run, so the test shows that the mistake leaves no trace even though the zero distance
// was changed between word and retraction.
test('a word by mistake is taken back also once the zero distance was put right: shots of before count from there then', () => {
  const told = (word?: string) => {
    const { shoot, answer, edit, correct, sentFor } = withTwoLoads({ windSpeedKmh: 0 }, [MATCH]);
    edit({ zeroDistanceM: 300 });
    shoot(MATCH, 600, '-110', '0', { shotCount: '3' });
    shoot(MATCH, 300, '-40', '0', { shotCount: '5' });
    if (word) answer(MATCH, word);
    correct({ zeroDistanceM: 100 }, 'IT IS ZEROED THERE');
    if (word) answer(MATCH, 'SAID BY MISTAKE');
    answer(MATCH, 'ZEROED WITH THIS LOAD', checkZero, 'ZEROED BEFORE');
    const document = sentFor(600);
    return learnedMisses(document, document.lastSolution!).map(({ neededClicks }) => neededClicks);
  };
  const clicks = told();
  expect(clicks).toEqual([[65, 65]]);
  expect(told('TURNED SINCE, SCALES SET TO 0')).toEqual(clicks);
});

test.each([
  ['confirmed one after the other', HUNTING],
  ['of which one is proven at a distance', { ...HUNTING, verified: true }],
])('two loads that share a zero keep it, %s', (_, other) => {
  const { besideClicks, answer } = withTwoLoads({}, [MATCH, other]);
  // Without a label the last button is pressed, the one offered most. The match load comes again
  // at the end, because confirming the second load must not have cost the first one its zero.
  for (const load of [MATCH, other, MATCH]) {
    answer(load);
    expect(besideClicks(load)).toEqual(['']);
  }
  expect(besideClicks(other)).toEqual(['']);
  answer({ ...other, powderChargeGrains: 40, verified: false }, 'ZEROED AGAIN WITH THIS LOAD');
  expect(besideClicks(MATCH)[0]).toContain('not confirmed with Match load');
});

test.each<[what: string, load: typeof MATCH, distanceM: number]>([
  ['another load did at the zero', HUNTING, 100],
  ['the load itself did farther away', MATCH, 400],
])(
  'a word that a load hits at the zero ends nothing that %s, unless the scope was turned',
  (_, shot, distanceM) => {
    const known = ['IT HITS THERE', 'ZEROED AGAIN WITH THIS LOAD'].map((label) => {
      const { besideClicks, shoot, answer, sent } = withTwoLoads({ windSpeedKmh: 0 });
      // The miss is 5 cm at 100 m or 20 cm at 400 m, the same angle in both rows.
      shoot(shot, distanceM, String(-distanceM / 20));
      expect(answer(MATCH, label)).toContain('what was shot before counts no longer');
      expect(besideClicks(MATCH)).toEqual(['']);
      const [, ...added] = besideClicks(HUNTING);
      // Adds up what is still known: clicks for hunting load at the zero, and misses of match load
      // farther away. Each row shoots only one of these, so 1 means that it was kept and 0 that it
      // was ended.
      return added.length + learnedMisses(sent(), sent().lastSolution!).length;
    });
    expect(known).toEqual([1, 0]);
  },
);

// The miss is shot after the results but before they are applied. Going by the time of applying
// would count it as made up for by a calibration that has never seen it.
test('a calibration makes up for no miss at the zero that was shot after its results, whenever it is applied', () => {
  const { besideClicks, shoot, calibrate } = withTwoLoads();
  calibrate(() => shoot(MATCH, 100, '-4'));
  expect(besideClicks(MATCH)).toHaveLength(2);
});

// The shots at 500 and 600 m lie between the miss and the word. Whether they were fired before or
// after the scope was turned changes what they mean from the new zero, by the 5 clicks between the
// rows.
test.each([
  ['ZEROED BEFORE', [[48, 48]]],
  // The scope was turned 5 clicks up after them.
  ['ZEROED LATER', [[43, 43]]],
])(
  'shots since a miss at the zero, and %s, count from the next one by when that was, and not by when somebody says so',
  (since, needed) => {
    const { shoot, answer, sentFor, hit } = withTwoLoads({ windSpeedKmh: 0 });
    shoot(MATCH, 100, '-4');
    for (const distanceM of [500, 600]) {
      vi.setSystemTime(Date.now() + 24 * 3_600_000);
      shoot(MATCH, distanceM, String(-distanceM / 40));
    }
    vi.setSystemTime(Date.now() + 24 * 3_600_000);
    answer(MATCH, 'TURNED SINCE, SCALES SET TO 0', checkZero, since);
    // One day was added before each of the two shots and one more before the word: shots on 1, 2
    // and 3 May, the word on the 4th.
    expect(hit()).toBe('hits by your word of 4 May');
    const learned = learnedMisses(sentFor(500), sentFor(500).lastSolution!);
    expect(learned.map(({ neededClicks }) => neededClicks)).toEqual(needed);
  },
);

// Tells which changes leave a miss at 600 m standing. A zero that was confirmed before and is
// confirmed again makes it part of the flight, so its height is kept. With another barrel the
// flight is a different one, and from an unproven zero nobody knows how much of the miss was the
// scope's.
test.each<[what: string, confirmed: string, later: 'word' | 'remounted' | 'rebarrelled', told: string[]]>([
  ['the scope was zeroed anew', 'shot', 'word', ['low']],
  ['the scope was zeroed anew, as it was before by its owner’s word', 'word', 'word', ['low']],
  ['the scope was mounted anew', 'shot', 'remounted', ['low']],
  ['the barrel was changed', 'shot', 'rebarrelled', []],
  ['an unproven zero was mended', '', 'word', []],
])('what a load missed by farther away, once %s', (_, confirmed, later, told) => {
  const { shoot, answer, edit, sentFor, besideClicks } = withTwoLoads({ windSpeedKmh: 0 });
  edit({ scope: 'Long scope' });
  if (confirmed === 'shot') shoot(MATCH, 100, '0');
  if (confirmed === 'word') answer(MATCH, 'ZEROED WITH THIS LOAD');
  shoot(MATCH, 600, '-30', '26');
  const misses = () => learnedMisses(sentFor(600), sentFor(600).lastSolution!);
  const sides = () => misses().map(({ side }) => side);
  expect(sides()[0]).toBe('low');
  // Off and on again, with the same name at the end. The record still takes this for a new
  // mounting.
  if (later === 'remounted') {
    edit({ scope: '' });
    edit({ scope: 'Long scope' });
  }
  if (later === 'rebarrelled') edit({ barrelLengthMm: 510 });
  if (later !== 'word') shoot(MATCH, 100, '0');
  else {
    shoot(HUNTING, 100, '-4');
    answer(HUNTING, 'TURNED SINCE, SCALES SET TO 0');
    answer(MATCH, 'ZEROED AGAIN WITH THIS LOAD');
  }
  expect(besideClicks(MATCH)).toEqual(['']);
  // The 26 cm to the side are not kept in any of these cases; only the height is.
  expect(sides()).toEqual(told);
  // The clicks for a miss at the zero of now come on top of those for its flight.
  const needed = () => misses()[0]?.neededClicks?.[0] ?? 0;
  const before = needed();
  shoot(MATCH, 100, '-4');
  // 4 cm at the zero are 5.5 clicks, and rounding twice allows one click of difference. Rows in
  // which nothing was left to ask for are passed over, as there is nothing to add to.
  if (before) expect(Math.abs(needed() - before - 5.5)).toBeLessThan(1);
});

// The hit is saved before the barrel is entered, so by the record it seems to belong to the old
// barrel. Only when the owner dates the change back to before that hit does it count for the new
// one.
test.each(['a result', 'their word'])(
  'a zero with a new barrel holds that its owner entered only later, by %s',
  (by) => {
    const { shoot, answer, edit, sentFor, besideClicks } = withTwoLoads({ windSpeedKmh: 0 });
    shoot(MATCH, 100, '-10');
    const since = now();
    if (by === 'a result') shoot(MATCH, 100, '0');
    else answer(MATCH, 'TURNED SINCE, SCALES SET TO 0');
    edit({ barrelLengthMm: 510 });
    expect(besideClicks(MATCH)[0]).toContain('barrel or mount was changed');
    const saySince = (at: string) => {
      const [rifle] = sentFor(100).rifles as [RifleProfile];
      // Takes the newest change on record and gives it another day, through the same merge as any
      // edit.
      edit(withMountedSince(rifle, lastChanges(rifle)[0]!, at));
    };
    saySince(now());
    // By then it was on: nobody has said the day.
    expect(besideClicks(MATCH)[0]).toMatch(/barrel or mount was changed\.$/);
    saySince(since);
    expect(besideClicks(MATCH)).toEqual(['']);
  },
);

// The old group showed hunting load 3 cm low before the knock. The owner's word on it said nothing
// of what came later, so it is no help once match load, which had hit, goes 10 cm low.
test('a scope that was knocked for one load is in doubt for another one, whatever was said of it before', () => {
  const { shoot, answer, besideClicks } = withTwoLoads({ windSpeedKmh: 0 });
  shoot(MATCH, 100, '0');
  shoot(HUNTING, 100, '-3');
  answer(HUNTING, 'NOT ZEROED SINCE');
  expect(besideClicks(HUNTING)[0]).toMatch(/By your word, not zeroed since\.$/);
  shoot(MATCH, 100, '-10');
  // By how much it misses now, that old group doesn't tell.
  expect(besideClicks(HUNTING)).toEqual([
    expect.stringMatching(
      /Since then Match load, which had hit there, misses: .* The scope may have been knocked\.$/,
    ),
  ]);
  expect(answer(HUNTING, 'LATER')).not.toContain('turn it to');
});

// 10 cm low are 13.75 clicks, rounded to 14, for a load that hits where match load does. One that
// was 3 cm lower before is 13 cm low now, which makes 17.9, rounded to 18.
test.each<[seenCm: string, of: typeof MATCH, clicks: number]>([
  ['', MATCH, 14],
  ['', HUNTING, 14],
  ['-3', MATCH, 18],
])(
  'a knocked scope is off for each load of the rifle, also for one that had hit %j cm high there, as its owner says of %s',
  (seenCm, answered, clicks) => {
    const group = { shotCount: '8' };
    const { shoot, answer, besideClicks, sent } = withTwoLoads({ windSpeedKmh: 0 });
    shoot(MATCH, 100, '0', '0', group);
    if (seenCm) shoot(HUNTING, 100, seenCm, '0', group);
    shoot(MATCH, 400, '0', '0', group);
    // 12 cm low at 400 m are the 3 cm at 100 m again, so this group agrees with what was seen at
    // the zero and speaks for no turn.
    shoot(HUNTING, 400, seenCm ? '-12' : '0', '0', group);
    shoot(MATCH, 100, '-10', '0', group);
    expect(besideClicks(HUNTING)).toEqual([expect.stringMatching(/The scope may have been knocked\.$/)]);
    // Match load is active in these documents, so the solution is lent to hunting load by its id.
    const ofHunting = () => {
      const document = sent();
      return { ...document.lastSolution!, loadId: HUNTING.id };
    };
    expect(isZeroLost(sent(), ofHunting())).toBe(true);
    answer(answered, 'NOT ZEROED SINCE');
    expect(besideClicks(HUNTING)).toEqual([
      expect.stringMatching(
        `Match load, which had hit there, misses: .* Hunting load needs ${clicks} UP / 0 there.* not zeroed since`,
      ),
      `${clicks}\u00a0UP for its miss at the zero included`,
    ]);
    // Nobody has seen where the other one hits beside it.
    expect(isZeroOfOther(sent(), ofHunting())).toBe(!seenCm);
    // What it did before the knock asks for no other clicks.
    const document = { ...sent(), activeLoadId: HUNTING.id };
    expect(learnedMisses(document, ofHunting()).filter(({ neededClicks }) => neededClicks)).toEqual([]);
    answer(MATCH, 'TURNED SINCE, SCALES SET TO 0');
    // Turning the scope for match load takes the 10 cm of the knock away for both. What stays is
    // the 3 cm between the loads, 4 clicks, if it was ever seen.
    expect(besideClicks(HUNTING)[1]).toBe(seenCm ? '4\u00a0UP for its miss at the zero included' : undefined);
  },
);

/**
 * The id follows from the role alone, so two rifles that get the same role here have the very same
 * part and not just one of the same name.
 */
const attached = (role: string) => ({ role, componentId: `own-${role}`, attachedAt: '' });

// Separates changes that can move the point of impact from those that only describe the rifle
// better. Naming the stock or the barrel moves nothing, and neither does a click measured as
// 0.2425 instead of 0.25, but a click in another unit means another turret.
test.each<[what: string, change: Partial<RifleProfile>, state: string]>([
  ['another scope', { scope: 'Other 5-25' }, 'unknown'],
  ['a higher mount', { sightHeightMm: 61 }, 'unknown'],
  ['another mount of the same height', { componentAttachments: [attached('mount')] }, 'unknown'],
  ['a name for the barrel that was always on', { componentAttachments: [attached('barrel')] }, 'hits'],
  ['a saved part for the stock', { componentAttachments: [attached('stock')] }, 'hits'],
  ['another barrel', { barrelLengthMm: 510 }, 'unknown'],
  ['another turret', { clickUnit: 'mil', clickValue: 0.1 }, 'unknown'],
  ['clicks that were measured to be 3 % less', { clickValue: 0.2425 }, 'hits'],
  ['the whole name of the same scope', { scope: 'Long scope 5-25x56' }, 'hits'],
])('with %s, what was known of the zero is %s', (_, change, state) => {
  // Both sources of a zero, the owner's word and a shot, have to be ended or kept by the same
  // changes.
  const told = ['ZEROED WITH THIS LOAD', 'shot'].map((way) => {
    const shooter = withTwoLoads();
    shooter.edit({ scope: 'Long scope' });
    if (way === 'shot') shooter.shoot(MATCH, 100, '0.5');
    else shooter.answer(MATCH, way);
    expect(shooter.state()).toBe('hits');
    shooter.edit(change);
    return shooter.state();
  });
  expect(told).toEqual([state, state]);
});

test.each<[what: string, off: Partial<RifleProfile>]>([
  ['a scope that was on another rifle', { scope: 'Other 5-25' }],
  ['a scope that was only taken off', { scope: '' }],
  ['a mount that was off', { componentAttachments: [] }],
])('put back, %s has no zero until somebody says or shoots it', (_, off) => {
  const mounted = { scope: 'Long scope', componentAttachments: [attached('mount')] };
  for (const way of ['typed', 'ZEROED WITH THIS LOAD', 'shot']) {
    const { edit, shoot, answer, besideClicks, sent } = withTwoLoads({}, [MATCH]);
    const isLost = () => isZeroLost(sent(), sent().lastSolution!);
    edit(mounted);
    if (way === 'shot') shoot(MATCH, 100, '0.5');
    else if (way !== 'typed') answer(MATCH, way);
    expect(besideClicks(MATCH)).toEqual(['']);
    // Afterwards each field reads as it did before, so a comparison of old and new values would
    // find nothing. The doubt has to come from the trace that taking it off has left.
    edit(off);
    edit(mounted);
    const seen =
      'Match load hit within 1 click at 100 m on 1 May. Since then, scope, barrel or mount was changed on 1 May.';
    // A shot leaves something to quote, 0.5 cm high being within 1 click, and the change is told
    // after it. A mere word, or a single load that needed none, leaves only the general text.
    expect(besideClicks(MATCH), way).toEqual([way === 'shot' ? seen : REMOUNTED]);
    expect(isLost()).toBe(true);
    answer(MATCH, 'ZEROED WITH THIS LOAD');
    expect(besideClicks(MATCH)).toEqual(['']);
    expect(isLost()).toBe(false);
    // A longer name that begins with the old one is taken for the same scope, and notes have no
    // bearing on it.
    edit({ notes: 'Cleaned.', scope: 'Long scope 5-25x56' });
    expect(besideClicks(MATCH)).toEqual(['']);
  }
});

test('whoever zeroes a scope on one rifle outdates its zero on every other that has this very scope', () => {
  const { edit, sent, answer, besideClicks } = withTwoLoads({}, [MATCH]);
  edit({ componentAttachments: [attached('scope')] });
  answer(MATCH, 'ZEROED WITH THIS LOAD');
  const here = sent();
  const [rifle] = here.rifles as [RifleProfile];
  // Puts a second rifle beside the first, zeroes it there a minute later, then applies `later` to
  // its record. Gives what is told of the first rifle, before and after its owner confirms the
  // zero here.
  const besides = (change: Partial<RifleProfile>, later: Partial<RifleProfile> = {}) => {
    const other = { ...rifle, id: 'other', name: 'Karoo 20', ...change };
    const { lastSolution } = here;
    const both = { ...here, rifles: [rifle, other] };
    const there = { ...lastSolution!, rifleId: other.id, loadId: 'load-20' };
    now();
    const zeroed = withWordOnZero(both, there, true);
    const document = { ...zeroed, rifles: [rifle, { ...other, ...later }] };
    return [
      zeroText(document, lastSolution!),
      zeroText(withWordOnZero(document, lastSolution!, false), lastSolution!),
    ];
  };
  const outdated = (scope: string) => [
    `The 100 m zero is not confirmed with Match load since ${scope} was zeroed on Karoo 20.`,
    '',
  ];
  expect(besideClicks(MATCH)).toEqual(['']);
  // The other rifle's record still has the part, so the text speaks cautiously of a scope of this
  // name. Where that record has let it go, as in the next case, it says that it is the scope.
  expect(besides({})).toEqual(outdated('a scope of this name'));
  // It has gone back to the first rifle for good.
  expect(besides({}, { scope: 'Tor', componentAttachments: [] })).toEqual(outdated('the scope'));
  const zeroing = {
    ...withWordOnZero(here, here.lastSolution!, true).zeroings[0]!,
    rifleId: 'other',
    at: now(),
  };
  // Looks from the other side: the other rifle was zeroed last, and now the scope is zeroed here.
  // The question has to warn that the other one's zero is lost by that, but only if both records
  // have the same part.
  const askedWith = (componentAttachments: RifleProfile['componentAttachments']) => {
    const other = { ...rifle, id: 'other', name: 'Karoo 20', componentAttachments };
    const messages: string[] = [];
    const latest = () => ({ ...here, rifles: [rifle, other], zeroings: [zeroing] });
    const dialogs = {
      show({ message = '', buttons }: DialogRequest) {
        messages.push(message);
        buttons?.find(({ label }) => label === 'ON THIS RIFLE')?.onPress?.();
      },
    };
    // No `update` is given, because the dialog is only followed up to the message that is wanted
    // and nothing gets saved.
    const core = { documents: { latest }, platform: { dialogs } } as unknown as Parameters<
      typeof checkZero
    >[0];
    checkZero(core, () => {});
    return messages.at(-1);
  };
  const again = 'the zero of Karoo 20 has to be confirmed again';
  expect(askedWith(rifle.componentAttachments)).toContain(again);
  expect(askedWith([])).not.toContain(again);
  const namesake = [{ ...attached('scope'), componentId: 'second' }];
  // Same name but another part, so these are two scopes, and zeroing one says nothing of the
  // other.
  expect(besides({ componentAttachments: namesake })).toEqual(['', '']);
});

test('what is done with a copy of one’s own rifle says nothing of the zero of that, nor does a rifle in Trash', () => {
  const { edit, sent, shoot } = withTwoLoads({}, [MATCH]);
  edit({ scope: 'Kestrel', componentAttachments: [attached('scope')] });
  shoot(MATCH, 100, '0');
  const { componentId: id } = attached('scope');
  const components = [{ id, name: 'Kestrel', categoryCode: 'scope' }] as unknown as LocalData['components'];
  const here = { ...sent(), components };
  now();
  // Goes out to text and back in, as a real file would. The copy is added beside the original, so
  // the document has two rifles with one scope part.
  const both = personalProfileCopy(JSON.stringify(personalProfileExport(here))).addTo(here);
  const [, copy] = both.rifles as [RifleProfile, RifleProfile];
  const solution = here.lastSolution!;
  const told = (document: LocalData, rifleId: string) =>
    zeroText(withWordOnZero(document, { ...solution, rifleId, loadId: 'there' }, true), solution);
  // Makes sure that the copy does share the part. Without that the next line would pass for the
  // simple reason that the two have nothing in common.
  expect(copy.componentAttachments).toMatchObject([{ componentId: id }]);
  expect(told(both, copy.id)).toBe('');

  const other = { ...here.rifles[0]!, id: 'other', name: 'Karoo 20' };
  // The same rifle twice, differing in its state only, so that the silence in the second case
  // comes from its being in Trash.
  const withOther = (state: 'active' | 'trashed') => {
    const at = now();
    const lifecycle = { state, archivedAt: null, trashedAt: at, restoredAt: null, changedAt: at };
    return {
      ...here,
      rifles: [here.rifles[0]!, { ...other, lifecycle: { ...lifecycle, restoreTo: 'active' } }],
    };
  };
  expect(told(withOther('active') as LocalData, 'other')).toContain('was zeroed on Karoo 20');
  expect(told(withOther('trashed') as LocalData, 'other')).toBe('');
});

test.each<[answer: string, isItThere: boolean]>([
  ['ON THE OTHER RIFLE', true],
  ['EACH HAS ITS OWN', false],
])(
  'a scope that was put on another rifle took its zero along; once the owner says “%s”',
  (answer, isItThere) => {
    const shooter = withTwoLoads({}, [MATCH]);
    const scope = (attachedAt: string) => [{ ...attached('scope'), attachedAt }];
    shooter.edit({ scope: 'Kestrel', componentAttachments: scope('2026-01-01') });
    shooter.shoot(MATCH, 100, '0');
    expect(shooter.besideClicks(MATCH)).toEqual(['']);
    const here = shooter.sent();
    const [rifle] = here.rifles as [RifleProfile];
    const later = {
      ...rifle,
      id: 'other',
      name: 'Karoo 20',
      componentAttachments: scope('2026-05-02T08:00'),
    };
    // Attached there in 2025 and here in 2026: the last move was to this rifle, before its hit, so
    // nothing has happened to the zero since. Only the later attachment of 2 May comes after the
    // hit.
    const earlier = { ...later, componentAttachments: scope('2025-01-01') };
    const text = (document: LocalData) => zeroText(document, here.lastSolution!);
    expect(text({ ...here, rifles: [rifle, earlier] })).toBe('');
    // Back without a word: it sits a little elsewhere.
    const off = { ...later, scope: '', componentAttachments: [], updatedAt: now() };
    // Taking the scope off the other rifle doesn't undo the move. It has been off this one in
    // between, and the merge keeps that day.
    const givenBack = rifles.edited!([rifle, later], [rifle, off]);
    expect(text({ ...here, rifles: givenBack })).toContain('scope was put on Karoo 20 on 2 May.');

    let document: LocalData = { ...here, rifles: [rifle, later] };
    expect(text(document)).toBe(
      'Match load hit at 100 m on 1 May. Since then, a scope of this name was put on Karoo 20 on 2 May.',
    );
    // Nor has anybody zeroed it there.
    expect(zeroText(document, { ...here.lastSolution!, rifleId: 'other' })).toContain('is not confirmed');
    // A word on this rifle after the move is enough to trust its zero again.
    const confirmed = withWordOnZero(document, here.lastSolution!, false);
    expect(text(confirmed)).toBe('');
    const documents = {
      latest: () => document,
      update: (change: (current: LocalData) => LocalData) => {
        document = change(document);
      },
    };
    const dialogs = {
      show: ({ buttons }: DialogRequest) => buttons?.find(({ label }) => label === answer)?.onPress?.(),
    };
    const opened = vi.fn();
    checkZero({ documents, platform: { dialogs } } as unknown as Parameters<typeof checkZero>[0], opened);
    // Only the answer that the scope is on the other rifle calls the second argument, as there is
    // then something to do elsewhere. For two separate scopes the matter ends with the answer.
    expect(opened).toHaveBeenCalledTimes(Number(isItThere));
    expect(text(document) !== '').toBe(isItThere);
    // Nor does what is done with the other one say anything then.
    const there = { ...here.lastSolution!, rifleId: 'other', loadId: 'load-20' };
    // The answer has to last. If each rifle has its own scope, a later word on the other one must
    // not bring the doubt back here.
    expect(text(withWordOnZero(document, there, true)) !== '').toBe(isItThere);
  },
);

test('a scope that another rifle only had by its record for a while has the zero that it had, once its owner says so', () => {
  const shooter = withTwoLoads({}, [MATCH]);
  const scope = (attachedAt: string) => [{ ...attached('scope'), attachedAt }];
  shooter.edit({ scope: 'Kestrel', componentAttachments: scope('2026-01-01') });
  shooter.shoot(MATCH, 100, '0');
  const here = shooter.sent();
  const [rifle] = here.rifles as [RifleProfile];
  // The other rifle's record remembers having had the part, though it may not have it now. That
  // memory is what raises the doubt.
  const former = { formerScopes: scope('2026-05-02T08:00') };
  const other = { ...rifle, id: 'other', name: 'Karoo 20', ...former };
  const without = { ...other, scope: '', componentAttachments: [] };
  const typed = { ...other, ownScope: attached('scope').componentId };
  // Two ways for the record to look after such a slip: the scope field left without the part, or a
  // scope of its own typed in. Each is told and answered in its own words, and either answer has
  // to end the doubt.
  for (const [there, told, answer] of [
    [without, 'the scope was put on Karoo 20', 'THAT WAS ANOTHER ONE'],
    [typed, 'a scope of this name was put on Karoo 20', 'EACH HAS ITS OWN'],
  ] as const) {
    let document: LocalData = { ...here, rifles: [rifle, there] };
    const text = () => zeroText(document, here.lastSolution!);
    expect(text()).toContain(told);
    const documents = {
      latest: () => document,
      update: (change: (current: LocalData) => LocalData) => {
        document = change(document);
      },
    };
    const dialogs = {
      show: ({ buttons }: DialogRequest) => buttons?.find(({ label }) => label === answer)?.onPress?.(),
    };
    checkZero({ documents, platform: { dialogs } } as unknown as Parameters<typeof checkZero>[0], () => {});
    expect(text()).toBe('');
  }
});

test('a rifle whose record named no scope has another zero once it gets the one of another rifle', () => {
  const { shoot, sent } = withTwoLoads({}, [MATCH]);
  shoot(MATCH, 100, '0');
  const document = sent();
  const [rifle] = document.rifles as [RifleProfile];
  // The day decides: the first rifle gets the part after its hit, while the other one has had it
  // since January.
  const withScope = (attachedAt: string) => ({
    scope: 'Kestrel',
    componentAttachments: [{ ...attached('scope'), attachedAt }],
  });
  const other = { ...rifle, id: 'other', name: 'Karoo 20', ...withScope('2026-01-01') };
  const rifles = [{ ...rifle, ...withScope(now()) }, other];
  // The hit was made with whatever sat there before the scope came over from the other rifle, so
  // it says nothing of this one. Without a second rifle that has the part, naming it is mere
  // bookkeeping.
  expect(zeroText({ ...document, rifles }, document.lastSolution!)).toContain('is not confirmed');
  // Its own one was only written down.
  expect(zeroText({ ...document, rifles: rifles.slice(0, 1) }, document.lastSolution!)).toBe('');
});

/** Two rifles that have one scope by their records. */
function withSharedScope() {
  // The start for tests in which both rifles are really shot: one shooter and one ledger, with a
  // load for each rifle.
  const shooter = createShooter({ load: MATCH, now });
  const here = { ...shooter.rifle, componentAttachments: [attached('scope')] };
  const there = { ...here, id: 'other', name: 'Karoo 20' };
  const loads = [MATCH, { ...MATCH, id: 'load-20', rifleId: there.id }];
  let zeroings: LocalData['zeroings'] = [];
  // Finds the load by comparing objects, not ids. A copy of `here` would be taken for the other
  // rifle, so tests have to pass the two objects that are returned.
  const shoot = (rifle: typeof here, distanceM = 100) => {
    shooter.rifle = rifle;
    shooter.load = loads[rifle === here ? 0 : 1]!;
    shooter.enterResult(shooter.fire(distanceM), { impactVertical: '0' });
  };
  const document = () => ({
    ...createDefaultData(),
    ...{ rifles: [here, there], loads, calibration: shooter.ledger, zeroings },
  });
  const solutionOn = (rifle: typeof here) => ({
    ...shooter.calculate(500).solution,
    ...{ rifleId: rifle.id, loadId: loads[rifle === here ? 0 : 1]!.id },
  });
  // What is told of both, this rifle first and the other one second. Tests rely on that order.
  const told = () => [here, there].map((rifle) => zeroText(document(), solutionOn(rifle)));
  const say = (rifle: typeof here) => {
    // Replaces the words by those of a document that already holds the earlier ones, so that
    // nothing said before is dropped by this line.
    ({ zeroings } = withWordOnZero(document(), solutionOn(rifle), false));
  };
  return { here, there, shoot, document, solutionOn, told, say };
}

test('a hit on another rifle with this very scope outdates its zero here, until somebody says that both share it', () => {
  const { here, there, shoot, document, solutionOn, told, say } = withSharedScope();
  shoot(here);
  expect(told()[0]).toBe('');
  shoot(there);
  expect(told()).toEqual([
    'Match load hit at 100 m on 1 May. Since then, a scope of this name was shot on Karoo 20 on 1 May.',
    '',
  ]);
  say(here);
  // After the word, hits on either rifle leave both zeros alone. Both orders are tried, since the
  // doubt falls on the rifle that was not shot last.
  for (const rifle of [there, here]) {
    shoot(rifle);
    expect(told()).toEqual(['', '']);
  }
  // What the scope did elsewhere before that is no news since.
  const remounted = { ...document(), rifles: [{ ...here, remountedAt: now() }, there] };
  expect(zeroText(remounted, solutionOn(here))).toBe(
    'Match load hit at 100 m on 1 May. Since then, scope, barrel or mount was changed on 1 May.',
  );
});

test('a scope that comes back from another rifle has no zero here, wherever it was shot there', () => {
  const { here, there, shoot, told, document, solutionOn } = withSharedScope();
  shoot(here);
  shoot(there, 300);
  expect(told()).toEqual([
    'Match load hit at 100 m on 1 May. Since then, a scope of this name was shot on Karoo 20 on 1 May.',
    expect.stringContaining('not confirmed'),
  ]);
  // Nobody has seen a hit there since: that it is back is no reason to trust it.
  const [doubt] = told();
  shoot(here, 300);
  // A shot at 300 m is not at the zero and can't renew it. Only the next one, at 100 m, does.
  expect(told()[0]).toBe(doubt);
  expect(isZeroLost(document(), solutionOn(here))).toBe(true);
  shoot(here);
  expect(told()[0]).toBe('');
});

test('words of older releases tell of the scope that their rifle still has', () => {
  const { edit, sent } = withTwoLoads({}, [MATCH]);
  edit({ scope: 'Long scope', componentAttachments: [attached('scope')] });
  const here = sent();
  const other = { ...here.rifles[0]!, id: 'other', name: 'Karoo 20' };
  // A word without the id of a scope part, so the only hint is the scope's name. It counts as long
  // as the rifle's record still has a scope of that name, and not if the word names another one.
  const said = {
    rifleId: 'other',
    loadId: 'any',
    zeroDistanceM: 100,
    at: now(),
    isNew: true,
    scope: other.scope,
  };
  const told = (change: object, scope = other.scope) =>
    zeroText(
      { ...here, rifles: [here.rifles[0]!, { ...other, scope }], zeroings: [{ ...said, ...change }] },
      here.lastSolution!,
    );
  // Copied only if the rifle has it; spreading undefined adds nothing.
  const remountedAt = other.remountedAt && { remountedAt: other.remountedAt };
  expect(told({ ...remountedAt })).toContain('zeroed on Karoo 20');
  // Such a word comes with a rifle out of a file.
  expect(told({ ...remountedAt, loadId: '' })).toBe('');
  expect(told({ ...remountedAt, scope: 'Tor' })).toBe('');
});

// Being proven at a distance normally spares a load the question. Here the proof came through the
// former scope, so the flag alone must not pass for a zero of the new one.
test('a load that was proven with another scope is none that this one is zeroed with', () => {
  const { besideClicks, edit, shoot } = withTwoLoads();
  edit({ scope: 'Long scope' });
  shoot(HUNTING, 400, '0');
  edit({ scope: 'Other 5-25' });
  expect(besideClicks({ ...HUNTING, verified: true })[0]).toMatch(
    /not confirmed with Hunting load since scope/,
  );
});

test('a rifle’s only load needs no word, until the scope is another one', () => {
  const { besideClicks, shoot, edit } = withTwoLoads({}, [MATCH]);
  edit({ scope: 'Long scope' });
  expect(besideClicks(MATCH)).toEqual(['']);
  shoot(MATCH, 400, '0');
  edit({ scope: 'Other 5-25' });
  expect(besideClicks(MATCH)).toEqual([REMOUNTED]);
});

// The edits are dated May and the load June, so the scope went off and on before there was
// anything to zero with. The last line gives the load its earlier date again, and the same edits
// then come after it and count.
test('a scope that was taken off a rifle’s record before it had a load had no zero yet', () => {
  const { besideClicks, edit } = withTwoLoads({}, [{ ...MATCH, createdAt: '2026-06-01T00:00:00.000Z' }]);
  for (const scope of ['Long scope', '', 'Long scope']) edit({ scope });
  expect(besideClicks({ ...MATCH, createdAt: '2026-06-01T00:00:00.000Z' })).toEqual(['']);
  expect(besideClicks(MATCH)).toEqual([REMOUNTED]);
});

// 4 cm at 100 m are 5.5 clicks of a quarter MOA but 4 clicks of 0.1 mil. A corrected record has to
// keep the miss and count it anew in the new clicks.
test.each<[what: string, change: Partial<RifleProfile>, clicks: RegExp]>([
  ['sight height', { sightHeightMm: 61 }, /^If not zeroed since .*\+\s[56]\sUP$/],
  ['click', { clickUnit: 'mil', clickValue: 0.1 }, /^If not zeroed since .*\+\s4\sUP$/],
])(
  'a corrected %s silences no miss at the zero and takes no confirmed one, while another mount ends both',
  (_, change, clicks) => {
    const { besideClicks, shoot, correct } = withTwoLoads();
    shoot(MATCH, 100, '-4');
    shoot(HUNTING, 100, '0');
    const miss = expect.stringMatching(/, 0 clicks hit 4 cm low at 100 m\. Zeroed since\?$/);
    correct(change, 'ONLY THE RECORD WAS WRONG');
    expect(besideClicks(MATCH)).toEqual([miss, expect.stringMatching(clicks)]);
    expect(besideClicks(HUNTING)).toEqual(['']);
    // Nor does putting the first value back, after another shot.
    shoot(MATCH, 100, '-4');
    correct({ sightHeightMm: 50, clickUnit: 'moa', clickValue: 0.25 }, 'ONLY THE RECORD WAS WRONG');
    // Hunting load has hit since the first miss, so match load missing once more is now how the
    // two differ. Its clicks are included and no longer a question.
    expect(besideClicks(MATCH)).toEqual([
      expect.stringMatching(/, 0 clicks hit 4 cm low at 100 m\. The scope is zeroed with Hunting load/),
      expect.stringMatching(/^[56]\sUP for its miss at the zero included$/),
    ]);

    // A real change ends both loads' zero. Typing the old values afterwards mends the record only:
    // the scope is not back where it was.
    correct(change, 'IT WAS CHANGED');
    correct({ sightHeightMm: 50, clickUnit: 'moa', clickValue: 0.25 }, 'ONLY THE RECORD WAS WRONG');
    expect(besideClicks(MATCH)).toEqual([REMOUNTED]);
  },
);

test('whether the scope was changed is asked only where neither the record tells nor the zero is unknown', () => {
  const { shoot, correct } = withTwoLoads();
  // Nothing has been shot or said yet, so no zero could be lost and there is no need to ask.
  expect(correct({ scope: 'Tor', sightHeightMm: 61 })).toBe('');
  shoot(MATCH, 100, '0');
  expect(correct({ sightHeightMm: 62 })).toBe('');
  // Another name already tells that the scope is a different one. One millimetre of sight height,
  // in the line before, is too little to mean a new mount.
  expect(correct({ scope: 'Hawk', sightHeightMm: 60, clickValue: 0.125 })).toBe('');
  expect(correct({ sightHeightMm: 45 })).toBe(
    'You changed the sight height from 60 to 45\u00a0mm. If the scope or its mount is another one, or sits otherwise, what was shot at the zero counts no longer. If only the number was wrong, it still counts.',
  );
});

test('a rifle’s only load that missed at the zero is told of beside another zero distance, until somebody says that it hits there', () => {
  const { besideClicks, shoot, edit, answer } = withTwoLoads({}, [MATCH]);
  shoot(MATCH, 100, '-7');
  edit({ zeroDistanceM: 100.6 });
  // 100.6 m is the same zero for all that matters, and the miss stands with its clicks. At 200 m
  // it is still quoted, but no clicks are added, as the scope must have been turned for the new
  // distance.
  expect(besideClicks(MATCH)).toHaveLength(2);
  edit({ zeroDistanceM: 200 });
  expect(besideClicks(MATCH)).toEqual([
    expect.stringMatching(
      /hit 7 cm low at 100 m\. The 200 m zero is not confirmed with Match load since the zero was changed from 100 m\.$/,
    ),
  ]);
  answer(MATCH);
  expect(besideClicks(MATCH)).toEqual(['']);

  const later = withTwoLoads({}, [MATCH]);
  later.shoot(MATCH, 100, '-4', '0', { shotCount: '5' });
  later.shoot(MATCH, 400, '0', '0', { shotCount: '5' });
  later.edit({ zeroDistanceM: 200 });
  // The group at 400 m had already spoken against the miss at 100 m. So the changed distance is
  // told alone, without a miss that no longer counts.
  expect(later.besideClicks(MATCH)).toEqual([
    'The 200 m zero is not confirmed with Match load since the zero was changed from 100 m.',
  ]);
});

test.each<[what: string, distancesM: number[], told: string[]]>([
  [
    'at another distance',
    [200],
    [
      'On 1 May, 0 clicks hit 2.7 cm low at 100 m. The 200 m zero is not confirmed with Match load since the zero was changed from 100 m.',
    ],
  ],
  [
    'there and back',
    [200, 100],
    [
      'On 1 May, 0 clicks hit 2.7 cm low at 100 m. Zeroed since?',
      expect.stringMatching(/^If not zeroed since/),
    ],
  ],
])(
  'whoever zeroes the scope %s has said so after “not zeroed since”, however fast the load is',
  (_, distancesM, told) => {
    const fast = { ...MATCH, muzzleVelocityFps: 3250 };
    const { besideClicks, shoot, answer, correct } = withTwoLoads({}, [fast]);
    shoot(fast, 100, '-2.7', '0', { shotCount: '5' });
    answer(fast, 'NOT ZEROED SINCE');
    expect(besideClicks(fast)[1]).toMatch(/included$/);
    // Each step says that the scope was zeroed at the new distance, so it was turned. Going back
    // to 100 m therefore doesn't revive the word that it was not: the miss returns as a question,
    // and its clicks are no longer included.
    for (const zeroDistanceM of distancesM) correct({ zeroDistanceM }, 'IT IS ZEROED THERE');
    expect(besideClicks(fast)).toEqual(told);
  },
);

// The other ammunition has the id of match load, so it looks like the same load in the record.
// What hunting load was known to miss by counted from match load, and the scope is now turned for
// something else.
test('a scope that was zeroed with other ammunition in a load’s place tells nothing of where its own hits', () => {
  const { besideClicks, shoot, answer } = withTwoLoads();
  const other = { ...MATCH, bullet: 'Short FMJ', bulletWeightGrains: 120 };
  answer(MATCH, 'ZEROED WITH THIS LOAD');
  shoot(HUNTING, 100, '-6', '0', { shotCount: '8' });
  answer(other, 'ZEROED AGAIN WITH THIS LOAD');
  // By how much it was turned for those, nobody knows.
  expect(besideClicks(HUNTING)).toEqual([expect.stringContaining('not confirmed with Hunting load')]);
  shoot(MATCH, 100, '-5', '0', { shotCount: '8' });
  expect(besideClicks(MATCH)).toEqual([
    expect.stringMatching(/low at 100 m\. Zeroed since\?$/),
    expect.anything(),
  ]);
});

test('what a load did at the zero holds again once it has that ammunition back, whatever was shot in between', () => {
  const { besideClicks, shoot, answer } = withTwoLoads();
  const other = { ...MATCH, bullet: 'Short FMJ', bulletWeightGrains: 120 };
  shoot(MATCH, 100, '-6', '0', { shotCount: '8' });
  answer(MATCH, 'NOT ZEROED SINCE');
  // Compared as a whole later on, text and clicks, so that nothing of the other ammunition can
  // creep in. What that one does is kept beside it and holds for its own recipe.
  const known = besideClicks(MATCH);
  expect(known[1]).toMatch(/included$/);
  shoot(other, 100, '3', '0', { shotCount: '8' });
  expect(besideClicks(MATCH)).toEqual(known);
  answer(other, 'NOT ZEROED SINCE');
  expect(besideClicks(other)[1]).toMatch(/DOWN .*included$/);
});

test.each([
  // From a 0 that was 6 cm low, it had needed as many clicks too many everywhere.
  [[40, 38, 39], undefined],
  [[33, 33, 33], 28],
  [[39, 33, 45], 36],
  // One more that asked for more mustn't ask for less.
  [[39, 33, 45, 57], 38],
])(
  'groups of before the scope was zeroed, centred by %j, count without what the load missed there until then',
  (centredBy, byResults) => {
    const mil = { ...MATCH, bcG7: 0.326, muzzleVelocityFps: 2710 };
    const air = { temperatureC: 3, pressureHpa: 1013, windSpeedKmh: 0 };
    const { shoot, answer, edit, sentFor } = withTwoLoads(air, [mil]);
    edit({ clickUnit: 'mil', clickValue: 0.1 });
    const solved = 33;
    // One click of 0.1 mil is 5 cm at 500 m. A group that 40 clicks would have centred was 7
    // clicks low with the 33 that are dialled, so it is entered as 35 cm low.
    for (const clicks of centredBy) shoot(mil, 500, `${-5 * (clicks - solved)}`, '0', { shotCount: '5' });
    shoot(mil, 100, '-6', '0', { shotCount: '5' });
    answer(mil, 'TURNED SINCE, SCALES SET TO 0');
    const document = { ...sentFor(500), loads: [mil] };
    const solution = calculateBallistics(document.rifles[0]!, mil, {
      ...document.lastSolution!.inputs.environment!,
      targetDistanceM: 500,
    });
    // The 6 cm at the zero are 6 clicks of 0.1 mil. Groups centred by 39 on average needed 33
    // without them, which is what is calculated, so the first row asks for nothing.
    const [miss] = learnedMisses(document, solution);
    expect([solution.elevationClicks, miss?.neededClicks?.[0]]).toEqual([solved, byResults]);
    if (miss) expect(learnedText(miss)).toMatch(/From the zero (and in the air )?of now/);
  },
);

test('whoever corrects a zero of 100 m to 100 yards keeps what was shot there with the scales at 0', () => {
  const { besideClicks, shoot, edit, answer } = withTwoLoads({}, [MATCH]);
  // 91.44 m are 100 yards, where the record still expected its zero at 100 m. The 8 cm are 12
  // clicks there and the 5 cm about 7 and a half.
  expect(shoot(MATCH, 91.44, '-8', '5')).toContain('set the turrets’ scales to 0 there');
  edit({ zeroDistanceM: 91.44 });
  const clicks = [/^If not zeroed since .*\+\s12\sUP$/, /^If not zeroed since .*\+\s7\sLEFT$/].map((each) =>
    expect.stringMatching(each),
  );
  expect(besideClicks(MATCH)).toEqual([expect.stringMatching(/Zeroed since\?$/), ...clicks]);
  answer(MATCH, 'TURNED SINCE, SCALES SET TO 0');
  expect(besideClicks(MATCH)).toEqual(['']);
});

test.each([
  ['IT IS A NEW ONE', /Since then, scope, barrel or mount was changed on 1 May\.$/],
  ['IT WAS ALWAYS ON', /^$/],
])('the first scope that a rifle names may be a new one: %s', (answer, told) => {
  const { besideClicks, shoot, edit, correct } = withTwoLoads({}, [MATCH]);
  edit({ scope: '' });
  // Shot while the record named no scope. Whether this hit belongs to the one named next can't be
  // seen from the record, which is why it is asked.
  shoot(MATCH, 100, '0');
  expect(correct({ scope: 'Hawk' }, answer)).toMatch(/^“Hawk” is the first scope that you name here\./);
  expect(besideClicks(MATCH)[0]).toMatch(told);
});

test.each([
  [[100]],
  // By the next zero, the second one misses.
  [[100, 150]],
])('what was changed before hits at %j m is no reason to doubt them', (distancesM) => {
  const { besideClicks, shoot, edit } = withTwoLoads({}, [MATCH]);
  edit({ scope: 'Long scope' });
  edit({ scope: 'Other scope' });
  for (const distanceM of distancesM) shoot(MATCH, distanceM, '0');
  edit({ zeroDistanceM: 150 });
  // The scope was changed before the hits, so they were made with the new one. Only the zero
  // distance has changed since, and it alone may be given as the reason.
  expect(besideClicks(MATCH)[0]).toMatch(/Since then, the zero was changed from 100 m\.$/);
});

test('a load that is proven at a distance needs no word, until the scope is zeroed with another one', () => {
  const { besideClicks, answer } = withTwoLoads();
  const proven = { ...HUNTING, verified: true };
  expect(besideClicks(proven)).toEqual(['']);
  answer(MATCH, 'ZEROED WITH THIS LOAD');
  expect(besideClicks(proven)[0]).toMatch(/not confirmed with Hunting load\.$/);
});

test('a calibration makes up for an earlier miss in height only', () => {
  const { besideClicks, shoot, calibrate } = withTwoLoads();
  shoot(MATCH, 100, '-4', '10');
  calibrate();
  // The height is made up for by the calibration and must not be asked for twice, but a
  // calibration doesn't touch the side. So one correction is left, for the 10 cm right.
  expect(besideClicks(MATCH)).toEqual([
    expect.stringContaining('Zeroed since?'),
    expect.stringContaining('If not zeroed since its miss at the zero'),
  ]);
  shoot(MATCH, 100, '0');
  expect(besideClicks(MATCH)).toEqual(['']);
  shoot(MATCH, 100, '-4');
  expect(besideClicks(MATCH)[1]).toContain('If not zeroed since its miss at the zero');
});

test('a calibration confirms no zero', () => {
  const { besideClicks, shoot, calibrate } = withTwoLoads();
  const unknown = ['The 100 m zero is not confirmed with Match load.'];
  calibrate();
  expect(besideClicks(MATCH)).toEqual(unknown);
  // It may have made up for this miss, so nothing is added for that.
  const missing = withTwoLoads();
  missing.shoot(MATCH, 100, '-4');
  missing.calibrate();
  missing.shoot(MATCH, 600, '-24');
  // 24 cm at 600 m are the angle of the 4 cm at 100 m, so the later shot fits the old miss. Even
  // so, no clicks are added.
  expect(missing.besideClicks(MATCH)).toEqual(unknown);
  shoot(MATCH, 100, '0');
  expect(besideClicks(MATCH)).toEqual(['']);
});

// Shot with 8 DOWN from a 200 m zero. A group 5.8 cm low with those clicks would have been centred
// with the scales at 0, so it proves a 100 m zero. One that was centred with them shows a scope
// that is 5.8 cm high at 0.
test.each([
  // The record asks for 8 DOWN there, which are 5.8 cm.
  [
    '-15',
    /^On 1 May, 8 DOWN hit 15 cm low at 100 m\. The 100 m zero is not confirmed .* since the zero was changed from 200 m\.$/,
  ],
  ['0', /^On 1 May, 8 DOWN hit dead centre at 100 m\. The 100 m zero is not confirmed/],
  ['-5.8', /^$/],
])(
  'a rifle whose record said 200 m until its zero was corrected to 100 m: what was seen there at %s cm is told',
  (impact, told) => {
    const { besideClicks, edit, shoot } = withTwoLoads({}, [MATCH]);
    edit({ zeroDistanceM: 200 });
    shoot(MATCH, 100, impact);
    edit({ zeroDistanceM: 100 });
    expect(besideClicks(MATCH)[0]).toMatch(told);
  },
);

type Sender = ReturnType<typeof withTwoLoads>;

// Each row gives the sender a history; the receiver then hears of it with the sender named as its
// source. A word on a miss loses its certainty on the way, because the receiver can't know what
// was done to the scope before it came.
test.each<[history: string, shoot: (sender: Sender) => void, told: string | RegExp]>([
  ['nothing', () => {}, 'The 100 m zero is not confirmed with Match load (imported).'],
  [
    'a hit',
    ({ shoot }) => shoot(MATCH, 100, '0'),
    'By its sender: Match load hit on 1 May, at 100 m. Zeroed since?',
  ],
  [
    'a word',
    ({ shoot, answer }) => {
      shoot(MATCH, 100, '-4');
      answer(MATCH, 'TURNED SINCE, SCALES SET TO 0');
    },
    'By its sender: Match load hits by its owner’s word of 1 May, at 100 m. Zeroed since?',
  ],
  [
    'a miss',
    ({ shoot }) => shoot(MATCH, 100, '-4', '6'),
    /^By its sender: On 1 May, .* hit 4 cm low and 6 cm right at 100 m\. Zeroed since\?$/,
  ],
  [
    'a miss, not zeroed since',
    ({ shoot, answer }) => {
      shoot(MATCH, 100, '-4');
      answer(MATCH, 'NOT ZEROED SINCE');
    },
    /^By its sender: On 1 May, .* hit 4 cm low at 100 m\. Zeroed since\?$/,
  ],
  [
    'a calibration',
    ({ calibrate }) => calibrate(),
    'The 100 m zero is not confirmed with Match load (imported).',
  ],
])(
  'whoever gets a rifle and load in a file gets their sender’s clicks, or hears what is open: %s',
  (_, shoot, told) => {
    const sender = withTwoLoads({}, [MATCH]);
    shoot(sender);
    // Calculates from the document alone, with its own calibrated rifle and load. Nothing of the
    // sender's shooter can reach the copy by another way.
    const clicksOf = (document: LocalData) => {
      const { calibratedRifle, calibratedLoad } = firingContext(document);
      const solution = calculateBallistics(calibratedRifle!, calibratedLoad!, document.environment);
      const dials = dialsBeside(solution, correctionsOf(document, solution));
      return { document: { ...document, lastSolution: solution }, solution, dials };
    };
    const { dials: sent } = clicksOf(sender.sent());
    const file = JSON.stringify(personalProfileExport(sender.sent(), { calibratedBcG7, zeroToSend }));
    const { document, solution, dials } = clicksOf(personalProfileCopy(file).addTo(createDefaultData()));
    expect(zeroText(document, solution)).toEqual(
      typeof told === 'string' ? told : expect.stringMatching(told),
    );
    // The receiver may be offered more dials than the sender, for the open question, but the
    // sender's must be among them.
    expect(dials).toEqual(expect.arrayContaining(sent));
    const still = withMissStanding(document, solution);
    // If there is only one dial, there is no miss to leave standing, and the very same document
    // comes back.
    expect(still === document).toBe(dials.length === 1);
    if (still !== document) {
      // The last dial is the one with the miss in it. Saying that the scope was not zeroed since
      // leaves that one, and saying that it was, in the next line, leaves one without it.
      expect(clicksOf(still).dials).toEqual(sent.slice(-1));
      expect(clicksOf(withWordOnZero(document, solution, true)).dials).toHaveLength(1);
    }
  },
);

test('a file of an older release tells of a miss at the zero for as long as nobody has zeroed the scope', () => {
  const { sent, shoot } = withTwoLoads({}, [MATCH]);
  shoot(MATCH, 100, '-4');
  // Takes away the part of the file that tells of the zero directly. The miss then has to be found
  // from the rest of what was exported.
  const { zero: _, ...older } = personalProfileExport(sent(), { zeroToSend });
  const copy = personalProfileCopy(JSON.stringify(older));
  expect(copy.summary).toMatch(
    /misses at the zero\. On 1 May.*, 0 clicks hit 4 cm low at 100 m\. The copy’s clicks/,
  );
  const document = copy.addTo(createDefaultData());
  const [rifle, load] = [document.rifles[0]!, document.loads[0]!];
  // The rifle itself serves as inputs: it has the zero distance and the clicks, which are what the
  // text is looked up by here.
  const pair = { rifleId: rifle.id, loadId: load.id, inputs: rifle };
  expect(zeroText(document, pair)).toMatch(/^By its sender: .* 4 cm low at 100 m\. Zeroed since\?$/);
  expect(zeroText(withWordOnZero(document, pair, true), pair)).toBe('');
  const remounted = { ...document, rifles: [{ ...rifle, remountedAt: now() }] };
  expect(zeroText(remounted, pair)).toContain('since scope, barrel or mount was changed');
});

test('a miss farther away is none of the zero', () => {
  const { besideClicks, shoot } = withTwoLoads();
  shoot(HUNTING, 400, '-30');
  expect(besideClicks(HUNTING, 390)).toEqual(['The 100 m zero is not confirmed with Hunting load.']);
});

test('two phones have one word on each rifle’s zero: the last one, which knows of the others, and what was said since', () => {
  // The days are plain strings in year, month and day order, so they sort by time.
  const said = (loadId: string, at: string, isNew: boolean) => ({
    ...{ rifleId: 'r', zeroDistanceM: 100 },
    ...{ loadId, at, isNew },
  });
  const old = said('old', '2026-05-01', true);
  const alsoOld = said('light', '2026-05-02', false);
  const anew = said('new', '2026-05-03', true);
  const since = said('light', '2026-05-04', false);
  for (const [one, other] of [
    [[old, alsoOld], [anew]],
    [[anew], [old, alsoOld]],
  ]) {
    const joined = joinZeroings(one!, [...other!, since]);
    // A new zero replaces the words before it but keeps them inside, so that it can be taken back.
    // What was said later stays beside it. The result is the same whichever phone joins.
    expect(joined).toEqual([{ ...anew, replaced: [old, alsoOld] }, since]);
    // Whoever has heard all of it learns nothing more.
    expect(joinZeroings(joined, [...one!, ...other!])).toEqual(joined);
  }
});

test('a scope that was zeroed on one rifle stays so, though that one has another by now', () => {
  const said = (scopePart: string, at: string) => ({
    ...{ rifleId: 'r', loadId: 'l', zeroDistanceM: 100, isNew: true },
    ...{ scopePart, at },
  });
  const [first, again, other] = [said('a', '1'), said('a', '2'), said('b', '3')];
  // Words are kept for each scope part. The later word on part a takes the place of the earlier
  // one, though the rifle has had part b since.
  expect(joinZeroings([first, other], [again])).toMatchObject([again, other]);
});

test('a farther shot that missed only by what the load misses at the zero tells of nothing more', () => {
  const { shoot, sent } = withTwoLoads({ windSpeedKmh: 0 }, [MATCH]);
  shoot(MATCH, 100, '-4', '6');
  // Four times as far and four times as much: 16 cm low and 24 cm right are the angles of the miss
  // at the zero, so nothing is left for the flight to explain.
  shoot(MATCH, 400, '-16', '24');
  const missesAt400 = () => learnedMisses(sent(), sent().lastSolution!).map(({ side }) => side);
  expect(missesAt400()).toEqual([]);
  // Less those 16 and 24 cm, about 24 cm low and 36 cm right remain. These are the load's own at
  // that distance and are told for both turrets.
  for (const low of ['-40', '-41']) shoot(MATCH, 400, low, '60');
  expect(missesAt400()).toEqual(['low', 'right']);
});

// The hit or the word belongs to the scope from before the change. Used against the new one, it
// would make its first miss look like a knock, where in truth it may just not be zeroed yet.
test.each(['a hit', 'a word'])(
  'a new scope is not said to have hit before it missed, though the former one did: %s',
  (history) => {
    const { besideClicks, shoot, correct, answer } = withTwoLoads();
    if (history === 'a hit') shoot(MATCH, 100, '0');
    else answer(MATCH, 'ZEROED WITH THIS LOAD');
    correct({ sightHeightMm: 60, clickUnit: 'mil', clickValue: 0.1 }, 'IT WAS CHANGED');
    shoot(MATCH, 100, '-8');
    expect(besideClicks(MATCH)[0]).toMatch(/Zeroed since\?$/);
  },
);

test.each([['-3.5'], ['5'], ['-5', '-4']])(
  'once the scope is zeroed by what groups missed by (%s), they ask for nothing more there',
  (...misses) => {
    const { shoot, answer, sentFor } = withTwoLoads({ windSpeedKmh: 0 }, [MATCH]);
    // Every group is mended by a turn before the next is shot. Were only the last turn taken off,
    // the earlier group in the third row would still ask for its 5 cm.
    for (const high of misses) {
      shoot(MATCH, 100, high, '0', { shotCount: '10' });
      answer(MATCH, 'TURNED SINCE, SCALES SET TO 0');
    }
    const document = sentFor(100);
    expect(learnedMisses(document, document.lastSolution!)).toEqual([]);
  },
);

// With the zero at 100 m, the group at 200 m was 8 cm from where it was expected. Since then the
// scope is zeroed at that very distance by its owner's word, so the difference has gone into the
// zero and must not be dialled again.
test('a group from where the rifle is zeroed by now asks for nothing there, though it was zeroed elsewhere then', () => {
  const { shoot, answer, edit, sentFor } = withTwoLoads({ windSpeedKmh: 0 }, [MATCH]);
  shoot(MATCH, 200, '8', '0', { shotCount: '10' });
  edit({ zeroDistanceM: 200 });
  answer(MATCH, 'ZEROED WITH THIS LOAD');
  const document = sentFor(200);
  expect(learnedMisses(document, document.lastSolution!)).toEqual([]);
});
