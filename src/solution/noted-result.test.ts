/*
 * Fires shots with a simulated shooter, writes notes to their results, and checks which note is
 * found for a new solution and what is told around it. Each shot keeps the rifle and load it was
 * fired with, while solutions are calculated with those of now, and the texts come from that
 * difference. The ledger is read anew for each document, so later changes to the shooter show in
 * the next text.
 */
import { expect, test } from 'vitest';
import { shotCard } from '../calibration/shots/shot-texts';
import { createShooter } from '../calibration/testing/outing';
import { createDefaultData } from '../document/defaults';
import { barrelOf } from '../records/rifle/barrel';
import { notedResult, noteText } from './noted-result';

test('what was written of the last noted shots at a distance is told there', () => {
  const shooter = createShooter();
  const note = (distanceM: number, notes: string) =>
    shooter.enterResult(shooter.fire(distanceM), { notes, inspectionState: 'dead_centre' });
  // The line break must come out as a space, since the note is quoted within one sentence.
  note(300, 'Wind turns\nbehind the dam');
  // This result and the next two are later ones at the same distance. They have no words of the
  // shooter’s own, so they must not hide the first note.
  note(300, '');
  note(300, 'Confirmed target-photo evidence evidence-1.');
  note(300, 'recorded by mistake');
  note(600, 'Mirage');
  const document = { ...createDefaultData(), calibration: shooter.ledger };
  const toldAt = (distanceM: number) => {
    const { solution } = shooter.calculate(distanceM);
    const noted = notedResult(document, solution);
    return noted && noteText(noted, solution, document);
  };
  // 305 m is near enough to 300 m for the note to be told, and the text names the distance of the
  // shot. 400 m is near neither 300 nor 600.
  expect(toldAt(305)).toMatch(/ at 300\sm: “Wind turns behind the dam”\.$/);
  expect(toldAt(400)).toBeNull();
});

test('a note says of which clicks it was written, and what has changed since', () => {
  const shooter = createShooter({ conditions: { windSpeedKmh: 0 } });
  const notes = 'a hand low';
  // Nobody measured this one: a note counts without any impact.
  shooter.enterResult(shooter.fire(500), { notes, inspectionState: 'not_inspected' });
  // Calculates again at every call, with whatever rifle and load the shooter has by then.
  const told = () => {
    const { solution, rifle, load } = shooter.calculate(500);
    const document = {
      ...createDefaultData(),
      ...{ calibration: shooter.ledger, rifles: [rifle], loads: [load] },
    };
    return noteText(notedResult(document, solution)!, solution, document);
  };
  expect(told()).toBe('You noted on 1 May of 45 UP at 500\u00a0m: “a hand low”.');
  // The changes from here on add up: the new velocity stays while the scope and then the click are
  // changed.
  shooter.load = { ...shooter.load, muzzleVelocityFps: 2600 };
  expect(told()).toMatch(/already go by other values: muzzle velocity 2700\sfps\s→\s2600\sfps\.$/);
  shooter.rifle = { ...shooter.rifle, scope: 'Longview', remountedAt: shooter.now() };
  expect(told()).toMatch(/at 500\sm, before scope, barrel or mount was changed on 1 May: “a hand low”\./);
  shooter.rifle = { ...shooter.rifle, clickUnit: 'mil', clickValue: 0.1 };
  expect(told()).toMatch(/ of 45 UP in clicks of ¼ MOA at 500/);
});

test('a shot counts for the barrel of now once its owner has said that this was on by then', () => {
  const shooter = createShooter();
  const { rifle } = shooter;
  // The rifle with a new barrel, its present one having been taken off at the given time.
  const cameOn = (until: string, said = {}) => {
    const formerBarrels = [{ ...barrelOf(rifle), until, ...said }];
    return { ...rifle, barrelLengthMm: 700, formerBarrels, remountedAt: until };
  };
  const before = shooter.now();
  const shot = shooter.fire(500);
  shooter.enterResult(shot, { notes: 'a hand low' });
  const told = () => {
    const { solution, ...pair } = shooter.calculate(500);
    const document = {
      ...createDefaultData(),
      ...{ calibration: shooter.ledger, rifles: [pair.rifle], loads: [pair.load] },
    };
    const { lines } = shotCard(shot, document.settings, pair);
    return [noteText(notedResult(document, solution)!, solution, document), lines.join()].map((text) =>
      text.includes('with a former'),
    );
  };
  // This time is later than the shot, so by the record the shot was fired with the former barrel.
  // The time taken before the shot puts the change ahead of it, and the same shot then belongs to
  // the barrel of now.
  const writtenDown = shooter.now();
  shooter.rifle = cameOn(writtenDown);
  expect(told()).toEqual([true, true]);
  shooter.rifle = cameOn(before, { isSaid: true, saidAt: writtenDown });
  expect(told()).toEqual([false, false]);
});
