import { preferStored } from '../shared/prefer-stored';
import { unitName } from '../shared/units';
import { capitalized, listed } from '../shared/words';
import type { DocumentSettings } from './local-data';

// Each phone has units of its own. One on which nobody has chosen any follows the others, from its next start on: whoever is typing "4" there
// goes on to mean what they see.

/** What each unit is for. */
const UNITS = {
  distanceUnit: 'distances',
  velocityUnit: 'velocities',
  temperatureUnit: 'temperatures',
  pressureUnit: 'pressures',
  windUnit: 'wind',
  angularUnit: 'angles',
} as const satisfies Partial<Record<keyof DocumentSettings, string>>;
type UnitSetting = keyof typeof UNITS;

const names = Object.keys(UNITS) as UnitSetting[];

export const isUnitSetting = (name: string): boolean => Object.hasOwn(UNITS, name);

export type AccountUnits = Readonly<Partial<Record<UnitSetting, { unit: string; at: string }>>>;

/** What was chosen last on any phone, as far as these copies know; undefined where nobody has chosen anything. */
export function unitsChosen(...copies: readonly DocumentSettings[]): AccountUnits | undefined {
  const chosen = names.flatMap((name) => {
    const choices = copies.flatMap(({ accountUnits, changedAt, [name]: unit }) => [
      accountUnits?.[name] ?? [],
      changedAt?.[name] ? { unit, at: changedAt[name] } : [],
    ]);
    const [last] = choices.flat().sort((one, other) => (one.at < other.at ? 1 : -1));
    return last ? [[name, last] as const] : [];
  });
  return chosen.length > 0 ? Object.fromEntries(chosen) : undefined;
}

export function withAccountUnits(settings: DocumentSettings): DocumentSettings {
  const { accountUnits, changedAt } = settings;
  const followed = names.flatMap((name) => {
    const chosen = accountUnits?.[name];
    return chosen && !changedAt?.[name] ? [[name, chosen.unit] as const] : [];
  });
  return preferStored(settings, { ...settings, ...Object.fromEntries(followed) });
}

/** What whoever is used to the former ones has to know; empty where all are the same. */
export function newUnitsText(before: DocumentSettings, after: DocumentSettings): string {
  const changed = names.filter((name) => before[name] !== after[name]);
  if (changed.length === 0) return '';
  const told = listed(changed.map((name) => `${UNITS[name]} in ${unitName(after[name])}`));
  return `${capitalized(told)}, as you have chosen on another phone. A number that you type without its unit means that here now, too. You can change it in SETTINGS.`;
}
