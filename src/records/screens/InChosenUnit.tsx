import { Text } from 'react-native';
import type { DocumentSettings } from '../../document/local-data';
import { readTypedNumber } from '../../ui/form/typed-number';
import { textStyles } from '../../ui/styles/text';

interface InChosenUnitProps {
  typed: string;
  /** The unit that the field is filled in with. */
  unit: string;
  beside: (value: number, settings: DocumentSettings) => string;
  settings: DocumentSettings;
}

/** What was typed into a field with a unit of its own, for who chose another. */
export function InChosenUnit({ typed, unit, beside, settings }: InChosenUnitProps) {
  const value = readTypedNumber(typed);
  const chosen = value ? beside(value, settings) : '';
  return chosen ? (
    <Text style={textStyles.smallMuted}>
      {value} {unit}
      {chosen}
    </Text>
  ) : null;
}
