import type { FromBox } from '../../records/rounds/boxes';
import { DropdownField } from '../../ui/DropdownField';
import type { ToldBoxes } from '../session/from-box';
import { StatusLines } from './StatusLines';

interface BoxFieldProps {
  question: ToldBoxes;
  fromBox: FromBox | undefined;
  onChange: (fromBox: FromBox) => void;
}

/** From which box measured rounds came. */
export function BoxField({
  question: { mustBeSaid, boxes, choices, caution },
  fromBox,
  onChange,
}: BoxFieldProps) {
  return (
    <>
      <DropdownField
        choices={choices}
        label="WHICH ROUNDS WERE THESE?"
        onChange={(chosen) =>
          onChange(boxes.find(({ id }) => id === chosen) ?? (chosen === 'load' ? 'load' : 'unknown'))
        }
        placeholder="Pick the box that you shot"
        value={typeof fromBox === 'object' ? fromBox.id : (fromBox ?? (mustBeSaid ? '' : 'load'))}
      />
      {caution !== '' && <StatusLines lines={[{ tone: 'warning', text: caution }]} />}
    </>
  );
}
