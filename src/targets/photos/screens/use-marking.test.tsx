/*
 * Replays touches on `useMarking` and checks which of its rules they call. `touchPhoto` mounts the
 * hook with spies, and its `touch` sends one grant, the moves and a release, each given as
 * milliseconds and height on the screen.
 */
import { act, renderHook } from '@testing-library/react';
import type { GestureResponderEvent } from 'react-native';
import { expect, test, vi } from 'vitest';
import { type Marking, useMarking } from './use-marking';

const SHOT: Marking = { tool: 'shot', pixel: { x: 500, y: 500 } };

/** A finger on the photo, at so many milliseconds and so far down the screen. */
const at = (timestamp: number, pageY: number) =>
  ({ nativeEvent: { pageX: 100, pageY, timestamp } }) as GestureResponderEvent;

/**
 * `null` stands for a touch beside the photo; only a left-out argument falls back to `SHOT`.
 */
function touchPhoto(begin: Marking | null = SHOT) {
  const pullPage = vi.fn();
  const rules = {
    // One unit of the screen is one pixel here, so a finger going from 300 to 260 takes a point
    // from y 500 to 460.
    begin: () => begin,
    moved: ({ x, y }: Marking['pixel'], dx: number, dy: number) => ({ x: x + dx, y: y + dy }),
    end: vi.fn(),
    ask: vi.fn(),
    miss: vi.fn(),
    grabPage: vi.fn(() => pullPage),
  };
  const { result } = renderHook(() => useMarking(rules));
  const touch = (...places: [atMs: number, y: number][]) =>
    act(() => {
      const [first, ...others] = places.map(([atMs, y]) => at(atMs, y));
      const { onResponderGrant, onResponderMove, onResponderRelease } = result.current.handlers;
      // Android's page takes the finger away from whoever answers anything else, as it may where nothing is marked yet.
      expect(onResponderGrant!(first!)).toBe(begin?.guess !== 'asked');
      for (const event of others) onResponderMove!(event);
      onResponderRelease!(others.at(-1) ?? first!);
    });
  return { ...rules, pullPage, touch };
}

// The second touch comes 60 ms after the release at 440, so it counts as a bounce and `end` isn't
// called again.
test('a finger that rests first marks where it is taken to, and once when it bounces', () => {
  const { end, grabPage, touch } = touchPhoto();
  touch([0, 300], [400, 300], [440, 260]);
  touch([500, 260]);
  expect(end.mock.calls).toEqual([[{ tool: 'shot', pixel: { x: 500, y: 460 } }]]);
  expect(grabPage).not.toHaveBeenCalled();
});

// The first move, 40 units in 30 ms, is already a swipe. The page is grabbed from 300, where the
// finger began, and only the next move pulls it, to 200.
test.each([
  ['on', SHOT],
  ['beside', null],
])('a swipe that begins %s the photo scrolls the page and marks nothing', (_, begin) => {
  const { end, miss, grabPage, pullPage, touch } = touchPhoto(begin);
  touch([0, 300], [30, 260], [60, 200]);
  expect(grabPage).toHaveBeenCalledExactlyOnceWith(300);
  expect(pullPage.mock.calls).toEqual([[200]]);
  expect(end).not.toHaveBeenCalled();
  expect(miss).not.toHaveBeenCalled();
});

// The second touch moves by one unit in 80 ms and still is a tap, so `tapped` is marked at its own
// place. It starts at 2000 to be no bounce.
test('a finger that begins on a mark drags it, and one that only taps there marks the next hole', () => {
  const mark: Marking = { tool: 'move:hole-5', pixel: { x: 502, y: 500 }, tapped: SHOT };
  const { end, touch } = touchPhoto(mark);
  touch([0, 300], [400, 300], [440, 260]);
  touch([2000, 300], [2080, 301]);
  expect(end.mock.calls).toMatchObject([[{ tool: 'move:hole-5', pixel: { x: 502, y: 460 } }], [SHOT]]);
});

// Resting for 400 ms marks only what is at hand. The slow scroll covers 120 units in the same
// time: too slow for a swipe, too far for a rest, so it asks.
test.each([
  ['rests', 'at hand', 'end', 400, 300],
  ['taps', 'at hand', 'ask', 80, 300],
  ['scrolls slowly', 'at hand', 'ask', 400, 180],
  ['rests', 'asked', 'ask', 400, 300],
] as const)('a finger that %s without a tool, where the next mark is %s: %s', (_, guess, way, atMs, toY) => {
  const next: Marking = { tool: 'fiducial:top-right', pixel: { x: 500, y: 500 }, guess };
  const { touch, ...ways } = touchPhoto(next);
  touch([0, 300], [atMs, toY]);
  expect(ways[way]).toHaveBeenCalledExactlyOnceWith(expect.objectContaining({ tool: next.tool }));
  expect(ways[way === 'end' ? 'ask' : 'end']).not.toHaveBeenCalled();
});

test('a tap beside the photo is a miss', () => {
  const { miss, touch } = touchPhoto(null);
  touch([0, 300]);
  expect(miss).toHaveBeenCalledOnce();
});
