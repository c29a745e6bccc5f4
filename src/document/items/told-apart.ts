import { membersOf, numberOr, textOf } from '../../shared/stored-values';
import { paperTime } from '../../shared/times';
import { bcText, distanceText, measuredVelocityText, unitName, weighed } from '../../shared/units';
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

const added: Fact = ({ createdAt }) => (textOf(createdAt) ? `added ${paperTime(textOf(createdAt))}` : '');

/** In which order things of one name are told apart. Of rifles and loads, it is by what moves their clicks, if that differs. */
const FACTS: Readonly<Partial<Record<PersonalItemKind, readonly Fact[]>>> = {
  rifle: [
    told('make', 'model', 'caliber'),
    measured('zeroDistanceM', (metres, _, units) => `zero ${distanceText(metres, units)}`),
    measured('clickValue', (value, { clickUnit }) => `${value} ${unitName(textOf(clickUnit))} clicks`),
    measured('sightHeightMm', (mm) => `sight height ${mm} mm`),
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
  reloadBatch: [...OWNERS, ({ recordV2 }) => told('displayNumber')(membersOf(recordV2), METRIC)],
  dopeRecord: OWNERS,
  chronographSession: OWNERS,
};

const METRIC: Required<NamedIn> & Owners = {
  distanceUnit: 'm',
  velocityUnit: 'fps',
  rifleOf: () => '',
  loadOf: () => '',
};

/** What it takes to tell a record from these others, and no more; nothing where none differs from it. */
export function toldApart(
  kind: PersonalItemKind,
  item: Members,
  others: readonly Members[],
  beside: NamedIn & Partial<Owners> = {},
): string[] {
  let alike = others;
  return (FACTS[kind] ?? []).flatMap((fact) => {
    if (alike.length === 0) return [];
    const tell = (each: Members) => fact(each, { ...METRIC, ...beside });
    const own = tell(item);
    const before = alike.length;
    alike = alike.filter((other) => tell(other) === own);
    return own && alike.length < before ? own : [];
  });
}
