import { RADIANS_PER_MIL, RADIANS_PER_MOA } from '../../ballistics/angles';
import type { AxisCorrection } from './ledger-types';

/** An angle that a turret was turned by, or would have had to be. */
export function axisCorrection(radians: number, clickRad: number): AxisCorrection {
  return {
    radians,
    moa: radians / RADIANS_PER_MOA,
    mil: radians / RADIANS_PER_MIL,
    clicks: radians / clickRad,
  };
}
