/*
 * Checks when strayResultQuestion doubts an entered result. A range day is shot with a bullet of a
 * chosen G7, and single impacts are replaced by typed ones that do not fit the rest. Deviations
 * that follow from the G7 raise no question, while a slip does, separately for the fit and for the
 * blind distance.
 */
import { expect, test } from 'vitest';
import { sidedTextOf } from '../../../ui/form/sides';
import type { EvidenceRole } from '../../ledger/ledger-types';
import { rangeDayInUse } from '../../range-day/lifecycle';
import { createShooter } from '../../testing/outing';
import type { ResultEntries } from '../entry/result-entries';
import { strayResultQuestion } from './stray-results';

const ROLES: Record<number, EvidenceRole> = {
  300: 'calibration_fit',
  600: 'calibration_fit',
  800: 'calibration_fit',
  1000: 'blind_holdout',
};

function firedDay(trueBcG7: number, typed: Readonly<Record<number, string>> = {}) {
  const shooter = createShooter({ trueBcG7 });
  shooter.startDay(ROLES);
  // A distance without a typed value leaves the impact to the shooter helper.
  const entriesAt = (distanceM: number): Partial<ResultEntries> =>
    typed[distanceM] ? { impactVertical: sidedTextOf(typed[distanceM]) } : {};
  const shoot = (distanceM: number) => shooter.enterResult(shooter.fire(distanceM), entriesAt(distanceM));
  // The blind 1000 m is left out; a test that needs it calls `shoot` itself.
  for (const distanceM of [300, 600, 800]) shoot(distanceM);
  const question = (role: EvidenceRole) =>
    strayResultQuestion(shooter.ledger, rangeDayInUse(shooter.ledger)!, role);
  return { shooter, shoot, question };
}

test.each([0.2, 0.24, 0.3, 0.38])('what a G7 of %d does at every distance is no slip', (trueBcG7) => {
  expect(firedDay(trueBcG7).question('calibration_fit')).toBeNull();
});

test.each<[what: string, typed: Readonly<Record<number, string>>]>([
  ['the point missing', { 800: '-83' }],
  ['the wrong side', { 600: '+25' }],
  ['a slip at the nearest', { 300: '-40' }],
])('a result with %s is asked about before a candidate is fitted to it', (_, typed) => {
  const question = firedDay(0.28, typed).question('calibration_fit');
  expect(question?.title).toBe('Did they hit like this?');
  // The sign becomes a word: '-83' has to be read back as 83 cm low.
  for (const [distanceM, cm] of Object.entries(typed)) {
    expect(question?.message).toContain(
      `hit ${cm.slice(1)} cm ${cm[0] === '+' ? 'high' : 'low'} at ${distanceM} m.`,
    );
  }
});

test('a blind result is asked about before it judges, and the others no more', () => {
  const { shooter, shoot, question } = firedDay(0.2, { 300: '-40', 1000: '+150' });
  shooter.propose();
  // Typing +150 for 1000 m has no effect until that shot is fired, so the blind role has nothing
  // to ask about yet.
  expect(question('calibration_fit')).not.toBeNull();
  expect(question('blind_holdout')).toBeNull();
  shoot(1000);
  expect(question('blind_holdout')?.message).toContain('The candidate is judged once');
});
