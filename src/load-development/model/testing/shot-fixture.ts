import type { DevelopmentShot } from '../records/run-types';
import { shotWithVelocity } from '../runs/shot-with-velocity';
import { createDevelopmentId } from '../values/ids';

/** A shot with a velocity that was typed by hand. */
export const typedShot = (shotNumber: number, velocityFps: number | null): DevelopmentShot =>
  shotWithVelocity({ id: createDevelopmentId('shot'), shotNumber, velocityFps, source: 'manual' });

/** A round of a chronograph's file. */
export function importedVelocity(shotNumber: number, velocityFps: number, file = 'file-1'): DevelopmentShot {
  return {
    ...typedShot(shotNumber, velocityFps),
    source: 'chronograph_file',
    velocitySource: 'chronograph_file',
    velocitySourceReference: file,
    velocitySourceObservationId: `round-${shotNumber}`,
  };
}

/** A hole on a photo of a target. */
export function importedImpact(shotNumber: number, impactXmm: number, impactYmm: number): DevelopmentShot {
  return {
    ...typedShot(shotNumber, null),
    impactXmm,
    impactYmm,
    source: 'target_photo',
    velocitySource: null,
    impactSource: 'target_photo',
    impactSourceReference: 'photo-1',
    impactSourceObservationId: `hole-${shotNumber}`,
  };
}
