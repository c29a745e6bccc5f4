import { useMemo } from 'react';
import { chosenFigure } from '../../shared/units-in-text';
import { FormInput } from '../../ui/form/FormInput';
import type { FormField } from '../../ui/form/fields';
import { readTypedNumber } from '../../ui/form/typed-number';
import { useChosenUnits } from './chosen-units';

/** As labels name what is typed: "Distance (m)", "Group size MOA". */
const TYPED_IN = /[\s(](m|fps|MOA|°C|fps\/°C)\)?$/;

/** Where a field is always filled in with one unit, who chose another reads the value in theirs beneath. */
export function MeasuredInput({ field }: { field: FormField }) {
  const units = useChosenUnits();
  const shown = useMemo(() => {
    const unit = TYPED_IN.exec(field.label)?.[1];
    if (!unit || field.unit) return field;
    const inChosenUnit = (typed: string) => {
      const { value, note } = chosenFigure(`${readTypedNumber(typed)} ${unit}`, units);
      return note && value;
    };
    return { ...field, note: (typed: string) => field.note?.(typed) ?? inChosenUnit(typed) };
  }, [field, units]);
  return <FormInput field={shown} />;
}
