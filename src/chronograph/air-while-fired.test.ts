/*
 * Checks which air counts as that of fired rounds: first the comparison of dates and times alone,
 * then the choice among recorded shots, observed weather and typed values.
 */
import { expect, test } from 'vitest';
import { applyManualEnvironmentEdit } from '../ballistics/environment/provenance';
import type { UsedSolutionShotEvent } from '../calibration/ledger/ledger-types';
import { createDefaultData } from '../document/defaults';
import { airWhileFired, isAirOf } from './air-while-fired';

test.each([
  ['14-05-2026', '11:40:12', true],
  ['05/14/26', '13:20', true],
  ['2026-05-14', '12:00:00', true],
  ['14-05-2026', '07:40:00', false],
  ['14-05-2026', '', false],
  ['15-05-2026', '12:00:00', false],
  ['', '', false],
])('the air of noon on 14 May is that of rounds fired on %j at %j: %s', (date, time, isTheirs) => {
  // Month 4 is May. The moment is built in local time, as the dates in the table name no zone, so
  // the cases hold wherever the test runs.
  const noon = new Date(2026, 4, 14, 12).toISOString();
  expect(isAirOf([{ date, time }], noon)).toBe(isTheirs);
  // A round fired at noon itself fits, so the outcome still hangs on the other one: a single round
  // that doesn't fit is enough to refuse the air.
  expect(
    isAirOf(
      [
        { date: '14-05-2026', time: '12:00:00' },
        { date, time },
      ],
      noon,
    ),
  ).toBe(isTheirs);
});

const at = (hour: number) => new Date(2026, 4, 14, hour).toISOString();

const { environment, environmentProvenance, calibration } = createDefaultData();
const MEASURED = { examples: [], outdated: [] };

const shotAt = (hour: number, temperatureC: number, unmeasured = MEASURED as object) =>
  ({
    ...{ id: `shot-${hour}`, usedAt: at(hour), enteredAt: at(hour) },
    snapshot: { environment: { ...environment, temperatureC }, unmeasured },
  }) as UsedSolutionShotEvent;

const observedAt = (hour: number, temperatureC: number) => {
  const values = { ...environment, temperatureC };
  return { receivedAt: at(hour), provider: 'weather', observationAt: at(hour), values };
};

// In the second case the later shot, at 15:00 with 14 degrees, must lose to the one at 10:00,
// because its hour is too far from 10:12.
test.each([
  ['what was only typed', {}, undefined],
  ['a shot of that hour', { shots: [shotAt(10, 6), shotAt(15, 14)] }, 6],
  [
    'a shot in air that nobody had measured',
    { shots: [shotAt(10, 6, { ...MEASURED, examples: ['temperatureC'] })] },
    undefined,
  ],
  ['the weather of that hour', { lastSuggestion: observedAt(11, 8) }, 8],
  ['the weather of the evening', { lastSuggestion: observedAt(19, 8) }, undefined],
])(
  'of rounds fired at 10:12, %s tells how warm it was: %#',
  (_, {
    shots = [],
    lastSuggestion = null,
  }: {
    shots?: UsedSolutionShotEvent[];
    lastSuggestion?: ReturnType<typeof observedAt> | null;
  }, temperatureC) => {
    // Typed at 11:00, close enough to the rounds to pass by its time alone. So -12 would show up
    // if typed values were taken for their air.
    const tried = applyManualEnvironmentEdit(
      environment,
      environmentProvenance,
      { temperatureC: -12 },
      at(11),
    );
    // Date and time share one cell here and the time cell is empty, which must read the same as
    // two filled cells.
    const found = airWhileFired([{ date: '2026-05-14 10:12', time: '' }], {
      environmentProvenance: { ...tried.provenance, lastSuggestion },
      calibration: { ...calibration, shotEvents: shots },
    });
    expect(found?.temperatureC).toBe(temperatureC);
  },
);
