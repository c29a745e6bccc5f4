import { Text } from 'react-native';
import { dialogsInChosenUnits } from '../../core/chosen-units';
import { useCore, useDocument } from '../../core/core-context';
import type { LoadProfile } from '../../records/record-types';
import { recordStyles } from '../../records/screens/styles';
import { withChosenUnits } from '../../shared/units';
import { Button } from '../../ui/Button';
import { doubtfulG7, settleDoubtfulG7 } from '../proposals/taken-over-g7';

/** Tells at a load's card that its G7 came from a calibration which no longer stands, and leads to a better one. */
export function DoubtfulG7({ load }: { load: LoadProfile }) {
  const core = useCore();
  const text = useDocument((document) => {
    const doubt = doubtfulG7(document, load);
    return doubt ? withChosenUnits(doubt.text, document.settings) : '';
  });
  if (!text) return null;
  const check = () =>
    settleDoubtfulG7({ documents: core.documents, dialogs: dialogsInChosenUnits(core) }, load.id);
  return (
    <>
      <Text style={recordStyles.warning}>{text}</Text>
      <Button label="CHECK ITS G7" onPress={check} variant="ghost" />
    </>
  );
}
