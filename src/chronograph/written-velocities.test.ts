import { expect, test } from 'vitest';
import { applyManualEnvironmentEdit } from '../ballistics/environment/provenance';
import { createDefaultData } from '../document/defaults';
import { judgeField } from '../ui/form/fields';
import { readWritten, withAirOfDay, writtenLines } from './written-velocities';

test.each([
  ['fps', '771,2 774,8 769', [2530.184, 2541.995, 2522.966]],
  ['mps', '2705 2711 2702', [2705, 2711, 2702]],
  ['fps', '771.2 2774 769', undefined],
  ['fps', '2705 2711 1270 2702', undefined],
  ['mps', '2705 813', undefined],
] as const)(
  'whoever is asked for %s and writes “%s” is offered the other unit where all of it makes sense so',
  (unit, velocities, fps) => {
    const texts = { velocities, firedOn: '2026-06-12' };
    const [line] = writtenLines(unit);
    const { answer, readings } = judgeField(line, velocities, texts, false)!;
    const enters = (answer ?? readings?.[0])?.enters;
    expect(
      enters && readWritten({ ...texts, temperatureC: '', velocities: enters }, unit).velocities,
    ).toEqual(fps);
  },
);

test('what looks like a slip is told in the unit that it was typed in', () => {
  const velocities = '849,9 852 751,5 851';
  const [line] = writtenLines('mps');
  expect(
    judgeField(line, velocities, { velocities, firedOn: '' }, false)?.message.replaceAll('\u00a0', ' '),
  ).toBe('751.5 m/s: far from the others, which are near 850.4 m/s. Is it right?');
});

test('a temperature follows the day, until its owner types one', () => {
  const { environment, environmentProvenance } = createDefaultData();
  const at = (updatedAt: string) =>
    applyManualEnvironmentEdit(environment, environmentProvenance, { temperatureC: 8 }, updatedAt);
  const { environment: now, provenance } = at('2026-06-12T10:00:00.000Z');
  const known = { environment: now, environmentProvenance: provenance };
  const shown = (texts: object, document = known) =>
    withAirOfDay({ velocities: '2700', firedOn: '12 June 2026', ...texts }, document).temperatureC;
  expect(shown({})).toBe('8');
  expect(shown({ firedOn: '11 June 2026' })).toBe('');
  expect(shown({}, { environment, environmentProvenance })).toBe('');
  expect([shown({ temperatureC: '' }), shown({ temperatureC: '9' })]).toEqual(['', '9']);
});
