import { rememberedText } from '../../shared/remembered';
import { spaced } from '../../shared/words';

/** Where the catalogue keeps the parts that a rifle or a load is made of. */
export const CATALOG_CATEGORY_BY_ROLE = {
  rifle: 'rifle_variant',
  barrel: 'barrel_variant',
  cartridge: 'cartridge_chambering',
  projectile: 'projectile',
  scope: 'scope_variant',
  reticle: 'reticle',
  turret: 'turret',
  mount: 'mount',
  ring: 'ring',
  base: 'base',
} as const;

export type CatalogRole = keyof typeof CATALOG_CATEGORY_BY_ROLE;

/** What people call the parts of a category: a "scope_variant" is a scope. Lists ask it of each part, beside each other one. */
export const partKind = rememberedText((categoryCode): string => {
  const ofCatalog = Object.entries(CATALOG_CATEGORY_BY_ROLE).find(
    ([, category]) => category === categoryCode,
  );
  return ofCatalog?.[0] ?? spaced(categoryCode);
});
