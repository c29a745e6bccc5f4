/*
 * Turns the short specs of the sample data into full catalogue items with facts and relations.
 * Category and name make an item's key, which also begins the keys of its facts and stands for it
 * in the relations of others. Two specs alike in category, maker, model and variant would
 * therefore share a key, and a search for it would stop at the first.
 */
import type { CatalogFact, CatalogItem } from '../../src/records/catalog/catalog-types';

const CATEGORY_LABELS = {
  rifle_variant: 'Rifle',
  barrel_variant: 'Barrel',
  cartridge_chambering: 'Chambering',
  projectile: 'Projectile',
  scope_variant: 'Scope',
  reticle: 'Reticle',
  turret: 'Turret',
  mount: 'Mount',
  ring: 'Rings',
  base: 'Base',
} as const;

/** A published value: its field within the category, the value, its unit, and what else is said of it. */
export type SampleFact = [
  field: string,
  value: string | number | boolean | object | null,
  unit?: string | null,
  members?: Partial<CatalogFact>,
];

export interface SampleSpec {
  category: keyof typeof CATEGORY_LABELS;
  /** Chamberings have no maker. */
  manufacturer?: string;
  model: string;
  variant?: string;
  lifecycle?: string;
  facts: SampleFact[];
  related?: SampleRelation[];
}

export interface SampleRelation {
  status: string;
  to: SampleSpec;
}

/** An item of the sample catalogue; its related items are looked up when they are asked for. */
export interface SampleItem {
  item: CatalogItem;
  facts: CatalogFact[];
  related: { status: string; key: string }[];
}

/**
 * The position is the index in the whole joined catalogue, as map passes it. A spec inserted early
 * shifts the part numbers of those after it, but not their keys.
 */
export function sampleItem(spec: SampleSpec, position: number): SampleItem {
  const { category, manufacturer = '', model, variant = '', lifecycle = 'active', related = [] } = spec;
  const key = keyOf(spec);
  // Without a maker this stays the empty string. Eldermoor at position 2 gives ELD-10014.
  const partNumber = manufacturer && `${manufacturer.slice(0, 3).toUpperCase()}-${10_000 + position * 7}`;
  return {
    item: {
      key,
      category,
      categoryLabel: CATEGORY_LABELS[category],
      canonicalName: nameOf(spec),
      manufacturer,
      model,
      variant,
      partNumber,
      lifecycle,
    },
    facts: spec.facts.map((fact, index) => publishedFact(fact, index, spec)),
    related: related.map(({ status, to }) => ({ status, key: keyOf(to) })),
  };
}

const nameOf = ({ manufacturer, model, variant }: SampleSpec): string =>
  [manufacturer, model, variant].filter(Boolean).join(' ');

/**
 * Each run of other characters becomes one hyphen, at the ends too: ".223 Remington" gives
 * "-223-remington".
 */
const slugOf = (text: string): string => text.toLowerCase().replace(/[^a-z0-9]+/g, '-');

const keyOf = (spec: SampleSpec): string => `${spec.category}/${slugOf(nameOf(spec))}`;

/**
 * The index keeps fact keys apart where a field occurs more than once, as bc_g7 does with one
 * value per velocity band. The members come last in the result so that a band's own key and limits
 * replace the defaults.
 */
function publishedFact(fact: SampleFact, index: number, spec: SampleSpec): CatalogFact {
  const [field, value, unit = null, members] = fact;
  const publisher = spec.manufacturer ?? 'Sample Chambering Register';
  return {
    key: `${keyOf(spec)}/${field}/${index}`,
    fieldKey: `${spec.category.split('_')[0]}.${field}`,
    value,
    unit,
    valueKind: 'published',
    verificationStatus: 'verified',
    contextKey: 'default',
    velocityBandKey: 'all',
    velocityMinMps: null,
    velocityMaxMps: null,
    selectionRole: null,
    source: {
      key: `source/${slugOf(publisher)}`,
      publisher,
      title: `${publisher} data sheets`,
      url: `https://${slugOf(publisher)}.example/data`,
      documentRevision: '2026-1',
      publishedOn: '2026-01-15',
      licenseStatus: 'sample data',
    },
    ...members,
  };
}
