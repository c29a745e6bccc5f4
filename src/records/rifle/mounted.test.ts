/*
 * Checks how edits of a rifle's record leave a trace of what was on it. Two tests pass edited
 * rifles through `rifles.edited` and let `scopesPutOn` work out from the records where one saved
 * scope went. The last calls `withRemounted` directly, to set the time of the change itself.
 */
import { expect, test } from 'vitest';
import { exampleRifle } from '../../ballistics/testing/firing-solution-examples';
import { rifles } from '../document-parts';
import { enteredTime } from './barrel';
import { remountedOn, scopesPutOn, withRemounted } from './mounted';

const on = (attachedAt: string) => [{ componentId: 'scope', role: 'scope', attachedAt }];

test.each([
  ['still has it by its record', {}],
  ['gave it away', { componentAttachments: [], updatedAt: '2026-05-02T08:00:00.000Z' }],
])('a scope comes without a zero from a rifle that %s', (_, change) => {
  const first = { ...exampleRifle, componentAttachments: on('2026-05-01T08:00:00.000Z') };
  const [former] = rifles.edited!([first], [{ ...first, ...change }]);
  const second = { ...exampleRifle, id: 'second', componentAttachments: on('2026-05-03T08:00:00.000Z') };
  // The first rifle isn't listed: nobody had the scope before 1 May.
  expect(scopesPutOn([former!, second])).toMatchObject([{ rifle: { id: 'second' }, scopePart: 'scope' }]);
});

test.each(['is taken off each time', 'stays in their records'])(
  'a scope that goes to and fro is known for each time that it came to a rifle, where it %s',
  (how) => {
    const [home, away] = ['home', 'away'];
    let all = [home, away].map((id) => ({ ...exampleRifle, id, componentAttachments: on('2026-05-01') }));
    all[1] = { ...all[1]!, componentAttachments: [] };
    const moves = ['2026-05-02', '2026-05-03', '2026-05-04', '2026-05-05'];
    for (const [i, at] of moves.entries()) {
      const next = all.map((rifle) => {
        // Moves 0 and 2 go to `away`, 1 and 3 back to `home`.
        if (rifle.id === [away, home][i % 2])
          return { ...rifle, componentAttachments: on(at), updatedAt: at };
        const isOff = how === 'is taken off each time';
        // Without a new `updatedAt`, `withRemounted` would take the rifle as unedited and note no
        // former scope.
        return isOff ? { ...rifle, componentAttachments: [], updatedAt: at } : rifle;
      });
      all = rifles.edited!(all, next);
    }
    const putOn = scopesPutOn(all).map(({ rifle, at }) => `${at} ${rifle.id}`);
    // Sorted by day, as `scopesPutOn` goes rifle by rifle. `home` on 1 May is missing, since no
    // other rifle had the scope earlier.
    expect(putOn.sort()).toEqual(moves.map((at, i) => `${at} ${[away, home][i % 2]}`));
  },
);

test('a change after shots of a wrong clock comes after them, and tells its own day', () => {
  const [updatedAt, afterShots] = ['2026-05-02T08:00:00.000Z', '2027-06-01T08:00:00.000Z'];
  const [now] = withRemounted(
    [exampleRifle],
    [{ ...exampleRifle, barrelLengthMm: 500, updatedAt }],
    () => afterShots,
  );
  expect(now!.remountedAt).toBe(afterShots);
  // `until` holds the time after the shots, so the day of the edit is kept apart in `enteredAt`.
  expect([remountedOn(now!), ...now!.formerBarrels!.map(enteredTime)]).toEqual([updatedAt, updatedAt]);
});
