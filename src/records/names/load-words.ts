import type { DocumentSettings } from '../../document/local-data';
import { numberOr, type Stored, textOf } from '../../shared/stored-values';
import { measuredVelocityText, weighed } from '../../shared/units';
import type { LoadProfile } from '../record-types';
import { toldVelocity } from '../velocity/session-figures';

/** The values of a load in a sentence. One that nobody knows yet is stored as 0. */
export const toldFps = (fps: number, units?: Pick<DocumentSettings, 'velocityUnit'>): string =>
  fps ? toldVelocity(fps, units) : 'no velocity';
export const toldG7 = (bc: number): string => (bc ? `G7 ${bc.toFixed(4)}` : 'no G7');
export const toldGrains = (grains: number): string => (grains ? weighed(grains) : 'no charge');

/** The unit stays on the line of its number. */
const shown = (grains: number): string => weighed(grains).replace(' ', '\u00a0');

/** What tells loads of one bullet apart, such as the steps of a ladder. What wasn't measured yet is empty. */
export function chargeAndVelocity(
  { powderChargeGrains, powder, muzzleVelocityFps }: Stored | LoadProfile,
  units: Pick<DocumentSettings, 'velocityUnit'>,
): [charge: string, velocity: string] {
  const [charge, fps] = [numberOr(powderChargeGrains, 0), numberOr(muzzleVelocityFps, 0)];
  return [
    charge ? `${shown(charge)} ${textOf(powder)}`.trim() : '',
    fps ? measuredVelocityText(fps, units) : '',
  ];
}
