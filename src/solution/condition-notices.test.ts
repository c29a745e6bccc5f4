/*
 * Checks the sentences that conditionNotices gives for typed weather whose date lies in the
 * future.
 */
import { expect, test } from 'vitest';
import { applyManualEnvironmentEdit } from '../ballistics/environment/provenance';
import { createDefaultData } from '../document/defaults';
import { nowMs } from '../shared/times';
import { conditionNotices } from './condition-notices';

test('weather that a clock which ran ahead has dated is told without a day, also once something else is typed', () => {
  const { environment, environmentProvenance, settings } = createDefaultData();
  // Five days ahead of now, so no age in hours or days can be told for these entries.
  const ahead = new Date(nowMs() + 5 * 24 * 3_600_000).toISOString();
  const typed = { temperatureC: -4, pressureHpa: 868, windSpeedKmh: 0 };
  const before = applyManualEnvironmentEdit(environment, environmentProvenance, typed, ahead);
  // Without a time passed in, the wind gets a new date while temperature and pressure keep the one
  // ahead; "no wind" therefore drops out of the second sentence.
  const since = applyManualEnvironmentEdit(before.environment, before.provenance, { windSpeedKmh: 0 });
  const told = [before, since].map(({ provenance, ...held }) =>
    conditionNotices({ ...held, environmentProvenance: provenance, settings }).map(({ text }) =>
      text.replaceAll('\u00a0', ' '),
    ),
  );
  expect(told).toEqual([
    ['Still the weather of a time when the clock was ahead: -4 °C, 868 hPa and no wind.'],
    ['Still the weather of a time when the clock was ahead: -4 °C and 868 hPa.'],
  ]);
});
