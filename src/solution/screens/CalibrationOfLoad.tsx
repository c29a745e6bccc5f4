import { Text } from 'react-native';
import { useDocument, useSubject } from '../../core/core-context';
import type { LoadProfile } from '../../records/record-types';
import { recordStyles } from '../../records/screens/styles';
import { withChosenUnits } from '../../shared/units-in-text';
import { Button } from '../../ui/Button';
import { openCautions } from '../calibration-cautions';
import { contextOfLoad } from '../firing-context';
import { createSolution } from '../solution';

/** The same at a load's card, also while another load is in use: what solutions use of it may not stand any more. */
export function CalibrationOfLoad({ load }: { load: LoadProfile }) {
  const { checkCalibration } = useSubject(createSolution);
  const text = useDocument((document) => {
    const open = openCautions(contextOfLoad(document, load), document.settings);
    return withChosenUnits(open.map((caution) => caution.text).join(' '), document.settings);
  });
  if (!text) return null;
  return (
    <>
      <Text style={recordStyles.warning}>{text}</Text>
      <Button label="CHECK ITS G7" onPress={() => checkCalibration(false, load)} variant="ghost" />
    </>
  );
}
