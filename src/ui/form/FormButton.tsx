import type { ComponentProps } from 'react';
import { Button } from '../Button';
import { useAnswered, useFormState } from './Form';

/** A button that uses what stands in the form around it: it waits until that can be read, and its questions are answered. */
export function FormButton({ onPress, ...button }: ComponentProps<typeof Button>) {
  const form = useFormState();
  const press = useAnswered({ onPress: () => form.check() && onPress(), disabled: button.disabled }, form);
  return <Button {...button} onPress={press} />;
}
