import { besideName, personalItemLabel } from '../../document/items/kinds';
import { toldApartIn } from '../../document/items/told-apart';
import type { LocalData } from '../../document/local-data';
import { grouped } from '../../shared/grouped';
import { remembered } from '../../shared/remembered';
import { membersOf } from '../../shared/stored-values';
import { weighedAll } from '../../shared/units';
import { chargeBeside } from '../charges/numbers/charge-words';
import type { LoadProfile } from '../record-types';
import type { Driven } from '../rounds/former-recipes';
import { isImported, withoutImportMark } from './import-mark';

const LISTS = {
  rifle: 'rifles',
  load: 'loads',
  component: 'components',
  equipment: 'reloadingEquipment',
} as const;

type Chosen = keyof typeof LISTS;
type Among<Kind extends Chosen> = Pick<LocalData, (typeof LISTS)[Kind]> &
  Partial<Pick<LocalData, 'settings' | 'rifles'>>;

/**
 * What a rifle, load, part or tool is called where one is chosen or in use: what tells it from its namesakes stands behind its name. Of a
 * load, that is its rifle, unless it is named among loads alone because its rifle stands beside it.
 */
export const nameAmong = <Kind extends Chosen>(
  kind: Kind,
  item: LocalData[(typeof LISTS)[Kind]][number],
  among: Among<Kind>,
): string =>
  kind === 'load'
    ? loadAmong(item as LoadProfile, among as unknown as Among<'load'>)
    : personalItemLabel(kind, membersOf(item), among);

/**
 * The charge stands behind a load's name that tells another one, and where its rifle has more that are called the same as far as the first
 * dot: behind that, the app tells apart what it has named. An imported load came with a rifle of its own, and is called like the one
 * that it is a copy of.
 */
function loadAmong(load: LoadProfile, { loads, rifles, settings }: Among<'load'>): string {
  const { id, name, rifleId, powderChargeGrains: charge, bulletWeightGrains: bulletGrains } = load;
  const weighedCharge = weighedAll(charge, (load as Driven).upToGrains);
  const namesakes = (namesakesIn(loads).get(ownName(load)) ?? []).filter((other) => other.id !== id);
  const related = namesakes.filter(
    (other) => other.rifleId === rifleId || isImported(other) || isImported(load),
  );
  const isOther =
    charge > 0 && chargeBeside(name, charge, { bulletGrains, onlyWithUnit: true }) !== undefined;
  const isTold = !charge || name.endsWith(` ${weighedCharge}`);
  const ownCharge = weighedCharge.replaceAll(' ', '\u00a0');
  const twins = related.filter((other) => other.name.trim() === name.trim()).map(membersOf);
  const rifle = rifles?.find((each) => each.id === rifleId);
  const isElsewhere = namesakes.some(
    (other) => other.rifleId !== rifleId && other.name.trim() === name.trim(),
  );
  const told = [
    ...(rifle && isElsewhere ? [nameAmong('rifle', rifle, { rifles: rifles!, settings })] : []),
    ...(!isTold && (related.length > 0 || isOther) ? [ownCharge] : []),
    ...toldApartIn('load', twins, settings)(membersOf(load)),
  ];
  return besideName(name, [...new Set(told)]);
}

const ownName = ({ name }: LoadProfile): string => withoutImportMark(name.split(' · ')[0]!.trim());
const namesakesIn = remembered((loads: readonly LoadProfile[]) => grouped(loads, ownName));
