/*
 * Plays a shooter against the page: dials what it offers, lets the physics decide where the group
 * lands, and enters that as a result, now and then wrongly at first. The page is opened anew from
 * the record for each step, so what was saved before shows in what it asks next. Record, physics
 * and memory have to move in step: a turn of the scales or a word on the zero also goes to the
 * memory, or a later judgement would rest on another history than the one that was played.
 */
import type { World } from '../../../account/record-sync/testing/world';
import { RADIANS_PER_MOA } from '../../../ballistics/angles';
import { crosswindLiftRad } from '../../../ballistics/crosswind-lift';
import type { BallisticSolution } from '../../../ballistics/firing-solution-types';
import { misjudgedWindRad } from '../../../ballistics/misjudged-wind';
import { timeOfNextEntry } from '../../../calibration/ledger/ledger-time';
import { fireSolution } from '../../../calibration/shots/entry/fire';
import type { ResultEntries } from '../../../calibration/shots/entry/result-entries';
import { saveShotResult, withSavedResult } from '../../../calibration/shots/entry/save-result';
import { withWordOnZero } from '../../../calibration/shots/zero/word-on-zero';
import { outingsSinceZero } from '../../../calibration/shots/zero/zeroed-since';
import { MEASURED } from '../../../calibration/testing/measured-entries';
import { taken } from '../../../calibration/testing/outing';
import type { Core } from '../../../core/core';
import type { DialogRequest } from '../../../platform/dialogs';
import type { RifleProfile } from '../../../records/record-types';
import { checkZero } from '../../../solution/check-zero';
import { sidedTextOf } from '../../../ui/form/sides';
import type { Memory } from './memory';
import { openPage } from './page';
import type { Phones } from './phones';
import { type Angles, anglesOf, type Physics, TURRETS, type Turret } from './physics';
import type { Turrets } from './turrets';

/** How far off the centre of five shots may be by luck. */
export const MOST_LUCK_MOA = 0.3;
/** That of fewer is off by more. */
export const mostLuckRad = (shotCount: number): number =>
  MOST_LUCK_MOA * Math.sqrt(5 / shotCount) * RADIANS_PER_MOA;
/** Not everybody fires five each time. */
const SHOT_COUNTS = [1, 2, 3, 5, 5, 5, 8];
/** Less beside the middle is a hit. */
const HIT_MOA = 0.3;

