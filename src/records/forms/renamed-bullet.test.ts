import { expect, test } from 'vitest';
import { normalizeData } from '../../document/normalize';
import { catalogReferenceFromDetail } from '../catalog/references';
import { catalogReply } from '../testing/catalog-replies';
import { renamedBullet } from './renamed-bullet';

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
    return renamedBullet(document, 'a', { ...bullet, bullet: 'Sitka 200' }, bullet.bullet)?.title;
  };
  expect([askedWith(), askedWith(published)]).toEqual(['The same bullet?', undefined]);
});
