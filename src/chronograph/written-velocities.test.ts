/*
 * Judges typed velocities as the form does and checks what comes back: the other unit as an offer,
 * or a message about one odd value.
 */
import { expect, test } from 'vitest';
import { judgeField } from '../ui/form/fields';
import { readWritten, writtenLines } from './written-velocities';

test.each([
  ['fps', '771,2 774,8 769', [2530.184, 2541.995, 2522.966]],
  ['mps', '2705 2711 2702', [2705, 2711, 2702]],
  ['fps', '771.2 2774 769', undefined],
  ['fps', '2705 2711 1270 2702', undefined],
  ['mps', '2705 813', undefined],
] as const)(
  'whoever is asked for %s and writes “%s” is offered the other unit where all of it makes sense so',
  (unit, velocities, fps) => {
    // The date is filled in because the whole form is read below, and the date line refuses a
    // blank.
    const texts = { velocities, firedOn: '2026-06-12', temperatureC: '' };
    const [line] = writtenLines(unit);
    const { answer, readings } = judgeField(line, velocities, texts, false)!;
    // The offer may come with a doubt, when the list could be read, or among the readings, so
    // either is taken.
    const enters = (answer ?? readings?.[0])?.enters;
    // What the offer enters is read again like typed text: 771,2 in m/s becomes 2530.184 fps.
    // Without an offer this stays undefined, as the mixed lists expect.
    expect(enters && readWritten({ ...texts, velocities: enters }, unit).velocities).toEqual(fps);
  },
);

test('what looks like a slip is told in the unit that it was typed in', () => {
  const velocities = '849,9 852 751,5 851';
  const [line] = writtenLines('mps');
  // The message holds no-break spaces, which are made plain to compare.
  expect(
    judgeField(line, velocities, { velocities, firedOn: '', temperatureC: '' }, false)?.message.replaceAll(
      '\u00a0',
      ' ',
    ),
  ).toBe('751.5 m/s: far from the others, which are near 850.4 m/s. Is it right?');
});
