import { useState } from 'react';
import { Text, View } from 'react-native';
import { useStore } from 'zustand';
import { conditionField } from '../../ballistics/condition-fields';
import { useDocument, useSubject } from '../../core/core-context';
import { Button } from '../../ui/Button';
import { NumberField } from '../../ui/NumberField';
import { pageStyles } from '../../ui/styles/page';
import { textStyles } from '../../ui/styles/text';
import { createChronograph } from '../chronograph';
import type { AirToEnter } from '../import/import-review';
import type { ApparentG7Atmosphere } from '../labradar/g7-evidence';

const FIELDS: readonly (keyof ApparentG7Atmosphere)[] = [
  'temperatureC',
  'pressureHpa',
  'humidityPct',
  'windSpeedKmh',
  'shotAngleDeg',
];

interface RoundAirProps {
  air: AirToEnter;
  /** The fit waits for it; otherwise it can still be corrected. */
  isDue: boolean;
}

/** The conditions of rounds that may have been fired hours or months ago: those of the SOLUTION tab are of now. */
export function RoundAir({ air, isDue }: RoundAirProps) {
  const { fitInAir, sayTemperature, import: imports } = useSubject(createChronograph);
  const settings = useDocument((document) => document.settings);
  const done = useStore(imports, ({ reading }) => reading?.done);
  const [entries, setEntries] = useState(air);
  const [isOpen, open] = useState(false);
  function enter(name: keyof ApparentG7Atmosphere, value: number | null) {
    setEntries({ ...entries, [name]: value });
    // The powder’s warmth belongs to the velocities, also where nothing is fitted.
    if (name === 'temperatureC') sayTemperature(value);
  }
  const isWhole = Object.values(entries).every((value) => value !== null);
  if (!isDue && !isOpen) {
    return <Button label="CORRECT THIS AIR" onPress={() => open(true)} variant="ghost" />;
  }
  return (
    <>
      <Text style={textStyles.cardBody}>
        Enter what the rounds were fired in. The conditions on the SOLUTION tab stay as they are.
      </Text>
      <View style={pageStyles.twoCol}>
        {FIELDS.map((name) => (
          <View key={name} style={pageStyles.col}>
            <NumberField
              {...conditionField(name, settings)}
              onChangeValue={(value) => enter(name, value)}
              value={entries[name]}
            />
          </View>
        ))}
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
