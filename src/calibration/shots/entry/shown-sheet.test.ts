/*
 * Plays through a mix-up of two printed sheets, where one was noted for a shot and the other was
 * shot at. The first two tests note the shot anew at the right sheet and look at ledger and
 * history; the last one changes sheets and shots to see when `mayHaveGoneAt` agrees. Its steps
 * build on one ledger, so their order matters.
 */
import { expect, test } from 'vitest';
import { createDefaultData } from '../../../document/defaults';
import type { LocalData } from '../../../document/local-data';
import { entryOf } from '../../../records/shot-time';
import { withPrintedTargets } from '../../../targets/photos/printed-targets';
import { createTargetPhotoTargetLink, type TargetLink } from '../../../targets/photos/target-link';
import { newSheet } from '../../../targets/targets';
import { listPendingObservationShots } from '../../ledger/shot-results';
import { isMistake } from '../../ledger/standing-shots';
import { createShooter } from '../../testing/outing';
import { dopeHistory, resultCard } from '../result-cards';
import { saveMistake } from './mistake';
import { noteAnew } from './noted-anew';
import { mayHaveGoneAt } from './shown-sheet';

/**
 * `change` is spread again at the end so that its `printedForM` beats the 100, even when it is
 * undefined: that gives a sheet that states no distance.
 */
const printed = (change: Partial<TargetLink> = {}): TargetLink => ({
  ...createTargetPhotoTargetLink({ ...newSheet(), ...change }),
  printedForM: 100,
  ...change,
});

/** Somebody noted one of two printed sheets for a shot, and shot at the other. */
function mixUp(distanceM = 100) {
  const [noted, shown] = [printed(), printed()];
  const shooter = createShooter();
  const shot = shooter.fire(distanceM, noted.targetId);
  // Reads the shooter's ledger at each call, so shots and results added later are in the next
  // document.
  const document = (sheets = [noted, shown]): LocalData => ({
    ...withPrintedTargets(createDefaultData(), sheets),
    calibration: shooter.ledger,
  });
  return { noted, shown, shooter, shot, document };
}

test('a shot is noted anew at the sheet that it went at, and stays in the history as it was', () => {
  const { shown, shooter, shot, document } = mixUp();
  expect(mayHaveGoneAt(document(), shot.id, shown)).toBe(true);
  const anew = shooter.take(noteAnew(shooter.ledger, shot.id, { targetId: shown.targetId }, shooter.now()));
  expect(shooter.ledger.shotEvents[0]).toEqual(shot);
  expect(isMistake(shooter.ledger, shot.id)).toBe(true);
  const { id, sequence, ...fired } = shot;
  // The new event takes the next sequence number and is the only one still waiting for a result,
  // as the first now counts as a mistake.
  expect(listPendingObservationShots(shooter.ledger)).toEqual([
    { ...fired, ...entryOf(shot), id: anew.shotEventId, sequence: sequence + 1, targetId: shown.targetId },
  ]);
});

test('the history tells that the sheet was named later, and calls only a mistake by that name', () => {
  const { shown, shooter, shot } = mixUp();
  const anew = shooter.take(noteAnew(shooter.ledger, shot.id, { targetId: shown.targetId }, shooter.now()));
  const notes = () =>
    dopeHistory(shooter.ledger, shooter.rifle.id, shooter.load.id).map((entry) =>
      resultCard(entry, createDefaultData().settings, shooter.rifle).lines.at(-1),
    );
  expect(notes()).toEqual([expect.stringMatching(/^Its sheet was named later/)]);
  shooter.take(saveMistake(shooter.ledger, anew.shotEventId, shooter.now()));
  expect(notes()).toEqual(['recorded by mistake', expect.stringMatching(/^Its sheet was named later/)]);
});

test('a sheet of other shots, of a plan, or for another distance is none that somebody took from the pile by mistake', () => {
  const { noted, shown, shooter, shot, document } = mixUp();
  const may = (sheet: TargetLink) => mayHaveGoneAt(document([noted, sheet]), shot.id, sheet);
  expect(may(printed({ mode: 'scope-tracking' }))).toBe(true);
  expect(may(printed({ mode: 'trajectory-validation' }))).toBe(true);
  // 300 is neither what the noted sheet says nor near the 100 m of the shot.
  expect(may(printed({ printedForM: 300 }))).toBe(false);
  expect(may(printed({ printedForM: undefined }))).toBe(true);
  // Both say 100 m, and its owner has said that the shot went to 300 m.
  const far = mixUp(300);
  expect(mayHaveGoneAt(far.document(), far.shot.id, far.shown)).toBe(true);

  // Another shot now stands at the shown sheet, which rules it out for the first one.
  const other = shooter.fire(100, shown.targetId);
  expect(may(shown)).toBe(false);
  const unnamed = shooter.fire(300, newSheet().targetId);
  // This shot's target is no printed sheet, so neither the 300 m nor the other shot at `shown` is
  // looked at.
  expect(mayHaveGoneAt(document(), unnamed.id, shown)).toBe(true);
  expect(mayHaveGoneAt(document([noted]), unnamed.id, shown)).toBe(false);
  expect(may(printed())).toBe(true);
  shooter.enterResult(shot);
  expect(may(printed())).toBe(false);
  shooter.startDay();
  const [row] = shooter.ledger.rangeDays[0]!.rows;
  // A sheet that belongs to a row of a range day is refused before the noted sheet is considered,
  // so even the unnamed shot can't have it.
  const planned = printed({ targetId: row!.targetId });
  for (const { id } of [other, unnamed]) {
    expect(mayHaveGoneAt(document([noted, shown, planned]), id, planned)).toBe(false);
  }
});
