import { conditionLabel } from '../../ballistics/condition-fields';
import { CONDITION_LIMITS } from '../../ballistics/firing-solution-inputs';
import type { Question } from '../../core/asking';
import { type Measure, plausible } from '../../records/plausible/plausible';
import { VELOCITY_TEMPERATURE } from '../../records/velocity/velocity-temperature';
import { listed } from '../../shared/words';
import { type FormField, formValues, mayBeBlank, numberField } from '../../ui/form/fields';
import { sidedText, sidedTextOf, withSides } from '../../ui/form/sides';
import type { ApparentG7Atmosphere } from '../labradar/g7-evidence';
import { WHY_TEMPERATURE } from '../written-velocities';
import type { ChronographImportDraft } from './import-file';
import type { SaveMode } from './save-import';

// What the rounds of an import flew in, as their owner types it. It counts for the fit of a G7; how warm it was, for the velocity, too.

type AirName = keyof ApparentG7Atmosphere;

/** In the units that they are stored in. */
export type AirTexts = Partial<Record<AirName, string>>;

type AirField = FormField<AirName, number | null>;

/** A session can be saved without it; the fit waits for all of it. */
function airField(key: AirName, unit: string, measure?: Measure, hint?: string): AirField {
  const { min, max } = CONDITION_LIMITS[key];
  const field = numberField(key, conditionLabel(key), { suffix: unit, unit, min, max, hint });
  return mayBeBlank({ ...field, ...(measure && plausible(measure)) }, null);
}

export const AIR_FIELDS: readonly AirField[] = [
  mayBeBlank(VELOCITY_TEMPERATURE, null),
  airField('pressureHpa', 'hPa', 'pressureHpa', 'At the range, not sea level'),
  airField('humidityPct', '%'),
  airField('windSpeedKmh', 'km/h', 'windSpeedKmh'),
  withSides(airField('shotAngleDeg', 'deg', 'shotAngleDeg'), ['UP', 'DOWN']),
];

const ONLY_TEMPERATURE: readonly AirField[] = [{ ...AIR_FIELDS[0]!, hint: WHY_TEMPERATURE }];

/** What is asked of it: for a fit all of it, and of velocities that were typed nothing, since their own form has asked. */
export const airFields = ({ source, labradarImport }: ChronographImportDraft) =>
  labradarImport ? AIR_FIELDS : source === 'manual' ? [] : ONLY_TEMPERATURE;

/** As its fields show it until somebody types there; null for what nobody has found yet. */
export const airTexts = (air: Partial<Record<AirName, number | null>>): AirTexts =>
  Object.fromEntries(
    Object.entries(air).map(([key, value]) => [
      key,
      value === null ? '' : key === 'shotAngleDeg' ? sidedTextOf(value) : String(value),
    ]),
  );

const valueIn = (texts: AirTexts, { key, read }: AirField): number | null => read(texts[key] ?? '');

/** Whether something stands in each field, readable or not. */
export const isWhole = (texts: AirTexts): boolean =>
  AIR_FIELDS.every(({ key }) => sidedText(texts[key] ?? '').size.trim() !== '');

/** Once it is whole, and can be read. */
export const readAir = (texts: AirTexts) => formValues(AIR_FIELDS, texts) as ApparentG7Atmosphere;

/** What was typed since the last fit counts for nothing else, and would be gone with the import. */
export function unfittedAirQuestion(
  { typedAir = {}, apparentG7Atmosphere: fitted }: ChronographImportDraft,
  mode: SaveMode,
): Question | undefined {
  // The session keeps how warm it was by itself.
  const isKept = (key: AirName) => key === 'temperatureC' && mode !== 'apply_apparent_g7';
  const left = AIR_FIELDS.filter((field) => {
    const value = valueIn(typedAir, field);
    return fitted && value !== null && !isKept(field.key) && value !== fitted[field.key];
  });
  if (left.length === 0) return undefined;
  const names = listed(left.map(({ label }) => label.toLowerCase()));
  return {
    title: 'Leave out the air that you entered?',
    message: `The G7 isn’t fitted yet with the ${names} that you entered, and the session would not keep that. To have it counted, press FIT IN THIS AIR first.`,
    confirm: 'LEAVE IT OUT',
    cancel: 'KEEP EDITING',
    isCancelFirst: true,
  };
}
