/*
 * Builds scopes, reticles and turrets for three makers, with each scope model once per click unit.
 * A scope refers to its parts by specs that come from the same functions as the parts listed on
 * their own. Since a key depends on category, maker, model and variant alone, both specs lead to
 * the same key, and the relation finds its item.
 */
import type { SampleFact, SampleRelation, SampleSpec } from './sample-item';

const MAKERS = [
  { manufacturer: 'Aurelisk', scopes: ['Summit 7-35x56'], tubeMm: 36 },
  { manufacturer: 'Northmere', scopes: ['Tundra 4-20x50', 'Tundra 6-30x56'], tubeMm: 30 },
  { manufacturer: 'Pelorin', scopes: ['Highveld 3-18x50', 'Highveld 5-25x56'], tubeMm: 34 },
];

const CLICKS = [
  { unit: 'MRAD', value: 0.1, reticle: 'Tree MR', turret: 'Low Dial' },
  { unit: 'MOA', value: 0.25, reticle: 'Hash MOA', turret: 'Quarter Dial' },
];

type Maker = (typeof MAKERS)[number];
type Click = (typeof CLICKS)[number];

const reticleOf = ({ manufacturer }: Maker, click: Click): SampleSpec => ({
  category: 'reticle',
  manufacturer,
  model: click.reticle,
  facts: [
    ['subtension_unit', click.unit],
    ['focal_plane', 'first'],
    ['illuminated', true],
    ['subtensions', { major: 1, minor: 0.2 }, click.unit],
  ],
});

/**
 * A turn is a hundred clicks: 0.1 MRAD a click gives 10 MRAD, 0.25 MOA gives 25 MOA.
 */
const turretOf = ({ manufacturer }: Maker, click: Click): SampleSpec => ({
  category: 'turret',
  manufacturer,
  model: click.turret,
  facts: [
    ['click_value', click.value, click.unit],
    ['travel_per_turn', click.value * 100, click.unit],
  ],
});

/** A turret whose maker doesn't say how far it clicks. */
const bareTurretOf = ({ manufacturer }: Maker): SampleSpec => ({
  category: 'turret',
  manufacturer,
  model: 'Capped Turret',
  facts: [['capped', true]],
});

/**
 * The scope's own click decides which parts fit: an MRAD scope is compatible with Tree MR and Low
 * Dial, and incompatible with Hash MOA.
 */
function scopeOf(maker: Maker, model: string, click: Click, otherClick: Click): SampleSpec {
  const { manufacturer, tubeMm } = maker;
  const related: SampleRelation[] = [
    { status: 'compatible', to: reticleOf(maker, click) },
    { status: 'incompatible', to: reticleOf(maker, otherClick) },
    { status: 'compatible', to: turretOf(maker, click) },
    { status: 'unknown', to: bareTurretOf(maker) },
  ];
  return {
    category: 'scope_variant',
    manufacturer,
    model,
    variant: click.unit,
    facts: [
      ['click_value', click.value, null],
      ['adjustment_unit', click.unit],
      ['tube_diameter_mm', tubeMm, 'mm'],
      ['magnification_by_objective', model.split(' ')[1] ?? ''],
      ...(manufacturer === 'Aurelisk' ? fieldOfViewTable() : []),
    ],
    // The smallest scope of the range has no published parts.
    related: model.includes('3-18') ? [] : related,
  };
}

/** One maker publishes the field of view at every magnification: more facts than a review shows. */
function fieldOfViewTable(): SampleFact[] {
  // Runs from 7 to 35, both included. Rounding before the division by 100 keeps two decimals: at
  // 7x, 3800 / 7 is about 542.86, which rounds to 543 and gives 5.43.
  const magnifications = Array.from({ length: 29 }, (_, step) => 7 + step);
  return magnifications.map((power) => [
    `field_of_view_at_${power}x`,
    Math.round(3800 / power) / 100,
    'm/100 m',
  ]);
}

/**
 * CLICKS must keep exactly two entries: 1 - index turns 0 into 1 and 1 into 0, but a third would
 * give -1 and fall back to the scope's own click.
 */
export const optics: SampleSpec[] = MAKERS.flatMap((maker) => [
  ...maker.scopes.flatMap((model) =>
    CLICKS.map((click, index) => scopeOf(maker, model, click, CLICKS[1 - index] ?? click)),
  ),
  ...CLICKS.flatMap((click) => [reticleOf(maker, click), turretOf(maker, click)]),
  bareTurretOf(maker),
]);
