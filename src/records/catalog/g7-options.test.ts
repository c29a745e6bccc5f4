/*
 * Tests which published G7 values are offered and in what order, how their velocity bands are
 * worded, and what a chosen projectile writes into the load form. The facts come from one helper
 * that makes a valid fact, which each case then spoils or narrows.
 */
import { describe, expect, test } from 'vitest';
import type { CatalogFact } from './catalog-types';
import {
  applyProjectileCatalogSelection,
  listPublishedG7Options,
  publishedG7VelocityBandLabel,
  universalPublishedG7Option,
} from './g7-options';

/**
 * The key follows from the value, so 0.3 has the key "k0.3", by which the order test recognises
 * it. The overrides are spread last and can replace even the key.
 */
function g7(value: unknown, fact: Partial<CatalogFact> = {}): CatalogFact {
  return { fieldKey: 'projectile.bc_g7', value, key: `k${value}`, ...fact };
}

// The upper bound of 2 is itself allowed, while 0 is not. True is refused rather than read as 1,
// since only numbers and text are taken.
test.each([
  [g7(2), true],
  [g7('0.315'), true],
  [g7(0), false],
  [g7(2.0001), false],
  [g7('good'), false],
  [g7(true), false],
  [g7(0.3, { valueKind: 'published', selectionRole: 'working' }), false],
  [g7(0.3, { valueKind: 'estimated' }), false],
  [g7(0.3, { fieldKey: 'projectile.bc_g1' }), false],
])('%j is offered: %j', (fact, offered) => {
  expect(listPublishedG7Options([fact])).toHaveLength(offered ? 1 : 0);
});

// A fact without a key gets one from its field, context, band and position, here 5. Its other
// context doesn't stop it from being universal. The band without a minimum sorts as if it began at
// minus infinity, so it precedes the one from 700.
test('the universal value comes first, then the bands from slow to fast', () => {
  const options = listPublishedG7Options([
    g7(0.31, { velocityBandKey: 'high', velocityMinMps: 800 }),
    g7(0.3, { velocityBandKey: 'middle', velocityMinMps: 700, velocityMaxMps: 800 }),
    g7(0.29, { velocityBandKey: 'low', velocityMaxMps: 700 }),
    g7(0.305, { key: 'b' }),
    g7(0.306, { key: 'a' }),
    g7(0.304, { key: null, contextKey: 'sea_level' }),
  ]);
  expect(options.map(({ factKey }) => factKey)).toEqual([
    'a',
    'b',
    'projectile.bc_g7:sea_level:all:5',
    'k0.29',
    'k0.3',
    'k0.31',
  ]);
  expect(universalPublishedG7Option(options)?.value).toBe(0.306);
});

// At 0.3048 m to the foot, 762 m/s is 2500 fps and 914.4 is 3000. A band that has only a name is
// shown by it, each run of hyphens or underscores as one blank.
test.each<[band: object, label: string, velocityUnit?: string]>([
  [{}, 'all published velocities'],
  [{ velocityMinMps: 762.5, velocityMaxMps: 914 }, '762.5–914 m/s'],
  [{ velocityMinMps: 800 }, 'at least 800 m/s'],
  [{ velocityMaxMps: 700 }, 'up to 700 m/s'],
  [{ velocityMinMps: 762, velocityMaxMps: 914.4 }, '762–914.4 m/s (2500–3000\u00a0fps)', 'fps'],
  [{ velocityBandKey: 'high_velocity--band' }, 'high velocity band'],
])('the band %j is called %j', (band, label, velocityUnit) => {
  const [option] = listPublishedG7Options([g7(0.3, band)]);
  expect(publishedG7VelocityBandLabel(option!, velocityUnit)).toBe(label);
});

describe('a projectile from the catalogue', () => {
  const form = {
    bullet: 'old',
    weight: '140',
    length: '1',
    diameter: '1',
    bc: '0.4',
    publishedBc: '0.4',
    publishedG7FactKey: 'old',
    velocity: '2700',
  };

  // No weight is given, so the old 140 is cleared rather than left to describe the new bullet; the
  // velocity isn't the projectile's and stays. 31.2 mm / 25.4 is 1.22835, rounded to 1.2283.
  test('fills its dimensions in inches and the universal G7', () => {
    const { fields } = applyProjectileCatalogSelection(form, {
      canonicalName: 'Karoo 140',
      facts: [g7(0.315)],
      lengthMm: 31.2,
      diameterMm: 6.71,
    });
    expect(fields).toEqual({
      bullet: 'Karoo 140',
      weight: '',
      length: '1.2283',
      diameter: '0.2642',
      bc: '0.315',
      publishedBc: '0.315',
      publishedG7FactKey: 'k0.315',
      velocity: '2700',
    });
  });

  test('never takes a value that holds only for some velocities', () => {
    const { fields } = applyProjectileCatalogSelection(form, {
      canonicalName: '',
      facts: [g7(0.315, { velocityMinMps: 800 })],
    });
    // The old coefficient is emptied too, not kept, whereas an empty name leaves the old bullet's
    // in place.
    expect(fields).toMatchObject({ bullet: 'old', bc: '', publishedBc: '', publishedG7FactKey: '' });
  });
});
