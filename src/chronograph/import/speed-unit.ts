import type { DialogButton, Dialogs } from '../../platform/dialogs';
import { unitName } from '../../shared/units';
import type { VelocityUnit } from '../export-units';
import { likelyUnit } from '../velocity-csv';

/** So many speeds show what the file holds. */
const SHOWN = 3;

/** Which unit a file's speeds have, where it doesn't say so; null when its owner doesn't, either. The likely one is the main button. */
export const saidSpeedUnit = (
  dialogs: Dialogs,
  fileName: string,
  speeds: readonly number[],
): Promise<VelocityUnit | null> =>
  new Promise((answer) => {
    const buttonOf = (unit: VelocityUnit): DialogButton => ({
      label: unitName(unit).toUpperCase(),
      onPress: () => answer(unit),
    });
    const likely = likelyUnit(speeds);
    const shown = `${speeds.slice(0, SHOWN).join(', ')}${speeds.length > SHOWN ? '…' : ''}`;
    dialogs.show({
      title: 'Which unit do these speeds have?',
      message: `“${fileName}” says ${shown}, and names no unit. They look like ${unitName(likely)}.`,
      buttons: [
        { label: 'CANCEL', look: 'cancel', onPress: () => answer(null) },
        buttonOf(likely),
        buttonOf(likely === 'mps' ? 'fps' : 'mps'),
      ],
      dismissable: true,
      onDismiss: () => answer(null),
    });
  });
