import type { DevelopmentVariable } from '../values/quantity';

const CHARGE = ['gr', 'g'];
const LENGTH = ['mm', 'in'];
const JUMP = ['thou', 'mm'];
const TEMPERATURE = ['°C', '°F'];
const COUNT = ['count'];

const UNITS: Readonly<Record<DevelopmentVariable, readonly string[]>> = {
  powder_charge_grains: CHARGE,
  coal_mm: LENGTH,
  cbto_mm: LENGTH,
  jump_thousandths_in: JUMP,
  temperature_c: TEMPERATURE,
  custom: [...CHARGE, ...LENGTH, 'thou', ...TEMPERATURE, 'fps', 'm/s', ...COUNT],
  primer: COUNT,
  powder: COUNT,
  brass: COUNT,
};

/** The units that a variable can be planned in. None is ever converted into another. */
export const progressionUnitOptions = (variable: DevelopmentVariable): readonly string[] => UNITS[variable];
