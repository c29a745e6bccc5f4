import { toFps, type VelocityUnit } from '../../chronograph/export-units';
import { isPlausibleVelocity } from '../../chronograph/velocity-filter';
import { doubtOf } from '../../records/plausible/plausible';
import { roundTo } from '../../shared/numbers';
import type { Doubt } from '../../ui/form/fields';
import { numericCell } from './point-matching';

/** In lower case, every run of other characters than letters and digits a blank. */
export const normalizedHeader = (cell: string): string =>
  cell
    .toLowerCase()
    .replace(/[^a-z0-9]+/g, ' ')
    .trim();

const VELOCITY =
  /\b(?:velocity|speed|v0|\w*geschwindigkeit|snelheid|spoed|\w*hastighe[dt]|vitesse|velocidade?|velocit)\b/;
export const isVelocityHeader = (cell: string): boolean => VELOCITY.test(normalizedHeader(cell));

const METRIC = /\b(?:m s|mps|m sec|met(?:er|re)s? (?:per|a) sec(?:ond)?)\b/;
const IMPERIAL = /\b(?:fps|ft s|ft sec|(?:ft|feet|foot) (?:per|a) sec(?:ond)?)\b/;

/** The unit that a header or a cell names as a word of its own. Whoever names both has named none. */
export function namedUnit(text: string): VelocityUnit | null {
  if (!/[a-z]/i.test(text)) return null;
  const words = normalizedHeader(text.replace(/(\d)(?=[a-z])/gi, '$1 '));
  const isMetric = METRIC.test(words);
  if (isMetric === IMPERIAL.test(words)) return null;
  return isMetric ? 'mps' : 'fps';
}

const canBeVelocity = (value: number): boolean =>
  isPlausibleVelocity(value) || isPlausibleVelocity(toFps(value, 'mps'));

/** The number in a velocity's cell. "850,250" has decimals: nothing flies that many thousands. */
export function velocityIn(cell: string): number | null {
  const value = numericCell(cell);
  if (value === null || canBeVelocity(value) || !/^\D*\d{1,3},\d{3}\D*$/.test(cell)) return value;
  return numericCell(cell.replace(',', '.'));
}

const SLOWEST_LIKELY_FPS = 700;
/** No rifle reaches as many metres per second, and few are slower in feet. */
const DOUBTFUL_BELOW = 1400;

/** One unit for a whole column that names none: judged row by row, 698 and 702 m/s would be far apart. */
export function judgedUnit(values: readonly number[]): VelocityUnit {
  const velocities = values.filter(canBeVelocity);
  const isMetric =
    velocities.some((value) => value < SLOWEST_LIKELY_FPS) &&
    !velocities.some((value) => value > DOUBTFUL_BELOW);
  return isMetric ? 'mps' : 'fps';
}

const TAKEN_AS_FPS =
  'The file names no unit. Its values were taken as fps, but some are below 1,400: is that right?';

/** What the owner should know of a velocity whose unit nobody named. */
export function unitWarning(value: number, judged: VelocityUnit): string | null {
  if (value >= DOUBTFUL_BELOW) return null;
  if (judged === 'fps') return TAKEN_AS_FPS;
  return value < SLOWEST_LIKELY_FPS
    ? 'Value was provisionally treated as m/s because it is below 700; verify the source unit.'
    : 'Value was provisionally treated as m/s like the others of its column; verify the source unit.';
}

/** In feet per second, as it is proposed; null for what can't be a muzzle velocity. */
export function proposedFps(value: number, unit: VelocityUnit): number | null {
  const fps = roundTo(toFps(value, unit), 3);
  return isPlausibleVelocity(fps) ? fps : null;
}

/** Asks about velocities that are more likely metres per second; `warnings` are those of their row, `asTyped` writes a list. */
export function unitDoubt(
  velocitiesFps: readonly number[],
  warnings: readonly string[],
  asTyped: (velocitiesFps: readonly number[]) => string,
): Doubt | undefined {
  const isOpen = warnings.includes(TAKEN_AS_FPS) && velocitiesFps.every((fps) => fps < DOUBTFUL_BELOW);
  const [doubt] = velocitiesFps.flatMap((fps) => doubtOf('muzzleVelocityFps', fps) ?? []);
  if (velocitiesFps.length === 0 || !(isOpen || doubt)) return undefined;
  const converted = velocitiesFps.flatMap((value) => proposedFps(value, 'mps') ?? []);
  return {
    message: doubt?.message ?? 'The file names no unit. Metres per second?',
    instead: converted.length < velocitiesFps.length ? undefined : asTyped(converted),
  };
}
