import { grouped } from '../../shared/grouped';
import { membersOf, numberOr, textOf } from '../../shared/stored-values';
import { paperTime } from '../../shared/times';
import {
  bcText,
  distanceText,
  measuredVelocityText,
  rifleLengthText,
  unitName,
  weighed,
} from '../../shared/units';
import type { DocumentSettings } from '../local-data';
import type { PersonalItemKind } from './kinds';

type Members = { readonly [member: string]: unknown };

/** The units in which records are named. */
export type NamedIn = Partial<Pick<DocumentSettings, 'distanceUnit' | 'velocityUnit'>>;

/** What a record's rifle and load are called; empty where that isn't known. */
export interface Owners {
  rifleOf(item: Members): string;
  loadOf(item: Members): string;
}

/** One thing that may be another one in a namesake; empty where the record doesn't say it. */
type Fact = (item: Members, beside: Required<NamedIn> & Owners) => string;

const told =
  (...members: string[]): Fact =>
  (item) =>
    members
      .map((member) => textOf(item[member]).trim())
      .filter(Boolean)
      .join(' ');

/** What isn't measured yet counts as 0. */
const measured =
  (member: string, tell: (value: number, ...beside: Parameters<Fact>) => string): Fact =>
  (item, units) => {
    const value = numberOr(item[member], 0);
    // A number stays on the line of its unit.
    return value > 0 ? tell(value, item, units).replaceAll(' ', '\u00a0') : '';
  };

/** People know a record by whose it is, sooner than by any figure. */
const OWNERS: readonly Fact[] = [(item, { rifleOf }) => rifleOf(item), (item, { loadOf }) => loadOf(item)];

const at =
  (member: string, before = ''): Fact =>
  (item) =>
    textOf(item[member]) ? `${before}${paperTime(textOf(item[member]))}` : '';

const added = at('createdAt', 'added ');

/** In which order things of one name are told apart. Of rifles and loads, it is by what moves their clicks, if that differs. */
const FACTS: Readonly<Partial<Record<PersonalItemKind, readonly Fact[]>>> = {
  rifle: [
    told('make', 'model', 'caliber'),
    measured('zeroDistanceM', (metres, _, units) => `zero ${distanceText(metres, units)}`),
    measured('clickValue', (value, { clickUnit }) => `${value} ${unitName(textOf(clickUnit))} clicks`),
    measured('sightHeightMm', (mm, _, units) => `sight height ${rifleLengthText(mm, units)}`),
    told('scope'),
    added,
  ],
  load: [
    ...OWNERS,
    measured('powderChargeGrains', weighed),
    measured('muzzleVelocityFps', (fps, _, units) => measuredVelocityText(fps, units)),
    measured('bcG7', (bc) => `G7 ${bcText(bc)}`),
    told('bullet'),
    measured('bulletWeightGrains', (grains) => `${weighed(grains)} bullet`),
    told('powder'),
    added,
  ],
  component: [
    told('manufacturer', 'model', 'partNumber'),
    ({ values }) => {
      const [first] = Array.isArray(values) ? values : [];
      return told('value', 'unit')(membersOf(first), METRIC);
    },
    added,
  ],
  equipment: [
    ({ serialNumber, makeModel }) =>
      textOf(serialNumber) ? `S/N ${textOf(serialNumber)}` : textOf(makeModel),
    added,
  ],
  equipmentSetting: [...OWNERS, told('value', 'unit')],
  // The app's own number stands on few boxes.
  reloadBatch: [
    ...OWNERS,
    at('loadedAt'),
    measured('powderChargeGrains', weighed),
    told('powder'),
    ({ recordV2 }) => told('displayNumber')(membersOf(recordV2), METRIC),
  ],
  // Whoever looks for a group or a string knows it by its day.
  dopeRecord: [...OWNERS, at('observedAt'), added],
  chronographSession: [...OWNERS, at('capturedAt'), added],
};

const METRIC: Required<NamedIn> & Owners = {
  distanceUnit: 'm',
  velocityUnit: 'fps',
  rifleOf: () => '',
  loadOf: () => '',
};

/** Records that say the same so far, by their ids, and parted by the next fact once that is asked for. */
interface Alike {
  readonly byId: ReadonlyMap<unknown, Members>;
  parted?: ReadonlyMap<string, Alike>;
}

const alike = (records: readonly Members[]): Alike => ({
  byId: new Map(records.map((record) => [record.id, record])),
});

/** How many there are beside this one, which may be among them in an earlier form. */
const othersIn = ({ byId }: Alike, { id }: Members): number => byId.size - (byId.has(id) ? 1 : 0);

/**
 * What it takes to tell a record from these namesakes, and no more; nothing where none differs from it. Each of them is asked for
 * each fact once, however many records are told apart: the results of years stand at a few distances.
 */
export function toldApartIn(
  kind: PersonalItemKind,
  namesakes: readonly Members[],
  beside: NamedIn & Partial<Owners> = {},
): (item: Members) => string[] {
  const all = alike(namesakes);
  const told = { ...METRIC, ...beside };
  const partedBy = (fact: Fact, { byId }: Alike) =>
    new Map(
      [...grouped(byId.values(), (item) => fact(item, told))].map(([said, items]) => [said, alike(items)]),
    );
  return (item) => {
    let left = all;
    return (FACTS[kind] ?? []).flatMap((fact) => {
      const before = othersIn(left, item);
      if (before === 0) return [];
      const own = fact(item, told);
      left.parted ??= partedBy(fact, left);
      left = left.parted.get(own) ?? alike([]);
      return own && othersIn(left, item) < before ? own : [];
    });
  };
}
