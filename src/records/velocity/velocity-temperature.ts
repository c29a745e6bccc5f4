import { numberField } from '../../ui/form/fields';
import { plausible } from '../plausible/plausible';

/** How warm it was when a velocity was measured: warm powder is faster. */
export const VELOCITY_TEMPERATURE = {
  ...numberField('temperatureC', 'Temperature', { suffix: '°C', unit: '°C' }),
  ...plausible('temperatureC'),
};
