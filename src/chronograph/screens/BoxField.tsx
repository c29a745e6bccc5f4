import type { BoxQuestion, FromBox } from '../../records/boxes';
import { DropdownField } from '../../ui/DropdownField';

interface BoxFieldProps {
  question: BoxQuestion;
  fromBox: FromBox | undefined;
  onChange: (fromBox: FromBox) => void;
}

/** From which box measured rounds came. */
export function BoxField({ question: { boxes, choices }, fromBox, onChange }: BoxFieldProps) {
  return (
    <DropdownField
      choices={choices}
      label="WHICH ROUNDS WERE THESE?"
      onChange={(chosen) =>
        onChange(boxes.find(({ id }) => id === chosen) ?? (chosen === 'load' ? 'load' : 'unknown'))
      }
      placeholder="Pick the box that you shot"
      value={typeof fromBox === 'object' ? fromBox.id : (fromBox ?? '')}
    />
  );
}
