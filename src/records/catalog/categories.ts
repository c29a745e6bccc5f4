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
