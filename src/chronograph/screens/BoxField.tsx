import type { BoxQuestion, FiredFrom } from '../../records/boxes';
import { DropdownField } from '../../ui/DropdownField';

interface BoxFieldProps {
  question: BoxQuestion;
  firedFrom: FiredFrom | undefined;
  onChange: (firedFrom: FiredFrom) => void;
}

/** From which box measured rounds came. */
export function BoxField({ question: { boxes, choices }, firedFrom, onChange }: BoxFieldProps) {
  return (
    <DropdownField
      choices={choices}
      label="WHICH ROUNDS WERE THESE?"
      onChange={(chosen) =>
        onChange(boxes.find(({ id }) => id === chosen) ?? (chosen === 'load' ? 'load' : 'unknown'))
      }
      placeholder="Pick the box that you shot"
      value={typeof firedFrom === 'object' ? firedFrom.id : (firedFrom ?? '')}
    />
  );
}
