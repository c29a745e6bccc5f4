import type { DocumentSettings } from '../document/local-data';
import { grouped } from '../shared/grouped';
import { remembered } from '../shared/remembered';
import { numberOr, type Stored, textOf } from '../shared/stored-values';
import { velocityText, weighed } from '../shared/units';
import { chargeBeside } from './charges/charge-words';
import { isImported, withoutImportMark } from './import-mark';
import type { LoadProfile } from './record-types';

/** The unit stays on the line of its number. */
const shown = (grains: number): string => weighed(grains).replace(' ', '\u00a0');

/** What tells loads of one bullet apart, such as the steps of a ladder. What wasn't measured yet is empty. */
export function chargeAndVelocity(
  { powderChargeGrains, powder, muzzleVelocityFps }: Stored | LoadProfile,
  units: Pick<DocumentSettings, 'velocityUnit'>,
): [charge: string, velocity: string] {
  const [charge, fps] = [numberOr(powderChargeGrains, 0), numberOr(muzzleVelocityFps, 0)];
  return [charge ? `${shown(charge)} ${textOf(powder)}`.trim() : '', fps ? velocityText(fps, units) : ''];
}

/**
 * What a load is called where one is chosen or in use. Its charge stands behind a name that tells another one, and where its rifle has
 * more that are called the same as far as the first dot: behind that, the app tells apart what it has named. An imported load came with a
 * rifle of its own, and is called like the one that it is a copy of.
 */
export function nameAmong(loads: readonly LoadProfile[], load: LoadProfile): string {
  const { id, name, rifleId, powderChargeGrains: charge, bulletWeightGrains: bulletGrains } = load;
  if (!charge || name.endsWith(` ${weighed(charge)}`)) return name;
  const isShared = (namesakesIn(loads).get(ownName(load)) ?? []).some(
    (other) => other.id !== id && (other.rifleId === rifleId || isImported(other) || isImported(load)),
  );
  const isOther = chargeBeside(name, charge, { bulletGrains, onlyWithUnit: true }) !== undefined;
  return isShared || isOther ? `${name} (${shown(charge)})` : name;
}

const ownName = ({ name }: LoadProfile): string => withoutImportMark(name.split(' · ')[0]!.trim());
const namesakesIn = remembered((loads: readonly LoadProfile[]) => grouped(loads, ownName));
