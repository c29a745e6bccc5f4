/*
 * Runs typed winds through conditionDoubt and compares its message and the value offered instead.
 */
import { expect, test } from 'vitest';
import { createDefaultData } from '../document/defaults';
import type { DocumentSettings } from '../document/local-data';
import { storeWind } from '../shared/units';
import { conditionDoubt } from './condition-doubts';

// A missing message means no doubt. 15 typed as m/s is 54 km/h, while 15 km/h would be 4.2 m/s,
// which is offered. At 60 m/s, even 60 km/h would be implausible, so nothing is.
test.each<[DocumentSettings['windUnit'], typed: number, message?: string, instead?: string]>([
  ['mps', 12],
  ['mps', 15, '15 m/s is more wind than almost anybody shoots in. Kilometres per hour?', '4.2'],
  ['mps', 20, '20 m/s is more wind than almost anybody shoots in. Kilometres per hour?', '5.6'],
  ['mps', 60, '60 m/s is more wind than almost anybody shoots in. Is it right?'],
  ['mph', 40, '40 mph is more wind than almost anybody shoots in. Kilometres per hour?', '24.9'],
  ['kmh', 45],
  ['kmh', 72, '72 km/h is more wind than almost anybody shoots in. Is it right?'],
])('a wind in %s of %d is doubted as: %s', (windUnit, typed, message, instead) => {
  const { settings, environment, environmentProvenance: provenance } = createDefaultData();
  const known = { environment, provenance };
  const doubt = conditionDoubt('windSpeedKmh', storeWind(typed, windUnit), { ...settings, windUnit }, known);
  expect([doubt?.message.replaceAll('\u00a0', ' '), doubt?.instead]).toEqual([message, instead]);
});
