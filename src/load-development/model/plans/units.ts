import { type DevelopmentVariable, isSameUnit } from '../values/quantity';

/** Published limits are entered in grains, and no charge in another unit is ever compared with them. */
const CHARGE = ['gr'];
const LENGTH = ['mm', 'in'];
const JUMP = ['thou', 'mm'];
const TEMPERATURE = ['°C', '°F'];
const COUNT = ['count'];
const OTHER_MEASURES = [...LENGTH, 'thou', ...TEMPERATURE, 'fps', 'm/s'];

const UNITS: Readonly<Record<DevelopmentVariable, readonly string[]>> = {
  powder_charge_grains: CHARGE,
  coal_mm: LENGTH,
  cbto_mm: LENGTH,
  jump_thousandths_in: JUMP,
  temperature_c: TEMPERATURE,
  custom: [...CHARGE, ...OTHER_MEASURES, ...COUNT],
  primer: COUNT,
  powder: COUNT,
  brass: COUNT,
};

/** The units that a variable can be planned in. None is ever converted into another. */
export const progressionUnitOptions = (variable: DevelopmentVariable): readonly string[] => UNITS[variable];

/** Names have no start and no increment. A variable of the owner's own may have either. */
export const mayBeLadder = ({ variable }: { variable: DevelopmentVariable }): boolean =>
  UNITS[variable] !== COUNT;

/** Whether a number in this unit can't be the weight of anything. A mere count can: it is what stands there until somebody chooses. */
export const isNoWeight = (unit: string): boolean => OTHER_MEASURES.some((known) => isSameUnit(known, unit));
