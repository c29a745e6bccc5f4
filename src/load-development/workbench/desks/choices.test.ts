import { expect, test } from 'vitest';
import { createDefaultData } from '../../../document/defaults';
import { normalizeRifles } from '../../../records/repair/rifle';
import { developmentRifles } from './choices';

test('a workspace waits for its rifle’s calibre, and never keeps the words for a missing one', () => {
  const rifles = normalizeRifles([{ name: 'Tikka' }, { name: 'Howa', caliber: '.308 Win' }]);
  const chosen = developmentRifles({ ...createDefaultData(), rifles });
  expect(chosen.map(({ calibre }) => calibre)).toEqual([null, '.308 Win']);
});
