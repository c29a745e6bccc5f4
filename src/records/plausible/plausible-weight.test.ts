/*
 * Checks when a bullet's weight is asked about, and which weight is offered instead. Each case
 * lays what is known, such as parts, other loads and published charges, over empty lists and calls
 * knownWeightDoubt for a load named Match. The offered weight shows which source has won;
 * undefined means that the weight was borne out or that no source applied.
 */
import { expect, test } from 'vitest';
import type { PublishedCharge } from '../charges/published/published-charges';
import type { CatalogReference, ComponentRecord, LoadProfile } from '../record-types';
import { knownWeightDoubt } from './plausible-weight';

/**
 * The projectile category and the empty archivedAt are needed: a part without them is passed over
 * before its name is compared.
 */
const part = (id: string, name: string, value: number) =>
  ({
    ...{ id, name, categoryCode: 'projectile', archivedAt: null },
    values: [{ fieldKey: 'projectile_weight_gr', label: 'Projectile weight', value }],
  }) as ComponentRecord;

/**
 * The attachment ties a load to a part's id, which decides whether the part counts as one for this
 * calibre.
 */
const loadOf = (id: string, cartridge: string, bulletWeightGrains: number, componentId = '') =>
  ({
    ...{ id, cartridge, bullet: 'Match', bulletWeightGrains },
    componentAttachments: [{ role: 'projectile', componentId }],
  }) as LoadProfile;

const projectile = {
  canonicalName: 'Match',
  publishedFacts: [{ fieldKey: 'projectile.weight_gr', value: 143 }],
} as unknown as CatalogReference;

const inPlan = (bulletWeightGrains: number, cartridge = '6.5 CM') => ({
  publishedCharges: [{ cartridge, bullet: 'Fielding Match', bulletWeightGrains } as PublishedCharge],
});
const [heavy, light] = [part('a', 'Match', 143), part('b', 'Match', 130)];

type Known = Partial<Parameters<typeof knownWeightDoubt>[1]>;

// 308 in a name beside .308 Win is the calibre, as 0.308 in × 1000, and no weight. With both parts
// known, 130 gr is borne out by the lighter one. A part that is used by loads counts only if one
// of them is another load that may take the same bullet, so neither the .308 Win load nor the
// typed load itself can make it tell.
test.each<[string, weight: number, instead: string | undefined, Known, Partial<LoadProfile>?]>([
  ['nothing is known', 134, undefined, {}],
  ['its name says otherwise', 134, '143', {}, { bullet: 'Match 143' }],
  ['its name says a heavier one, whose record this was', 175, '190', {}, { bullet: '190 Match' }],
  ['its name has it beside its calibre', 220, undefined, {}, { bullet: '308 Match', cartridge: '.308 Win' }],
  ['its name has another number', 134, undefined, {}, { bullet: 'Match 7' }],
  ['its maker says otherwise', 140, '143', {}, { catalogReferences: { projectile } }],
  ['its part says otherwise', 140, '143', { components: [heavy] }],
  ['its name has both weights', 130, undefined, { components: [heavy, light] }],
  [
    'that part is of another calibre',
    168,
    undefined,
    { components: [heavy], loads: [loadOf('l2', '.308 Win', 143, 'a')] },
  ],
  [
    'only this load has said so',
    134,
    undefined,
    { components: [heavy], loads: [loadOf('own', '6.5 Creedmoor', 143, 'a')] },
  ],
  ['a plan has it with swapped digits', 134, '143', inPlan(143)],
  ['a plan has that for another calibre', 150, undefined, inPlan(105, '6mm BR')],
  ['a plan has a lighter one', 143, undefined, inPlan(130)],
])('%s: a bullet with %d gr', (_, weight, instead, known, members) => {
  const typed = { ...loadOf('own', '6.5 Creedmoor', weight), ...members };
  const doubt = knownWeightDoubt(typed, { loads: [], components: [], publishedCharges: [], ...known });
  expect(doubt?.instead).toBe(instead);
});

// 134 is 143 with swapped digits, so the slip is here and the part is left alone. 150 is no such
// swap: the part's own 143 gr may be wrong, and the message adds the way to Parts.
test.each([
  [150, true],
  [134, false],
])(
  'where a bullet’s own record may be wrong, its owner reads how to correct all of its loads: %d gr',
  (weight, isTold) => {
    // No load uses this part, and such a part counts for any calibre.
    const known = { loads: [], components: [heavy!], publishedCharges: [] };
    const { message } = knownWeightDoubt(loadOf('own', '6.5 Creedmoor', weight), known)!;
    expect(message.includes(`If all of them have ${weight} gr, correct that in Parts`)).toBe(isTold);
  },
);
