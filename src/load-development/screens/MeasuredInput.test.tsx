/*
 * Draws MeasuredInput in a one-field form under a given choice of units, and checks the converted
 * figure that appears beside what was typed.
 */
import { render, screen } from '@testing-library/react';
import { expect, test } from 'vitest';
import { createDefaultSettings } from '../../document/settings';
import { Form, useForm } from '../../ui/form/Form';
import { numberField } from '../../ui/form/fields';
import { ChosenUnits } from './chosen-units';
import { MeasuredInput } from './MeasuredInput';

/**
 * Each unit here differs from the one its labels below are typed in, so a conversion is due
 * wherever the label's unit is known.
 */
const CHOSEN = {
  distanceUnit: 'yd',
  velocityUnit: 'mps',
  temperatureUnit: 'f',
  angularUnit: 'mil',
} as const;

function Page({ label, text }: { label: string; text: string }) {
  const field = numberField('value', label);
  const form = useForm({ name: 'page', lines: [field], texts: { value: text }, onEnter: () => {} });
  return (
    <Form bar={{ save: { label: 'SAVE', onPress: () => {} } }} form={form}>
      <MeasuredInput field={field} />
    </Form>
  );
}

const draw = (label: string, text: string, chosen: Partial<typeof CHOSEN>) =>
  render(
    <ChosenUnits value={{ ...createDefaultSettings(), ...chosen }}>
      <Page label={label} text={text} />
    </ChosenUnits>,
  );

// 300 m / 0.9144 gives 328.1 yd, and -12,5 °C, with a decimal comma, is -12.5 × 1.8 + 32 = 9.5 °F.
// A slope converts both parts: 1.8 fps is 0.549 m/s, and per °F that is a 1.8th, 0.305. The null
// rows are a unit the input doesn't convert and a text that is no number.
test.each([
  ['Distance (m)', '300', '328.1 yd'],
  ['Ambient temp (°C)', '-12,5', '9.5 °F'],
  ['Group size MOA', '0.48', '0.14 MIL'],
  ['Maximum absolute slope (fps/°C)', '1.8', '0.305 m/s per °F'],
  ['Group size (mm)', '300', null],
  ['Distance (m)', 'far', null],
])('%s: %j is told as %j, too', (label, typed, told) => {
  const { container, unmount } = draw(label, typed, CHOSEN);
  if (told) screen.getByText(told);
  else expect(container.textContent).not.toMatch(/yd|MIL|°F/);
  unmount();
  // Under the default settings the same rows must show no second figure.
  expect(draw(label, typed, {}).container.textContent).not.toMatch(/yd|MIL|°F|m\/s/);
});