/** Somebody who dials what the page offers, and enters and says what is true. */
export function createShooter(
  world: World,
  physics: Physics,
  { document, change }: Phones,
  memory: Memory,
  turrets: Turrets,
  tell: (what: string) => void,
) {
  const { pick, chance, random } = world;
  const open = (loadId: string, distanceM: number) =>
    openPage(document(), loadId, { ...physics.air(), targetDistanceM: distanceM }, physics);

  /** `usedAt`: when that was, if it is only entered now. */
  function shoot(loadId: string, distanceM: number, isCorrectedAtOnce = true, usedAt?: string): void {
    const page = open(loadId, distanceM);
    const { solution, rifle, load, clickRad } = page;
    // Drawn once for both turrets, so a shooter goes by the solved clicks on both or on neither.
    const isAsSolved = chance(0.5);
    const dialOf = (turret: Turret) => {
      // Each turret picks among its own offers and takes the middle of the range: [4, 7] gives
      // 5.5, and so 6 clicks.
      const [least, most] = pick(page.offersOf(turret))!;
      return isAsSolved ? page.solvedClicks(turret) : Math.round((least + most) / 2);
    };
    const dial = anglesOf(dialOf);
    // From here on there are two dials: the record gets the one that was meant, and the bullets go
    // by the one that stood.
    const stood = turrets.turnTo(dial);
    const fired = taken(
      fireSolution(document().calibration, {
        ...{ solution, rifle, load, staleReasons: [] },
        ...{ elevationDial: `${dial.elevation}`, windDial: `${dial.wind}` },
        currentTargetId: 'QNT-000000000000',
        usedAt: usedAt ?? timeOfNextEntry(document()),
      }),
    );
    change((now) => ({ ...now, calibration: fired.ledger }));
    const { elevation, wind } = physics.neededRad(loadId, distanceM);
    // The need of the physics is one without wind, so what the wind really asks for is added here,
    // misjudged share included.
    const neededRad: Angles = { elevation, wind: wind + physics.windRad(solution) };
    const shotCount = pick(SHOT_COUNTS)!;
    const besideCm = anglesOf((turret) => {
      // The difference of two draws makes small luck likelier than great. One shot may be off by
      // up to 0.3 × √5, or about 0.67 MOA, eight by about 0.24.
      const luckRad = (random() - random()) * mostLuckRad(shotCount);
      // Turrets at 30 clicks of 0.0001 rad against a need of 0.0025 rad are 0.0005 rad too high,
      // which is 15 cm at 300 m.
      return Math.tan(stood[turret] * clickRad + luckRad - neededRad[turret]) * distanceM * 100;
    });
    const shot = fired.ledger.shotEvents.at(-1)!;
    const entries = entriesOf(besideCm, shotCount);
    const wasForgotten = TURRETS.some((turret) => stood[turret] !== dial[turret]);
    const isAsked = wasForgotten && turrets.isAsked(shot, entries, stood);
    // Noting the real dial gives the shot a new id, and the result has to be entered under that
    // one.
    const shotId = isAsked ? turrets.noteDial(shot, stood) : shot.id;
    // Read before the gust ends, since ending it cuts the misjudged share from 1.6 to 0.8 and this
    // group was shot in the full one.
    const misjudgedRad = Math.abs(physics.windRad(solution) - solution.windageRadSigned);
    physics.endGust();
    const openWindRad = misjudgedWindRad(solution) + misjudgedRad;
    const liftRad = crosswindLiftRad(solution.inputs, rifle);
    // This object is shared with the memory and with a later correction, which may still change
    // its shot id.
    const seen = {
      ...({ what: 'seen', shotId, loadId, distanceM, shotCount } as const),
      ...{ openWindRad, liftRad, temperatureC: physics.air().temperatureC, barrel: memory.barrel() },
    };
    /** Whoever enters what isn't true finds that out at once, or some time later. */
    const mistype = (what: string, correct: () => void) => {
      // The correction travels as a function, so it can run at once or after other shots.
      const mistyped = { what: 'mistyped', seen, correct } as const;
      memory.happens(seen);
      memory.hears(mistyped);
      if (isCorrectedAtOnce || chance(0.5)) memory.correct(mistyped);
      else tell(what);
    };
    // The phone didn't ask about the true dial, so the result first stands beside the wrong one.
    if (wasForgotten && !isAsked) {
      enterResult(shotId, entries);
      mistype('forgets the turrets at the next shot', () => {
        // The corrected shot has a new id, so what was seen must point to it from then on.
        seen.shotId = turrets.noteDial(shot, stood);
      });
    } else if (chance(0.15)) {
      enterResult(shotId, entriesOf({ ...besideCm, elevation: -besideCm.elevation }, shotCount));
      // Taken right after saving, while the wrong result is still the last observation; the
      // correction may run when others have followed.
      const wrongId = document().calibration.dopeObservations.at(-1)!.id;
      mistype('types the next result to the wrong side', () => enterResult(shotId, entries, wrongId));
    } else {
      enterResult(shotId, entries);
      memory.hears(seen);
    }
    const [high, right] = [besideCm.elevation, besideCm.wind].map((cm) => cm.toFixed(1));
    tell(
      `shoots ${shotCount} of ${loadId} at ${distanceM} m with ${dial.elevation}/${dial.wind}${wasForgotten ? `, and ${stood.elevation}/${stood.wind} on the turrets` : ''}: ${high} cm high, ${right} cm right`,
    );
  }

  function enterResult(shotId: string, entries: ResultEntries, correctedId: string | null = null): void {
    // Ledger and dope records are both made from the same state and saved in one change, so
    // neither can lag behind the other. Without a corrected id the result is a new one.
    change((now) => {
      const at = timeOfNextEntry(now);
      const { calibration, dopeRecords, zeroings } = now;
      const saved = taken(saveShotResult(calibration, shotId, entries, at, correctedId, { zeroings }));
      return { ...now, calibration: saved.ledger, dopeRecords: withSavedResult(dopeRecords, saved) };
    });
  }

  const turnScales = (by: Angles) => {
    physics.turnScales(by);
    memory.hears({ what: 'turned' });
  };

  function say(solution: BallisticSolution, isNew: boolean): void {
    // `isNew` is true after the scope was just zeroed, and false where the present zero is only
    // confirmed.
    change((now) => withWordOnZero(now, solution, isNew));
    memory.hears({ what: 'zero said' });
  }

  /** Presses CHECK beside these clicks, and then what is true. */
  function press(solution: BallisticSolution, ...labels: string[]): void {
    // The check reads the last solution from the record, so it is laid over the stored one for
    // this call only.
    const documents = {
      latest: () => ({ ...document(), lastSolution: solution }),
      update: change,
    };
    const dialogs = {
      show({ title, buttons = [] }: DialogRequest) {
        // One list of labels answers a whole chain of dialogs: each takes the first of its buttons
        // that is in the list. A dialog without such a button throws, as no true answer could be
        // given.
        const button = buttons.find(({ label }) => labels.includes(label));
        if (!button) throw new Error(`“${title}” has no answer that is true`);
        button.onPress?.();
      },
    };
    checkZero({ documents, platform: { dialogs } } as unknown as Core, () => {});
  }

  /** What was seen before the scope was zeroed asks for nothing at that zero. */
  function lookAtNewZero(loadId: string): void {
    // The inner page only tells the zero distance; the outer one is opened at that distance.
    const page = open(loadId, open(loadId, 100).rifle.zeroDistanceM);
    const isAsked = page.missesOf('elevation').length + page.missesOf('wind').length > 0;
    if (isAsked) throw new Error(`${loadId} was zeroed a moment ago. The page says: ${page.text()}`);
  }

  const isHitAt = (loadId: string, distanceM: number): boolean => {
    const { elevation, wind } = physics.neededRad(loadId, distanceM);
    // Both turrets count together: 0.2 and 0.2 MOA make 0.28, a hit, while 0.25 and 0.2 make 0.32,
    // a miss.
    return Math.hypot(elevation, wind) < HIT_MOA * RADIANS_PER_MOA;
  };

  /** Says what is true of the zero, or zeroes the scope as the page asks for. */
  function answer(loadId: string, distanceM: number): void {
    const { solution, zero } = open(loadId, distanceM);
    // Without a zero to judge, or with one that hits, there is nothing to say.
    if (!zero || zero.state === 'hits') return;
    const { zeroDistanceM } = solution.inputs;
    if (zero.state === 'misses') {
      if (chance(0.5)) zeroAsAsked(loadId);
      else {
        // Whoever has already given a word on this zero isn't made to give it again.
        if (!zero.word) press(solution, 'NOT ZEROED SINCE', 'ON THIS RIFLE');
        tell(`says that the scope wasn't zeroed since ${loadId} missed`);
      }
    } else if (isHitAt(loadId, zeroDistanceM)) {
      say(solution, false);
      tell(`says that ${loadId} hits at the zero`);
    } else zeroAt(loadId, zeroDistanceM);
  }

  /** Zeroes the scope by the clicks that the page asks for after a miss at the zero, if it does. */
  function zeroAsAsked(loadId: string): void {
    const { solution, zero, clickRad } = open(loadId, 100);
    if (zero?.state !== 'misses') return;
    const { missingClicks } = zero.result;
    // Telling it later is only played while there is no outing since the zero.
    const isToldLater = chance(0.3) && outingsSinceZero(document(), solution).length === 0;
    // The clicks are turned into the angle that they really move, which is what the scales add up.
    turnScales(anglesOf((turret) => missingClicks[turret] * clickRad));
    tell(`zeroes the scope as ${loadId} needs it`);
    // This shot has to come between the turn and the word on it, so that the word is given as
    // "before" and not as "later".
    if (isToldLater) shoot(loadId, pick([300, 500, 700])!);
    const answers = ['ON THIS RIFLE', 'TURNED SINCE, SCALES SET TO 0', 'ZEROED AGAIN WITH THIS LOAD'];
    press(solution, ...answers, isToldLater ? 'ZEROED BEFORE' : 'ZEROED LATER');
    memory.hears({ what: 'zero said' });
    // After a shot in between, the page may rightly ask for something at the new zero, so only a
    // zero told at once is looked at.
    if (!isToldLater) lookAtNewZero(loadId);
  }

  /** Somebody who sees that the scope is off checks it where it is zeroed, and goes by the page. */
  function checkScope(loadId: string): void {
    // If the page doesn't call the zero a miss after this group, the next step changes nothing.
    shoot(loadId, open(loadId, 100).rifle.zeroDistanceM);
    zeroAsAsked(loadId);
  }

  /** Turns the scope until the load hits there, as near as its clicks allow. */
  function zeroAt(loadId: string, zeroDistanceM: number): void {
    const { clickRad, rifle } = open(loadId, zeroDistanceM);
    const neededRad = physics.neededRad(loadId, zeroDistanceM);
    // Only whole clicks can be turned: a need of 0.00123 rad with clicks of 0.0001 rad gives 12
    // clicks and leaves 0.00003 rad.
    turnScales(anglesOf((turret) => Math.round(neededRad[turret] / clickRad) * clickRad));
    // The new distance must be in the record before the page is opened again, or the word on the
    // zero would go with a solution for the former one.
    if (rifle.zeroDistanceM !== zeroDistanceM) editRifle(rifle.id, { zeroDistanceM });
    const { solution } = open(loadId, zeroDistanceM);
    say(solution, true);
    lookAtNewZero(loadId);
    tell(`zeroes the scope at ${zeroDistanceM} m with ${loadId}`);
  }

  const editRifle = (id: string, edited: Partial<RifleProfile>) =>
    change((now) => {
      const updatedAt = timeOfNextEntry(now);
      const rifles = now.rifles.map((each) => (each.id === id ? { ...each, ...edited, updatedAt } : each));
      return { ...now, rifles };
    });

  return { open, shoot, answer, checkScope, zeroAt, isHitAt, editRifle };
}

/**
 * Centimetres are rounded to one decimal, as somebody would type them, so the record holds
 * slightly less than the physics knows. The measured defaults come first and give way to these
 * three fields.
 */
const entriesOf = ({ elevation, wind }: Angles, shotCount: number): ResultEntries => ({
  ...MEASURED,
  impactVertical: sidedTextOf(elevation.toFixed(1)),
  impactHorizontal: sidedTextOf(wind.toFixed(1)),
  shotCount: `${shotCount}`,
});

export type Shooter = ReturnType<typeof createShooter>;
