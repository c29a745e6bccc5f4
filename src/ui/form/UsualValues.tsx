import { StyleSheet, View } from 'react-native';
import { Button, buttonStyles } from '../Button';
import { FewAtFirst } from '../FewAtFirst';
import type { DoubtAnswer } from './fields';

interface UsualValuesProps {
  /** What the field is called. */
  name: string;
  values: readonly DoubtAnswer[];
  onChoose: (value: string) => void;
}

const FEW = 6;

/** What is usual in a field that is still empty, to be pressed in place of typed. */
export const UsualValues = ({ name, values, onChoose }: UsualValuesProps) => (
  <View style={[buttonStyles.buttonRow, styles.beneath]}>
    <FewAtFirst few={FEW} items={values}>
      {({ label, enters }) => (
        <Button
          accessibilityLabel={`${name}: ${label}`}
          key={label}
          label={label}
          onPress={() => onChoose(enters)}
          variant="ghost"
        />
      )}
    </FewAtFirst>
  </View>
);

const styles = StyleSheet.create({ beneath: { marginTop: 8 } });
