import { useState } from 'react';
import { Text, View } from 'react-native';
import { useStore } from 'zustand';
import { useDocument, useSubject } from '../../core/core-context';
import {
  displayPressure,
  displayTemperature,
  displayWind,
  storePressure,
  storeTemperature,
  storeWind,
  unitName,
} from '../../shared/units';
import { Button } from '../../ui/Button';
import { NumberField } from '../../ui/NumberField';
import { pageStyles } from '../../ui/styles/page';
import { textStyles } from '../../ui/styles/text';
import { createChronograph } from '../chronograph';
import type { ApparentG7Atmosphere } from '../labradar/g7-evidence';

type Entries = { readonly [Name in keyof ApparentG7Atmosphere]: number | null };

interface AirField {
  name: keyof ApparentG7Atmosphere;
  label: string;
  suffix?: string;
  unit?: {
    setting: 'temperatureUnit' | 'pressureUnit' | 'windUnit';
    display: (stored: number, unit: string) => number;
    store: (shown: number, unit: string) => number;
  };
}

const FIELDS: readonly AirField[] = [
  {
    name: 'temperatureC',
    label: 'Temperature',
    unit: { setting: 'temperatureUnit', display: displayTemperature, store: storeTemperature },
  },
  {
    name: 'pressureHpa',
    label: 'Pressure at the range',
    unit: { setting: 'pressureUnit', display: displayPressure, store: storePressure },
  },
  { name: 'humidityPct', label: 'Humidity', suffix: '%' },
  {
    name: 'windSpeedKmh',
    label: 'Wind speed',
    unit: { setting: 'windUnit', display: displayWind, store: storeWind },
  },
  { name: 'shotAngleDeg', label: 'Shot angle', suffix: 'deg' },
];

/** The conditions of rounds that may have been fired months ago: those of the SOLUTION tab are today's. */
export function RoundAir({ air }: { air: ApparentG7Atmosphere }) {
  const { fitInAir, import: imports } = useSubject(createChronograph);
  const settings = useDocument((document) => document.settings);
  const done = useStore(imports, ({ reading }) => reading?.done);
  const [entries, setEntries] = useState<Entries>(air);
  const isWhole = Object.values(entries).every((value) => value !== null);
  return (
    <>
      <Text style={textStyles.cardBody}>
        Enter what the rounds were fired in. The conditions on the SOLUTION tab stay as they are.
      </Text>
      <View style={pageStyles.twoCol}>
        {FIELDS.map(({ name, label, suffix, unit }) => {
          const chosen = unit ? settings[unit.setting] : '';
          return (
            <View key={name} style={pageStyles.col}>
              <NumberField
                display={unit && ((stored) => unit.display(stored, chosen))}
                label={label}
                onChangeValue={(value) => setEntries({ ...entries, [name]: value })}
                store={unit && ((shown) => unit.store(shown, chosen))}
                suffix={suffix ?? unitName(chosen)}
                value={entries[name]}
              />
            </View>
          );
        })}
      </View>
      <Button
        disabled={!isWhole || done !== undefined}
        label={done === undefined ? 'FIT IN THIS AIR' : `FITTING… ${Math.round(done * 100)} %`}
        onPress={() => void fitInAir(entries as ApparentG7Atmosphere)}
        variant="secondary"
      />
    </>
  );
}
