import { numberField } from '../../ui/form/fields';
import { plausible } from '../plausible/plausible';
import { valuesOfLoad, velocityDoubt } from '../plausible/plausible-load';
import type { LoadProfile } from '../record-types';

/** How warm it was when a velocity was measured: warm powder is faster. */
export const VELOCITY_TEMPERATURE = {
  ...numberField('temperatureC', 'Temperature', { suffix: '°C', unit: '°C' }),
  ...plausible('temperatureC'),
};

/** What a chronograph has shown of a load: nobody else can tell that from what a box says. */
export const MEASURED_VELOCITY = {
  ...numberField('velocityFps', 'Measured velocity', { suffix: 'fps', unit: 'fps', min: 0 }),
  doubt: (fps: number, load: LoadProfile) => velocityDoubt(fps, valuesOfLoad({ ...load })),
};
