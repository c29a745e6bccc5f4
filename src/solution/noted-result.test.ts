import { expect, test } from 'vitest';
import { createShooter } from '../calibration/testing/outing';
import { createDefaultData } from '../document/defaults';
import { notedResult, noteText } from './noted-result';

test('what was written of the last noted shots at a distance is told there', () => {
  const shooter = createShooter();
  const note = (distanceM: number, notes: string) =>
    shooter.enterResult(shooter.fire(distanceM), { notes, inspectionState: 'dead_centre' });
  note(300, 'Wind turns\nbehind the dam');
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
  expect(toldAt(305)).toMatch(/ at 300\sm: “Wind turns behind the dam”$/);
  expect(toldAt(400)).toBeNull();
});
