/*
 * Checks which dials dialsByResults offers for recording, given one elevation result and what the
 * shooter has typed.
 */
import { expect, test } from 'vitest';
import { createDefaultEnvironment } from '../ballistics/environment/environment';
import { calculateBallistics } from '../ballistics/firing-solution';
import { exampleLoad, exampleRifle } from '../ballistics/testing/firing-solution-examples';
import { dialsByResults, untypedDial } from './dial-choices';

// An elevation of 62 differs from the untyped one, so results no longer fill it; "x" reads as no
// wind, which drops the dial.
test.each([
  ['nothing', {}, [{ elevation: '66', wind: '0' }]],
  ['the wind', { wind: '+3' }, [{ elevation: '66', wind: '3' }]],
  ['another elevation', { elevation: '62' }, []],
  ['no dial', { wind: 'x' }, []],
])('the clicks by results can be recorded after %s was typed', (_, typed, dials) => {
  const air = { ...createDefaultEnvironment(), windSpeedKmh: 0, targetDistanceM: 600 };
  const solution = calculateBallistics(exampleRifle, exampleLoad, air);
  const misses = [{ turret: 'elevation', neededClicks: [66, 66] }] as const;
  // Whatever a row leaves out must equal the untyped dial exactly, as that is how it is
  // recognised.
  const dial = { ...untypedDial(solution, []), ...typed };
  expect(dialsByResults(solution, [], misses, dial)).toEqual(dials);
});
