import { expect, test } from 'vitest';
import { normalizeData } from '../../document/normalize';
import { catalogReferenceFromDetail } from '../catalog/references';
import { catalogReply } from '../testing/catalog-replies';
import { renamedInLoad } from './renamed-in-load';

test('a published bullet has its true name: by another one, its maker’s values would pass for another maker’s', () => {
  const bullet = { bullet: 'Corvane 200', bulletWeightGrains: 200 };
  const published = catalogReferenceFromDetail(catalogReply('projectile', bullet.bullet));
  const askedWith = (catalogReference?: typeof published) => {
    const part = { id: 'c', categoryCode: 'projectile', name: bullet.bullet, catalogReference };
    const componentAttachments = [{ componentId: 'c', role: 'projectile', attachedAt: '' }];
    const load = { ...bullet, componentAttachments, rifleId: 'r', cartridge: '.308 Winchester' };
    const document = normalizeData({
      rifles: [{ id: 'r', name: 'Tikka', caliber: '.308 Winchester' }],
      loads: ['a', 'b'].map((id) => ({ ...load, id, name: id })),
      components: [part],
    });
    const typed = { ...document.loads[0]!, bullet: 'Sitka 200' };
    return renamedInLoad(document, 'a', 'bullet', typed, bullet.bullet)?.title;
  };
  expect([askedWith(), askedWith(published)]).toEqual(['The same bullet?', undefined]);
});

test.each<
  [member: 'powder' | 'primer', before: string, now: string, grains: number, title: string | undefined]
>([
  ['powder', 'H', 'Hollis 4831', 74.5, 'The same powder?'],
  ['powder', 'tin 4', 'Hollis 4831', 74.5, 'The same powder?'],
  // Its owner has typed another recipe.
  ['powder', 'H', 'Hollis 4831', 71, undefined],
  ['powder', 'Hollis 4350', 'Hollis 4831', 74.5, undefined],
  ['powder', '4831', 'Hollis 4831', 74.5, undefined],
  ['primer', 'Magpie LR', 'Magpie LR Magnum', 74.5, 'The same primer?'],
  ['primer', 'Fielding 5', 'Fielding 7', 74.5, undefined],
])(
  'a load’s %s that was called “%s”, and is “%s” now with %d gr: %s',
  (member, before, now, grains, title) => {
    const document = normalizeData({
      rifles: [{ id: 'r', name: 'Tikka', caliber: '.308 Winchester' }],
      components: [{ id: 'c', categoryCode: member, name: before }],
      loads: [
        {
          ...{ id: 'a', name: 'Match', rifleId: 'r', cartridge: '.308 Winchester' },
          ...{ powderChargeGrains: 74.5, [member]: before },
          componentAttachments: [{ componentId: 'c', role: member, attachedAt: '' }],
        },
      ],
    });
    const typed = { ...document.loads[0]!, [member]: now, powderChargeGrains: grains };
    expect(renamedInLoad(document, 'a', member, typed, before)?.title).toBe(title);
  },
);
