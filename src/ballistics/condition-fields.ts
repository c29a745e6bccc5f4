import type { DocumentSettings } from '../document/local-data';
import { roundTo } from '../shared/numbers';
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
} from '../shared/units';
import type { Sides } from '../ui/form/sides';
import { readTypedNumber } from '../ui/form/typed-number';
import type { Condition } from './firing-solution-inputs';

/** "10:30" is halfway between 10 and 11 on the clock's face. */
export function readClockHour(typed: string): number | null {
  const [, hour, minute] = /^(\d{1,2})[:h]([0-5]\d)$/.exec(typed.trim()) ?? [];
  return hour ? Number(hour) + Number(minute) / 60 : readTypedNumber(typed);
}

/** The face begins anew at 12: a wind from half past twelve is stored as one from 0.5. */
export const hourOnFace = (hour: number): number => (hour > 12 && hour < 13 ? roundTo(hour - 12, 6) : hour);

/** As people say it. */
export const hourSaid = (hour: number): number => (hour > 0 && hour < 1 ? roundTo(hour + 12, 6) : hour);

interface ConditionLine {
  label: string;
  /** The setting that names the shown unit, with the way there and back; without one the value stands as stored. */
  unit?: {
    setting: 'distanceUnit' | 'temperatureUnit' | 'pressureUnit' | 'windUnit';
    display: (stored: number, unit: string) => number;
    store: (shown: number, unit: string) => number;
  };
  suffix?: string;
  /** Where people say it otherwise than it is stored, whatever they chose. */
  display?: (stored: number) => number;
  store?: (shown: number) => number;
  /** Nobody has to know which of them has the minus. */
  sides?: Sides;
  /** Which of the values that people know by this name is meant. */
  note?: string;
}

/** Weather reports tell where a wind comes from by the compass; a shot only feels on which side of it that is. */
export const CLOCK_FACE =
  'As you face the target, 12 is ahead of you, 3 on your right, 6 behind you and 9 on your left.';

const LINES: Readonly<Record<Condition, ConditionLine>> = {
  targetDistanceM: {
    label: 'Target distance',
    unit: { setting: 'distanceUnit', display: displayDistance, store: storeDistance },
  },
  temperatureC: {
    label: 'Temperature',
    unit: { setting: 'temperatureUnit', display: displayTemperature, store: storeTemperature },
  },
  pressureHpa: {
    label: 'Pressure',
    note: 'At the range, not sea level',
    unit: { setting: 'pressureUnit', display: displayPressure, store: storePressure },
  },
  humidityPct: { label: 'Humidity', suffix: '%' },
  windSpeedKmh: {
    label: 'Wind speed',
    unit: { setting: 'windUnit', display: displayWind, store: storeWind },
  },
  windFromClock: { label: 'Wind from clock', suffix: "o'clock", display: hourSaid, store: hourOnFace },
  shotAngleDeg: {
    label: 'Shot angle',
    // Rangefinders also show a shorter one, in which the angle counts already.
    note: 'Target distance along the line of sight, not corrected for the angle',
    suffix: 'deg',
    sides: ['UP', 'DOWN'],
  },
  azimuthDeg: { label: 'Azimuth', suffix: 'deg' },
  latitudeDeg: { label: 'Latitude', suffix: 'deg' },
};

export const conditionLabel = (condition: Condition): string => LINES[condition].label;

const same = (value: number) => value;

/** How a number field shows a condition and takes it, in the chosen unit. */
export function conditionField(condition: Condition, settings: DocumentSettings) {
  const { label, note, unit, suffix, sides, display = same, store = same } = LINES[condition];
  const shownUnit = unit ? settings[unit.setting] : '';
  return {
    label,
    note,
    sides,
    suffix: suffix ?? unitName(shownUnit),
    display: (stored: number) => (unit ? unit.display(stored, shownUnit) : display(stored)),
    store: (shown: number) => (unit ? unit.store(shown, shownUnit) : store(shown)),
  };
}

/** "25° up", "level" */
export const shotAngleText = (degrees: number): string =>
  degrees === 0 ? 'level' : `${Math.abs(degrees)}°\u00a0${degrees < 0 ? 'down' : 'up'}`;
