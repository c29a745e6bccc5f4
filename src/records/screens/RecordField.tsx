/*
 * Turns descriptions of fields into input lines for a form of whatever shape. RecordFields maps
 * the descriptions, RecordField takes the field's value out of the form as text and binds its key
 * to onEnter, and FieldLine draws the input with its problem. The form itself goes no further than
 * RecordField, because it changes with every entry and would undo the memo beneath.
 */
import { memo } from 'react';
import { Field } from '../../ui/Field';
import { useEvent } from '../../ui/use-event';
import { type FormField, fieldProblem } from '../forms/record-form';

interface RecordFieldProps<Form> {
  field: FormField<Form>;
  form: Form;
  onEnter: (text: string, key: FormField<Form>['key']) => void;
}

/** One line of a record form. */
export function RecordField<Form>({ field, form, onEnter }: RecordFieldProps<Form>) {
  // The memo of FieldLine compares this function too, so it has to stay the same one between
  // renders; a plain arrow function would draw every line again.
  const enter = useEvent((text: string) => onEnter(text, field.key));
  return <FieldLine field={field} onEnter={enter} text={String(form[field.key])} />;
}

interface RecordFieldsProps<Form> extends Omit<RecordFieldProps<Form>, 'field'> {
  fields: readonly FormField<Form>[];
}

export function RecordFields<Form>({ fields, form, onEnter }: RecordFieldsProps<Form>) {
  return fields.map((field) => <RecordField field={field} form={form} key={field.key} onEnter={onEnter} />);
}

interface FieldLineProps {
  field: Omit<FormField<never>, 'key'>;
  text: string;
  onEnter: (text: string) => void;
}

/** Drawn again only for its own text: a key typed into one field leaves the others alone. */
const FieldLine = memo(function FieldLine({ field, text, onEnter }: FieldLineProps) {
  const { label, placeholder, suffix, multiline, isNumber, keyboard } = field;
  return (
    <Field
      error={fieldProblem(field, text)}
      keyboardType={isNumber ? 'decimal-pad' : keyboard}
      label={label}
      multiline={multiline}
      onChangeText={onEnter}
      placeholder={placeholder}
      suffix={suffix}
      value={text}
    />
  );
});
