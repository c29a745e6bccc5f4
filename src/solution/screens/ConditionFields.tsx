import type { Ref } from 'react';
import { View } from 'react-native';
import type { Environment } from '../../ballistics/environment/environment';
import type { EnvironmentProvenance } from '../../ballistics/environment/provenance';
import { CONDITION_LIMITS, type Condition, isRefused } from '../../ballistics/firing-solution-inputs';
import type { DocumentSettings } from '../../document/local-data';
import { numberOrNull } from '../../shared/stored-values';
import {
  displayDistance,
  displayPressure,
  displayTemperature,
  displayWind,
  storeDistance,
  storePressure,
  storeTemperature,
  storeWind,
  unitName,
} from '../../shared/units';
import type { Focusable } from '../../ui/Field';
import { readPlainNumber } from '../../ui/form/typed-number';
import { NumberField } from '../../ui/NumberField';
import { pageStyles } from '../../ui/styles/page';
import { conditionDoubt } from '../condition-doubts';
import type { UnreadableConditions } from '../unreadable-conditions';

interface ConditionLine {
  field: Condition;
  label: string;
  /** The setting that names the shown unit, with the way there and back; without one the value stands as stored. */
  unit?: {
    setting: 'distanceUnit' | 'temperatureUnit' | 'pressureUnit' | 'windUnit';
    display: (stored: number, unit: string) => number;
    store: (shown: number, unit: string) => number;
  };
  suffix?: string;
  /** Which of the values that people know by this name is meant. */
  note?: string;
  read?: (typed: string) => number | null;
}

export const RANGE_CONDITIONS: readonly ConditionLine[] = [
  {
    field: 'targetDistanceM',
    label: 'Target distance',
    unit: { setting: 'distanceUnit', display: displayDistance, store: storeDistance },
    // 1.2 yards in place of 1,200 would give hundreds of clicks.
    read: readPlainNumber,
  },
  {
    field: 'temperatureC',
    label: 'Temperature',
    unit: { setting: 'temperatureUnit', display: displayTemperature, store: storeTemperature },
  },
  {
    field: 'pressureHpa',
    label: 'Pressure',
    note: 'At the range, not sea level',
    unit: { setting: 'pressureUnit', display: displayPressure, store: storePressure },
  },
  { field: 'humidityPct', label: 'Humidity', suffix: '%' },
  {
    field: 'windSpeedKmh',
    label: 'Wind speed',
    unit: { setting: 'windUnit', display: displayWind, store: storeWind },
  },
  { field: 'windFromClock', label: 'Wind from clock', suffix: "o'clock" },
];

export const TRAJECTORY_REFINEMENTS: readonly ConditionLine[] = [
  { field: 'shotAngleDeg', label: 'Shot angle', suffix: 'deg' },
  { field: 'azimuthDeg', label: 'Azimuth', suffix: 'deg' },
  { field: 'latitudeDeg', label: 'Latitude', suffix: 'deg' },
];

export interface ConditionsProps {
  environment: Environment;
  provenance: EnvironmentProvenance;
  settings: DocumentSettings;
  onEdit: (patch: Partial<Environment>) => void;
  /** The keyboard's own key was pressed. */
  onCalculate: () => void;
  unreadable: UnreadableConditions;
}

interface ConditionFieldsProps extends ConditionsProps {
  conditions: readonly ConditionLine[];
  firstField?: Ref<Focusable>;
}

/** Number fields in two columns. */
export function ConditionFields({ conditions, firstField, ...props }: ConditionFieldsProps) {
  return (
    <View style={pageStyles.twoCol}>
      {conditions.map((condition, index) => (
        <View key={condition.field} style={pageStyles.col}>
          <ConditionField condition={condition} control={index === 0 ? firstField : undefined} {...props} />
        </View>
      ))}
    </View>
  );
}

function ConditionField({
  condition: { field, label, unit, suffix, note, read },
  control,
  environment,
  provenance,
  settings,
  onEdit,
  onCalculate,
  unreadable,
}: ConditionsProps & { condition: ConditionLine; control?: Ref<Focusable> }) {
  const value = numberOrNull(environment[field]);
  const shownUnit = unit ? settings[unit.setting] : '';
  const stored = (shown: number) => (unit ? unit.store(shown, shownUnit) : shown);
  const display = (metric: number) => (unit ? unit.display(metric, shownUnit) : metric);
  const measuredIn = suffix ?? unitName(shownUnit);

  function enter(number: number | null, typed: string) {
    if (number === null && typed.trim()) {
      unreadable.enter(field, label, typed);
      return;
    }
    unreadable.mend(field);
    onEdit({ [field]: number ?? stored(0) });
  }

  function fault(value: number): string | undefined {
    const { min, max } = CONDITION_LIMITS[field];
    const limits = `${label} must be from ${display(min)} to ${display(max)} ${measuredIn}.`;
    const doubt = conditionDoubt(field, value, settings, provenance);
    return doubt ?? (isRefused(field, value) ? limits : undefined);
  }

  return (
    <NumberField
      display={display}
      doubt={fault}
      label={label}
      note={note}
      onChangeValue={enter}
      onSubmit={onCalculate}
      // An empty field counts as the 0 that it shows.
      placeholder="0"
      read={read}
      ref={control}
      store={stored}
      suffix={measuredIn}
      typedBefore={unreadable.textIn(field)}
      value={value}
    />
  );
}
