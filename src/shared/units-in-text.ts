import { rememberedText } from './remembered';
import {
  type AllUnits,
  following,
  forReading,
  IN_CHOSEN_UNIT,
  leading,
  roughWind,
  unitOnTarget,
} from './units';

// Rules know no settings: what they tell in whole texts gets its chosen unit where it is read.

/** A load or rifle may be called "6.5 cm": only beside its side is that where something hit. */
const CARTRIDGE = /6(?:\.5)?\scm(?!\s(?:high|low|right|left|HIGH|LOW|RIGHT|LEFT)\b)/.source;

/** Behind how far from the centre something went. */
const IS_HIT = /^\s(?:high|low|right|left)\b/i;

const IS_ABOUT = /\babout $/;

/**
 * "400 m", "0.53 → 0.01 MOA"; not "0.25 MOA/CLICK", nor what stands in brackets or has its other unit there, nor the end of an
 * id: "profile-4 / 2700 fps" tells one speed.
 */
const TOLD_VALUE = (() => {
  const number = String.raw`-?\d+(?:\.\d+)?`;
  const units = Object.keys(IN_CHOSEN_UNIT).join('|');
  return `(?<![\\w.-])(?!${CARTRIDGE})(${number}(?:( → | / |, )${number})*)\\s(${units})(?![\\w/)]|\\s\\()`;
})();

/** "Wind speed (km/h) must be between 0 and 250" */
const TOLD_LIMITS = /\(([^)]+)\) must be between (-?[\d.]*\d) and (-?[\d.]*\d)(?![\d.]*\d| \()/g;

const withChosenLimits = (text: string, units: AllUnits): string =>
  text.replace(TOLD_LIMITS, (told: string, unit: string, min: string, max: string) => {
    const other = IN_CHOSEN_UNIT[unit === 'C' ? '°C' : unit];
    return told + following(other?.([min, max].map(Number), units, ' to ') ?? '');
  });

type Told = (told: string, chosen: string) => string;

const finding = rememberedText((pattern) => new RegExp(pattern, 'g'));

/** Finds such values, but for those in somebody's own words, which have no groups then. */
function besideNames(value: string, names: readonly string[]): RegExp {
  const alike = names.filter((name) => name.search(finding(value)) >= 0);
  const given = alike.map((name) => name.replace(/[^\w\s]/g, '\\$&'));
  return finding(['“[^”]{0,200}”', ...given, value].join('|'));
}

function tellingValues(text: string, units: AllUnits, names: readonly string[], tell: Told): string {
  return text.replace(
    besideNames(TOLD_VALUE, names),
    (told: string, numbers?: string, between?: string, unit = '', at = 0) => {
      if (numbers === undefined) return told;
      const values = between ? numbers.split(between) : [numbers];
      const decimals = Math.max(...values.map((value) => value.split('.')[1]?.length ?? 0));
      const read = IS_HIT.test(text.slice(at + told.length)) ? forReading(told) : told;
      const isRough = unit === 'km/h' && IS_ABOUT.test(text.slice(0, at));
      const inChosen = isRough ? roughWind : IN_CHOSEN_UNIT[unit]!;
      return tell(read, inChosen(values.map(Number), units, between, decimals));
    },
  );
}

/**
 * A text of rules that know no settings, or one that was stored, with the chosen units before its own. Somebody's own words
 * stay as they are: what stands in “quotation marks”, and these names.
 */
export const withChosenUnits = (text: string, units: AllUnits, names: readonly string[] = []): string =>
  tellingValues(withChosenLimits(text, units), units, names, (told, chosen) => leading(chosen, told));

/** The same for whoever typed a value in the chosen unit: the stored one would say nothing to them. */
export const inChosenUnits = (text: string, units: AllUnits, names: readonly string[] = []): string =>
  tellingValues(text, units, names, (told, chosen) => chosen || told);

/** "12.5 mm", "from 12.5 to 15 mm" */
const TOLD_SIZES = /(-?\d+(?:\.\d+)?(?: to -?\d+(?:\.\d+)?)?) ([cm]m)\b/.source;

/** The same of what was measured on a target: no millimetres there are those of a cartridge. */
export const onTargetInChosenUnits = (text: string, units: AllUnits, names: readonly string[] = []): string =>
  inChosenUnits(sizesInChosenUnits(text, units, names), units, names);

/** Only the sizes in it. */
export const sizesInChosenUnits = (
  text: string,
  units: Pick<AllUnits, 'distanceUnit'>,
  names: readonly string[] = [],
): string =>
  text.replace(besideNames(TOLD_SIZES, names), (told: string, sizes?: string, storedIn = '') => {
    const unit = sizes && unitOnTarget(storedIn, units);
    const shown = unit && sizes.split(' to ').map((size) => unit.show(Number(size)));
    return shown ? `${shown.join(' to ')}\u00a0${unit.name}` : told;
  });

/** A large figure in the chosen unit; the stored one, if it is another, is its note. What was rounded for that may be given in full. */
export function chosenFigure(told: string, units: AllUnits, inFull = told): { value: string; note?: string } {
  const value = inChosenUnits(inFull, units);
  return value === inFull ? { value: told } : { value, note: told };
}
