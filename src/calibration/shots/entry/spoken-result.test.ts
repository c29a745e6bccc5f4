/*
 * Checks which of three shots fired one after another a spoken result is matched to. The first
 * test only reads the shared ledger, while the second enters a result for the latest shot, so it
 * has to run last.
 */
import { expect, test } from 'vitest';
import { createShooter } from '../../testing/outing';
import { type SpokenOf, shotSpokenOf } from './spoken-result';

const shooter = createShooter();
const [early, other, late] = [400, 300, 400].map((distanceM) => shooter.fire(distanceM));
const spoken: SpokenOf = {
  rifleId: shooter.rifle.id,
  loadId: shooter.load.id,
  distanceM: 400,
  spokenAt: shooter.now(),
};

// A row changes only what it names in `spoken`. 300.5 lies 0.5 m from the shot at 300 m, which is
// under the limit of 1 m.
test.each<[what: string, changes: Partial<SpokenOf>, shotId: string | undefined]>([
  ['the latest at that distance', {}, late!.id],
  ['a distance in whole yards', { distanceM: 300.5 }, other!.id],
  ['the latest of all, where none was said', { distanceM: null }, late!.id],
  ['no shot at another distance', { distanceM: 500 }, undefined],
  ['no shot of another rifle', { rifleId: 'other' }, undefined],
  ['no shot of another load', { loadId: 'other' }, undefined],
  ['no shot of another day', { spokenAt: '2026-05-03T08:00:00.000Z' }, undefined],
])('a spoken result belongs to %s', (_, changes, shotId) => {
  expect(shotSpokenOf(shooter.ledger, { ...spoken, ...changes })?.id).toBe(shotId);
});

test('a shot that has its result is not meant again', () => {
  shooter.enterResult(late!);
  expect(shotSpokenOf(shooter.ledger, spoken)?.id).toBe(early!.id);
});
